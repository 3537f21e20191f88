import { fetchHistoryBatch } from "../../core/market/marketData";
import type { FailureListener } from "../../core/market/records";
import type { Histories } from "./history";

/** A day's price moves little meanwhile, and a large portfolio has megabytes of them. */
const KEPT_MS = 10 * 60_000;

const kept = new Map<string, { history: Histories[string]; readAt: number }>();

/** The price histories of some securities; asks only for those that no page has shown just now. */
export async function readHistories(
  tickers: readonly string[],
  period: string,
  onFailed?: FailureListener,
): Promise<Histories> {
  const now = Date.now();
  for (const [key, { readAt }] of kept) if (now - readAt >= KEPT_MS) kept.delete(key);
  const found: Record<string, Histories[string]> = {};
  const missing = tickers.filter((ticker) => {
    const known = kept.get(`${period} ${ticker}`);
    if (known) found[ticker] = known.history;
    return !known;
  });
  const fetched = missing.length > 0 ? await fetchHistoryBatch(missing, period, onFailed) : {};
  for (const [ticker, history] of Object.entries(fetched)) {
    kept.set(`${period} ${ticker}`, { history, readAt: now });
  }
  return { ...found, ...fetched };
}
