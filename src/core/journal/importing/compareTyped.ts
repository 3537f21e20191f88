import { hasOtherIsin } from "../../reference/securities";
import { signedAmountEur } from "../engine";
import {
  isCashMovement,
  isDividend,
  isForeignCash,
  isMerger,
  isSecurityEntry,
  isSplit,
  isTrade,
} from "../families";
import { compareInstants } from "../order";
import { mayBeOneSplit } from "../reading/repeatedSplits";
import { DAYS_TYPED_APART } from "../reading/told";
import type { ToldEntry } from "../records";
import { type IsSameSecurity, isSameMoney } from "./importedRows";
import { findOtherForms, isSameNumber } from "./otherForms";
import type { TypedDecision, TypedTwice } from "./typedDecision";
import { leftOf, partsOf } from "./typedParts";

/** What a broker's file tells of what the user had typed by hand. */
export interface TypedOverlap extends Omit<TypedDecision, "choice"> {
  /** Close to rows of the file, but no match for one: an order filled in parts, for instance. */
  alike: { typed: ToldEntry; rows: ToldEntry[] }[];
}

const DAY_MS = 86_400_000;

const isCompared = (entry: ToldEntry) =>
  isTrade(entry) || isDividend(entry) || isSplit(entry) || isMerger(entry) || isCashMovement(entry);

const dayOf = (instant: string) => Math.floor(Date.parse(instant) / DAY_MS);
const centsOf = (entry: ToldEntry) => Math.round(signedAmountEur(entry) * 100);

/** The days of its order, its booking and its settlement: a user may have typed any of them. */
function daysOf({ date, executionDate, valueDate }: ToldEntry): Set<number> {
  const instants = [date, executionDate, valueDate];
  return new Set(instants.flatMap((instant) => (instant ? [dayOf(instant)] : [])));
}

function hasSameFigures(typed: ToldEntry, row: ToldEntry): boolean {
  if (isTrade(typed) && isTrade(row)) {
    const isSameCurrency = typed.deviseInstrument === row.deviseInstrument;
    return (
      isSameNumber(typed.quantity, row.quantity) &&
      (row.isReceived ||
        (isSameCurrency && isSameMoney(typed.priceLocal, row.priceLocal)) ||
        isSameMoney(typed.amountEur, row.amountEur))
    );
  }
  if (isDividend(typed) && isDividend(row)) return isSameMoney(typed.amountEur, row.amountEur);
  if (isSplit(typed) && isSplit(row)) {
    const [ours, theirs] = [typed.ratio, row.ratio];
    return !ours || !theirs || ours.from * theirs.to === ours.to * theirs.from;
  }
  // All that went, as the user enters it, are as many as the broker says. The money may come apart.
  if (isMerger(typed) && isMerger(row)) {
    const isOneWay = Math.sign(typed.quantity ?? -1) === Math.sign(row.quantity ?? -1);
    return isOneWay && (!typed.quantity || !row.quantity || typed.quantity === row.quantity);
  }
  return isForeignCash(row)
    ? isSameMoney(signedAmountEur(typed), signedAmountEur(row))
    : centsOf(typed) === centsOf(row);
}

/** Whoever types a foreign payment in euros takes a rate of his own, which lies no further from the market's. */
const LARGEST_RATE_GAP = 0.05;

/** A savings plan buys for a round sum, some days after it was paid: no two purchases are of so many shares. */
const isOfSavings = (row: ToldEntry) => isTrade(row) && !Number.isInteger(row.quantity);

type Sameness = "certain" | "unknown" | "none";

/** Two names that don't meet may be one security all the same, if one of them says little. */
function samenessOf(typed: ToldEntry, row: ToldEntry, isSame: IsSameSecurity): Sameness {
  if (isSame(typed, row)) return "certain";
  if (!isSecurityEntry(typed) || !isSecurityEntry(row)) return "none";
  if (hasOtherIsin(typed, row)) return "none";
  return typed.instrumentName && row.instrumentName ? "none" : "unknown";
}

interface Likeness extends TypedTwice {
  isMatch: boolean;
  /** The smaller, the better: each of two purchases of one day finds its own row. */
  doubt: number;
}

/** Nothing for two operations that have too little in common. */
function compare(typed: ToldEntry, row: ToldEntry, isSame: IsSameSecurity): Likeness | undefined {
  const isSameAmount = hasSameFigures(typed, row);
  const isSameDay = daysOf(row).has(dayOf(typed.date)) || (isSameAmount && isOfSavings(row));
  if (!isSameDay && !isSameAmount) return undefined;
  const sameness = samenessOf(typed, row, isSame);
  if (sameness === "none") return undefined;
  // Each teller has a day of his own for a split: the journal's reading counts it once.
  const isSplitTwice = isSplit(typed) && isSplit(row) && mayBeOneSplit(typed, row);
  if (isSplitTwice && !isSameDay && sameness === "certain") return undefined;
  const agreeing = [sameness !== "unknown", isSameDay, isSameAmount].filter(Boolean).length;
  const [ours, theirs] = [signedAmountEur(typed), signedAmountEur(row)];
  const gap = Math.abs(ours - theirs) / (Math.abs(ours) + Math.abs(theirs) || 1);
  const mayBeAnotherRate = isForeignCash(row) && 2 * gap <= LARGEST_RATE_GAP;
  if (agreeing < 2 || (isCashMovement(typed) && !isSameAmount && !mayBeAnotherRate)) {
    return undefined;
  }
  const isBookingDay = dayOf(row.date) === dayOf(typed.date);
  const apart = Math.abs(dayOf(row.date) - dayOf(typed.date));
  const doubt = (isBookingDay ? 0 : 1 + apart) + gap;
  return { typed, row, isMatch: agreeing === 3, doubt };
}

