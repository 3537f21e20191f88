import { messageOf } from "../../../core/format/messageOf";
import type { RunOutcome } from "../analysis/analysisStore";
import { isDailyQuotaError, isRateLimitError, sleepCancellable } from "./limits";
import type { Pacing } from "./pacing";

const BATCH_MAX_RETRIES = 2;
export const RETRY_WAIT_MS = 60_000;

export type BatchKind = "deep" | "sector";

export interface BatchItem {
  kind: BatchKind;
  key: string;
  /** In the list of results. */
  label: string;
  /** While it runs. */
  shortLabel: string;
  /** Gives the error of this very run, or null. */
  run: () => Promise<RunOutcome>;
}

export interface BatchResult {
  kind: BatchKind;
  key: string;
  label: string;
  ok: boolean;
  error?: string;
}

export interface BatchControl {
  isAborted: () => boolean;
  /** The provider's quota of the day is spent: nothing more is started. */
  stopForToday: () => void;
  /** What comes next couldn't be kept: nothing more is started. */
  stopForStorage: () => void;
  onCurrent: (kind: BatchKind, label: string | null, retryInSeconds?: number) => void;
  onResult: (result: BatchResult) => void;
  /** For an error without a message. */
  unknownError: string;
}

/** Runs a queue at the provider's pace; a busy provider gets a minute's rest, twice. */
export async function runQueue(
  items: readonly BatchItem[],
  { concurrency, minIntervalMs }: Pacing,
  control: BatchControl,
): Promise<void> {
  const queue = [...items];
  let nextStart = 0;

  async function worker(): Promise<void> {
    while (queue.length > 0 && !control.isAborted()) {
      // The start is taken before the wait: two workers never choose the same moment.
      const now = Date.now();
      const start = Math.max(now, nextStart);
      nextStart = start + minIntervalMs;
      await sleepCancellable(start - now, control.isAborted);
      if (control.isAborted()) return;
      const item = queue.shift();
      if (item) control.onResult(await attempt(item, control));
    }
  }

  const workers = Math.min(concurrency, items.length);
  await Promise.all(Array.from({ length: workers }, worker));
  if (items[0]) control.onCurrent(items[0].kind, null);
}

async function attempt(item: BatchItem, control: BatchControl): Promise<BatchResult> {
  const { kind, key, label, shortLabel } = item;
  let error: string | null = null;
  let isUnsaved: boolean | undefined;
  for (let tries = 0; tries <= BATCH_MAX_RETRIES; tries += 1) {
    control.onCurrent(kind, shortLabel);
    ({ error, isUnsaved } = await outcomeOf(item, control.unknownError));
    if (error === null) return { kind, key, label, ok: true };
    if (isUnsaved) {
      control.stopForStorage();
      break;
    }
    if (isDailyQuotaError(error)) {
      control.stopForToday();
      break;
    }
    if (!isRateLimitError(error) || tries === BATCH_MAX_RETRIES) break;
    control.onCurrent(kind, shortLabel, RETRY_WAIT_MS / 1000);
    await sleepCancellable(RETRY_WAIT_MS, control.isAborted);
    if (control.isAborted()) break;
  }
  return { kind, key, label, ok: false, error: error ?? control.unknownError };
}

async function outcomeOf(item: BatchItem, unknownError: string): Promise<RunOutcome> {
  try {
    return await item.run();
  } catch (failure) {
    return { error: messageOf(failure, "") || unknownError };
  }
}

export interface MergedResult extends BatchResult {
  /** Later failures with the same message. */
  others: number;
}

/** The latest results first; failures of one message are one line. */
export function mergeBatchErrors(results: readonly BatchResult[]): MergedResult[] {
  const merged: MergedResult[] = [];
  for (const result of results.slice(-15).reverse()) {
    const message = result.ok ? undefined : result.error?.slice(0, 80);
    const same = message && merged.find(({ error }) => error?.slice(0, 80) === message);
    if (same) same.others += 1;
    else merged.push({ ...result, others: 0 });
  }
  return merged;
}
