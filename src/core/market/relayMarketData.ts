/*
 * Asks the relay for market data and translates between our tickers and the symbols that it
 * understands. Quotes and fundamentals are split into chunks: the first goes alone and its failure
 * fails the call, while later chunks may fail singly and are reported as unresolved or through the
 * listener. Listings go chunk by chunk and keep what came before a failure. Several tickers can
 * share one symbol, so answers are spread back over the tickers asked for, not translated symbol
 * by symbol.
 */
import { RelayError, relay } from "../../platform/relayClient";
import { firstThenParallel } from "../format/async";
import { chunksOf } from "./chunks";
import type { Fundamentals } from "./fundamentalsRecord";
import type {
  FailureListener,
  FinancialStatements,
  FxRates,
  HistoryAnswer,
  PriceHistoryPoint,
  Quote,
  QuotesAnswer,
  SearchAnswer,
  SplitsAnswer,
  TickerInfo,
} from "./records";
import { mapSymbols, toDataServiceTicker } from "./symbols";

const BATCH_TIMEOUT_MS = 60_000;
const FINANCIALS_TIMEOUT_MS = 25_000;
const SEARCH_TIMEOUT_MS = 10_000;
const QUOTES_PER_REQUEST = 50;
const FUNDAMENTALS_PER_REQUEST = 90;
const ISINS_PER_REQUEST = 50;
/**
 * Also the wait when the relay names no usable number of seconds.
 */
const LONGEST_RETRY_WAIT_S = 30;

/**
 * Only later chunks get here, since a failure of the first rejects the whole call; `index` counts
 * from 0, the message from 1.
 */
function logFailedChunk(operation: string, index: number, count: number, reason: unknown): void {
  console.error(`[${operation}] chunk ${index + 1}/${count} failed (parallel phase):`, reason);
}

export async function relayQuotes(tickers: readonly string[]): Promise<QuotesAnswer> {
  const chunks = chunksOf(tickers, QUOTES_PER_REQUEST);
  // Reached when the first chunk fails. The error is logged and passed on, so callers never
  // mistake an outage for an empty answer.
  const outcomes = await firstThenParallel(chunks, requestQuotes).catch((error: unknown) => {
    console.error("[fetchQuotes]", error);
    throw error;
  });
  // An empty timestamp sorts before any other text, so the first real one replaces it.
  const answer: QuotesAnswer = { quotes: {}, fxRates: {}, timestamp: "" };
  const unresolved: string[] = [];
  for (const [index, outcome] of outcomes.entries()) {
    if (outcome.status === "rejected") {
      // Outcomes stand in the order of the chunks, so the index leads back to the tickers of the
      // one that failed.
      unresolved.push(...(chunks[index] ?? []));
      logFailedChunk("fetchQuotes", index, chunks.length, outcome.reason);
      continue;
    }
    const { quotes, fxRates, timestamp } = outcome.value;
    Object.assign(answer.quotes, quotes);
    // One chunk supplies all rates, so that they belong together; the first is the one that is
    // sure to have succeeded here.
    if (index === 0) answer.fxRates = fxRates;
    // ISO times of the same form sort as text: 10:03 from a later chunk doesn't replace 10:05.
    if (timestamp > answer.timestamp) answer.timestamp = timestamp;
  }
  return unresolved.length > 0 ? { ...answer, unresolved } : answer;
}

async function requestQuotes(tickers: readonly string[]): Promise<QuotesAnswer> {
  const { symbols, byTicker } = mapSymbols(tickers);
  const answer = await relay.get<QuotesAnswer>("/quotes", {
    query: { tickers: symbols.join(",") },
    timeoutMs: BATCH_TIMEOUT_MS,
  });
  // Each quote is copied under our ticker. With HSLV and HSLV.V asked, the single quote for
  // HSLV.TO yields two entries, each with its own name.
  const quotes = byTicker(answer.quotes, (quote: Quote, ticker) => ({ ...quote, ticker }));
  return { ...answer, quotes };
}

export function relayFxRates(): Promise<FxRates> {
  return relay.get<FxRates>("/quotes/fx");
}

export function relayTickerInfo(ticker: string): Promise<TickerInfo> {
  return relay.get<TickerInfo>("/quotes/info", { query: { ticker: toDataServiceTicker(ticker) } });
}

export async function relayTickerInfoBatch(
  tickers: readonly string[],
): Promise<Record<string, TickerInfo>> {
  const { symbols, byTicker } = mapSymbols(tickers);
  const { results } = await relay.post<{ results: Record<string, TickerInfo> }>(
    "/quotes/info-batch",
    { tickers: symbols },
    { timeoutMs: BATCH_TIMEOUT_MS },
  );
  return byTicker(results, (info) => info);
}

/**
 * Retries once, and only after a 429. A second refusal, like any other error, goes to the caller,
 * who may thus wait up to 30 seconds plus two requests.
 */
export async function relayHistory(ticker: string, period: string): Promise<HistoryAnswer> {
  const path = `/quotes/history/${encodeURIComponent(toDataServiceTicker(ticker))}`;
  const request = () => relay.get<HistoryAnswer>(path, { query: { period } });
  const answer = await request().catch(async (error: unknown) => {
    if (!(error instanceof RelayError) || error.status !== 429) throw error;
    // Looked up in lower case only, so the error's headers must use that spelling.
    const seconds = retryWait(error.headers["retry-after"]);
    console.warn(`[fetchHistory] 429 Yahoo rate-limit pour ${ticker} — retry dans ${seconds}s`);
    await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
    return request();
  });
  // The relay answers under its symbol; the caller gets back the ticker that it asked for.
  return { ...answer, ticker };
}

