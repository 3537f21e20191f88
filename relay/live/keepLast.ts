export interface Kept<Answer> {
  answer: Answer;
  readAt: number;
}

/**
 * Asks a source at most every `keptMs`. While it fails its last answer stands, and it is left
 * alone for `pauseMs`.
 */
export function keepLast<Answer>(
  load: () => Promise<Answer>,
  { keptMs, pauseMs }: { keptMs: number; pauseMs: number },
): () => Promise<Kept<Answer>> {
  let last: Kept<Answer> | undefined;
  let failure: unknown;
  let askAgainAt = 0;
  let running: Promise<void> | undefined;

  async function renew(): Promise<void> {
    try {
      last = { answer: await load(), readAt: Date.now() };
      askAgainAt = Date.now() + keptMs;
    } catch (error) {
      failure = error;
      askAgainAt = Date.now() + pauseMs;
    }
    running = undefined;
  }

  return async () => {
    if (Date.now() >= askAgainAt) running ??= renew();
    await running;
    if (last) return last;
    throw failure;
  };
}
