const MANUAL_PREFIX = "manual:";

/** A holding without market symbol, valued by hand. */
export function isManualTicker(value: unknown): boolean {
  return typeof value === "string" && value.startsWith(MANUAL_PREFIX);
}

export function manualTicker(id: string): string {
  return MANUAL_PREFIX + id;
}

/** Tells the shape only: the check digit isn't verified. */
export function isIsin(value: unknown): boolean {
  return typeof value === "string" && /^[A-Z]{2}[A-Z0-9]{10}$/i.test(value);
}

export function isQuotableTicker(ticker: string, type: string | null | undefined): boolean {
  return type === "METAL" || !(isManualTicker(ticker) || isIsin(ticker));
}
