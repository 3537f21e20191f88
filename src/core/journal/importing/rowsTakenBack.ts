import { groupBy } from "../../format/groupBy";
import { isDividend } from "../families";
import { type CounterEntry, isCounterEntry, takesBack } from "../reading/counterEntries";
import { sameSecurities } from "../reading/securityNames";
import { dayOfEntry } from "../reading/told";
import type { ToldEntry } from "../records";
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

/** A counter-entry has one of them in common with the row that it takes back. */
function sizesOf(entry: ToldEntry): number[] {
  if (!isDividend(entry)) {
    const { quantity, addedShares = 0 } = entry as { quantity?: number; addedShares?: number };
    return [Math.abs(quantity ?? addedShares)];
  }
  const amounts = [entry.amountEur, entry.amountLocal];
  return [...new Set(amounts.map((amount) => Math.round(Math.abs(amount) * 100)))];
}

/** What these entries say of a row that others tell, by their counter-entries. */
export function createTakenBack(entries: readonly ToldEntry[], isSameSecurity: IsSameSecurity) {
  const counterEntries = entries.filter(isCounterEntry);
  const bySize = groupBy(
    (counterEntries.length > 0 ? entries : []).flatMap((entry) =>
      sizesOf(entry).map((size) => ({ entry, size })),
    ),
    ({ size }) => size,
  );
  const isOfDay = (one: CounterEntry, row: ToldEntry) => dayOfEntry(one) === dayOfEntry(row);
  const known = new Map<CounterEntry, ReadonlySet<string>>();
  /** Those of the rows that it may take back. Few are asked for theirs, and each looks through many. */
  const daysTakenBackBy = (counterEntry: CounterEntry) => {
    const found = known.get(counterEntry);
    if (found) return found;
    const alike = sizesOf(counterEntry).flatMap((size) => bySize.get(size) ?? []);
    const rows = alike.filter(
      ({ entry }) =>
        !(entry.timesTakenBack && isOfDay(counterEntry, entry)) &&
        takesBack(counterEntry, entry) &&
        isSameSecurity(counterEntry, entry),
    );
    const days = new Set(rows.map(({ entry }) => dayOfEntry(entry)));
    known.set(counterEntry, days);
    return days;
  };
  return {
    /** They take it back without telling it: none of them is this row. */
    isUntold: (row: ToldEntry) =>
      counterEntries.some((one) => {
        if (!takesBack(one, row) || !isSameSecurity(one, row)) return false;
        const days = daysTakenBackBy(one);
        return isOfDay(one, row) ? !days.has(dayOfEntry(row)) : days.size === 0;
      }),
    /** Of that day they tell only what has changed since: none of them is this row with other figures. */
    isOfChangedDay: (row: ToldEntry) =>
      counterEntries.some(
        (one) => isOfDay(one, row) && isSameSecurity(one, row) && daysTakenBackBy(one).size === 0,
      ),
  };
}
