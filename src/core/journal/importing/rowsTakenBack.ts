import { groupBy } from "../../format/groupBy";
import { type CounterEntry, isCounterEntry, takesBack } from "../counterEntries";
import { dayOfEntry } from "../reading/told";
import type { ToldEntry } from "../records";
import type { ImportedRow } from "./earlierReadings";
import { type IsSameSecurity, isNamedAlike } from "./importedRows";

/**
 * A broker may book anew what he has taken back, with the same figures and the same day. What his file tells
 * after the counter-entry is another operation than the one before, whether that stands in this file or not.
 */
export function withTimesTakenBack<Row extends ImportedRow>(
  rows: readonly Row[],
  { isNewestFirst }: { isNewestFirst: boolean },
): readonly Row[] {
  if (!rows.some(isCounterEntry)) return rows;
  const times = new Map<Row, number>();
  const before = new Map<string, CounterEntry[]>();
  for (const row of isNewestFirst ? rows.toReversed() : rows) {
    const day = dayOfEntry(row);
    const ofDay = before.get(day) ?? [];
    if (isCounterEntry(row)) before.set(day, [...ofDay, row]);
    else
      times.set(row, ofDay.filter((one) => isNamedAlike(one, row) && takesBack(one, row)).length);
  }
  return rows.map((row) => {
    const timesTakenBack = times.get(row);
    return timesTakenBack ? { ...row, timesTakenBack } : row;
  });
}

const amountsOf = (entry: ToldEntry): number[] => {
  const { amountEur = 0, amountLocal = 0 } = entry as { amountEur?: number; amountLocal?: number };
  return [amountEur, amountLocal].map((amount) => Math.round(Math.abs(amount) * 100));
};

/** The counter-entries among them, each with the days of those rows that it may take back. */
function withDaysOfRows(entries: readonly ToldEntry[], isSameSecurity: IsSameSecurity) {
  const counterEntries = entries.filter(isCounterEntry);
  if (counterEntries.length === 0) return [];
  const byAmount = groupBy(
    entries.flatMap((entry) => amountsOf(entry).map((amount) => ({ entry, amount }))),
    ({ amount }) => amount,
  );
  return counterEntries.map((counterEntry) => {
    const alike = amountsOf(counterEntry).flatMap((amount) => byAmount.get(amount) ?? []);
    const rows = alike.filter(
      ({ entry }) =>
        !(entry.timesTakenBack && dayOfEntry(entry) === dayOfEntry(counterEntry)) &&
        isSameSecurity(counterEntry, entry) &&
        takesBack(counterEntry, entry),
    );
    return { counterEntry, days: new Set(rows.map(({ entry }) => dayOfEntry(entry))) };
  });
}

/** What these entries say of a row that others tell, by their counter-entries. */
export function createTakenBack(entries: readonly ToldEntry[], isSameSecurity: IsSameSecurity) {
  const all = withDaysOfRows(entries, isSameSecurity);
  const find = (
    row: ToldEntry,
    isMeant: (one: (typeof all)[number], isOfDay: boolean) => boolean,
  ) =>
    all.some((one) => {
      const isOfDay = dayOfEntry(one.counterEntry) === dayOfEntry(row);
      return isSameSecurity(one.counterEntry, row) && isMeant(one, isOfDay);
    });
  return {
    /** They take it back without telling it: none of them is this row. */
    isUntold: (row: ToldEntry) =>
      find(row, ({ counterEntry, days }, isOfDay) => {
        const isTold = isOfDay ? days.has(dayOfEntry(row)) : days.size > 0;
        return !isTold && takesBack(counterEntry, row);
      }),
    /** Of that day they tell only what has changed since: none of them is this row with other figures. */
    isOfChangedDay: (row: ToldEntry) =>
      find(row, ({ days }, isOfDay) => isOfDay && days.size === 0),
  };
}
