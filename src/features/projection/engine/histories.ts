import type { PriceHistoryPoint } from "../../../core/market/records";

export type Histories = ReadonlyMap<string, PriceHistoryPoint[]>;

const DAY_MS = 86_400_000;
/** For durations and growth rates. */
export const YEAR_MS = 365.25 * DAY_MS;
/** For the whole years that a history covers. */
const HISTORY_YEAR_DAYS = 365;

export function parseDateMs(date: string | undefined): number | null {
  const instant = Date.parse(date ?? "");
  return Number.isFinite(instant) ? instant : null;
}

function fullYearsSpan(history: readonly PriceHistoryPoint[] | null | undefined): number {
  if (!history || history.length < 2) return 0;
  const first = parseDateMs(history[0]?.date);
  const last = parseDateMs(history.at(-1)?.date);
  if (first === null || last === null || last <= first) return 0;
  return Math.floor((last - first) / (HISTORY_YEAR_DAYS * DAY_MS));
}

/** The whole years that all histories have; those without one don't count. */
export function shortestFullYearsSpan(
  histories: Iterable<readonly PriceHistoryPoint[] | null | undefined>,
): number {
  const spans = Array.from(histories, fullYearsSpan).filter((years) => years > 0);
  return spans.length > 0 ? Math.min(...spans) : 0;
}

export function trimHistoryToYears<Point extends { date: string }>(
  history: Point[] | null | undefined,
  years: number,
): Point[] {
  if (!history) return [];
  const last = parseDateMs(history.at(-1)?.date);
  if (history.length < 2 || !(years > 0) || !Number.isFinite(years) || last === null) {
    return history;
  }
  const start = last - years * HISTORY_YEAR_DAYS * DAY_MS;
  const kept = history.filter(({ date }) => (parseDateMs(date) ?? Number.NaN) >= start);
  return kept.length < 2 ? history : kept;
}

/** From one day to another; the first day has the last price known by then. */
export function historyBetween(
  history: readonly PriceHistoryPoint[],
  start: string,
  end: string,
): PriceHistoryPoint[] {
  const known = history.findLast(({ date }) => date <= start);
  const later = history.filter(({ date }) => date > start && date <= end);
  return known ? [{ ...known, date: start }, ...later] : later;
}

export function trimHistoriesToYears(histories: Histories | null, years: number): Histories | null {
  if (!histories) return null;
  return new Map(
    Array.from(histories, ([ticker, history]) => [ticker, trimHistoryToYears(history, years)]),
  );
}

export interface PricePoint {
  date: string;
  value: number;
}

/** Prices with the dividends reinvested where every point has them, else prices alone. */
export function usablePrices(history: readonly PriceHistoryPoint[] | undefined): {
  totalReturn: boolean;
  points: PricePoint[];
} {
  const listed = history ?? [];
  const totalReturn = listed.every(
    ({ adjClose }) => typeof adjClose === "number" && Number.isFinite(adjClose),
  );
  const points = listed
    .map(({ date, prix, adjClose }) => ({ date, value: totalReturn ? Number(adjClose) : prix }))
    .filter(({ value }) => Number.isFinite(value) && value > 0);
  return { totalReturn, points };
}

const byDate = (a: { date: string }, b: { date: string }) =>
  a.date < b.date ? -1 : Number(a.date > b.date);

export const sortedByDate = <Item extends { date: string }>(items: readonly Item[]) =>
  items.toSorted(byDate);

/** Each date once, in order, from `start` on. */
export function datesFrom(start: string, lists: Iterable<readonly { date: string }[]>): string[] {
  const dates = new Set([start]);
  for (const list of lists) for (const { date } of list) if (date >= start) dates.add(date);
  return [...dates].sort();
}

/**
 * Reads a series day by day: each day has the last price known by then, and the days
 * before the first one have the first.
 */
export function priceReader(points: readonly PricePoint[]): (date: string) => number {
  let next = 0;
  let price = points[0]?.value ?? 0;
  return (date) => {
    for (let point = points[next]; point && point.date <= date; point = points[next]) {
      price = point.value;
      next += 1;
    }
    return price;
  };
}
