import type { MarketSymbols } from "../../reference/securities";
import { isMerger, isSecurityEntry, isSplit } from "../families";
import { sameSecurities } from "../reading/securityNames";
import type { ToldEntry } from "../records";
import { compareAll, type TypedOverlap } from "./compareTyped";
import type { ImportedRow } from "./earlierReadings";
import type { IsSameSecurity } from "./importedRows";
import { matchEarlierRows } from "./matchEarlierRows";
import { createTakeover, type TypedChoice } from "./typedDecision";

type Journal = ReadonlyMap<string, ToldEntry>;

const NONE: TypedOverlap = { twice: [], deposits: [], left: [], alike: [] };

/** A later file may say how many shares went. */
const isOfUnknownNumber = (entry: ToldEntry) => isMerger(entry) && entry.quantity === undefined;

const isByHand = ({ source }: ToldEntry) => source === "manual";
const isImported = ({ source }: ToldEntry) => source === "broker_import";

/**
 * Finds what would count twice once the rows of a broker's file are in the journal. Rows that
 * an earlier import has brought are none of them, nor those that the user has deleted since.
 */
export function findTypedOverlap(
  journal: Journal,
  incoming: readonly ImportedRow[],
  marketSymbols: MarketSymbols = {},
  deleted: Journal = new Map(),
  saidSame: readonly string[] = [],
): TypedOverlap {
  const accounts = new Set(incoming.map(({ accountId }) => accountId));
  const known = [...journal.values()].filter(({ accountId }) => accounts.has(accountId));
  const byHand = known.filter(isByHand);
  if (byHand.length === 0) return NONE;
  const all = deleted.size > 0 ? new Map([...deleted, ...journal]) : journal;
  const earlier = matchEarlierRows(all, incoming, marketSymbols);
  const rows = incoming.filter((row) => {
    const stored = earlier.get(row);
    return !stored || (isOfUnknownNumber(stored) && !isOfUnknownNumber(row));
  });
  // Each row once: shares that two files tell would look like enough for two sales.
  const replaced = new Set(rows.map((row) => earlier.get(row)));
  const ofBroker = [...known.filter((one) => isImported(one) && !replaced.has(one)), ...rows];
  const gone = new Set(deleted.values());
  const isSame = sameSecurities([...known, ...gone, ...incoming], marketSymbols);
  return compareAll(byHand, rows, ofBroker, isSame, gone, saidSame);
}

/** The journal with what names are known by. */
interface NamedJournal {
  transactions: Journal;
  marketSymbols: MarketSymbols;
}

/**
 * The rows of brokers that tell already what the user is about to enter. Splits are none of them: whoever
 * tells one, it counts once.
 */
export function findToldAlready(
  entered: readonly ToldEntry[],
  { transactions, marketSymbols }: NamedJournal,
): ToldEntry[] {
  const accounts = new Set(entered.map(({ accountId }) => accountId));
  const ofBroker = [...transactions.values()].filter(
    (entry) => isImported(entry) && accounts.has(entry.accountId),
  );
  const byHand = entered.filter((entry) => !isSplit(entry));
  // This is asked with each key that he presses, and names take their time.
  if (compareAll(byHand, ofBroker, [], () => true).twice.length === 0) return [];
  const isSame = sameSecurities([...ofBroker, ...byHand], marketSymbols);
  return compareAll(byHand, ofBroker, ofBroker, isSame).twice.map(({ row }) => row);
}

/** The user has given it another name at most: it is still the broker's. */
function hasToldFigures({ userEdited, asRead }: ToldEntry): boolean {
  const changed = Object.keys(asRead ?? {});
  return (
    !userEdited || (changed.length > 0 && changed.every((field) => /^(ticker|isin)$/.test(field)))
  );
}

/** Those that may be the same as one that was typed: of its kind and day, and as the broker told them. */
function rowsOfDays(byHand: readonly ToldEntry[], ofBroker: readonly ToldEntry[]): ToldEntry[] {
  const keyOf = ({ accountId, type }: ToldEntry, instant: string) =>
    `${accountId}|${type}|${instant.slice(0, 10)}`;
  const typed = new Set(byHand.filter(isSecurityEntry).map((entry) => keyOf(entry, entry.date)));
  return ofBroker.filter((row) => {
    const { date, executionDate, valueDate } = row;
    const instants = [date, executionDate, valueDate];
    return (
      hasToldFigures(row) && instants.some((instant) => instant && typed.has(keyOf(row, instant)))
    );
  });
}

/**
 * What was typed under one name and told by a file under another, once the two are known to be one security.
 * What they were known to share before, the user has judged already.
 */
export function findNewlyTwice(
  before: NamedJournal,
  { transactions, marketSymbols }: NamedJournal,
): TypedOverlap {
  const entries = [...transactions.values()];
  const byHand = entries.filter(isByHand);
  const ofBroker = entries.filter(isImported);
  const rows = rowsOfDays(byHand, ofBroker);
  // The names of a long journal take their time: few operations are so much alike that they matter.
  if (compareAll(byHand, rows, [], () => true).twice.length === 0) return NONE;
  const known = before.transactions;
  const wasSame = sameSecurities(known.values(), before.marketSymbols);
  const isSame = sameSecurities(entries, marketSymbols);
  const isNews: IsSameSecurity = (typed, row) => {
    const [one, other] = [known.get(typed.id), known.get(row.id)];
    return one !== undefined && other !== undefined && !wasSame(one, other) && isSame(typed, row);
  };
  return compareAll(byHand, rows, ofBroker, isNews);
}

/** The journal with each of them once, or twice where the user says that they are two. */
export function withOverlapDecided(
  transactions: Journal,
  overlap: TypedOverlap,
  choice: TypedChoice,
): Journal {
  if (overlap.twice.length === 0 || choice === "both") return transactions;
  const { takeOver, removedIds, left } = createTakeover(transactions, { ...overlap, choice });
  const once = new Map(transactions);
  for (const { row } of overlap.twice) once.set(row.id, takeOver(row));
  for (const id of removedIds) once.delete(id);
  for (const entry of left) once.set(entry.id, entry);
  return once;
}

/** Counts it once, with the figures that the user typed. */
export const withTypedOnce = (before: NamedJournal, after: NamedJournal): Journal =>
  withOverlapDecided(after.transactions, findNewlyTwice(before, after), "typed");
