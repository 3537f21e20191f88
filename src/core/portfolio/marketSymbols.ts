import { runPool } from "../format/async";
import { ownValue } from "../format/ownValue";
import { isIsin } from "../reference/tickerKinds";
import type { PortfolioActionContext } from "./actionContext";
import { findListingPatiently, SEARCHES_AT_ONCE } from "./snapshotImport";
import type { PortfolioState } from "./state";

/** A security as a broker's file names it: by its ISIN or by a text made of its name. */
export interface ImportedSecurity {
  /** The ticker of its journal entries, which stays as it is. */
  ticker: string;
  isin?: string | undefined;
}

export interface MarketSymbolActions {
  /**
   * Searches a market symbol for the securities of an import that have none. Never raises:
   * the user can still name the symbol himself. The quotes are the caller's to refresh.
   */
  findMarketSymbols: (securities: readonly ImportedSecurity[]) => Promise<void>;
  /** Notes symbols by the journal's tickers, and kinds; those that are known already stay. */
  keepMarketSymbols: (
    symbols: Readonly<Record<string, string>>,
    kinds?: Readonly<Record<string, string>>,
  ) => Promise<void>;
}

/**
 * Whether the symbol behind a ticker of the journal may be named: the ticker is none itself,
 * or the market doesn't know it. One that has a price of its own stays as it is.
 */
export function canNameSymbol(
  { quotes, marketSymbols }: Pick<PortfolioState, "quotes" | "marketSymbols">,
  ticker: string,
): boolean {
  const quote = ownValue(quotes, ticker);
  const hasPrice = quote && quote.prix > 0;
  return isIsin(ticker) || Object.hasOwn(marketSymbols, ticker) || !hasPrice;
}

export function createMarketSymbolActions({
  get,
  whenLoaded,
  savePortfolio,
}: PortfolioActionContext): MarketSymbolActions {
  async function find(securities: readonly ImportedSecurity[]): Promise<void> {
    await whenLoaded();
    const known = get().marketSymbols;
    const isins = new Map<string, string>();
    for (const { ticker, isin = ticker } of securities) {
      if (isIsin(isin) && canNameSymbol(get(), ticker) && !Object.hasOwn(known, ticker)) {
        isins.set(ticker, isin.toUpperCase());
      }
    }
    const found = await runPool([...isins], SEARCHES_AT_ONCE, async ([ticker, isin]) => {
      const listing = await findListingPatiently(isin).catch(() => undefined);
      return listing ? [{ ticker, listing }] : [];
    });
    const listings = found.flat();
    await keepMarketSymbols(
      Object.fromEntries(listings.map(({ ticker, listing }) => [ticker, listing.ticker])),
      Object.fromEntries(
        listings.flatMap(({ ticker, listing: { type } }) => (type ? [[ticker, type]] : [])),
      ),
    );
  }

  async function keepMarketSymbols(
    symbols: Readonly<Record<string, string>>,
    kinds: Readonly<Record<string, string>> = {},
  ): Promise<void> {
    if (Object.keys(symbols).length === 0) return;
    // What the user chose during the search holds.
    await savePortfolio(({ marketSymbols, marketKinds }) => ({
      marketSymbols: { ...symbols, ...marketSymbols },
      marketKinds: { ...kinds, ...marketKinds },
    }));
  }

  return {
    keepMarketSymbols,
    findMarketSymbols: (securities) =>
      find(securities).catch((error) => console.warn("[findMarketSymbols]", error)),
  };
}
