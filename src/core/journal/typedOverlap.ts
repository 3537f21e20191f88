import { ownValue } from "../format/ownValue";
import { isinOf, isSameSecurity, wordsOfName } from "../reference/sameSecurity";
import { cashEffectEur } from "./engine";
import {
  isCashMovement,
  isDividend,
  isSecurityEntry,
  isSplit,
  isTrade,
  securityOf,
} from "./families";
import { matchEarlierRows } from "./importMerge";
import { isOpening } from "./opening";
import { compareInstants } from "./order";
import type { Transaction } from "./records";
import type { TypedDecision, TypedTwice } from "./typedDecision";

/** What a broker's file tells of what the user had typed by hand. */
export interface TypedOverlap extends Omit<TypedDecision, "choice"> {
  /** Close to rows of the file, but no match for one: an order filled in parts, for instance. */
  alike: { typed: Transaction; rows: Transaction[] }[];
}

type Journal = ReadonlyMap<string, Transaction>;
type MarketSymbols = Readonly<Record<string, string>>;

const DAY_MS = 86_400_000;
/** Between an operation and the day under which somebody types it. */
const DAYS_APART = 5;
/** A price is typed rounded, and an amount with or without its fee. */
const TOLERANCE = 0.01;
const QUANTITY_TOLERANCE = 1e-6;

const isCompared = (entry: Transaction) =>
  isTrade(entry) || isDividend(entry) || isSplit(entry) || isCashMovement(entry);

const dayOf = (instant: string) => Math.floor(Date.parse(instant) / DAY_MS);
const centsOf = (entry: Transaction) => Math.round(cashEffectEur(entry) * 100);

/** The days of its order, its booking and its settlement: a user may have typed any of them. */
function daysOf({ date, executionDate, valueDate }: Transaction): Set<number> {
  const instants = [date, executionDate, valueDate];
  return new Set(instants.flatMap((instant) => (instant ? [dayOf(instant)] : [])));
}

function isClose(a: number, b: number): boolean {
  return Math.abs(a - b) <= TOLERANCE * Math.max(Math.abs(a), Math.abs(b));
}

