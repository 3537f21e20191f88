import { isinOf, type MarketSymbols } from "../reference/securities";
import type { ImportedRow } from "./earlierReadings";
import { cashEffectEur } from "./engine";
import { isCashMovement, isDividend, isSecurityEntry, isSplit, isTrade } from "./families";
import type { IsSameSecurity } from "./importedRows";
import { matchEarlierRows } from "./importMerge";
import { compareInstants } from "./order";
import { sameSecurities } from "./reading/securityNames";
import type { ToldEntry } from "./records";
import type { TypedDecision, TypedTwice } from "./typedDecision";

/** What a broker's file tells of what the user had typed by hand. */
export interface TypedOverlap extends Omit<TypedDecision, "choice"> {
  /** Close to rows of the file, but no match for one: an order filled in parts, for instance. */
  alike: { typed: ToldEntry; rows: ToldEntry[] }[];
}

type Journal = ReadonlyMap<string, ToldEntry>;

const DAY_MS = 86_400_000;
/** Between an operation and the day under which somebody types it. */
const DAYS_APART = 5;
/** A price is typed rounded, and an amount with or without its fee. */
const TOLERANCE = 0.01;
const QUANTITY_TOLERANCE = 1e-6;

const isCompared = (entry: ToldEntry) =>
  isTrade(entry) || isDividend(entry) || isSplit(entry) || isCashMovement(entry);

const dayOf = (instant: string) => Math.floor(Date.parse(instant) / DAY_MS);
const centsOf = (entry: ToldEntry) => Math.round(cashEffectEur(entry) * 100);

/** The days of its order, its booking and its settlement: a user may have typed any of them. */
function daysOf({ date, executionDate, valueDate }: ToldEntry): Set<number> {
  const instants = [date, executionDate, valueDate];
  return new Set(instants.flatMap((instant) => (instant ? [dayOf(instant)] : [])));
}

function isClose(a: number, b: number): boolean {
  return Math.abs(a - b) <= TOLERANCE * Math.max(Math.abs(a), Math.abs(b));
}

function hasSameFigures(typed: ToldEntry, row: ToldEntry): boolean {
  if (isTrade(typed) && isTrade(row)) {
    const isSameCurrency = typed.deviseInstrument === row.deviseInstrument;
    return (
      Math.abs(typed.quantity - row.quantity) < QUANTITY_TOLERANCE &&
      (row.isReceived ||
        (isSameCurrency && isClose(typed.priceLocal, row.priceLocal)) ||
        isClose(typed.amountEur, row.amountEur))
    );
  }
  if (isDividend(typed) && isDividend(row)) return isClose(typed.amountEur, row.amountEur);
  if (isSplit(typed) && isSplit(row)) {
    const [ours, theirs] = [typed.ratio, row.ratio];
    return !ours || !theirs || ours.from * theirs.to === ours.to * theirs.from;
  }
  return centsOf(typed) === centsOf(row);
}

type Sameness = "certain" | "unknown" | "none";

/** Two names that don't meet may be one security all the same, if one of them says little. */
function samenessOf(typed: ToldEntry, row: ToldEntry, isSame: IsSameSecurity): Sameness {
  if (isSame(typed, row)) return "certain";
  if (!isSecurityEntry(typed) || !isSecurityEntry(row)) return "none";
  if (isinOf(typed) && isinOf(row)) return "none";
  return typed.instrumentName && row.instrumentName ? "none" : "unknown";
}

interface Likeness extends TypedTwice {
  isMatch: boolean;
  /** The smaller, the better: each of two purchases of one day finds its own row. */
  doubt: number;
}

/** Nothing for two operations that have too little in common. */
function compare(typed: ToldEntry, row: ToldEntry, isSame: IsSameSecurity): Likeness | undefined {
  const isSameDay = daysOf(row).has(dayOf(typed.date));
  const isSameAmount = hasSameFigures(typed, row);
  if (!isSameDay && !isSameAmount) return undefined;
  const sameness = samenessOf(typed, row, isSame);
  if (sameness === "none") return undefined;
  const agreeing = [sameness !== "unknown", isSameDay, isSameAmount].filter(Boolean).length;
  if (agreeing < 2 || (isCashMovement(typed) && !isSameAmount)) return undefined;
  const [ours, theirs] = [cashEffectEur(typed), cashEffectEur(row)];
  const gap = Math.abs(ours - theirs) / (Math.abs(ours) + Math.abs(theirs) || 1);
  const isBookingDay = dayOf(row.date) === dayOf(typed.date);
  const doubt = (isBookingDay ? 0 : 2) + gap;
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
    for (let apart = -DAYS_APART; apart <= DAYS_APART; apart += 1) {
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
 * Finds what would count twice once the rows of a broker's file are in the journal. Rows that
 * an earlier import has brought are none of them, nor those that the user has deleted since. What he
 * typed in the place of one counts, and tells no other row.
 */
export function findTypedOverlap(
  journal: Journal,
  incoming: readonly ImportedRow[],
  marketSymbols: MarketSymbols = {},
  deleted: Journal = new Map(),
): TypedOverlap {
  const accounts = new Set(incoming.map(({ accountId }) => accountId));
  const byHand = [...journal.values()].filter(
    ({ source, accountId }) => source === "manual" && accounts.has(accountId),
  );
  if (byHand.length === 0) return { twice: [], deposits: [], alike: [] };

  const typedEntries = byHand.filter(isCompared);
  const all = deleted.size > 0 ? new Map([...deleted, ...journal]) : journal;
  const earlier = matchEarlierRows(all, incoming, marketSymbols);
  const isSame = sameSecurities([...byHand, ...deleted.values(), ...incoming], marketSymbols);
  const replaced = new Set<ToldEntry>(deleted.values());
  const rows = [...replaced, ...incoming.filter((row) => !earlier.has(row))];
  const findRows = createRowFinder(rows.filter(isCompared));
  const likenesses = typedEntries.flatMap((typed) =>
    [...findRows(typed)].flatMap((row) => compare(typed, row, isSame) ?? []),
  );

  const settled = new Set<ToldEntry>();
  const twice: TypedTwice[] = [];
  const matches = likenesses.filter(({ isMatch }) => isMatch).sort((a, b) => a.doubt - b.doubt);
  for (const { typed, row } of matches) {
    if (settled.has(typed) || settled.has(row)) continue;
    settled.add(typed).add(row);
    if (!replaced.has(row)) twice.push({ typed, row });
  }
  twice.sort((a, b) => compareInstants(b.typed.date, a.typed.date));
  const imported = [...journal.values()].filter(({ source }) => source === "broker_import");
  const unmatched = typedEntries.filter((typed) => !settled.has(typed));
  const deposits = findPaymentsOf(twice, unmatched, [...imported, ...incoming]);
  for (const deposit of deposits) settled.add(deposit);

  const alike = new Map<ToldEntry, ToldEntry[]>();
  for (const { typed, row } of likenesses) {
    const isSettled = [typed, row].some((entry) => settled.has(entry) || replaced.has(entry));
    if (!isSettled) addTo(alike, typed, row);
  }

  return {
    twice,
    deposits,
    alike: [...alike].map(([typed, rows]) => ({ typed, rows })),
  };
}
