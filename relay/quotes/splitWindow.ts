import type { StockSplit } from "../../src/core/market/records";

const DAY_MS = 86_400_000;
const SPLIT_WINDOW_DAYS = 60;

/** A broker books a split within weeks: one of another year would give a wrong ratio. */
export function splitsAround(splits: StockSplit[], day: string | null): StockSplit[] {
  if (!day) return splits;
  const asked = Date.parse(day);
  return splits.filter(
    ({ date }) => Math.abs(Date.parse(date) - asked) <= SPLIT_WINDOW_DAYS * DAY_MS,
  );
}
