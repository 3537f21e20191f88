/** Errors as the user reads them, in either language. */
export function isRateLimitError(text: string): boolean {
  return /trop de requ[êe]tes|limite .*atteinte|rate.?limit|\b429\b|quota|resource_exhausted|limit reached/i.test(
    text,
  );
}

/** Waiting a minute is no use: the provider is done for today. */
export function isDailyQuotaError(text: string): boolean {
  return /journali[eè]re?|per.?day|\b[RT]PD\b|daily.*(quota|limit|exhausted|exceeded)/i.test(text);
}

/** Ends early, within a slice, once the test says so. */
export async function sleepCancellable(
  waitMs: number,
  isStopped: () => boolean = () => false,
  sliceMs = 200,
): Promise<void> {
  let left = waitMs;
  while (left > 0 && !isStopped()) {
    const slice = Math.min(sliceMs, left);
    await new Promise((resolve) => setTimeout(resolve, slice));
    left -= slice;
  }
}
