import { isCorrection, isDividend, isTrade } from "../families";
import type { JournalEntry, ToldEntry } from "../records";
import { type IsSameSecurity, RowIndex } from "./importedRows";

/** An entry as a file brings it. */
export type ImportedRow = JournalEntry & {
  /** No other row of the broker's has its reference. The journal never keeps it. */
  isReferenceItsOwn?: boolean;
};

/** Importers differ in what they take for the time of day. */
const onItsDay = (entry: ToldEntry, amountEur: number) =>
  ({ ...entry, date: entry.date.slice(0, 10), amountEur, taxRows: undefined }) as ToldEntry;

/** In euros, and as the file has it: another import may know another rate of that day. */
function amountsOf(entry: ToldEntry): number[] {
  const { amountEur = 0, fxRate = 1 } = entry as { amountEur?: number; fxRate?: number };
  const amounts = [amountEur, amountEur / fxRate];
  return isDividend(entry) ? [...amounts, entry.amountLocal] : amounts;
}

/**
 * How the first importers told a row: a tax on a purchase as a fee, capital paid back as a dividend, and
 * what takes a trade back as another trade. Some left out the fee of a trade.
 */
function firstReadingsOf(row: ToldEntry): ToldEntry[] {
  if (isTrade(row) && row.feeEur) return [{ ...row, amountEur: row.amountEur + row.feeEur }];
  if (!isCorrection(row)) return [];
  if (row.isPurchaseTax) return [{ ...(row as object), type: "FEE" } as ToldEntry];
  if (row.isCapitalPaidBack) return [{ ...(row as object), type: "DIVIDEND" } as ToldEntry];
  if (row.reason !== "cancel" || !row.quantity) return [];
  const trade = { type: row.amountEur < 0 ? "BUY" : "SELL", quantity: Math.abs(row.quantity) };
  return [{ ...row, ...trade } as ToldEntry];
}

/** The row as it may be stored: at another rate, with dollars taken for euros, or as it was first read. */
const readingsOf = (row: ToldEntry): ToldEntry[] =>
  [row, ...firstReadingsOf(row)].flatMap((reading) =>
    amountsOf(reading).map((amount) => onItsDay(reading, amount)),
  );

/** Finds the stored entry that tells the same row in another way. */
export function createEarlierReadings(
  journal: ReadonlyMap<string, ToldEntry>,
  isSameSecurity: IsSameSecurity,
) {
  const index = new RowIndex(() => "", isSameSecurity);
  for (const stored of journal.values()) {
    if (stored.source !== "broker_import") continue;
    for (const amount of amountsOf(stored)) index.add(onItsDay(stored, amount));
  }
  const asStored = ({ id }: ToldEntry) => journal.get(id) as ToldEntry;
  return (row: ImportedRow, isWanted: (known: ToldEntry) => boolean) => {
    for (const reading of readingsOf(row)) {
      const found = index.findSame(reading, (known) => isWanted(asStored(known)));
      if (found) return asStored(found);
    }
    return undefined;
  };
}

/**
 * Whether a row has the figures that the first importers took from the file: they knew no exchange rate.
 * Whoever has edited it since, and left them, has written a note: he hasn't confirmed them.
 */
export function isAsFirstRead(stored: ToldEntry, row: ToldEntry): boolean {
  const { amountEur, fxRate = 1 } = stored as { amountEur?: number; fxRate?: number };
  if (stored.asRead || amountEur === undefined || fxRate !== 1) return false;
  const index = new RowIndex(
    () => "",
    () => true,
  );
  index.add(onItsDay(stored, amountEur));
  return readingsOf(row).some((reading) => index.findSame(reading));
}
