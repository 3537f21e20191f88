import { runPool } from "../../src/core/format/async";
import { createFinanceReader } from "../../src/core/market/financeReader";
import { SERVICE_HOSTS, type ServiceHosts } from "../../src/core/market/serviceHosts";
import { SUPPORT_EMAIL } from "../../src/platform/product";
import { HttpError, type Routes, textField, textList } from "../router";
import { splitsAround } from "../splitWindow";
import { liveFilingRoutes, REGISTER_HOSTS, type RegisterHosts } from "./filings";
import { RATE_REGISTERS, type RateRegisters } from "./marketRates";
import { liveMarketRoutes } from "./markets";
import { createMemoryCache } from "./memoryCache";
import { symbolsOfIsin } from "./openFigi";
import { releaseRoutes } from "./releases";
import { searchInstruments } from "./search";
import { createServiceHttp } from "./serviceHttp";
import { readSplits } from "./splits";
import { readStatements } from "./statements";

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const BATCH_MS = 45_000; // pages wait a minute for a batch
const SYMBOLS_AT_ONCE = 5;

export interface LiveSettings {
  hosts?: ServiceHosts;
  /** Where an ISIN is looked up that the finance data service doesn't know. */
  isinRegister?: string;
  /** The register of the filings that large investors owe. */
  filingRegister?: RegisterHosts;
  /** Told to that register, which turns away who doesn't say how to reach him. */
  contact?: string | undefined;
  /** Keeps what was filed; without it, that is asked again after each start. */
  archiveFolder?: string;
  /** Where the central banks' rates are read. */
  rateRegisters?: RateRegisters;
  timeoutMs?: number;
}

/** Answers with real market data, and says so when it can't: nothing here is made up. */
export function liveRoutes({
  hosts = SERVICE_HOSTS,
  isinRegister = "https://api.openfigi.com/v3/mapping",
  filingRegister = REGISTER_HOSTS,
  contact = SUPPORT_EMAIL,
  archiveFolder,
  rateRegisters = RATE_REGISTERS,
  timeoutMs,
}: LiveSettings = {}): Routes {
  const reader = createFinanceReader(createServiceHttp(timeoutMs), hosts);
  const remember = createMemoryCache();

  const requireAccess = async () => {
    if (await reader.fetchCrumb()) return;
    throw new HttpError(
      502,
      "La source des données de marché refuse l'accès. Réessayez plus tard.",
    );
  };
  const rates = () => remember("fx", MINUTE_MS, reader.readFxRates);
  const info = (symbol: string) =>
    remember(`info ${symbol}`, 12 * HOUR_MS, () => reader.fetchTickerInfoNative(symbol));
  const history = (symbol: string, period: string) =>
    remember(`history ${period} ${symbol}`, HOUR_MS, () =>
      reader.fetchHistoryNative(symbol, period),
    );
  const fundamentals = (symbol: string) =>
    remember(`fundamentals ${symbol}`, 30 * MINUTE_MS, () =>
      reader.fetchFundamentalsNative(symbol),
    );

  return {
    ...releaseRoutes,
    ...liveFilingRoutes({
      register: filingRegister,
      identifiers: isinRegister,
      contact,
      archiveFolder,
      remember,
      readPrices: (ticker) => reader.fetchHistoryNative(ticker, "5y"),
    }),
    ...liveMarketRoutes({ reader, requireAccess, readPrices: history, rateRegisters }),
    "GET /quotes": async ({ query }) => {
      await requireAccess();
      const symbols = (query.get("tickers") ?? "").split(",").filter(Boolean);
      const [quotes, fxRates] = await Promise.all([
        reader.readQuotes(symbols),
        rates().catch(reader.fetchFxRatesNative),
      ]);
      return { quotes, fxRates, timestamp: new Date().toISOString() };
    },
    "GET /quotes/fx": async () => {
      await requireAccess();
      return rates();
    },
    "GET /quotes/info": async ({ query }) => {
      await requireAccess();
      const symbol = query.get("ticker") ?? "";
      const found = await info(symbol);
      if (!found) throw new HttpError(404, `Instrument inconnu : ${symbol}`);
      return found;
    },
    "POST /quotes/info-batch": async ({ body }) => {
      await requireAccess();
      return { results: await readEach(textList(body, "tickers"), info) };
    },
    "GET /quotes/history/:symbol": async ({ params: { symbol = "" }, query }) => ({
      ticker: symbol,
      history: await history(symbol, query.get("period") ?? "1mo"),
      lastUpdate: new Date().toISOString(),
    }),
    "POST /quotes/history-batch": async ({ body }) => {
      const period = textField(body, "period") || "1mo";
      const read = (symbol: string) => history(symbol, period);
      return { histories: await readEach(textList(body, "tickers"), read) };
    },
    "GET /quotes/search": ({ query }) => {
      const typed = query.get("q")?.trim() ?? "";
      return remember(`search ${typed}`, 10 * MINUTE_MS, () =>
        searchInstruments(typed, {
          reader,
          api: hosts.api,
          symbolsOfIsin: (isin) => symbolsOfIsin(isin, isinRegister),
        }),
      );
    },
    "GET /quotes/splits/:symbol": async ({ params: { symbol = "" }, query }) => {
      const splits = await remember(`splits ${symbol}`, HOUR_MS, () => readSplits(reader, symbol));
      return { ticker: symbol, splits: splitsAround(splits, query.get("around")) };
    },
    "GET /quotes/financials/:symbol": async ({ params: { symbol = "" }, query }) => {
      await requireAccess();
      const period = query.get("period") ?? "annual";
      return remember(`financials ${period} ${symbol}`, HOUR_MS, () =>
        readStatements(reader, symbol, period),
      );
    },
    "POST /quotes/fundamentals-batch": async ({ body }) => {
      await requireAccess();
      return { fundamentals: await readEach(textList(body, "tickers"), fundamentals) };
    },
  };
}

/** What isn't found in time is left out, to be asked again. Raises when nothing but failures came. */
async function readEach<Answer>(
  symbols: string[],
  read: (symbol: string) => Promise<Answer | null>,
): Promise<Record<string, Answer>> {
  const found: [string, Answer][] = [];
  const failures: unknown[] = [];
  const lastStart = Date.now() + BATCH_MS;
  await runPool(symbols, SYMBOLS_AT_ONCE, async (symbol) => {
    if (Date.now() > lastStart) return;
    try {
      const answer = await read(symbol);
      const isEmpty = answer === null || (Array.isArray(answer) && answer.length === 0);
      if (!isEmpty) found.push([symbol, answer]);
    } catch (error) {
      failures.push(error);
    }
  });
  if (found.length === 0 && failures.length > 0) throw failures[0];
  return Object.fromEntries(found);
}
