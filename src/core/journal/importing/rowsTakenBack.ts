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

/** The counter-entries among them, without those that take back one of the others. */
function withoutTheirRow(
  entries: readonly ToldEntry[],
  isSameSecurity: IsSameSecurity,
): readonly CounterEntry[] {
  const counterEntries = entries.filter(isCounterEntry);
  if (counterEntries.length === 0) return [];
  const byAmount = groupBy(
    entries.flatMap((entry) => amountsOf(entry).map((amount) => ({ entry, amount }))),
    ({ amount }) => amount,
  );
  return counterEntries.filter((one) => {
    const alike = amountsOf(one).flatMap((amount) => byAmount.get(amount) ?? []);
    return !alike.some(
      ({ entry }) =>
        !(entry.timesTakenBack && dayOfEntry(entry) === dayOfEntry(one)) &&
        isSameSecurity(one, entry) &&
        takesBack(one, entry),
    );
  });
}

/**
 * Tells whether a row may be one that others have taken back without telling it. They know it by its figures,
 * and whoever tells the one of a day only, tells nothing else that was known of it: none of them is the same row
 * with other figures.
 */
export function createTakenBack(entries: readonly ToldEntry[], isSameSecurity: IsSameSecurity) {
  const counterEntries = withoutTheirRow(entries, isSameSecurity);
  return (row: ToldEntry) =>
    counterEntries.some(
      (one) =>
        isSameSecurity(one, row) && (takesBack(one, row) || dayOfEntry(one) === dayOfEntry(row)),
    );
}
