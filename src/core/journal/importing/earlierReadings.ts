import { isCorrection, isDividend, isMerger, isSplit } from "../families";
import type { JournalEntry, ToldEntry } from "../records";
import { type IsSameSecurity, RowIndex } from "./importedRows";

/** An entry as a file brings it. */
export type ImportedRow = JournalEntry & {
  /** What an earlier import may have taken for the amount of this row. The journal never keeps it. */
  formerAmounts?: readonly number[];
  /** No other row of the broker's has its reference. The journal never keeps this either. */
  isReferenceItsOwn?: boolean;
};

/** Importers differ in what they take for the time of day. */
const onItsDay = (entry: ToldEntry, amountEur: number | undefined) => {
  const reading = { date: entry.date.slice(0, 10), amountEur, taxRows: undefined };
  return { ...entry, ...reading } as ToldEntry;
};

/** As the file had it, before the exchange rate of that time. */
function localAmountOf(entry: ToldEntry): number | undefined {
  const { amountEur, fxRate = 1 } = entry as { amountEur?: number; fxRate?: number };
  return amountEur === undefined || fxRate === 1 ? undefined : amountEur / fxRate;
}

/** Without an order. */
function sharesMovedBy(entry: ImportedRow): number | undefined {
  if (isSplit(entry)) return entry.addedShares;
  return isMerger(entry) || isCorrection(entry) ? entry.quantity : undefined;
}

/**
 * What came and went without an order was once told as shares that came without money, or as a purchase
 * and a sale. A tax on a purchase was a fee, as was a dividend's tax that came later, and capital paid
 * back was a dividend.
 */
function asFormerKinds(entry: ImportedRow, amounts: readonly number[]): ToldEntry[] {
  // The file alone once decided which of the shares had been held.
  if (isMerger(entry) && entry.isSideUntold) {
    return [{ ...entry, quantity: -(entry.quantity ?? 0) }];
  }
  // The money of a bond that was paid back was cash alone.
  if (isMerger(entry) && entry.quantity === 0) {
    const { quantity: _, ...money } = entry;
    return [{ ...money, type: "CORRECTION" } as ToldEntry];
  }
  if (isDividend(entry) && entry.amountLocal === 0) {
    const { executionDate: date = entry.date } = entry;
    return [{ ...(entry as object), type: "FEE", date } as ToldEntry];
  }
  // What takes a trade back was once taken for another one, where the importer tells its amount.
  if (isCorrection(entry) && entry.reason === "cancel" && entry.quantity) {
    const quantity = Math.abs(entry.quantity);
    return amounts
      .filter((amountEur) => amountEur !== 0)
      .map((amountEur) => {
        const type = amountEur < 0 ? "BUY" : "SELL";
        return { ...(entry as object), type, quantity, amountEur } as ToldEntry;
      });
  }
  if (isCorrection(entry) && (entry.isPurchaseTax || entry.isCapitalPaidBack)) {
    const type = entry.isPurchaseTax ? "FEE" : "DIVIDEND";
    return [{ ...(entry as object), type } as ToldEntry];
  }
  const quantity = sharesMovedBy(entry);
  if (!quantity) return [];
  const shares = { type: "CORRECTION", quantity, amountEur: 0 };
  const trade = { type: quantity > 0 ? "BUY" : "SELL", quantity: Math.abs(quantity) };
  const trades = amounts.map((amountEur) => ({ ...trade, amountEur }));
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
    if ("amountEur" in stored || isMerger(stored)) index.add(onItsDay(stored, stored.amountEur));
    if (isDividend(stored)) index.add(onItsDay(stored, stored.amountLocal));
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
