import { addDays } from "../../format/calendar";
import { groupBy } from "../../format/groupBy";
import { signedAmountEur } from "../engine";
import { isCorrection, isDividend, isMerger, isSecurityEntry, isSplit, isTrade } from "../families";
import { findCancelled } from "../reading/cancelledTrades";
import { isCounterEntry } from "../reading/counterEntries";
import { LONGEST_WAIT_DAYS } from "../reading/findExchanges";
import type { ToldSecurity } from "../reading/securityNames";
import { DAYS_TYPED_APART, dayOfEntry, daysApart } from "../reading/told";
import type { CorrectionEntry, ToldEntry } from "../records";
import { isRounding, sharesAfter } from "../sharesBefore";
import { type IsSameSecurity, isSameMoney } from "./importedRows";
import type { TypedTwice } from "./typedDecision";

/*
 * What the user enters as one kind of operation a broker may tell as another: a takeover looks like a sale,
 * and new shares like a purchase that cost nothing.
 */

/** Brokers take their time to book what happens without an order. */
const DAYS_OF_ACTIONS = 14;

interface Moved {
  /** Less than none went. Nothing where all went, however many there were. */
  quantity: number | undefined;
  amountEur: number;
}

function movedBy(entry: ToldSecurity): Moved | undefined {
  const amountEur = signedAmountEur(entry);
  if (isTrade(entry)) {
    const quantity = entry.type === "SELL" ? -entry.quantity : entry.quantity;
    // What they have cost is another question.
    return { quantity, amountEur: entry.isReceived ? 0 : amountEur };
  }
  if (isDividend(entry)) return { quantity: 0, amountEur };
  if (isMerger(entry)) return { quantity: entry.quantity, amountEur };
  if (!isCorrection(entry) || isCounterEntry(entry)) return undefined;
  return { quantity: (entry as CorrectionEntry).quantity ?? 0, amountEur };
}

/** Who types a number of shares may round it, and so do some brokers. */
export const isSameNumber = (typed: number, told: number) =>
  isRounding(told - typed, typed) || isRounding(told - typed, told);

const isOfOneKind = (typed: ToldEntry, row: ToldEntry) =>
  typed.type === row.type && !isMerger(typed) && !isCorrection(typed);

interface Comparison {
  isSame: IsSameSecurity;
  /** All that brokers have told of the accounts. */
  ofBroker: readonly ToldSecurity[];
}

/** Both may be real where the account held enough for both, as far as its brokers tell. */
function areBothHeld(
  quantity: number,
  row: ToldSecurity,
  { isSame, ofBroker }: Comparison,
): boolean {
  const before = ofBroker.filter(
    (entry) => dayOfEntry(entry) < dayOfEntry(row) && isSame(entry, row),
  );
  // One file may name a split that another one tells by the shares that came.
  const arrivals = before.filter((entry) => isMerger(entry) && (entry.quantity ?? 0) > 0);
  const isToldByShares = (entry: ToldSecurity) =>
    isSplit(entry) && arrivals.some((other) => daysApart(entry, other) <= DAYS_OF_ACTIONS);
  const counted = before.filter((entry) => !isToldByShares(entry));
  return sharesAfter(counted).quantity >= 2 * Math.abs(quantity);
}

function isSameEvent(typed: ToldSecurity, row: ToldSecurity, comparison: Comparison): boolean {
  const [ours, theirs] = [movedBy(typed), movedBy(row)];
  if (!ours || !theirs || isOfOneKind(typed, row) || !comparison.isSame(typed, row)) return false;
  const days = daysApart(typed, row);
  const isPaid = isSameMoney(ours.amountEur, theirs.amountEur);
  if (ours.quantity === 0 || theirs.quantity === 0) {
    if (ours.quantity !== theirs.quantity) return false;
    if (isMerger(typed) && isMerger(row)) return days <= LONGEST_WAIT_DAYS;
    return isPaid && ours.amountEur !== 0 && days <= DAYS_TYPED_APART;
  }
  const isNumbered = ours.quantity !== undefined && theirs.quantity !== undefined;
  const areShares = isNumbered
    ? isSameNumber(ours.quantity ?? 0, theirs.quantity ?? 0)
    : (ours.quantity ?? theirs.quantity ?? -1) < 0;
  if (!areShares) return false;
  const isFree = ours.amountEur === 0 && theirs.amountEur === 0;
  if (!isMerger(row) && !isFree) return isPaid && days <= DAYS_TYPED_APART;
  if (days > DAYS_OF_ACTIONS) return false;
  if (isMerger(typed)) return true;
  // Shares that went without money may have become others, and as many have gone elsewhere.
  const isUnpaid = isMerger(row) && theirs.amountEur === 0 && (theirs.quantity ?? 0) < 0;
  return isUnpaid ? !areBothHeld(theirs.quantity ?? 0, row, comparison) : isPaid;
}

