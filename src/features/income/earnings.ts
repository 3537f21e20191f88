/*
 * Finds the coming earnings date of each held security from its fundamentals, nearest first, and
 * can narrow that list to an alert period. A security held in several accounts appears once, and
 * one without a date, or whose earliest date has passed, is left out.
 */
import { ownValue } from "../../core/format/ownValue";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { daysUntil } from "./days";
import { type FundamentalsByTicker, firstOfEachTicker } from "./dividends";

export const EARNINGS_ALERT_DAYS = 7;

export interface UpcomingEarning {
  position: ValuedPosition;
  ticker: string;
  nom: string;
  date: string;
  /** The last day of an estimated window. */
  rangeEnd: string | null;
  daysUntil: number;
}

export function listUpcomingEarnings(
  positions: readonly ValuedPosition[],
  fundamentals: FundamentalsByTicker,
  limit = 5,
  now = new Date(),
): UpcomingEarning[] {
  return firstOfEachTicker(positions)
    .flatMap((position): UpcomingEarning[] => {
      const { ticker, nom } = position;
      // toSorted gives a copy, so the fundamentals keep their own order.
      const dates = ownValue(fundamentals, ticker)?.calendarEvents?.earningsDates.toSorted() ?? [];
      const [date] = dates;
      const days = daysUntil(date, now);
      if (!date || days === null || days < 0) return [];
      const last = dates.at(-1);
      const rangeEnd = last === date ? null : (last ?? null);
      return [{ position, ticker, nom, date, daysUntil: days, rangeEnd }];
    })
    .sort((a, b) => a.daysUntil - b.daysUntil)
    .slice(0, limit);
}

export function earningsWithinDays(
  positions: readonly ValuedPosition[],
  fundamentals: FundamentalsByTicker,
  days = EARNINGS_ALERT_DAYS,
  now = new Date(),
): UpcomingEarning[] {
  // No limit here: the default of 5 would cut the list before the days are checked, and lose
  // alerts when more than five are due.
  return listUpcomingEarnings(positions, fundamentals, Number.POSITIVE_INFINITY, now).filter(
    (earning) => earning.daysUntil <= days,
  );
}
