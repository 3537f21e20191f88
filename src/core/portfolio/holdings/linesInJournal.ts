import { positionAccountId, positionsOfAccount } from "../../accounts/rules";
import { changesShares, isSecurityEntry, isTrade, namedAs, wordsFor } from "../../journal/families";
import { sameSecurities } from "../../journal/reading/securityNames";
import { dayOfEntry, daysTold, isDayTold, isToldByBroker } from "../../journal/reading/told";
import type { JournalEntry, TradeEntry } from "../../journal/records";
import type { MarketSymbols } from "../../reference/securities";
import { hasShares, nameOfLine } from "../lines/lines";
import type { Position } from "../records";

/** A line as an entry of the journal would name it. */
export function asEntry(line: Position): TradeEntry {
  const { devise, asOf, createdAt } = line;
  return {
    id: "",
    type: "BUY",
    date: asOf ?? createdAt ?? "",
    accountId: positionAccountId(line),
    source: "manual",
    ...namedAs(nameOfLine(line)),
    deviseInstrument: devise,
    quantity: 1,
    priceLocal: 0,
    fxRate: 1,
    amountEur: 0,
  };
}

/** Those of the entries of whose shares others tell too. */
function entriesToldBy(
  others: Iterable<JournalEntry>,
  entries: readonly TradeEntry[],
  marketSymbols: MarketSymbols,
): ReadonlySet<TradeEntry> {
  const told = [...others].filter(isSecurityEntry).filter(changesShares);
  const isSame = sameSecurities([...told, ...entries], marketSymbols);
  // One of each name is enough: a journal may have thousands.
  const names = [...new Map(told.map((entry) => [wordsFor(entry), entry])).values()];
  return new Set(entries.filter((entry) => names.some((other) => isSame(entry, other))));
}

/** The lines of whose shares the journal tells operations: a list of positions says nothing new of them. */
export function linesToldByJournal(
  lines: readonly Position[],
  journal: Iterable<JournalEntry>,
  marketSymbols: MarketSymbols,
): ReadonlySet<Position> {
  const lineOf = new Map(lines.map((line) => [asEntry(line), line]));
  const told = entriesToldBy(journal, [...lineOf.keys()], marketSymbols);
  return new Set(Array.from(told, (entry) => lineOf.get(entry) as Position));
}

/** Shares that the user typed, and of which no broker's file tells. */
export interface SharesBesideFiles {
  name: string;
  /** Nothing for a purchase in the journal. */
  line?: Position | undefined;
}

/** Of purchases, those of the time that the files cover: of others they needn't tell. */
export function sharesBesideFiles(
  accountId: string,
  lines: readonly Position[],
  journal: Iterable<JournalEntry>,
  marketSymbols: MarketSymbols,
): SharesBesideFiles[] {
  const entries = [...journal].filter((entry) => entry.accountId === accountId);
  const days = daysTold(entries);
  const held = positionsOfAccount(lines, accountId).filter(hasShares);
  const lineOf = new Map(held.map((line) => [asEntry(line), line]));
  const purchases = entries
    .filter(isTrade)
    .filter((entry) => entry.type === "BUY" && !isToldByBroker(entry))
    .filter((entry) => isDayTold(days, dayOfEntry(entry)));
  const typed = [...lineOf.keys(), ...purchases];
  const told = entriesToldBy(entries.filter(isToldByBroker), typed, marketSymbols);
  return typed
    .filter((entry) => !told.has(entry))
    .map((entry) => ({ name: entry.instrumentName || entry.ticker, line: lineOf.get(entry) }));
}

/** Whether rows trade in a security that the account doesn't know by that name: it may be a typed line. */
export function tradeInUnknown(
  rows: readonly JournalEntry[],
  accountId: string,
  lines: readonly Position[],
  journal: Iterable<JournalEntry>,
  marketSymbols: MarketSymbols,
): boolean {
  const trades = rows.filter(isTrade);
  const known = [...positionsOfAccount(lines, accountId).map(asEntry), ...journal];
  return entriesToldBy(known, trades, marketSymbols).size < trades.length;
}

export function hasEntries(journal: ReadonlyMap<string, JournalEntry>, accountId: string): boolean {
  return [...journal.values()].some((entry) => entry.accountId === accountId);
}