function addTo<Key>(groups: Map<Key, ToldEntry[]>, key: Key, entry: ToldEntry): void {
  const group = groups.get(key);
  if (group) group.push(entry);
  else groups.set(key, [entry]);
}

/** Finds the rows of about one day; comparing each entry with all of them would take minutes. */
function createRowFinder(rows: readonly ToldEntry[]) {
  const byDay = new Map<string, ToldEntry[]>();
  const keyOf = ({ accountId, type }: ToldEntry, day: number) => `${accountId}|${type}|${day}`;
  for (const row of rows) {
    for (const day of daysOf(row)) addTo(byDay, keyOf(row, day), row);
  }
  return (typed: ToldEntry): Set<ToldEntry> => {
    const found = new Set<ToldEntry>();
    for (let apart = -DAYS_TYPED_APART; apart <= DAYS_TYPED_APART; apart += 1) {
      const ofDay = byDay.get(keyOf(typed, dayOf(typed.date) + apart)) ?? [];
      for (const row of ofDay) found.add(row);
    }
    return found;
  };
}

/**
 * The deposits that were entered in one go with purchases, one for each. The broker's files
 * tell what was really paid in, unless they list trades alone.
 */
function findPaymentsOf(
  twice: readonly TypedTwice[],
  unmatched: readonly ToldEntry[],
  ofBroker: readonly ToldEntry[],
): ToldEntry[] {
  const isDeposit = ({ type }: ToldEntry) => type === "CASH_DEPOSIT";
  const toldAccounts = new Set(ofBroker.filter(isDeposit).map(({ accountId }) => accountId));
  const keyOf = (entry: ToldEntry) =>
    `${entry.accountId}|${dayOf(entry.date)}|${Math.abs(centsOf(entry))}`;
  const free = new Map<string, ToldEntry[]>();
  for (const entry of unmatched.filter(isDeposit)) addTo(free, keyOf(entry), entry);
  return twice.flatMap(({ typed, row }) => {
    const isFree = isTrade(row) && row.isReceived;
    const isPaidFor = typed.type === "BUY" && (isFree || toldAccounts.has(typed.accountId));
    return (isPaidFor && free.get(keyOf(typed))?.shift()) || [];
  });
}

/**
 * `rows` are those that may tell what was typed; all that brokers told says how it was paid for. What
 * was typed in the place of a row that the user had deleted tells no other. `saidSame` are the ids of those
 * of which he says that they are what a row alike tells.
 */
export function compareAll(
  byHand: readonly ToldEntry[],
  rows: readonly ToldEntry[],
  ofBroker: readonly ToldEntry[],
  isSame: IsSameSecurity,
  deleted: ReadonlySet<ToldEntry> = new Set(),
  saidSame: readonly string[] = [],
): TypedOverlap {
  const parts = byHand.flatMap(partsOf);
  const typedEntries = parts.filter(isCompared);
  const findRows = createRowFinder([...deleted, ...rows].filter(isCompared));
  const likenesses = typedEntries.flatMap((typed) =>
    [...findRows(typed)].flatMap((row) => compare(typed, row, isSame) ?? []),
  );

  const settled = new Set<ToldEntry>();
  const twice: TypedTwice[] = [];
  const settle = (matches: readonly Likeness[]) => {
    for (const { typed, row } of matches.toSorted((a, b) => a.doubt - b.doubt)) {
      if (settled.has(typed) || settled.has(row)) continue;
      settled.add(typed).add(row);
      if (!deleted.has(row)) twice.push({ typed, row });
    }
  };
  settle(likenesses.filter(({ isMatch }) => isMatch));
  const all = { byHand: parts, rows: [...deleted, ...rows], ofBroker, isSame, settled, twice };
  twice.push(...findOtherForms(all).filter(({ row }) => !deleted.has(row)));
  settle(likenesses.filter(({ typed, row }) => saidSame.includes(typed.id) && !deleted.has(row)));
  twice.sort((a, b) => compareInstants(b.typed.date, a.typed.date));
  const unmatched = typedEntries.filter((typed) => !settled.has(typed));
  const deposits = findPaymentsOf(twice, unmatched, ofBroker);
  for (const deposit of deposits) settled.add(deposit);

  const alike = new Map<ToldEntry, ToldEntry[]>();
  for (const { typed, row } of likenesses) {
    const isSettled = [typed, row].some((entry) => settled.has(entry) || deleted.has(entry));
    if (!isSettled) addTo(alike, typed, row);
  }

  return {
    twice,
    deposits,
    left: leftOf(twice, parts, ofBroker, isSame),
    alike: [...alike].map(([typed, rows]) => ({ typed, rows })),
  };
}
