/*
 * Gives the rows about to enter an account the tickers under which that account already knows
 * their securities. `accountTickers` gathers the known names per account from journal and lines,
 * lets `findKnown` match each security of the rows against them, and notes the differing tickers
 * in a map. It returns a function that renames one entry by that map, so matching is done once,
 * before any entry is renamed.
 */
import { positionAccountId } from "../accounts/rules";
import { ownValue } from "../format/ownValue";
import { withoutAccents } from "../format/text";
import { isSecurityEntry, type SecurityEntry, securityOf } from "../journal/families";
import type { Transaction } from "../journal/records";
import { securityKey } from "../journal/securityKey";
import { isinOf, isSameSecurity, type NamedSecurity, wordsOfName } from "../reference/sameSecurity";
import { isIsin, isQuotableTicker } from "../reference/tickerKinds";
import type { MarketSymbols } from "../valuation/lineMatching";
import type { Position } from "./records";

/** A security as somebody names it in an account: the journal, a line kept by hand or a file. */
interface Named extends NamedSecurity {
  name: string;
  brokerTicker?: string | undefined;
}

interface Account {
  journal: readonly Transaction[];
  lines: readonly Position[];
  marketSymbols: MarketSymbols;
}

const namedBy = (entry: SecurityEntry): Named => ({
  ...securityOf(entry),
  name: ("instrumentName" in entry && entry.instrumentName) || "",
  brokerTicker: entry.brokerTicker,
});

/**
 * "L'Oréal" becomes "loreal", so a ticker made of a name is recognized whatever its accents, case
 * or punctuation.
 */
const lettersOf = (text: string) =>
  withoutAccents(text)
    .toLowerCase()
    .replace(/[^a-z0-9]/g, "");

/** Some files know a security by its ISIN or its name alone, and make its ticker of that. */
const isWithoutSymbol = ({ ticker, name }: Named) =>
  isIsin(ticker) || (name !== "" && lettersOf(ticker) === lettersOf(name));

/** "L'Oréal" and "L'Oréal S.A." */
function isOneName(one: string, other: string): boolean {
  // Shorter name first: each of its words must be in the longer one. A name without words matches
  // nothing, though `every` would accept it.
  const [fewer = [], more = []] = [wordsOfName(one), wordsOfName(other)].sort(
    (a, b) => a.length - b.length,
  );
  return fewer.length > 0 && fewer.every((word) => more.includes(word));
}

/** "TTE" is another share than "TTE.PA" for the market. */
const isVaguer = (ticker: string, other: string) => other.startsWith(`${ticker}.`);

function findKnown(
  told: Named,
  known: readonly Named[],
  marketSymbols: MarketSymbols,
): Named | undefined {
  const symbolOf = ({ ticker }: Named) => ownValue(marketSymbols, ticker) ?? ticker;
  const isin = isinOf(told);
  // Each test goes through all known securities before the next, weaker one is tried, so an exact
  // ticker wins over a shared ISIN wherever it stands in the list.
  const alike =
    known.find(({ ticker, brokerTicker }) => [ticker, brokerTicker].includes(told.ticker)) ??
    known.find((other) => isin !== undefined && isinOf(other) === isin) ??
    known.find((other) => symbolOf(other) === symbolOf(told)) ??
    known.find((other) => isSameSecurity(other, told));
  // Names are compared only for a security without a symbol of its own, and for which
  // `marketSymbols` has no other one.
  if (alike || !isWithoutSymbol(told) || symbolOf(told) !== told.ticker) return alike;
  const ofName = known.filter(
    (other) => isQuotableTicker(other.ticker, undefined) && isOneName(other.name, told.name),
  );
  // Two candidates would make it a guess, so neither is taken.
  return ofName.length === 1 ? ofName[0] : undefined;
}

/**
 * Under two tickers a security would count as two, and a sale would find no shares: the rows
 * take the one under which the account knows it already.
 */
export function accountTickers(
  rows: readonly Transaction[],
  { journal, lines, marketSymbols }: Account,
): <Entry extends Transaction>(entry: Entry) => Entry {
  const tickers = new Map<string, string>();
  for (const accountId of new Set(rows.map((row) => row.accountId))) {
    const securitiesIn = (entries: readonly Transaction[]) => {
      const found = new Map<string, Named>();
      for (const entry of entries) {
        if (entry.accountId !== accountId || !isSecurityEntry(entry)) continue;
        // The first entry of a ticker sets the rest; later ones only fill in a missing ISIN or
        // name.
        const { isin, name, ...other } = found.get(entry.ticker) ?? namedBy(entry);
        const named = namedBy(entry);
        found.set(entry.ticker, { ...other, isin: isin ?? named.isin, name: name || named.name });
      }
      return [...found.values()];
    };
    const known: Named[] = [
      ...securitiesIn(journal),
      ...lines
        .filter((line) => positionAccountId(line) === accountId)
        .map(({ ticker, isin, devise, nom }) => ({ ticker, isin, devise, name: nom })),
    ];
    for (const told of securitiesIn(rows)) {
      const same = findKnown(told, known, marketSymbols);
      // Added to the known ones, so that a later security of the same rows can match it.
      if (!same) known.push(told);
      else if (isVaguer(same.ticker, told.ticker)) {
        // Here the known ticker gives way: with "TTE" known and "TTE.PA" told, entries under "TTE"
        // are renamed and those under "TTE.PA" stay.
        tickers.set(securityKey(accountId, same.ticker), told.ticker);
      } else if (same.ticker !== told.ticker) {
        tickers.set(securityKey(accountId, told.ticker), same.ticker);
      }
    }
  }
  return (entry) => {
    const ticker =
      isSecurityEntry(entry) && tickers.get(securityKey(entry.accountId, entry.ticker));
    if (!ticker || !isSecurityEntry(entry)) return entry;
    const isin = isinOf(entry);
    // The former ticker is kept as `brokerTicker`, by which `findKnown` recognizes it next time.
    return { ...entry, ticker, brokerTicker: entry.ticker, ...(isin && { isin }) };
  };
}
