import { isCorrection, isMerger, isSplit } from "../families";
import type { JournalEntry, ToldEntry } from "../records";
import { type IsSameSecurity, RowIndex } from "./importedRows";

/** An entry as a file brings it. */
export type ImportedRow = JournalEntry & {
  /** What an earlier import may have taken for the amount of this row. The journal never keeps it. */
  formerAmounts?: readonly number[];
  /** Earlier versions took the row for this, and it's nothing: what they brought goes. */
  isWithdrawn?: true;
};

/** Importers differ in what they take for the time of day. */
const onItsDay = (entry: ToldEntry, amountEur: number | undefined) =>
  ({ ...entry, date: entry.date.slice(0, 10), amountEur }) as ToldEntry;

/** As the file had it, before the exchange rate of that time. */
function localAmountOf(entry: ToldEntry): number | undefined {
  const { amountEur, fxRate = 1 } = entry as { amountEur?: number; fxRate?: number };
  return amountEur === undefined || fxRate === 1 ? undefined : amountEur / fxRate;
}

const tradeOf = (quantity = 0) => ({
  type: quantity > 0 ? "BUY" : "SELL",
  quantity: Math.abs(quantity),
});

/**
 * What came and went without an order was once told as shares that came without money, or as a purchase
 * and a sale. A tax on a purchase was a fee, capital paid back a dividend, and a trade that was taken back
 * another trade.
 */
function asFormerKinds(entry: ImportedRow, amounts: readonly number[]): ToldEntry[] {
  // The money of a bond that was paid back was cash alone.
  if (isMerger(entry) && entry.quantity === 0) {
    const { quantity: _, ...money } = entry;
    return [{ ...money, type: "CORRECTION" } as ToldEntry];
  }
  if (isCorrection(entry) && entry.reason === "cancel" && entry.quantity) {
    return amounts.map(
      (amountEur) => ({ ...entry, ...tradeOf(entry.quantity), amountEur }) as ToldEntry,
    );
  }
  if (isCorrection(entry)) {
    const type = entry.isPurchaseTax ? "FEE" : entry.isCapitalPaidBack ? "DIVIDEND" : undefined;
    return type ? [{ ...(entry as object), type } as ToldEntry] : [];
  }
  const quantity = isSplit(entry) ? entry.addedShares : isMerger(entry) ? entry.quantity : 0;
  if (!quantity) return [];
  const shares = { type: "CORRECTION", quantity, amountEur: 0 };
  const trades = amounts.map((amountEur) => ({ ...tradeOf(quantity), amountEur }));
  return [shares, ...trades].map((former) => ({ ...entry, ...former }) as ToldEntry);
}

/**
 * Finds the stored entry that tells the same row in another way: with an amount in a foreign
 * currency taken for euros, without the fee, or at a rate that was a little different.
 */
export function createEarlierReadings(
  journal: ReadonlyMap<string, ToldEntry>,
  isSameSecurity: IsSameSecurity,
) {
  const index = new RowIndex(() => "", isSameSecurity);
  for (const stored of journal.values()) {
    if (stored.source !== "broker_import") continue;
    if ("amountEur" in stored) index.add(onItsDay(stored, stored.amountEur));
    const local = localAmountOf(stored);
    if (local !== undefined) index.add(onItsDay(stored, local));
  }
  const asStored = ({ id }: ToldEntry) => journal.get(id) as ToldEntry;
  return (entry: ImportedRow, isWanted: (known: ToldEntry) => boolean) => {
    const amounts = entry.formerAmounts ?? [];
    const readings = amounts.map((amountEur) => onItsDay(entry, amountEur));
    for (const row of [...readings, ...asFormerKinds(entry, [0, ...amounts])]) {
      const found = index.findSame(row, (known) => isWanted(asStored(known)));
      if (found) return asStored(found);
    }
    return undefined;
  };
}
