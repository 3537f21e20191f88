import { daysBetween, earliestDay, latestDay } from "../../format/calendar";
import { isSplit } from "../families";
import type { JournalEntry, ToldEntry } from "../records";
import { originOf } from "../rowOrigin";

/** "YYYY-MM-DD": when the operation changed what the account holds. */
export const dayOfEntry = ({ executionDate, date }: JournalEntry) =>
  (executionDate || date).slice(0, 10);

/** Whichever came first. */
export const daysApart = (one: JournalEntry, other: JournalEntry) =>
  Math.abs(daysBetween(dayOfEntry(one), dayOfEntry(other)));

/** Between an order and its booking, or the day under which somebody types it. */
export const DAYS_TYPED_APART = 5;

/** An entry as the file told it, before the user corrected it. */
export const asRead = (entry: ToldEntry): ToldEntry =>
  entry.asRead ? ({ ...entry, ...entry.asRead } as ToldEntry) : entry;

/**
 * Whether an entry comes on top of what was typed on a day, though it is no later. 10 shares typed
 * on 1 June, and a purchase of 2 that the user enters with that date: 12. In a broker's file the
 * same purchase is one of the 10, as most of a day's operations come before the typing.
 */
export function isOnTop(entry: JournalEntry, day: string): boolean {
  // The market counts new shares from the morning of a split on.
  if (isSplit(entry) && entry.splitDay) return entry.splitDay > day;
  const ownDay = entry.source === "manual" ? dayOfEntry(entry) : "";
  return (entry.onTopOf ?? ownDay) >= day;
}

/** `onTopOf` of what is part of all that was typed from its day on: by itself it would come on top of that day. */
export const PART_OF_ALL = "";

/** What is told of the time until something was typed: it was part of that. */
export function partOfTyped<Entry extends JournalEntry>(
  entries: readonly Entry[],
  day: string,
): Entry[] {
  return entries.filter((entry) => dayOfEntry(entry) <= day && !isOnTop(entry, day));
}

/** What the user enters himself says nothing against a figure of his. */
export const isToldByBroker = ({ source }: JournalEntry) => source !== "manual";

/** The importer of a broker's file, or the user. */
export const tellerOf = (entry: JournalEntry) =>
  isToldByBroker(entry) ? originOf(entry).importer : (entry.heldAt ?? "user");

/** The days that the broker tells whole: those from his first row to his last. */
export interface DaysTold {
  first: string | undefined;
  last: string | undefined;
  /** From here on rows were left out of a file. */
  partialFrom: string | undefined;
}

export function daysTold(entries: readonly JournalEntry[]): DaysTold {
  const rows = entries.filter(isToldByBroker);
  const days = rows.map(dayOfEntry);
  const partial = rows.filter(({ isOfPartialFile }) => isOfPartialFile).map(dayOfEntry);
  return { first: earliestDay(days), last: latestDay(days), partialFrom: earliestDay(partial) };
}

export const isDayTold = ({ first, last }: DaysTold, day: string) =>
  first !== undefined && last !== undefined && first <= day && day <= last;

const LONGEST_PAUSE_MS = 45 * 86_400_000;

/**
 * Whether the broker tells all of the time from his first row until that day. Months without an
 * operation are no gap in a file, but its end is.
 */
export function reaches({ last, partialFrom }: DaysTold, day: string): boolean {
  if (last === undefined || isPartial({ partialFrom }, day)) return false;
  return Date.parse(day) - Date.parse(last) < LONGEST_PAUSE_MS;
}

/** What a file tells of the time until that day lacks some of its rows: it proves nothing against a figure. */
export const isPartial = ({ partialFrom }: Pick<DaysTold, "partialFrom">, day: string) =>
  partialFrom !== undefined && partialFrom <= day;
