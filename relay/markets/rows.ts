/*
 * Holds the fixed lists of what the markets page shows and joins them with quotes by ticker. The
 * tickers of all the lists form MARKET_SYMBOLS, and quotedRows later looks up each row's quote
 * under that same ticker. A row is therefore added by extending one list, and both the symbols and
 * the answer follow. The lists are shared and never changed here: each call builds new rows from
 * them, in list order.
 */
import type {
  CommodityRow,
  CurrencyRow,
  IndexRow,
  MarketSnapshot,
  RiskRow,
  YieldRow,
} from "../../src/core/market/marketSnapshot";

/**
 * What is known of one symbol at one moment. The record given to quotedRows must be keyed by
 * ticker, not by a row's `id` or `code`.
 */
export interface MarketQuote {
  price: number | null;
  changePercent: number | null;
  /**
   * Reaches the page for indices only; the other rows leave it out.
   */
  marketState: string;
  /**
   * Reaches the page for yields only.
   */
  timestamp: string | null;
}

/** What a row is, whatever its quote. */
type Described<Row> = Omit<Row, "price" | "changePercent" | "marketState" | "timestamp">;

/**
 * Builds the pair against the euro from the code: "USD" gives the ticker "USDEUR=X", the price of
 * one dollar in euros.
 */
const currency = (code: string, label: string): Described<CurrencyRow> => ({
  code,
  label,
  ticker: `${code}EUR=X`,
});

const CURRENCIES = [
  currency("USD", "Dollar américain"),
  currency("GBP", "Livre sterling"),
  currency("CHF", "Franc suisse"),
  currency("JPY", "Yen"),
  currency("CAD", "Dollar canadien"),
  currency("AUD", "Dollar australien"),
  currency("CNY", "Yuan"),
  currency("HKD", "Dollar de Hong Kong"),
  currency("RUB", "Rouble"),
];

/**
 * The ticker finds the quote, while `id` passes through to the row untouched. The two differ, as
 * with "cac40" and "^FCHI".
 */
export const INDICES: Described<IndexRow>[] = [
  { id: "nikkei", label: "Nikkei 225", country: "🇯🇵", region: "asia", ticker: "^N225" },
  { id: "hangseng", label: "Hang Seng", country: "🇭🇰", region: "asia", ticker: "^HSI" },
  {
    id: "shanghai",
    label: "Shanghai Composite",
    country: "🇨🇳",
    region: "asia",
    ticker: "000001.SS",
  },
  { id: "cac40", label: "CAC 40", country: "🇫🇷", region: "europe", ticker: "^FCHI" },
  { id: "dax", label: "DAX", country: "🇩🇪", region: "europe", ticker: "^GDAXI" },
  { id: "ftse", label: "FTSE 100", country: "🇬🇧", region: "europe", ticker: "^FTSE" },
  { id: "eurostoxx", label: "Euro Stoxx 50", country: "🇪🇺", region: "europe", ticker: "^STOXX50E" },
  { id: "sp500", label: "S&P 500", country: "🇺🇸", region: "americas", ticker: "^GSPC" },
  { id: "nasdaq", label: "Nasdaq Composite", country: "🇺🇸", region: "americas", ticker: "^IXIC" },
  { id: "dowjones", label: "Dow Jones", country: "🇺🇸", region: "americas", ticker: "^DJI" },
];

/** The pages name the metal or the fuel; the label names the contract, the same in every language. */
const commodity = (
  id: string,
  ticker: string,
  label: string,
  emoji: string,
  category: string,
  unit: string,
): Described<CommodityRow> => ({ id, ticker, label, emoji, category, unit });

/**
 * Units differ from row to row and prices aren't converted: copper is per pound, gold per ounce.
 */
const COMMODITIES = [
  commodity("gold", "GC=F", "Gold Futures (COMEX)", "🥇", "precious", "USD/oz"),
  commodity("silver", "SI=F", "Silver Futures (COMEX)", "🥈", "precious", "USD/oz"),
  commodity("platinum", "PL=F", "Platinum Futures (NYMEX)", "⚪", "precious", "USD/oz"),
  commodity("palladium", "PA=F", "Palladium Futures (NYMEX)", "🔘", "precious", "USD/oz"),
  commodity("copper", "HG=F", "Copper Futures (COMEX)", "🥉", "industrial", "USD/lb"),
  commodity("wti", "CL=F", "WTI Crude Oil Futures (NYMEX)", "🛢️", "energy", "USD/bbl"),
  commodity("brent", "BZ=F", "Brent Crude Oil Futures (NYMEX)", "🛢️", "energy", "USD/bbl"),
  commodity("natgas", "NG=F", "Natural Gas Futures (NYMEX)", "🔥", "energy", "USD/MMBtu"),
];

const YIELDS: Described<YieldRow>[] = [
  { id: "us10y", label: "US Treasury 10Y", country: "🇺🇸", ticker: "^TNX" },
  // The two-year note has no index there: its future is quoted in percent of yield.
  { id: "us2y", label: "US Treasury 2Y", country: "🇺🇸", ticker: "2YY=F" },
];

/**
 * `kind` tells the two sorts of risk apart in a single list, and is passed on with the row.
 */
const RISKS: Described<RiskRow>[] = [
  { kind: "vix", id: "vix", label: "VIX", emoji: "🌡️", ticker: "^VIX" },
  { kind: "crypto", id: "btc", label: "Bitcoin", emoji: "₿", ticker: "BTC-USD" },
  { kind: "crypto", id: "eth", label: "Ethereum", emoji: "Ξ", ticker: "ETH-USD" },
];

/**
 * Computed once on loading, so the five lists must stand above it. It follows their order:
 * currencies first, risks last.
 */
export const MARKET_SYMBOLS = [CURRENCIES, INDICES, COMMODITIES, YIELDS, RISKS].flatMap((rows) =>
  rows.map(({ ticker }) => ticker),
);

/** Every row, with null for what the quotes don't hold. */
export function quotedRows(
  quotes: Record<string, MarketQuote>,
): Required<Omit<MarketSnapshot, "central_banks" | "cache_age_seconds">> {
  // The type parameter keeps each list's own fields in the result. A symbol without a quote gives
  // nulls, and `??` lets a price or a change of 0 through as 0.
  const quoted = <Row extends { ticker: string }>(row: Row) => ({
    ...row,
    price: quotes[row.ticker]?.price ?? null,
    changePercent: quotes[row.ticker]?.changePercent ?? null,
  });
  // The row's own fields never depend on the quotes, so an empty record still gives all the rows,
  // with null prices, an empty `marketState` for indices and a null `timestamp` for yields.
  return {
    fx: CURRENCIES.map(quoted),
    indices: INDICES.map((row) => ({
      ...quoted(row),
      marketState: quotes[row.ticker]?.marketState ?? "",
    })),
    commodities: COMMODITIES.map(quoted),
    yields: YIELDS.map((row) => ({
      ...quoted(row),
      timestamp: quotes[row.ticker]?.timestamp ?? null,
    })),
    risk: RISKS.map(quoted),
  };
}
