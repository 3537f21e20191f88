/*
 * Answers in place of the market data from the table of securities, with one exchange rate for all
 * days. Two module variables steer it: the splits it knows and whether its search can be reached.
 * Both keep their value until they are set again, so a test that changes them has to put them
 * back.
 */
import { addDays } from "../core/format/calendar";
import type { SearchAnswer, SplitsAnswer, TickerInfo } from "../core/market/records";
import { EUR_PER_USD, SECURITIES, type Security, type Split } from "./trueHistory";

/**
 * What the market data know of the securities of true histories:
 *
 *     vi.mock(import("../core/market/marketData"), async (importOriginal) => {
 *       const { knownMarket } = await import("../testing/knownMarket");
 *       return { ...(await importOriginal()), ...knownMarket };
 *     });
 */
export const RATES = { EUR: 1, USD: EUR_PER_USD, timestamp: "" };

/**
 * 7320 days in a row, from 2015-01-01 to 2035-01-15. Each has the same rate, so amounts in euros
 * don't depend on the day.
 */
const RATE_OF_EACH_DAY = Array.from({ length: 20 * 366 }, (_, index) => {
  return { date: addDays("2015-01-01", index), prix: EUR_PER_USD };
});

let knownSplits: readonly Split[] = [];

export function setKnownSplits(splits: readonly Split[]): void {
  knownSplits = splits;
}

/**
 * Compares by identity: a copy with equal fields isn't known.
 */
export const isKnownSplit = (split: Split) => knownSplits.includes(split);

let isReachable = true;

/** Its search and its register of listings: what splits there were is another question. */
export function setMarketReachable(isSo: boolean): void {
  isReachable = isSo;
}

const withIsin = (isin: string) => Object.values(SECURITIES).find((one) => one.isin === isin);

/**
 * A security answers to its main symbol and to the one it has elsewhere, if any.
 */
const isListedAs = ({ symbol, elsewhere }: Security, ticker: string) =>
  symbol === ticker || elsewhere?.symbol === ticker;

export const knownMarket = {
  fetchFxRates: async () => RATES,
  fetchHistory: async (ticker: string) => {
    // The same series whatever the ticker: it holds exchange rates, not share prices.
    return { ticker, history: RATE_OF_EACH_DAY, lastUpdate: "" };
  },
  fetchQuotes: async () => ({ quotes: {}, fxRates: RATES, timestamp: "" }),
  fetchSplits: async (ticker: string): Promise<SplitsAnswer> => {
    const splits = knownSplits
      .filter(({ security }) => isListedAs(security, ticker))
      .map(({ day: date, from: denominator, to: numerator }) => {
        // One share becoming four has from 1 and to 4, hence 4 over 1, forward. Ten becoming one
        // gives 1 over 10, reverse.
        const direction = numerator > denominator ? ("forward" as const) : ("reverse" as const);
        return { date, numerator, denominator, direction };
      });
    return { ticker, splits };
  },
  fetchListings: async (isins: readonly string[]): Promise<Map<string, string[]>> => {
    // An unknown ISIN is left out of the map. When the market can't be reached the map is empty
    // and nothing is raised, unlike in searchTickers.
    const found = (isReachable ? isins : []).flatMap((isin) => withIsin(isin) ?? []);
    return new Map(
      found.map(({ isin, symbol, elsewhere }) => [
        isin,
        [symbol, ...(elsewhere ? [elsewhere.symbol] : [])],
      ]),
    );
  },
  fetchTickerInfo: async (ticker: string): Promise<TickerInfo> => {
    const found = Object.values(SECURITIES).find((one) => isListedAs(one, ticker));
    if (!found) throw new Error("404");
    const { name, foundAs: nom = name, currency: devise } = found;
    return { ticker, nom, devise, bourse: null, type: "ACTION", secteur: "autre" };
  },
  fetchTickerInfoBatch: async () => ({}),
  fetchFundamentals: async () => ({}),
  searchTickers: async (query: string): Promise<SearchAnswer> => {
    // Finds by ISIN alone: a name or a ticker raises just as an unreachable market does.
    const found = isReachable && withIsin(query);
    if (!found) throw new Error("The search can't be reached");
    const { symbol: ticker, name, foundAs: nom = name } = found;
    return {
      query,
      results: [{ ticker, nom, exchange: "", type: "", industry: null }],
      rewrites: [{ reason: "isin_to_yahoo", from: query, to: ticker }],
    };
  },
};