/**
 * "5" gives 5, "120" gives 30 and "-3" gives 0. A date such as "Wed, 04 Mar" doesn't parse as a
 * number and gives the full 30.
 */
function retryWait(header: string | undefined): number {
  const seconds = Number.parseInt(header ?? "", 10);
  if (Number.isNaN(seconds)) return LONGEST_RETRY_WAIT_S;
  return Math.min(Math.max(seconds, 0), LONGEST_RETRY_WAIT_S);
}

export async function relayHistoryBatch(
  tickers: readonly string[],
  period: string,
  onFailed?: FailureListener,
): Promise<Record<string, PriceHistoryPoint[]>> {
  const { symbols, byTicker } = mapSymbols(tickers);
  // `failed` may be absent from the answer, which then counts as no failures.
  const { histories, failed = [] } = await relay.post<{
    histories: Record<string, PriceHistoryPoint[]>;
    failed?: string[];
  }>("/quotes/history-batch", { tickers: symbols, period }, { timeoutMs: BATCH_TIMEOUT_MS });
  tellFailed(tickers, failed, onFailed);
  return byTicker(histories, (history) => history);
}

/**
 * Any field may be missing from the answer, so the caller has to supply defaults.
 */
export function relaySearch(query: string): Promise<Partial<SearchAnswer>> {
  return relay.get("/quotes/search", { query: { q: query }, timeoutMs: SEARCH_TIMEOUT_MS });
}

/**
 * Chunks go one after another, and the first failure ends the loop: of 120 ISINs with the second
 * request failing, the first 50 are returned and the last 20 are never asked for. The error is
 * only logged, so callers recognise a gap by the missing key.
 */
export async function relayListings(
  isins: readonly string[],
): Promise<ReadonlyMap<string, readonly string[]>> {
  const found = new Map<string, readonly string[]>();
  try {
    for (const asked of chunksOf(isins, ISINS_PER_REQUEST)) {
      const { listings } = await relay.post<{ listings: Record<string, string[]> }>(
        "/quotes/listings",
        { isins: asked },
        { timeoutMs: BATCH_TIMEOUT_MS },
      );
      for (const [isin, symbols] of Object.entries(listings)) found.set(isin, symbols);
    }
  } catch (error) {
    console.warn("[fetchListings]", error);
  }
  return found;
}

export async function relaySplits(ticker: string, day?: string): Promise<SplitsAnswer> {
  const path = `/quotes/splits/${encodeURIComponent(toDataServiceTicker(ticker))}`;
  // Without a day, or with an empty one, the parameter is left out altogether.
  const answer = await relay.get<SplitsAnswer>(path, day ? { query: { around: day } } : {});
  return { ...answer, ticker };
}

export async function relayFinancials(
  ticker: string,
  period: string,
  source: string,
): Promise<FinancialStatements> {
  const path = `/quotes/financials/${encodeURIComponent(toDataServiceTicker(ticker))}`;
  const answer = await relay.get<FinancialStatements>(path, {
    query: { period, source },
    timeoutMs: FINANCIALS_TIMEOUT_MS,
  });
  return { ...answer, ticker };
}

/** The relay names symbols, the application its own tickers. */
function tellFailed(
  tickers: readonly string[],
  symbols: readonly string[],
  onFailed: FailureListener | undefined,
): void {
  if (symbols.length === 0) return;
  // Goes through the tickers and not the symbols, because a symbol can stand for several: a failed
  // HSLV.TO reports both HSLV and HSLV.V if both were asked for.
  onFailed?.(tickers.filter((ticker) => symbols.includes(toDataServiceTicker(ticker))));
}

/**
 * The listener may be called several times, once for each chunk with failures, so it has to
 * accumulate. If the first chunk fails, the call rejects without telling the listener, and the
 * caller must handle that.
 */
export async function relayFundamentals(
  tickers: readonly string[],
  onFailed?: FailureListener,
): Promise<Record<string, Fundamentals>> {
  const chunks = chunksOf(tickers, FUNDAMENTALS_PER_REQUEST);
  const outcomes = await firstThenParallel(chunks, (chunk) => requestFundamentals(chunk, onFailed));
  const found: Record<string, Fundamentals> = {};
  for (const [index, outcome] of outcomes.entries()) {
    if (outcome.status === "fulfilled") {
      Object.assign(found, outcome.value);
      continue;
    }
    logFailedChunk("fetchFundamentalsBatch", index, chunks.length, outcome.reason);
    // A rejected request never got as far as reporting single tickers, so none is told twice here.
    onFailed?.(chunks[index] ?? []);
  }
  return found;
}

async function requestFundamentals(
  tickers: readonly string[],
  onFailed: FailureListener | undefined,
): Promise<Record<string, Fundamentals>> {
  const { symbols, byTicker } = mapSymbols(tickers);
  const { fundamentals, failed = [] } = await relay.post<{
    fundamentals: Record<string, Fundamentals>;
    failed?: string[];
  }>("/quotes/fundamentals-batch", { tickers: symbols }, { timeoutMs: BATCH_TIMEOUT_MS });
  // These failures come inside a successful answer; the chunk's other records are still returned.
  tellFailed(tickers, failed, onFailed);
  // The copy carries our ticker, so tickers that share a symbol don't share a record.
  return byTicker(fundamentals, (record, ticker) => ({ ...record, ticker }));
}
