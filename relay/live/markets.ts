/*
 * Connects the markets page's routes to live sources: quotes come from the finance reader, rates
 * from the registers, and prices from the function that the caller passes in. Quotes and each rate
 * series go through a `keepLast` wrapper of their own, which gives back an answer with the time it
 * was read. The quotes pass both on to the routes, the rates only the answer.
 */
import type { FinanceReader } from "../../src/core/market/financeReader";
import { RATE_SERIES, type RateSeries } from "../../src/core/market/marketSnapshot";
import { instantOf, numberOf, textOf } from "../../src/core/market/serviceValues";
import { type Closes, type MarketSource, marketRoutes } from "../markets/routes";
import { MARKET_SYMBOLS, type MarketQuote } from "../markets/rows";
import { type Kept, keepLast } from "./keepLast";
import { type RateRegisters, readRateSeries } from "./marketRates";

const MINUTE_MS = 60_000;

interface LiveMarketSettings {
  reader: FinanceReader;
  /** Raises with the words for the page when the finance data service lets nobody in. */
  requireAccess: () => Promise<void>;
  readPrices: MarketSource["readPrices"];
  rateRegisters: RateRegisters;
}

export function liveMarketRoutes(settings: LiveMarketSettings) {
  const { reader, requireAccess, readPrices, rateRegisters } = settings;
  // The access check is part of the loading, so a refusal counts as a failed read of the quotes.
  // The times come to 10 minutes for `keptMs` and 10 seconds for `pauseMs`.
  const keptQuotes = keepLast(
    async () => {
      await requireAccess();
      return readQuotes(reader);
    },
    { keptMs: 10 * MINUTE_MS, pauseMs: MINUTE_MS / 6 },
  );
  // One wrapper for each series, so that a fault in one register doesn't touch what is kept of the
  // others.
  const keptRates = Object.fromEntries(
    RATE_SERIES.map((series) => [
      series,
      keepLast(() => readRateSeries(series, rateRegisters), {
        keptMs: 6 * 60 * MINUTE_MS,
        pauseMs: MINUTE_MS,
      }),
    ]),
  ) as Record<RateSeries, () => Promise<Kept<Closes>>>;
  return marketRoutes({
    readQuotes: async () => {
      const { answer, readAt } = await keptQuotes();
      return { quotes: answer, readAt };
    },
    readRates: async (series) => (await keptRates[series]()).answer,
    readPrices,
    clock: () => Date.now(),
  });
}

/** All of the markets page's quotes in one request. */
async function readQuotes(reader: FinanceReader): Promise<Record<string, MarketQuote>> {
  // A null answer ends in the same error as an empty one: an empty record would otherwise pass for
  // a successful read.
  const rows = Object.entries((await reader.fetchQuoteRows(MARKET_SYMBOLS)) ?? {});
  if (rows.length === 0) throw new Error("La source des données de marché n'a donné aucun cours.");
  return Object.fromEntries(
    rows.map(([symbol, row]) => {
      // Seconds become milliseconds, 1700000000 to 1700000000000. The null check matters, as null
      // * 1000 is 0 and would date the quote to 1970.
      const seconds = numberOf(row.regularMarketTime);
      return [
        symbol,
        {
          price: numberOf(row.regularMarketPrice),
          changePercent: numberOf(row.regularMarketChangePercent),
          marketState: textOf(row.marketState) ?? "",
          timestamp: instantOf(seconds === null ? null : seconds * 1000),
        },
      ];
    }),
  );
}