function hasSameFigures(typed: Transaction, row: Transaction): boolean {
  if (isTrade(typed) && isTrade(row)) {
    const isSameCurrency = typed.deviseInstrument === row.deviseInstrument;
    return (
      Math.abs(typed.quantity - row.quantity) < QUANTITY_TOLERANCE &&
      ((isSameCurrency && isClose(typed.priceLocal, row.priceLocal)) ||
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

type Sameness = "certain" | "likely" | "unknown" | "none";

/**
 * Many files know a security by its ISIN or its name alone, and the user by its symbol: then
 * the names tell, if both have one.
 */
function samenessOf(typed: Transaction, row: Transaction, marketSymbols: MarketSymbols): Sameness {
  if (!isSecurityEntry(typed) || !isSecurityEntry(row)) return "certain";
  const [ours, theirs] = [securityOf(typed), securityOf(row)];
  const ticker = ownValue(marketSymbols, theirs.ticker) ?? theirs.ticker;
  if (isSameSecurity(ours, theirs) || isSameSecurity(ours, { ...theirs, ticker })) return "certain";
  if (isinOf(ours) && isinOf(theirs)) return "none";
  if (!typed.instrumentName || !row.instrumentName) return "unknown";
  const words = wordsOfName(row.instrumentName);
  return wordsOfName(typed.instrumentName).some((word) => words.includes(word)) ? "likely" : "none";
}

interface Likeness extends TypedTwice {
  isMatch: boolean;
  /** The smaller, the better: each of two purchases of one day finds its own row. */
  doubt: number;
}

/** Nothing for two operations that have too little in common. */
function compare(
  typed: Transaction,
  row: Transaction,
  marketSymbols: MarketSymbols,
): Likeness | undefined {
  const isSameDay = daysOf(row).has(dayOf(typed.date));
  const isSameAmount = hasSameFigures(typed, row);
  if (!isSameDay && !isSameAmount) return undefined;
  const sameness = samenessOf(typed, row, marketSymbols);
  if (sameness === "none") return undefined;
  const agreeing = [sameness !== "unknown", isSameDay, isSameAmount].filter(Boolean).length;
  if (agreeing < 2 || (isCashMovement(typed) && !isSameAmount)) return undefined;
  const [ours, theirs] = [cashEffectEur(typed), cashEffectEur(row)];
  const gap = Math.abs(ours - theirs) / (Math.abs(ours) + Math.abs(theirs) || 1);
  const isBookingDay = dayOf(row.date) === dayOf(typed.date);
  const doubt = (sameness === "certain" ? 0 : 4) + (isBookingDay ? 0 : 2) + gap;
  return { typed, row, isMatch: agreeing === 3, doubt };
}

function addTo<Key>(groups: Map<Key, Transaction[]>, key: Key, entry: Transaction): void {
  const group = groups.get(key);
  if (group) group.push(entry);
  else groups.set(key, [entry]);
}

/** Finds the rows of about one day; comparing each entry with all of them would take minutes. */
function createRowFinder(rows: readonly Transaction[]) {
  const byDay = new Map<string, Transaction[]>();
  const keyOf = ({ accountId, type }: Transaction, day: number) => `${accountId}|${type}|${day}`;
  for (const row of rows) {
    for (const day of daysOf(row)) addTo(byDay, keyOf(row, day), row);
  }
  return (typed: Transaction): Set<Transaction> => {
    const found = new Set<Transaction>();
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
  typedEntries: readonly Transaction[],
  ofBroker: readonly Transaction[],
): Transaction[] {
  const isDeposit = ({ type }: Transaction) => type === "CASH_DEPOSIT";
  const toldAccounts = new Set(ofBroker.filter(isDeposit).map(({ accountId }) => accountId));
  const keyOf = (entry: Transaction) =>
    `${entry.accountId}|${dayOf(entry.date)}|${Math.abs(centsOf(entry))}`;
  const matched = new Set(twice.map(({ typed }) => typed));
  const free = new Map<string, Transaction[]>();
  for (const entry of typedEntries) {
    if (isDeposit(entry) && !matched.has(entry)) addTo(free, keyOf(entry), entry);
  }
  return twice.flatMap(({ typed }) => {
    const isPaidFor = typed.type === "BUY" && toldAccounts.has(typed.accountId);
    return (isPaidFor && free.get(keyOf(typed))?.shift()) || [];
  });
}

/**
 * Finds what would count twice once the rows of a broker's file are in the journal. Rows that
 * an earlier import has brought are none of them.
 */
export function findTypedOverlap(
  journal: Journal,
  incoming: readonly Transaction[],
  marketSymbols: MarketSymbols = {},
): TypedOverlap {
  const accounts = new Set(incoming.map(({ accountId }) => accountId));
  const byHand = [...journal.values()].filter(
    ({ source, accountId }) => source === "manual" && accounts.has(accountId),
  );
  if (byHand.length === 0) return { twice: [], deposits: [], alike: [] };

  const typedEntries = byHand.filter((entry) => isCompared(entry) && !isOpening(entry));
  const earlier = matchEarlierRows(journal, incoming);
  const findRows = createRowFinder(incoming.filter((row) => !earlier.has(row) && isCompared(row)));
  const likenesses = typedEntries.flatMap((typed) =>
    [...findRows(typed)].flatMap((row) => compare(typed, row, marketSymbols) ?? []),
  );

  const settled = new Set<Transaction>();
  const twice: TypedTwice[] = [];
  const matches = likenesses.filter(({ isMatch }) => isMatch).sort((a, b) => a.doubt - b.doubt);
  for (const { typed, row } of matches) {
    if (settled.has(typed) || settled.has(row)) continue;
    settled.add(typed).add(row);
    twice.push({ typed, row });
  }
  twice.sort((a, b) => compareInstants(b.typed.date, a.typed.date));
  const imported = [...journal.values()].filter(({ source }) => source === "broker_import");
  const deposits = findPaymentsOf(twice, typedEntries, [...imported, ...incoming]);
  for (const deposit of deposits) settled.add(deposit);

  const alike = new Map<Transaction, Transaction[]>();
  for (const { typed, row } of likenesses) {
    if (!settled.has(typed) && !settled.has(row)) addTo(alike, typed, row);
  }

  return {
    twice,
    deposits,
    alike: [...alike].map(([typed, rows]) => ({ typed, rows })),
  };
}
