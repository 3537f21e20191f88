import { RowIndex } from "../../../core/journal/importedRows";
import type { Transaction } from "../../../core/journal/records";
import type { ImportedTransaction } from "../records";

/** The same kind of row and account: the generic importer may have read what now has its own. */
const familyOf = (id: string) => id.split(":").slice(1, 3).join(":");

/** Importers differ in what they take for the time of day. */
const onItsDay = (entry: Transaction, amountEur: number | undefined) =>
  ({ ...entry, date: entry.date.slice(0, 10), amountEur }) as Transaction;

/** As the file had it, before the exchange rate of that time. */
function localAmountOf(entry: Transaction): number | undefined {
  const { amountEur, fxRate = 1 } = entry as { amountEur?: number; fxRate?: number };
  return amountEur === undefined || fxRate === 1 ? undefined : amountEur / fxRate;
}

/**
 * The stored entries that tell the same rows with other amounts: in a foreign currency taken for
 * euros, without the fee, or at a rate that was a little different. By the id of the new entry.
 */
export function findEarlierReadings(
  entries: readonly ImportedTransaction[],
  journal: ReadonlyMap<string, Transaction>,
): Map<string, string> {
  const earlier = new Map<string, string>();
  const reread = entries.filter(({ formerAmounts }) => formerAmounts);
  if (reread.length === 0) return earlier;
  const index = new RowIndex(familyOf);
  for (const stored of journal.values()) {
    if (stored.source !== "broker_import" || stored.userEdited) continue;
    if ("amountEur" in stored) index.add(onItsDay(stored, stored.amountEur));
    const local = localAmountOf(stored);
    if (local !== undefined) index.add(onItsDay(stored, local));
  }
  const taken = new Set<string>();
  for (const entry of reread) {
    const found = (entry.formerAmounts ?? [])
      .map((amountEur) => index.findSame(onItsDay(entry, amountEur), ({ id }) => !taken.has(id)))
      .find(Boolean);
    if (!found) continue;
    taken.add(found.id);
    earlier.set(entry.id, found.id);
  }
  return earlier;
}
