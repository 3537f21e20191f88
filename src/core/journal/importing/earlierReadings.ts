import { isCorrection, isDividend, isTrade } from "../families";
import type { JournalEntry, ToldEntry } from "../records";
import { type IsSameSecurity, RowIndex } from "./importedRows";

/** An entry as a file brings it. */
export type ImportedRow = JournalEntry & {
  /** No other row of the broker's has its reference. The journal never keeps it. */
  isReferenceItsOwn?: boolean;
};

/** Importers differ in what they take for the time of day. */
const onItsDay = (entry: ToldEntry, amountEur: number) => {
  const reading = { date: entry.date.slice(0, 10), amountEur, taxRows: undefined };
  return { ...entry, ...reading } as ToldEntry;
};

/** In euros, and as the file has it: another import may know another rate of that day. */
function amountsOf(entry: ToldEntry): number[] {
  const { amountEur = 0, fxRate = 1 } = entry as { amountEur?: number; fxRate?: number };
  const amounts = [amountEur, amountEur / fxRate];
  return isDividend(entry) ? [...amounts, entry.amountLocal] : amounts;
}

const withFields = (row: ToldEntry, fields: object) => ({ ...row, ...fields }) as ToldEntry;

/**
 * How the first importers told a row: without the fee of a trade, and interest that was charged as some that
 * was paid. A tax on a purchase was a fee, capital paid back a dividend, and what takes a trade back another one.
 */
function firstReadingsOf(row: ToldEntry): ToldEntry[] {
  if (isTrade(row) && row.feeEur)
    return [withFields(row, { amountEur: row.amountEur + row.feeEur })];
  if (row.type === "INTEREST") return [withFields(row, { amountEur: Math.abs(row.amountEur) })];
  if (!isCorrection(row)) return [];
  if (row.isPurchaseTax) return [withFields(row, { type: "FEE" })];
  if (row.isCapitalPaidBack) return [withFields(row, { type: "DIVIDEND" })];
  if (row.reason !== "cancel" || !row.quantity) return [];
  const [quantity, amountEur] = [Math.abs(row.quantity), Math.abs(row.amountEur)];
  return [
    withFields(row, { type: "BUY", quantity, amountEur: -amountEur }),
    withFields(row, { type: "SELL", quantity, amountEur }),
  ];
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
