/*
 * Turns requests about securities into readings of one QuoteSource and shapes the answers for the
 * pages. Routes that need access await `requireAccess` before they read, so a refusal comes ahead
 * of any reading. A single symbol that the source doesn't know ends in a 404 through `known`.
 * Batches go through `readEach`, which keeps the answers it got and names the symbols that failed,
 * so one bad symbol doesn't spoil the others.
 */
import { runPool } from "../../src/core/format/async";
import type { Fundamentals } from "../../src/core/market/fundamentalsRecord";
import type {
  FxRates,
  HistoryAnswer,
  PriceHistoryPoint,
  QuotesAnswer,
  SearchAnswer,
  SplitsAnswer,
  StockSplit,
  TickerInfo,
} from "../../src/core/market/records";
import { HttpError, type Routes, textField, textList } from "../router";
import { splitsAround } from "./splitWindow";
import { chooseStatements, type PublishedStatements } from "./statements";

/**
 * Limits when a symbol may start, not when it ends: the rest of the minute is left for readings
 * already under way.
 */
const BATCH_MS = 45_000; // pages wait a minute for a batch
const SYMBOLS_AT_ONCE = 5;

/**
 * Lets a source answer at once or later; the handlers await or return either.
 */
type Answer<Value> = Value | Promise<Value>;

/** Where quotes and what is known of a security come from: the outside services, or the samples. */
interface QuoteSource {
  /** Raises with the words for the page when the source lets nobody in. */
  requireAccess: () => Answer<void>;
  readQuotes: (symbols: string[]) => Answer<Pick<QuotesAnswer, "quotes" | "fxRates">>;
  readRates: () => Answer<FxRates>;
  /** Null for a symbol that the source doesn't know, as below. */
  readInfo: (symbol: string) => Answer<TickerInfo | null>;
  /**
   * An empty list isn't null: a single request passes it on, while a batch leaves the symbol out.
   */
  readHistory: (symbol: string, period: string) => Answer<PriceHistoryPoint[] | null>;
  readSplits: (symbol: string) => Answer<StockSplit[]>;
  /** Of each source that has some. */
  readStatements: (symbol: string, period: string) => Answer<PublishedStatements[]>;
  readFundamentals: (symbol: string) => Answer<Fundamentals | null>;
  search: (typed: string) => Answer<SearchAnswer>;
  /** By ISIN, without those that got no answer. */
  readListings: (isins: string[]) => Answer<Record<string, string[]>>;
  clock: () => Date;
}

export function quoteRoutes(source: QuoteSource): Routes {
  // Taken off the source and called alone, as `readInfo` and `readFundamentals` are when handed to
  // readEach: a source can't rely on `this` in them.
  const { requireAccess, clock } = source;
  return {
    "GET /quotes": async ({ query }): Promise<QuotesAnswer> => {
      await requireAccess();
      // `filter` drops empty pieces: "A,,B" gives A and B, and a missing parameter gives an empty
      // list instead of one empty symbol.
      const symbols = (query.get("tickers") ?? "").split(",").filter(Boolean);
      return { ...(await source.readQuotes(symbols)), timestamp: clock().toISOString() };
    },
    "GET /quotes/fx": async () => {
      await requireAccess();
      return source.readRates();
    },
    "GET /quotes/info": async ({ query }) => {
      await requireAccess();
      const symbol = query.get("ticker") ?? "";
      return known(symbol, await source.readInfo(symbol));
    },
    "POST /quotes/info-batch": async ({ body }) => {
      await requireAccess();
      const { found, failed } = await readEach(textList(body, "tickers"), source.readInfo);
      return { results: found, failed };
    },
    "GET /quotes/history/:symbol": async ({
      params: { symbol = "" },
      query,
    }): Promise<HistoryAnswer> => {
      const history = await source.readHistory(symbol, query.get("period") ?? "1mo");
      return {
        ticker: symbol,
        history: known(symbol, history),
        lastUpdate: clock().toISOString(),
      };
    },
    "POST /quotes/history-batch": async ({ body }) => {
      // `||` also replaces an empty text, where `??` would keep it.
      const period = textField(body, "period") || "1mo";
      const read = (symbol: string) => source.readHistory(symbol, period);
      const { found, failed } = await readEach(textList(body, "tickers"), read);
      return { histories: found, failed };
    },
    "GET /quotes/search": ({ query }) => source.search(query.get("q")?.trim() ?? ""),
    "POST /quotes/listings": async ({ body }) => ({
      listings: await source.readListings(textList(body, "isins")),
    }),
    "GET /quotes/splits/:symbol": async ({
      params: { symbol = "" },
      query,
    }): Promise<SplitsAnswer> => {
      const splits = await source.readSplits(symbol);
      // Without `around` the whole list is returned.
      return { ticker: symbol, splits: splitsAround(splits, query.get("around")) };
    },
    "GET /quotes/financials/:symbol": async ({ params: { symbol = "" }, query }) => {
      const published = await source.readStatements(symbol, query.get("period") ?? "annual");
      // Null, and so a 404, only when no source published anything. Statements that are all empty
      // still give an answer.
      return known(symbol, chooseStatements(published, query.get("source")));
    },
    "POST /quotes/fundamentals-batch": async ({ body }) => {
      await requireAccess();
      const { found, failed } = await readEach(textList(body, "tickers"), source.readFundamentals);
      return { fundamentals: found, failed };
    },
  };
}

/**
 * Only null means unknown; an empty list or a zero passes.
 */
function known<Value>(symbol: string, answer: Value | null): Value {
  if (answer === null) throw new HttpError(404, `Instrument inconnu : ${symbol}`);
  return answer;
}

/**
 * Names the symbols that got no answer, or none in time: those that are only missing are unknown.
 * Raises when nothing but failures came.
 */
async function readEach<Value>(
  symbols: string[],
  read: (symbol: string) => Answer<Value | null>,
): Promise<{ found: Record<string, Value>; failed: string[] }> {
  const found: [string, Value][] = [];
  const failed: string[] = [];
  const failures: unknown[] = [];
  // Real time, not the source's clock, which may stand still and would then never reach the limit.
  const lastStart = Date.now() + BATCH_MS;
  await runPool(symbols, SYMBOLS_AT_ONCE, async (symbol) => {
    if (Date.now() > lastStart) {
      // Out of time counts as failed but adds no error to `failures`, so lateness alone never
      // makes the batch raise.
      failed.push(symbol);
      return;
    }
    try {
      const answer = await read(symbol);
      // Neither found nor failed. If A answers, B gives null and C raises, the result holds A,
      // `failed` holds C, and B appears in neither.
      const isEmpty = answer === null || (Array.isArray(answer) && answer.length === 0);
      if (!isEmpty) found.push([symbol, answer]);
    } catch (error) {
      // Caught for each symbol, so that the others go on.
      failures.push(error);
      failed.push(symbol);
    }
  });
  // One answer is enough to return normally. With none, the first error is raised, even if other
  // symbols were merely unknown.
  if (found.length === 0 && failures.length > 0) throw failures[0];
  // Entries stand in the order in which answers came, and a symbol asked for twice appears once.
  return { found: Object.fromEntries(found), failed };
}
