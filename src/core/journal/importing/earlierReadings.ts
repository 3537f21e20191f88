import { isCorrection, isDividend, isTrade } from "../families";
import type { JournalEntry, ToldEntry } from "../records";
import { fieldOf, type IsSameSecurity, isExecutedApart, isWithinHalfADay } from "./importedRows";

/** An entry as a file brings it. */
export type ImportedRow = JournalEntry & {
  /** No other row of the broker's has its reference. The journal never keeps it. */
  isReferenceItsOwn?: boolean;
};

const toCents = (amount: number) => Math.round(amount * 100);
const withFields = (row: ToldEntry, fields: object) => ({ ...row, ...fields }) as ToldEntry;

/**
 * How the first importers told a row: without the fee of a trade, and interest that was charged as some that
 * was paid. A tax on a purchase was a fee, capital paid back a dividend, and what takes a trade back another one.
 */
function firstReadingsOf(row: ToldEntry): ToldEntry[] {
  if (isTrade(row) && row.feeEur) {
    return [withFields(row, { amountEur: row.amountEur + row.feeEur })];
  }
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

const readingsOf = (row: ToldEntry): ToldEntry[] => [row, ...firstReadingsOf(row)];

/**
 * In euros, and as the file has them: another import may know another rate of that day, and the first ones
 * took dollars for euros.
 */
function amountsInCents(entry: ToldEntry): number[] {
  const { amountEur, fxRate = 1 } = entry as { amountEur?: number; fxRate?: number };
  if (amountEur === undefined) return [];
  const amounts = [amountEur, amountEur / fxRate];
  if (isDividend(entry)) amounts.push(entry.amountLocal ?? amountEur);
  return amounts.map(toCents);
}

export const amountsOfReadings = (row: ToldEntry): number[] => [
  ...new Set(readingsOf(row).flatMap(amountsInCents)),
];

/** Whether a stored entry tells the row in another way. */
export function isEarlierReading(
  stored: ToldEntry,
  row: ToldEntry,
  isSameSecurity: IsSameSecurity,
): boolean {
  if (!isWithinHalfADay(stored, row) || isExecutedApart(stored, row)) return false;
  const amounts = amountsInCents(stored);
  return readingsOf(row).some(
    (reading) =>
      reading.type === stored.type &&
      isSameSecurity(reading, stored) &&
      fieldOf(reading, "quantity") === fieldOf(stored, "quantity") &&
      amountsInCents(reading).some((amount) => amounts.includes(amount)),
  );
}

/**
 * Whether it has the figures that the first importers took from the file, who knew no exchange rate. Whoever
 * has edited it since, and left them, has written a note: he hasn't confirmed them.
 */
export function isAsFirstRead(stored: ToldEntry, row: ToldEntry): boolean {
  const { amountEur = 0, fxRate = 1 } = stored as { amountEur?: number; fxRate?: number };
  const isAmountOfFile = amountsOfReadings(row).includes(toCents(amountEur));
  return (
    !stored.asRead && fxRate === 1 && isAmountOfFile && isEarlierReading(stored, row, () => true)
  );
}
