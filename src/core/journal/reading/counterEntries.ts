import { daysBetween } from "../../format/calendar";
import { compareText } from "../../format/text";
import {
  isCorrection,
  isDividend,
  isMerger,
  isSecurityEntry,
  isSplit,
  isTrade,
  type SecurityEntry,
} from "../families";
import type { CorrectionEntry, DividendEntry, JournalEntry, ToldEntry } from "../records";
import { amountOfRow } from "../taxRows";
import { asRead, dayOfEntry, isToldByBroker } from "./told";

/*
 * A broker takes an operation back by another row, perhaps in a later file. Both the import and the reading
 * of the journal ask here which row is meant.
 */

export const LONGEST_WAIT_DAYS = 60;
/** A dividend is corrected when the company has said what part of it was income. */
export const LONGEST_WAIT_FOR_DIVIDEND_DAYS = 400;

export type CounterEntry = SecurityEntry & (CorrectionEntry | DividendEntry);

/** Takes back a dividend, or an operation that moved shares. */
export function isCounterEntry(entry: JournalEntry): entry is CounterEntry {
  if (!isSecurityEntry(entry) || !isToldByBroker(entry)) return false;
  if (isDividend(entry)) return entry.amountLocal < 0;
  return isCorrection(entry) && entry.reason === "cancel" && Boolean(entry.quantity);
}

/** The user cancels an order. The form proposes that reason for everything: the money that came back tells. */
export const isCancelledByHand = (entry: JournalEntry): entry is CounterEntry =>
  isSecurityEntry(entry) &&
  isCorrection(entry) &&
  entry.reason === "cancel" &&
  !isToldByBroker(entry) &&
  Boolean(entry.quantity && entry.amountEur);

const toCents = (amount: number) => Math.round(amount * 100);
const isNothing = (amount: number) => toCents(amount) === 0;

/** The shares that an entry brought, or took where there are less than none. */
function sharesMovedBy(entry: SecurityEntry): number | undefined {
  if (isTrade(entry)) return entry.type === "SELL" ? -entry.quantity : entry.quantity;
  if (isSplit(entry)) return entry.addedShares ?? 0;
  const isFree = isCorrection(entry) && entry.reason !== "cancel";
  return isMerger(entry) || isFree ? (entry.quantity ?? 0) : undefined;
}

/** After tax, or before it where the tax isn't given back, or by rows of its own. */
function isOfSameDividend(counterEntry: DividendEntry, entry: DividendEntry) {
  const isGross = counterEntry.taxRows !== undefined || !counterEntry.withholdingTaxEur;
  return (
    entry.amountLocal > 0 &&
    (isNothing(amountOfRow(counterEntry) + amountOfRow(entry)) ||
      (isGross && isNothing(counterEntry.amountLocal + entry.amountLocal)))
  );
}

/** As it was paid: on another day the same dollars are other euros. */
const localOf = ({ amountEur = 0, fxRate = 1 }: { amountEur?: number; fxRate?: number }) =>
  amountEur / fxRate;

/** Whether it may mean that one, by the shares alone. Of a dividend it may take back a part. */
export function mayTakeBack(counterEntry: CounterEntry, entry: SecurityEntry): boolean {
  if (isDividend(counterEntry)) {
    return isDividend(entry) && entry.amountLocal >= -counterEntry.amountLocal;
  }
  if (isDividend(entry)) return false;
  return sharesMovedBy(entry) === -(counterEntry.quantity ?? 0);
}

/** For two entries of one security, each as the broker has told it. */
export function takesBack(counterEntry: CounterEntry, entry: JournalEntry): boolean {
  if (!isSecurityEntry(entry)) return false;
  const isOfDividend = isDividend(counterEntry);
  if (isOfDividend) {
    if (!isDividend(entry) || !isOfSameDividend(counterEntry, entry)) return false;
  } else {
    const { amountEur = 0 } = entry;
    // What the form has reckoned of a price and a rate may be rounded otherwise than at the broker's.
    const toleranceCents = isToldByBroker(counterEntry) ? 0 : 1;
    const isSameMoney =
      Math.abs(toCents(amountEur + counterEntry.amountEur)) <= toleranceCents ||
      isNothing(localOf(entry) + localOf(counterEntry));
    if (!mayTakeBack(counterEntry, entry) || !isSameMoney) return false;
  }
  const waited = daysBetween(dayOfEntry(entry), dayOfEntry(counterEntry));
  return (
    waited >= 0 && waited <= (isOfDividend ? LONGEST_WAIT_FOR_DIVIDEND_DAYS : LONGEST_WAIT_DAYS)
  );
}

/** A cancellation and its rebooking, which share the broker's reference, are a pair already. */
export const isRebooked = (counterEntry: CounterEntry, entries: readonly JournalEntry[]) =>
  isCorrection(counterEntry) &&
  counterEntry.brokerReference !== undefined &&
  entries.some(
    (other) =>
      other !== counterEntry &&
      isCorrection(other) &&
      other.brokerReference === counterEntry.brokerReference,
  );

/**
 * The row that each one takes back: of several equal ones that which the user has touched, else the last. What
 * the broker has booked anew since isn't meant, unless he has taken that back too.
 */
export function findTakenBack<Row extends ToldEntry>(
  entries: readonly Row[],
  touched: ReadonlySet<Row> = new Set(),
): Map<CounterEntry & Row, Row> {
  const counterEntries = entries
    .filter(
      (entry): entry is CounterEntry & Row => isCounterEntry(entry) || isCancelledByHand(entry),
    )
    .filter((entry) => !isRebooked(entry, entries))
    .toSorted((a, b) => compareText(dayOfEntry(a), dayOfEntry(b)));
  const rankOf = (row: Row) => `${touched.has(row) ? 1 : 0} ${dayOfEntry(row)}`;
  const candidates = new Map(
    counterEntries.map((counterEntry, index) => {
      const before = counterEntries.slice(0, index);
      const isBookedSince = (row: Row) => {
        const { timesTakenBack = 0 } = row;
        const ofDay = before.filter((one) => dayOfEntry(one) === dayOfEntry(row));
        return timesTakenBack > ofDay.filter((one) => takesBack(one, row)).length;
      };
      const rows = entries
        .filter((row) =>
          // The user means what he sees.
          isToldByBroker(counterEntry)
            ? takesBack(counterEntry, asRead(row)) && !isBookedSince(row)
            : takesBack(counterEntry, row),
        )
        .sort((a, b) => compareText(rankOf(b), rankOf(a)));
      return [counterEntry, rows] as const;
    }),
  );
  const takenBy = new Map<Row, CounterEntry & Row>();
  /** Where all are taken, another one may do with an older row. */
  const take = (counterEntry: CounterEntry & Row, asked: Set<Row>): boolean => {
    const rows = candidates.get(counterEntry) ?? [];
    const row =
      rows.find((one) => !takenBy.has(one)) ??
      rows.find((one) => {
        const other = takenBy.get(one);
        return other && !asked.has(one) && take(other, asked.add(one));
      });
    if (row) takenBy.set(row, counterEntry);
    return row !== undefined;
  };
  for (const counterEntry of counterEntries) take(counterEntry, new Set());
  return new Map(Array.from(takenBy, ([row, counterEntry]) => [counterEntry, row]));
}
