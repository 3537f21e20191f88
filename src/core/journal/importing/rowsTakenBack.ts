import { type CounterEntry, isCounterEntry, takesBack } from "../counterEntries";
import { dayOfEntry } from "../reading/told";
import type { ToldEntry } from "../records";
import type { ImportedRow } from "./earlierReadings";
import { type IsSameSecurity, isNamedAlike } from "./importedRows";

/** Many files tell the newest row first. */
function inOrderOfTime(rows: readonly ImportedRow[]): readonly ImportedRow[] {
  const [first, last] = [rows[0], rows.at(-1)];
  return first && last && first.date > last.date ? rows.toReversed() : rows;
}

/**
 * A broker may book anew what he has taken back, with the same figures and the same day. What his file tells
 * after the counter-entry is another operation than the one before, whether that stands in this file or not.
 */
export function countTakenBack(rows: readonly ImportedRow[]): ReadonlyMap<ImportedRow, number> {
  const times = new Map<ImportedRow, number>();
  if (!rows.some(isCounterEntry)) return times;
  const byDay = new Map<string, CounterEntry[]>();
  for (const row of inOrderOfTime(rows)) {
    const day = dayOfEntry(row);
    const before = byDay.get(day) ?? [];
    if (isCounterEntry(row)) {
      byDay.set(day, [...before, row]);
      continue;
    }
    const count = before.filter((one) => isNamedAlike(one, row) && takesBack(one, row)).length;
    if (count > 0) times.set(row, count);
  }
  return times;
}

/** Whether one of some counter-entries means that row. */
export function createTakenBack(entries: Iterable<ToldEntry>, isSameSecurity: IsSameSecurity) {
  const counterEntries = [...entries].filter(isCounterEntry);
  return (row: ToldEntry) =>
    counterEntries.some((one) => isSameSecurity(one, row) && takesBack(one, row));
}
