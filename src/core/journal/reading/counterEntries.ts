import { addDays, daysBetween } from "../../format/calendar";
import { groupBy } from "../../format/groupBy";
import { nearAmounts } from "../../format/nearAmounts";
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

const longestWaitOf = (counterEntry: JournalEntry) =>
  isDividend(counterEntry) ? LONGEST_WAIT_FOR_DIVIDEND_DAYS : LONGEST_WAIT_DAYS;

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
  if (isDividend(counterEntry)) {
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
  return waited >= 0 && waited <= longestWaitOf(counterEntry);
}

/** Tells whether a cancellation has the broker's reference of its rebooking: these are a pair already. */
export function rebookedAmong(entries: readonly JournalEntry[]) {
  const byReference = groupBy(entries.filter(isCorrection), (entry) => entry.brokerReference);
  return (counterEntry: CounterEntry) => {
    const { brokerReference } = counterEntry;
    const ofOne = isCorrection(counterEntry) && brokerReference && byReference.get(brokerReference);
    return Boolean(ofOne && ofOne.length > 1);
  };
}

/** Those by which `takesBack` may know an entry: in EUR they are mostly one. */
const amountsOf = (entry: SecurityEntry) => [
  ...new Set(
    isDividend(entry)
      ? [amountOfRow(entry), entry.amountLocal]
      : [entry.amountEur ?? 0, localOf(entry)],
  ),
];

/** The rows that a counter-entry may mean, by their amounts and days. */
function rowsLike<Row extends ToldEntry>(entries: readonly Row[]) {
  const amounts = entries.flatMap((row) =>
    [...new Set([row, asRead(row)])]
      .filter(isSecurityEntry)
      .flatMap((form) => amountsOf(form).map((eur) => ({ row, eur, day: dayOfEntry(form) }))),
  );
  const ofMonths = Array.from(
    groupBy(amounts, ({ day }) => day.slice(0, 7)),
    ([month, ofMonth]) => ({ month, near: nearAmounts(ofMonth, ({ eur }) => eur, 0.02) }),
  );
  return (counterEntry: CounterEntry): Row[] => {
    const lastDay = dayOfEntry(counterEntry);
    const firstDay = addDays(lastDay, -longestWaitOf(counterEntry));
    const wanted = amountsOf(counterEntry);
    const found = ofMonths
      .filter(({ month }) => month >= firstDay.slice(0, 7) && month <= lastDay.slice(0, 7))
      .flatMap(({ near }) => wanted.flatMap((eur) => near(-eur)));
    return [...new Set(found.map(({ row }) => row))];
  };
}

/**
 * The row that each one takes back: of several equal ones that which the user has touched, else the last. What
 * the broker has booked anew since isn't meant, unless he has taken that back too.
 */
export function findTakenBack<Row extends ToldEntry>(
  entries: readonly Row[],
  touched: ReadonlySet<Row> = new Set(),
): Map<CounterEntry & Row, Row> {
  const isRebooked = rebookedAmong(entries);
  const counterEntries = entries
    .filter(
      (entry): entry is CounterEntry & Row => isCounterEntry(entry) || isCancelledByHand(entry),
    )
    .filter((entry) => !isRebooked(entry))
    .toSorted((a, b) => compareText(dayOfEntry(a), dayOfEntry(b)));
  if (counterEntries.length === 0) return new Map();
  const rowsMeantBy = rowsLike(entries);
  const rankOf = (row: Row) => `${touched.has(row) ? 1 : 0} ${dayOfEntry(row)}`;
  const likeliestFirst = entries.toSorted((a, b) => compareText(rankOf(b), rankOf(a)));
  const places = new Map(likeliestFirst.map((row, place) => [row, place]));
  const placeOf = (row: Row) => places.get(row) ?? 0;
  /** Those of each day that have had their turn. */
  const before = new Map<string, CounterEntry[]>();
  const isBookedSince = (row: Row) => {
    const { timesTakenBack = 0 } = row;
    if (timesTakenBack === 0) return false;
    const ofDay = before.get(dayOfEntry(row)) ?? [];
    return timesTakenBack > ofDay.filter((one) => takesBack(one, row)).length;
  };
  const candidates = new Map<CounterEntry, Row[]>();
  for (const counterEntry of counterEntries) {
    const rows = rowsMeantBy(counterEntry)
      .filter((row) =>
        // The user means what he sees.
        isToldByBroker(counterEntry)
          ? takesBack(counterEntry, asRead(row)) && !isBookedSince(row)
          : takesBack(counterEntry, row),
      )
      .sort((a, b) => placeOf(a) - placeOf(b));
    candidates.set(counterEntry, rows);
    const day = dayOfEntry(counterEntry);
    before.set(day, [...(before.get(day) ?? []), counterEntry]);
  }
  const takenBy = new Map<Row, CounterEntry & Row>();
  /** Where all are taken, another one may do with an older row, and so on: thousands may have to move on. */
  const take = (counterEntry: CounterEntry & Row) => {
    const asked = new Set<Row>();
    const way: { taker: CounterEntry & Row; row?: Row | undefined }[] = [{ taker: counterEntry }];
    for (let last = way.at(-1); last; last = way.at(-1)) {
      const rows = candidates.get(last.taker) ?? [];
      const free = rows.find((one) => !takenBy.has(one));
      last.row = free ?? rows.find((one) => !asked.has(one));
      if (free) {
        for (const { taker, row } of way) if (row) takenBy.set(row, taker);
        return;
      }
      const other = last.row && takenBy.get(last.row);
      if (last.row && other) {
        asked.add(last.row);
        way.push({ taker: other });
      } else way.pop();
    }
  };
  for (const counterEntry of counterEntries) take(counterEntry);
  return new Map(Array.from(takenBy, ([row, counterEntry]) => [counterEntry, row]));
}
