import { isDividend, isMerger, isSplit } from "../families";
import type { JournalEntry, ToldEntry } from "../records";
import { amountOfRow } from "../taxRows";

const HALF_DAY_MS = 12 * 3_600_000;

type ComparedField = "ticker" | "isin" | "quantity" | "amountEur";

export function fieldOf(entry: JournalEntry, name: ComparedField): unknown {
  if (name === "quantity" && isSplit(entry)) return entry.addedShares;
  return (entry as Partial<Record<ComparedField, unknown>>)[name];
}

export function centsOf(entry: JournalEntry): number | undefined {
  if (isDividend(entry)) return Math.round(amountOfRow(entry) * 100);
  // Shares that became others are told by their number alone.
  const isOfShares =
    (isMerger(entry) || isSplit(entry)) && fieldOf(entry, "quantity") !== undefined;
  const amountEur = fieldOf(entry, "amountEur") ?? (isOfShares ? 0 : undefined);
  return typeof amountEur === "number" ? Math.round(amountEur * 100) : undefined;
}

/** Many files have no time. */
const isDayAlone = ({ date }: JournalEntry) => /^.{10}($|T00:00:00)/.test(date);

export function isWithinHalfADay(a: JournalEntry, b: JournalEntry): boolean {
  const isOneDay = a.date.slice(0, 10) === b.date.slice(0, 10);
  if (isOneDay && (isDayAlone(a) || isDayAlone(b))) return true;
  const distance = Math.abs(Date.parse(a.date) - Date.parse(b.date));
  return distance < HALF_DAY_MS; // not when a date can't be read
}

/** As `sameSecurities` tells it: whether two entries are about one security, by whatever names. */
export type IsSameSecurity = (a: JournalEntry, b: JournalEntry) => boolean;

/** A tax that is charged on another day belongs to the same dividend, and is another one. */
export function isExecutedApart(a: ToldEntry, b: ToldEntry): boolean {
  const [one, other] = [a, b].map(({ executionDate, asRead }) => !asRead?.date && executionDate);
  return Boolean(one && other && one.slice(0, 10) !== other.slice(0, 10));
}

/** The same operation of the broker, read from two files. */
export function isSameImportedRow(
  a: JournalEntry,
  b: JournalEntry,
  isSameSecurity: IsSameSecurity,
): boolean {
  return (
    a.type === b.type &&
    a.accountId === b.accountId &&
    isWithinHalfADay(a, b) &&
    !isExecutedApart(a, b) &&
    centsOf(a) !== undefined &&
    centsOf(a) === centsOf(b) &&
    isSameSecurity(a, b) &&
    fieldOf(a, "quantity") === fieldOf(b, "quantity")
  );
}

const MONEY_TOLERANCE = 0.01;

/** Who types an amount may round it, or take another exchange rate. */
export const isSameMoney = (one: number, other: number) =>
  Math.abs(one - other) <= MONEY_TOLERANCE * Math.max(Math.abs(one), Math.abs(other));
