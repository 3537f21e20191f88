import { isNativePlatform } from "../../platform/shells";
import { runPool } from "../format/async";
import { searchCryptos } from "../reference/cryptos";
import { searchMetals } from "../reference/metals";
import { createFinanceReader } from "./financeReader";
import type { Fundamentals } from "./fundamentalsRecord";
import { nativeRequest } from "./nativeRequest";
import type {
  FailureListener,
  FinancialStatements,
  FxRates,
  HistoryAnswer,
  PriceHistoryPoint,
  QuotesAnswer,
  SearchAnswer,
  SplitsAnswer,
  TickerInfo,
} from "./records";
import {
  relayFinancials,
  relayFundamentals,
  relayFxRates,
  relayHistory,
  relayHistoryBatch,
  relayListings,
  relayQuotes,
  relaySearch,
  relaySplits,
  relayTickerInfo,
  relayTickerInfoBatch,
} from "./relayMarketData";
import { createServiceClient } from "./serviceClient";
import { toDataServiceTicker } from "./symbols";

/**
 * Market data for the whole application. Tickers are our own, in questions and answers.
 * Phones read the finance data service themselves and turn to the relay when that fails.
 */

const DIRECT_READS_AT_ONCE = 5;

const directReader = createFinanceReader(createServiceClient(nativeRequest));

async function readDirectly<Answer>(
  operation: string,
  read: () => Promise<Answer | null>,
): Promise<Answer | null> {
  if (!isNativePlatform()) return null;
  try {
    return await read();
  } catch (error) {
    console.warn(`[${operation}] natif KO, fallback backend:`, error);
    return null;
  }
}

/** What the direct reader misses is asked of the relay, in one call. */
async function readEachDirectly<Row extends { ticker: string }>(
  tag: string,
  tickers: readonly string[],
  read: (symbol: string) => Promise<Row | null>,
  askRelay: (missing: string[]) => Promise<Record<string, Row>>,
  onFailed?: FailureListener,
): Promise<Record<string, Row>> {
  const found: Record<string, Row> = {};
  const missing: string[] = [];
  await runPool(tickers, DIRECT_READS_AT_ONCE, async (ticker) => {
    const row = await read(toDataServiceTicker(ticker)).catch(() => null);
    if (row) found[ticker] = { ...row, ticker };
    else missing.push(ticker);
  });
  if (missing.length === 0) return found;
  try {
    return { ...found, ...(await askRelay(missing)) };
  } catch (error) {
    console.warn(`[${tag}] fallback backend KO:`, error);
    onFailed?.(missing);
    return found;
  }
}

export async function fetchQuotes(tickers: readonly string[]): Promise<QuotesAnswer> {
  if (tickers.length === 0) return { quotes: {}, fxRates: {}, timestamp: new Date().toISOString() };
  const direct = await readDirectly("fetchQuotes", () => directReader.fetchQuotesNative(tickers));
  return direct ?? relayQuotes(tickers);
}

/** Raises when nobody gives any: what is bought today would be booked at the built-in rates. */
export async function fetchFxRates(): Promise<FxRates> {
  return (await readDirectly("fetchFxRates", directReader.readFxRates)) ?? relayFxRates();
}

export async function fetchTickerInfo(ticker: string): Promise<TickerInfo> {
  const direct = await readDirectly("fetchTickerInfo", () =>
    directReader.fetchTickerInfoNative(toDataServiceTicker(ticker)),
  );
  return direct ? { ...direct, ticker } : relayTickerInfo(ticker);
}

export async function fetchTickerInfoBatch(
  tickers: readonly string[],
): Promise<Record<string, TickerInfo>> {
  if (tickers.length === 0) return {};
  if (!isNativePlatform()) return relayTickerInfoBatch(tickers);
  return readEachDirectly(
    "fetchTickerInfoBatch",
    tickers,
    directReader.fetchTickerInfoNative,
    relayTickerInfoBatch,
  );
}

export async function fetchHistory(ticker: string, period = "1mo"): Promise<HistoryAnswer> {
  if (!isNativePlatform()) return relayHistory(ticker, period);
  const history = await directReader.fetchHistoryNative(toDataServiceTicker(ticker), period);
  return { ticker, history, lastUpdate: new Date().toISOString() };
}

/** A ticker without history is missing from the answer. */
export async function fetchHistoryBatch(
  tickers: readonly string[],
  period = "1mo",
  onFailed?: FailureListener,
): Promise<Record<string, PriceHistoryPoint[]>> {
  if (tickers.length === 0) return {};
  if (!isNativePlatform()) return relayHistoryBatch(tickers, period, onFailed);
  const histories = await Promise.all(
    tickers.map(async (ticker) => {
      const symbol = toDataServiceTicker(ticker);
      const history = await directReader.fetchHistoryNative(symbol, period).catch(() => {
        onFailed?.([ticker]);
        return [];
      });
      return [ticker, history] as const;
    }),
  );
  return Object.fromEntries(histories.filter(([, history]) => history.length > 0));
}

/** Metals and crypto assets that we value ourselves come first. */
export async function searchTickers(query: string): Promise<SearchAnswer> {
  const asked = query.trim();
  if (!asked) return { results: [], query: "", rewrites: [] };
  const local = [...searchMetals(asked), ...searchCryptos(asked)];
  const localTickers = new Set(local.map((row) => row.ticker));
  const answer = await relaySearch(asked);
  const others = (answer.results ?? []).filter((row) => !localTickers.has(row.ticker));
  return {
    results: [...local, ...others],
    query: answer.query ?? asked,
    rewrites: answer.rewrites ?? [],
  };
}

/**
 * By ISIN all symbols under which it is listed, the market's own first choice first. One that got no
 * answer is missing, one that is listed nowhere has an empty list. Never raises.
 */
export function fetchListings(
  isins: readonly string[],
): Promise<ReadonlyMap<string, readonly string[]>> {
  return relayListings([...new Set(isins)]);
}

/** Callers take the split nearest to the day that they name. */
export function fetchSplits(ticker: string, day?: string): Promise<SplitsAnswer> {
  return relaySplits(ticker, day);
}

export function fetchFinancials(
  ticker: string,
  period: "annual" | "quarterly" = "annual",
  source = "auto",
): Promise<FinancialStatements> {
  return relayFinancials(ticker, period, source);
}

export async function fetchFundamentals(
  tickers: readonly string[],
  onFailed?: FailureListener,
): Promise<Record<string, Fundamentals>> {
  if (tickers.length === 0) return {};
  if (!isNativePlatform()) return fetchFundamentalsBatch(tickers, onFailed);
  return readEachDirectly(
    "fetchFundamentalsBatchNative",
    tickers,
    directReader.fetchFundamentalsNative,
    (missing) => fetchFundamentalsBatch(missing, onFailed),
    onFailed,
  );
}

/** Asks the relay alone. */
export async function fetchFundamentalsBatch(
  tickers: readonly string[],
  onFailed?: FailureListener,
): Promise<Record<string, Fundamentals>> {
  return tickers.length === 0 ? {} : relayFundamentals(tickers, onFailed);
}
