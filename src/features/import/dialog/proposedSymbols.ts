import { runPool } from "../../../core/format/async";
import { ownValue } from "../../../core/format/ownValue";
import { withoutAccents } from "../../../core/format/text";
import { isSecurityEntry } from "../../../core/journal/families";
import { searchTickers } from "../../../core/market/marketData";
import type { SearchResult } from "../../../core/market/records";
import type { PortfolioDocument } from "../../../core/portfolio/records";
import { SEARCHES_AT_ONCE } from "../../../core/portfolio/securities/findListing";
import {
  type FoundSymbols,
  foundSymbols,
  NO_SYMBOL,
} from "../../../core/portfolio/securities/marketSymbols";
import { listingOf } from "../../../core/reference/exchanges";
import { plainName } from "../../../core/reference/securities";
import type { ParseResult } from "../records";
import { findImporter } from "../registry";

const MAX_OPTIONS = 5;

interface SecurityName {
  /** Of the journal: a text made of the name. */
  ticker: string;
  name: string;
  currency: string;
}

/** A security that the file knows by its name alone, and what the market has under that name. */
export interface SymbolProposal extends SecurityName {
  options: SearchResult[];
  /** The symbol that will be asked for, or `NO_SYMBOL`; nothing until the user chooses. */
  chosen: string | undefined;
}

function securitiesWithoutSymbol({ brokerId, transactions }: ParseResult): SecurityName[] {
  if (!findImporter(brokerId)?.hasOnlyNames) return [];
  return transactions.flatMap((entry) => {
    if (!isSecurityEntry(entry)) return [];
    const { ticker, instrumentName: name = ticker } = entry;
    const currency = "deviseInstrument" in entry ? entry.deviseInstrument : "EUR";
    return { ticker, name, currency };
  });
}

/** Brokers add words of their own at the end of a name: they go one by one until something is found. */
async function searchUnder(name: string): Promise<SearchResult[]> {
  for (let query = name; query; query = query.replace(/\s*\S+$/, "")) {
    const { results } = await searchTickers(query);
    if (results.length > 0) return results;
  }
  return [];
}

/** "AIR LIQUIDE" is "L'Air Liquide S.A.", and "LOREAL" is "L'Oréal". */
function saysTheSame(name: string, other: string): boolean {
  const formsOf = (text: string) => {
    const short = withoutAccents(text).replace(/,? societe (anonyme|europeenne)$/i, "");
    return [short, short.replace(/^(l['’]|l[ae]s? )/i, "")].map(plainName);
  };
  const others = formsOf(other);
  return formsOf(name).some((form) => form !== "" && others.includes(form));
}

const marketOf = ({ ticker }: SearchResult) => listingOf(ticker)?.suffix;

/**
 * The listing that is meant without a doubt: that which the user holds, as a dividend paid in euros tells
 * nothing of the share's currency. A company may have several shares in one market.
 */
function listingNamed(
  { name, currency }: SecurityName,
  found: readonly SearchResult[],
  held: ReadonlySet<string>,
) {
  const named = found.filter(({ nom }) => saysTheSame(name, nom));
  const [own, ...otherOwn] = named.filter(({ ticker }) => held.has(ticker));
  if (own && otherOwn.length === 0) return own;
  const [first, ...others] = named.filter(({ ticker }) => listingOf(ticker)?.currency === currency);
  const isOnlyShare = first && !others.some((other) => marketOf(other) === marketOf(first));
  return isOnlyShare ? first : undefined;
}

/** A listing in the currency of the purchases comes first: the share is quoted in many places. */
async function propose(security: SecurityName, held: ReadonlySet<string>): Promise<SymbolProposal> {
  const found = await searchUnder(security.name.trim());
  const named = listingNamed(security, found, held);
  const doubtOf = (listing: SearchResult) => {
    if (listing === named) return 0;
    return listingOf(listing.ticker)?.currency === security.currency ? 1 : 2;
  };
  const options = found.toSorted((a, b) => doubtOf(a) - doubtOf(b)).slice(0, MAX_OPTIONS);
  return { ...security, options, chosen: named?.ticker };
}

/**
 * What the market has under the names of securities of which nobody has said yet what they are. One
 * whose search got no answer is missing: the next file asks again.
 */
export async function proposeSymbols(
  results: readonly ParseResult[],
  {
    positions,
    marketSymbols,
    marketKinds,
  }: Pick<PortfolioDocument, "positions" | "marketSymbols" | "marketKinds">,
): Promise<SymbolProposal[]> {
  const named = results.flatMap(securitiesWithoutSymbol);
  const securities = [...new Map(named.map((security) => [security.ticker, security])).values()];
  const isDecided = ({ ticker }: SecurityName) =>
    Object.hasOwn(marketSymbols, ticker) || ownValue(marketKinds, ticker) === NO_SYMBOL;
  const unknown = securities.filter((security) => !isDecided(security));
  const held = new Set(positions.map(({ ticker }) => ticker));
  const answers = await runPool(unknown, SEARCHES_AT_ONCE, (security) =>
    propose(security, held).catch(() => null),
  );
  const proposals = answers.filter((proposal) => proposal !== null);
  // Of two names for one symbol, one may be another security.
  const symbols = [
    ...securities.map(({ ticker }) => ownValue(marketSymbols, ticker)),
    ...proposals.map(({ chosen }) => chosen),
  ];
  const isShared = (symbol: string | undefined) =>
    symbols.indexOf(symbol) !== symbols.lastIndexOf(symbol);
  return proposals.map((proposal) =>
    isShared(proposal.chosen) ? { ...proposal, chosen: undefined } : proposal,
  );
}

/** What the user has agreed to; the journal's entries keep their names. */
export function agreedSymbols(proposals: readonly SymbolProposal[]): FoundSymbols {
  const found = foundSymbols(
    proposals.flatMap(({ ticker, chosen, options }) => {
      const listing = options.find((option) => option.ticker === chosen);
      return listing ? [{ ticker, listing }] : [];
    }),
  );
  const without = proposals.filter(({ chosen }) => chosen === NO_SYMBOL);
  const noKinds = Object.fromEntries(without.map(({ ticker }) => [ticker, NO_SYMBOL]));
  return { symbols: found.symbols, kinds: { ...found.kinds, ...noKinds } };
}
