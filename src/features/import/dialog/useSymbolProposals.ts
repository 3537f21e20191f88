import { useEffect, useState } from "react";
import { runPool } from "../../../core/format/async";
import { isSecurityEntry } from "../../../core/journal/families";
import { searchTickers } from "../../../core/market/marketData";
import type { SearchResult } from "../../../core/market/records";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { tickerCurrencyFromSuffix } from "../../../core/reference/exchanges";
import { wordsOfName } from "../../../core/reference/sameSecurity";
import { useLatestRun } from "../../../ui/useLatestRun";
import type { ParseResult } from "../records";

const SEARCHES_AT_ONCE = 6;
const MAX_OPTIONS = 5;

interface NamedSecurity {
  /** Of the journal: a text made of the name. */
  ticker: string;
  name: string;
  currency: string;
}

/** A security that the file knows by its name alone, and what the market has under that name. */
export interface SymbolProposal extends NamedSecurity {
  options: SearchResult[];
  /** The symbol that will be asked for; nothing where none of them is the security. */
  chosen: string | undefined;
}

/** Fortuneo's files give neither symbol nor ISIN. */
export function securitiesWithoutSymbol({ brokerId, transactions }: ParseResult): NamedSecurity[] {
  if (brokerId !== "fortuneo") return [];
  const found = new Map<string, NamedSecurity>();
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
export async function propose(security: NamedSecurity): Promise<SymbolProposal[]> {
  const results = await searchUnder(security.name.trim()).catch(() => []);
  const isOfCurrency = ({ ticker }: SearchResult) =>
    (tickerCurrencyFromSuffix(ticker) ?? "USD") === security.currency;
  const options = results
    .toSorted((a, b) => Number(isOfCurrency(b)) - Number(isOfCurrency(a)))
    .slice(0, MAX_OPTIONS);
  const [word = ""] = wordsOfName(security.name);
  const isNamedAlike = ({ nom }: SearchResult) => wordsOfName(nom).includes(word);
  const chosen = options.find((option) => isOfCurrency(option) && isNamedAlike(option))?.ticker;
  return [{ ...security, options, chosen }];
}

export function useSymbolProposals(result: ParseResult | undefined) {
  const [proposals, setProposals] = useState<readonly SymbolProposal[]>([]);
  const startRun = useLatestRun();
  useEffect(() => {
    const isLatest = startRun();
    setProposals([]);
    const { marketSymbols } = portfolioStore.getState();
    const unknown = result
      ? securitiesWithoutSymbol(result).filter(
          ({ ticker }) => !Object.hasOwn(marketSymbols, ticker),
        )
      : [];
    if (unknown.length === 0) return;
    void runPool(unknown, SEARCHES_AT_ONCE, propose).then((found) => {
      if (isLatest()) setProposals(found.flat());
    });
  }, [result, startRun]);

  return {
    proposals,
    choose: (ticker: string, chosen: string | undefined) =>
      setProposals((current) =>
        current.map((proposal) =>
          proposal.ticker === ticker ? { ...proposal, chosen } : proposal,
        ),
      ),
  };
}

/** Notes what the user has agreed to; the journal's entries keep their names. */
export async function keepProposedSymbols(proposals: readonly SymbolProposal[]): Promise<void> {
  const agreed = proposals.flatMap(({ ticker, chosen, options }) => {
    const listing = options.find((option) => option.ticker === chosen);
    return listing ? [{ ticker, listing }] : [];
  });
  await portfolioStore
    .getState()
    .keepMarketSymbols(
      Object.fromEntries(agreed.map(({ ticker, listing }) => [ticker, listing.ticker])),
      Object.fromEntries(
        agreed.flatMap(({ ticker, listing: { type } }) => (type ? [[ticker, type]] : [])),
      ),
    );
}
