import { positionAccountId } from "../accounts/rules";
import {
  changesShares,
  isSecurityEntry,
  type SecurityEntry,
  securityOf,
} from "../journal/families";
import { sameSecurities } from "../journal/reading/securityNames";
import type { JournalEntry, TradeEntry } from "../journal/records";
import type { MarketSymbols } from "../reference/securities";
import type { Position } from "./records";

/** A line as an entry of the journal would name it. */
export function asEntry(line: Position): TradeEntry {
  const { ticker, isin, nom, devise, isListed, asOf, createdAt } = line;
  return {
    id: "",
    type: "BUY",
    date: asOf ?? createdAt ?? "",
    accountId: positionAccountId(line),
    source: "manual",
    ticker,
    ...(isin && { isin }),
    instrumentName: nom,
    ...(isListed && { isListed }),
    deviseInstrument: devise,
    quantity: 0,
    priceLocal: 0,
    fxRate: 1,
    amountEur: 0,
  };
}

const nameOf = (entry: SecurityEntry) =>
  [entry.accountId, ...Object.values(securityOf(entry))].join("\n");

/** The lines of whose shares the journal tells operations: a list of positions says nothing new of them. */
export function linesToldByJournal(
  lines: readonly Position[],
  journal: Iterable<JournalEntry>,
  marketSymbols: MarketSymbols,
): ReadonlySet<Position> {
  const told = [...journal].filter(isSecurityEntry).filter(changesShares);
  const named = lines.map((line) => ({ line, entry: asEntry(line) }));
  const isSame = sameSecurities([...told, ...named.map(({ entry }) => entry)], marketSymbols);
  // One of each name is enough: a journal may have thousands.
  const names = [...new Map(told.map((entry) => [nameOf(entry), entry])).values()];
  const isTold = (entry: JournalEntry) => names.some((other) => isSame(entry, other));
  return new Set(named.filter(({ entry }) => isTold(entry)).map(({ line }) => line));
}

export function hasEntries(journal: ReadonlyMap<string, JournalEntry>, accountId: string): boolean {
  return [...journal.values()].some((entry) => entry.accountId === accountId);
}
