import { daysBetween } from "../../format/calendar";
import { groupBy } from "../../format/groupBy";
import { isDividend } from "../families";
import {
  type CounterEntry,
  isCounterEntry,
  LONGEST_WAIT_DAYS,
  LONGEST_WAIT_FOR_DIVIDEND_DAYS,
  takesBack,
} from "../reading/counterEntries";
import { sameSecurities } from "../reading/securityNames";
import { dayOfEntry } from "../reading/told";
import type { ToldEntry } from "../records";
import { amountOfRow } from "../taxRows";
import type { ImportedRow } from "./earlierReadings";
import type { IsSameSecurity } from "./importedRows";

/**
 * A broker may book anew what he has taken back, with the same figures and the same day. What his file tells
 * after the counter-entry is another operation than the one before, whether that stands in this file or not.
 */
export function withTimesTakenBack<Row extends ImportedRow>(
  rows: readonly Row[],
  { isNewestFirst }: { isNewestFirst: boolean },
): readonly Row[] {
  if (!rows.some(isCounterEntry)) return rows;
  const isSameSecurity = sameSecurities(rows);
  const times = new Map<Row, number>();
  const before = new Map<string, CounterEntry[]>();
  for (const row of isNewestFirst ? rows.toReversed() : rows) {
    const day = dayOfEntry(row);
    const ofDay = before.get(day) ?? [];
    if (isCounterEntry(row)) before.set(day, [...ofDay, row]);
    else
      times.set(row, ofDay.filter((one) => isSameSecurity(one, row) && takesBack(one, row)).length);
  }
  return rows.map((row) => {
    const timesTakenBack = times.get(row);
    return timesTakenBack ? { ...row, timesTakenBack } : row;
  });
}

/** A counter-entry has one of them in common with the row that it takes back: size, amount and time. */
function keysOf(entry: ToldEntry): string[] {
  const { quantity, addedShares = 0 } = entry as { quantity?: number; addedShares?: number };
  const { amountEur = 0, fxRate = 1 } = entry as { amountEur?: number; fxRate?: number };
  const shares = isDividend(entry) ? "dividend" : Math.abs(quantity ?? addedShares);
  const amounts = isDividend(entry)
    ? [amountOfRow(entry), entry.amountLocal]
    : [amountEur, amountEur / fxRate];
  const longestWait = isDividend(entry) ? LONGEST_WAIT_FOR_DIVIDEND_DAYS : LONGEST_WAIT_DAYS;
  const period = Math.floor(daysBetween("2000-01-01", dayOfEntry(entry)) / longestWait);
  // Of one amount at two rates, half a cent may be rounded up and down.
  const cents = amounts.map((amount) => Math.abs(amount) * 100);
  const sizes = new Set(cents.flatMap((amount) => [Math.floor(amount), Math.ceil(amount)]));
  return Array.from(sizes).flatMap((size) =>
    [period, period + 1].map((time) => [shares, size, time].join("|")),
  );
}

/** Finds those of the entries that may be taken back by another one, or may take it back. */
function createFinder<Entry extends ToldEntry>(entries: readonly Entry[]) {
  const keyed = entries.flatMap((entry) => keysOf(entry).map((key) => ({ entry, key })));
  const byKey = groupBy(keyed, ({ key }) => key);
  return (other: ToldEntry): Entry[] => [
    ...new Set(keysOf(other).flatMap((key) => (byKey.get(key) ?? []).map(({ entry }) => entry))),
  ];
}

/** What these entries say of a row that others tell, by their counter-entries. */
export function createTakenBack(entries: readonly ToldEntry[], isSameSecurity: IsSameSecurity) {
  const counterEntries = entries.filter(isCounterEntry);
  if (counterEntries.length === 0) return { isUntold: () => false, isOfChangedDay: () => false };
  const counterEntriesLike = createFinder(counterEntries);
  const rowsLike = createFinder(entries);
  const ofDay = groupBy(counterEntries, dayOfEntry);
  const isOfDay = (one: CounterEntry, row: ToldEntry) => dayOfEntry(one) === dayOfEntry(row);
  const known = new Map<CounterEntry, ReadonlySet<string>>();
  /** Those of the rows that it may take back. */
  const daysTakenBackBy = (counterEntry: CounterEntry) => {
    const found = known.get(counterEntry);
    if (found) return found;
    const rows = rowsLike(counterEntry).filter(
      (entry) =>
        !(entry.timesTakenBack && isOfDay(counterEntry, entry)) &&
        takesBack(counterEntry, entry) &&
        isSameSecurity(counterEntry, entry),
    );
    const days = new Set(rows.map(dayOfEntry));
    known.set(counterEntry, days);
    return days;
  };
  return {
    /** They take it back without telling it: none of them is this row. */
    isUntold: (row: ToldEntry) =>
      counterEntriesLike(row).some((one) => {
        if (!takesBack(one, row) || !isSameSecurity(one, row)) return false;
        const days = daysTakenBackBy(one);
        return isOfDay(one, row) ? !days.has(dayOfEntry(row)) : days.size === 0;
      }),
    /** Of that day they tell only what has changed since: none of them is this row with other figures. */
    isOfChangedDay: (row: ToldEntry) =>
      (ofDay.get(dayOfEntry(row)) ?? []).some(
        (one) => isSameSecurity(one, row) && daysTakenBackBy(one).size === 0,
      ),
  };
}
