import type { CalendarEvents } from "../../../core/market/fundamentalsRecord";
import { daysUntil } from "../../income/days";

export interface CalendarEntry {
  /** Names the text `positionDetail.calendar.…`. */
  key: "nextExDividend" | "nextPayment" | "nextEarnings";
  date: string;
  /** From today: 0 or more. */
  days: number;
}

function entryOf(
  key: CalendarEntry["key"],
  date: string | null | undefined,
  now: Date,
): CalendarEntry[] {
  const days = daysUntil(date, now);
  return date && days !== null && days >= 0 ? [{ key, date, days }] : [];
}

/** The company announces a window at times: its first day that isn't past counts. */
export function nextEarnings(
  events: CalendarEvents | null | undefined,
  now = new Date(),
): CalendarEntry | undefined {
  const dates = events?.earningsDates.toSorted() ?? [];
  return dates.flatMap((date) => entryOf("nextEarnings", date, now))[0];
}

export function nextEarningsInDays(
  events: CalendarEvents | null | undefined,
  now = new Date(),
): number | null {
  return nextEarnings(events, now)?.days ?? null;
}

/** What is coming, the nearest first. */
export function calendarEntries(
  events: CalendarEvents | null | undefined,
  now = new Date(),
): CalendarEntry[] {
  const earnings = nextEarnings(events, now);
  return [
    ...entryOf("nextExDividend", events?.exDividendDate, now),
    ...entryOf("nextPayment", events?.dividendDate, now),
    ...(earnings ? [earnings] : []),
  ].sort((a, b) => a.days - b.days);
}
