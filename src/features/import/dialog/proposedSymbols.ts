import { runPool } from "../../../core/format/async";
import { withoutAccents } from "../../../core/format/text";
import { isSecurityEntry } from "../../../core/journal/families";
import { searchTickers } from "../../../core/market/marketData";
import type { SearchResult } from "../../../core/market/records";
import { type FoundSymbols, foundSymbols } from "../../../core/portfolio/marketSymbols";
import { tickerCurrencyFromSuffix } from "../../../core/reference/exchanges";
import type { MarketSymbols } from "../../../core/reference/securities";
import type { ParseResult } from "../records";
import { findImporter } from "../registry";

/** For names that brokers and markets write in their own ways; short words tell little. */
const wordsOfName = (name: string) =>
  withoutAccents(name)
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .filter((word) => word.length > 2);

const SEARCHES_AT_ONCE = 6;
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
  /** The symbol that will be asked for; nothing where none of them is the security. */
  chosen: string | undefined;
}

export function securitiesWithoutSymbol({ brokerId, transactions }: ParseResult): SecurityName[] {
  if (!findImporter(brokerId)?.hasOnlyNames) return [];
  const found = new Map<string, SecurityName>();
  for (const entry of transactions) {
    if (!isSecurityEntry(entry)) continue;
    const { ticker, instrumentName: name = ticker } = entry;
    const currency = "deviseInstrument" in entry ? entry.deviseInstrument : "EUR";
    if (ticker && !found.has(ticker)) found.set(ticker, { ticker, name, currency });
  }
  return [...found.values()];
}

/** Brokers add words of their own at the end of a name: they go one by one until something is found. */
async function searchUnder(name: string): Promise<SearchResult[]> {
  for (let query = name; query; query = query.replace(/\s*\S+$/, "")) {
    const { results } = await searchTickers(query);
    if (results.length > 0) return results;
  }
  return [];
}

/** A listing in the currency of the purchases comes first: the share is quoted in many places. */
export async function propose(security: SecurityName): Promise<SymbolProposal> {
  const results = await searchUnder(security.name.trim()).catch(() => []);
  const isOfCurrency = ({ ticker }: SearchResult) =>
    (tickerCurrencyFromSuffix(ticker) ?? "USD") === security.currency;
  const options = results
    .toSorted((a, b) => Number(isOfCurrency(b)) - Number(isOfCurrency(a)))
    .slice(0, MAX_OPTIONS);
  const [word = ""] = wordsOfName(security.name);
  const isNamedAlike = ({ nom }: SearchResult) => wordsOfName(nom).includes(word);
  const chosen = options.find((option) => isOfCurrency(option) && isNamedAlike(option))?.ticker;
  return { ...security, options, chosen };
}

/** What the market has under the names of securities that nobody has given a symbol yet. */
export function proposeSymbols(
  results: readonly ParseResult[],
  known: MarketSymbols,
): Promise<SymbolProposal[]> {
  const unknown = results
    .flatMap(securitiesWithoutSymbol)
    .filter(({ ticker }) => !Object.hasOwn(known, ticker));
  return runPool(unknown, SEARCHES_AT_ONCE, propose);
}

/** What the user has agreed to; the journal's entries keep their names. */
export const agreedSymbols = (proposals: readonly SymbolProposal[]): FoundSymbols =>
  foundSymbols(
    proposals.flatMap(({ ticker, chosen, options }) => {
      const listing = options.find((option) => option.ticker === chosen);
      return listing ? [{ ticker, listing }] : [];
    }),
  );
