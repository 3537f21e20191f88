/*
 * Assembles all live routes around one finance reader, one memory cache and one identifier
 * register, which the filing, market and quote routes share. Most reads go through `remember`,
 * under a key that starts with the kind of answer, so that a second question within the kept time
 * costs no request. Access is checked only where a route or a loader asks for it. For statements,
 * two sources are asked side by side and either one is enough.
 */
import { createFinanceReader } from "../../src/core/market/financeReader";
import { SERVICE_HOSTS, type ServiceHosts } from "../../src/core/market/serviceHosts";
import { SUPPORT_EMAIL } from "../../src/platform/product";
import { quoteRoutes } from "../quotes/routes";
import { HttpError, type Routes } from "../router";
import { createFiledStatements } from "./filedStatements";
import { liveFilingRoutes, REGISTER_HOSTS, type RegisterHosts } from "./filings";
import { createRegisterReader } from "./filingsRegister";
import { RATE_REGISTERS, type RateRegisters } from "./marketRates";
import { liveMarketRoutes } from "./markets";
import { createMemoryCache } from "./memoryCache";
import { createIdentifierRegister, createIsinLookup } from "./openFigi";
import { releaseRoutes } from "./releases";
import { readListings, searchInstruments } from "./search";
import { createServiceHttp } from "./serviceHttp";
import { readSplits } from "./splits";
import { readStatements } from "./statements";

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

/**
 * Every setting may be left out; the defaults lead to the real services.
 */
interface LiveSettings {
  hosts?: ServiceHosts;
  /** The open register of financial identifiers. */
  identifierRegister?: string;
  /** The register of the filings that large investors owe. */
  filingRegister?: RegisterHosts;
  /** Told to that register, which turns away who doesn't say how to reach him. */
  contact?: string | undefined;
  /** Keeps what was filed; without it, that is asked again after each start. */
  archiveFolder?: string;
  /** Where the central banks' rates are read. */
  rateRegisters?: RateRegisters;
  /**
   * Left out, the HTTP client's own limit of 8 seconds holds.
   */
  timeoutMs?: number;
}

/** Answers with real market data, and says so when it can't: nothing here is made up. */
export function liveRoutes({
  hosts = SERVICE_HOSTS,
  identifierRegister = "https://api.openfigi.com/v3/mapping",
  filingRegister = REGISTER_HOSTS,
  contact = SUPPORT_EMAIL,
  archiveFolder,
  rateRegisters = RATE_REGISTERS,
  timeoutMs,
}: LiveSettings = {}): Routes {
  const reader = createFinanceReader(createServiceHttp(timeoutMs), hosts);
  // One cache for all kinds of answers: a new kind needs a prefix of its own, or it would be given
  // another kind's answer.
  const remember = createMemoryCache();
  const askIdentifiers = createIdentifierRegister(identifierRegister);
  const symbolsOfIsins = createIsinLookup(askIdentifiers);
  const readRegister = createRegisterReader(contact);
  const readFiled = createFiledStatements({ register: filingRegister, readRegister, remember });

  // Only a missing crumb becomes this message; an error that `fetchCrumb` raises itself goes on
  // unchanged.
  const requireAccess = async () => {
    if (await reader.fetchCrumb()) return;
    throw new HttpError(
      502,
      "La source des données de marché refuse l'accès. Réessayez plus tard.",
    );
  };
  // The key is fixed, as one table serves every question. The method is handed over without its
  // reader, like `fetchFxRatesNative` below, so both have to work without `this`.
  const rates = () => remember("fx", MINUTE_MS, reader.readFxRates);
  // The period belongs to the key: "history 1y X" and "history 5y X" are separate entries.
  const history = (symbol: string, period: string) =>
    remember(`history ${period} ${symbol}`, HOUR_MS, () =>
      reader.fetchHistoryNative(symbol, period),
    );
  const search = (typed: string) =>
    remember(`search ${typed}`, 10 * MINUTE_MS, () =>
      searchInstruments(typed, { reader, api: hosts.api, symbolsOfIsins }),
    );
  /** Every start may ask for those of a whole journal, and they hardly ever change. */
  const searchSymbols = (isin: string) =>
    remember(`symbols ${isin}`, 12 * HOUR_MS, async () => {
      // Goes through the remembered search, so an ISIN that was typed a moment ago isn't searched
      // twice. The cache forgets an empty list, but not the search beneath it.
      const { results } = await search(isin);
      return results.map(({ ticker }) => ticker);
    });

  const splits = (symbol: string) =>
    remember(`splits ${symbol}`, HOUR_MS, () => readSplits(reader, symbol));

  return {
    ...releaseRoutes,
    ...liveFilingRoutes({
      register: filingRegister,
      askIdentifiers,
      readRegister,
      archiveFolder,
      remember,
      readSplits: splits,
      readPrices: (ticker) => reader.fetchHistoryNative(ticker, "5y"),
    }),
    ...liveMarketRoutes({ reader, requireAccess, readPrices: history, rateRegisters }),
    ...quoteRoutes({
      requireAccess,
      readQuotes: async (symbols) => {
        // Failing rates fall back on the second source, while failing quotes fail the whole
        // answer. The fallback isn't remembered, so the next call tries the first source again.
        const [quotes, fxRates] = await Promise.all([
          reader.readQuotes(symbols),
          rates().catch(reader.fetchFxRatesNative),
        ]);
        return { quotes, fxRates };
      },
      readRates: rates,
      readInfo: (symbol) =>
        remember(`info ${symbol}`, 12 * HOUR_MS, () => reader.fetchTickerInfoNative(symbol)),
      readHistory: history,
      readSplits: splits,
      readStatements: async (symbol, period) => {
        // Access is checked within the loading, so statements that are still kept need no new
        // check.
        const ofService = remember(`financials ${period} ${symbol}`, HOUR_MS, async () => {
          await requireAccess();
          return readStatements(reader, symbol, period);
        });
        // Waits for both and drops whichever failed or came back empty; with `Promise.all`, one
        // failure would cost the other's statements. The service's own come first in the list.
        const outcomes = await Promise.allSettled([ofService, readFiled(symbol, period)]);
        const found = outcomes.flatMap((outcome) =>
          outcome.status === "fulfilled" && outcome.value ? [outcome.value] : [],
        );
        // `readStatements` gives an object whenever it succeeds, so nothing found means that the
        // service failed. Awaiting the same promise again raises its error, where an empty list
        // would look like a company without statements.
        return found.length > 0 ? found : [await ofService];
      },
      readFundamentals: (symbol) =>
        remember(`fundamentals ${symbol}`, 30 * MINUTE_MS, () =>
          reader.fetchFundamentalsNative(symbol),
        ),
      search,
      readListings: (isins) => readListings(isins, searchSymbols, symbolsOfIsins),
      clock: () => new Date(),
    }),
  };
}