/** Their cancellation stands in the same file, or in another one. Each security is looked through once. */
function takenBack({ isSame, ofBroker }: Comparison): ReadonlySet<ToldEntry> {
  const undone = new Set<ToldEntry>();
  let cancellations = ofBroker.filter(isCounterEntry);
  while (cancellations[0]) {
    const [cancellation] = cancellations;
    for (const pair of findCancelled(ofBroker.filter((entry) => isSame(entry, cancellation))))
      for (const entry of pair) undone.add(entry);
    cancellations = cancellations.filter((entry) => !isSame(entry, cancellation));
  }
  return undone;
}

/** Comparing each entry with all rows would take minutes. */
function createRowFinder(rows: readonly ToldSecurity[]) {
  const byDay = groupBy(rows, (row) => `${row.accountId}|${dayOfEntry(row)}`);
  return (typed: ToldSecurity): ToldSecurity[] => {
    const days = isMerger(typed) && typed.quantity === 0 ? LONGEST_WAIT_DAYS : DAYS_OF_ACTIONS;
    const first = addDays(dayOfEntry(typed), -days);
    return Array.from({ length: 2 * days + 1 }, (_, index) => addDays(first, index)).flatMap(
      (day) => byDay.get(`${typed.accountId}|${day}`) ?? [],
    );
  };
}

interface Compared {
  byHand: readonly ToldEntry[];
  rows: readonly ToldEntry[];
  /** All that brokers have told. */
  ofBroker: readonly ToldEntry[];
  isSame: IsSameSecurity;
  /** What was found already. Those that have found each other join `settled`. */
  twice: readonly TypedTwice[];
  settled: Set<ToldEntry>;
}

const actionOf = (entry: ToldEntry) =>
  isMerger(entry) ? entry.brokerCorporateActionId : undefined;

const isOfSecurity = (entry: ToldEntry): entry is ToldSecurity => isSecurityEntry(entry);

/** Finds the rows that tell in another form what the user had typed. */
export function findOtherForms(compared: Compared): TypedTwice[] {
  const { byHand, rows, ofBroker, isSame, twice, settled } = compared;
  const typedEntries = byHand.filter(isOfSecurity).filter((typed) => movedBy(typed));
  if (typedEntries.every((typed) => settled.has(typed))) return [];
  const comparison = { isSame, ofBroker: ofBroker.filter(isOfSecurity) };
  const undone = takenBack(comparison);
  const findRows = createRowFinder(rows.filter(isOfSecurity));
  const found: TypedTwice[] = [];
  const settle = (typed: ToldSecurity, row: ToldSecurity) => {
    if (settled.has(typed) || settled.has(row)) return;
    settled.add(typed).add(row);
    found.push({ typed, row });
  };
  const pairs = typedEntries.flatMap((typed) =>
    settled.has(typed) ? [] : findRows(typed).map((row) => ({ typed, row })),
  );
  // He may have typed what never was in the end. What the broker has left alone is the better guess.
  const doubtOf = ({ typed, row }: TypedTwice) =>
    daysApart(typed, row) + (undone.has(row) ? LONGEST_WAIT_DAYS : 0);
  const alike = pairs
    .filter(({ typed, row }) => !settled.has(row) && isSameEvent(typed, row, comparison))
    .sort((a, b) => doubtOf(a) - doubtOf(b));
  for (const { typed, row } of alike) settle(typed, row);

  // What came follows what went, under whatever name the user knows it.
  const went = groupBy([...twice, ...found], ({ row }) => actionOf(row));
  for (const { typed, row } of pairs) {
    const action = actionOf(row);
    const [ours = 0, theirs = 0] = [movedBy(typed)?.quantity, movedBy(row)?.quantity];
    if (!action || ours <= 0 || theirs <= 0) continue;
    const isOfOne = went.get(action)?.some((one) => {
      return (
        isSameNumber(ours, theirs) || (actionOf(typed) && actionOf(one.typed) === actionOf(typed))
      );
    });
    if (isOfOne) settle(typed, row);
  }
  return found;
}
