import { runPool } from "../../format/async";
import { keepLatest } from "../../format/latest";
import { ownValue } from "../../format/ownValue";
import { entriesOf, replayJournal } from "../../journal/engine";
import { securitiesOfJournal } from "../../journal/journalSecurities";
import type { SearchResult } from "../../market/records";
import {
  type MarketSymbols,
  type SecurityName,
  tickersOf,
  valueOfSecurity,
} from "../../reference/securities";
import { isIsin } from "../../reference/tickerKinds";
import { changeTogether } from "../../storage/changeTogether";
import type { PortfolioActionContext } from "../actionContext";
import type { Journal } from "../holdings/readJournal";
import type { Position } from "../records";
import type { PortfolioState } from "../state";
import { changingNames } from "./changingNames";
import { findListing, SEARCHES_AT_ONCE } from "./findListing";

/** A security as a broker's file names it: by its ISIN or by a text made of its name. */
export interface ImportedSecurity {
  /** The ticker of its journal entries, which stays as it is. */
  ticker: string;
  isin?: string | undefined;
}

/** By the journal's tickers. */
export interface FoundSymbols {
  symbols: Readonly<Record<string, string>>;
  kinds: Readonly<Record<string, string>>;
}

export interface MarketSymbolActions {
  /** Asks the market for those that have no symbol yet, and notes nothing. */
  searchMarketSymbols: (securities: readonly ImportedSecurity[]) => Promise<FoundSymbols>;
  /**
   * Searches a market symbol for the securities of an import that have none. Never raises:
   * the user can still name the symbol himself. The quotes are the caller's to refresh.
   */
  findMarketSymbols: (securities: readonly ImportedSecurity[]) => Promise<void>;
  /** Those that are known already stay. */
  keepMarketSymbols: (found: FoundSymbols) => Promise<void>;
}

/**
 * Whether the symbol behind a ticker of the journal may be named: the ticker is none itself,
 * or the market doesn't know it. One that has a price of its own stays as it is.
 */
export function canNameSymbol(
  {
    quotes,
    marketSymbols,
    priceSymbols,
  }: Pick<PortfolioState, "quotes" | "marketSymbols" | "priceSymbols">,
  ticker: string,
): boolean {
  const quote = ownValue(quotes, ticker);
  const hasPrice = quote && quote.prix > 0;
  const isNamed = Object.hasOwn(quotedSymbols(marketSymbols, priceSymbols), ticker);
  return isIsin(ticker) || isNamed || !hasPrice;
}

const isAmerican = ({ isListed, devise }: Pick<SecurityName, "isListed" | "devise">) =>
  isListed === true || devise === "USD";

/** What a security is quoted under, by its ticker. Which one it is, `marketSymbols` alone tell. */
export const quotedSymbols = keepLatest(
  (marketSymbols: MarketSymbols, priceSymbols: MarketSymbols): MarketSymbols => ({
    ...marketSymbols,
    ...priceSymbols,
  }),
);

/**
 * What to ask the market for. "ML" in euros is Michelin and in New York another company: once a file
 * has told which it is, all names of the security lead to its symbol.
 */
export const symbolsOfAllNames = keepLatest(
  (
    journal: Journal,
    lines: readonly Position[],
    marketSymbols: MarketSymbols,
    priceSymbols: MarketSymbols,
  ): MarketSymbols => {
    const symbols: Record<string, string> = { ...quotedSymbols(marketSymbols, priceSymbols) };
    const securities = securitiesOfJournal(replayJournal(entriesOf(journal)));
    const american = [...securities.values(), ...lines].filter(isAmerican);
    const taken = new Set(american.flatMap(tickersOf));
    for (const security of securities.values()) {
      const tickers = tickersOf(security);
      const chosen = valueOfSecurity(priceSymbols, security);
      for (const ticker of tickers) {
        if (chosen && (ticker === security.ticker || !taken.has(ticker))) symbols[ticker] = chosen;
      }
      if (tickers.length === 1 || isAmerican(security)) continue;
      const known =
        valueOfSecurity(marketSymbols, security) ?? tickers.find((name) => name.includes("."));
      for (const ticker of tickers) {
        if (known && !ticker.includes(".") && !taken.has(ticker)) symbols[ticker] ??= known;
      }
    }
    return symbols;
  },
);

/** In the place of a kind: the user has said that the market doesn't quote the security. */
export const NO_SYMBOL = "NONE";

interface FoundListing {
  ticker: string;
  listing: Pick<SearchResult, "ticker" | "type">;
}

export function foundSymbols(found: readonly FoundListing[]): FoundSymbols {
  return {
    symbols: Object.fromEntries(found.map(({ ticker, listing }) => [ticker, listing.ticker])),
    kinds: Object.fromEntries(
      found.flatMap(({ ticker, listing: { type } }) => (type ? [[ticker, type]] : [])),
    ),
  };
}

export function createMarketSymbolActions({
  get,
  whenLoaded,
  portfolio,
}: PortfolioActionContext): MarketSymbolActions {
  async function searchMarketSymbols(
    securities: readonly ImportedSecurity[],
  ): Promise<FoundSymbols> {
    await whenLoaded();
    const known = get().marketSymbols;
    const isins = new Map<string, string>();
    for (const { ticker, isin = ticker } of securities) {
      if (isIsin(isin) && canNameSymbol(get(), ticker) && !Object.hasOwn(known, ticker)) {
        isins.set(ticker, isin.toUpperCase());
      }
    }
    const found = await runPool([...isins], SEARCHES_AT_ONCE, async ([ticker, isin]) => {
      const listing = await findListing(isin).catch(() => undefined);
      return listing ? [{ ticker, listing }] : [];
    });
    return foundSymbols(found.flat());
  }

  async function keepMarketSymbols({ symbols, kinds }: FoundSymbols): Promise<void> {
    if (Object.keys({ ...symbols, ...kinds }).length === 0) return;
    await whenLoaded();
    await changeTogether([
      changingNames(portfolio, ({ marketSymbols, marketKinds }) => ({
        // What the user chose during the search holds.
        portfolio: {
          marketSymbols: { ...symbols, ...marketSymbols },
          marketKinds: { ...kinds, ...marketKinds },
        },
      })),
    ]);
  }

  return {
    searchMarketSymbols,
    keepMarketSymbols,
    findMarketSymbols: (securities) =>
      searchMarketSymbols(securities)
        .then(keepMarketSymbols)
        .catch((error) => console.warn("[findMarketSymbols]", error)),
  };
}
