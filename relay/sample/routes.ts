import type {
  SearchAnswer,
  SearchResult,
  StockSplit,
  TickerInfo,
} from "../../src/core/market/records";
import { HttpError, type Routes, textList } from "../router";
import { splitsAround } from "../splitWindow";
import { sampleFilingRoutes } from "./filings";
import { sampleFinancials, sampleFundamentals } from "./fundamentals";
import { findInstrument, INSTRUMENTS, type SampleInstrument } from "./instruments";
import { sampleMarketRoutes } from "./markets";
import {
  historyOfPeriod,
  pointsOfPeriod,
  priceHistory,
  rateHistory,
  sampleQuote,
  sampleRates,
} from "./prices";

/** Answers every request offline with coherent, made-up market data. */
export function sampleRoutes(clock: () => Date = () => new Date()): Routes {
  const known = (symbols: string[]) =>
    symbols.map(findInstrument).filter((instrument) => instrument !== undefined);
  const bySymbol = <T>(symbols: string[], answer: (instrument: SampleInstrument) => T) =>
    Object.fromEntries(known(symbols).map((instrument) => [instrument.symbol, answer(instrument)]));
  const requireInstrument = (symbol = "") => {
    const instrument = findInstrument(symbol);
    if (!instrument) throw new HttpError(404, `Instrument inconnu : ${symbol}`);
    return instrument;
  };

  return {
    ...sampleFilingRoutes(clock),
    "GET /releases/latest": () => null,
    ...sampleMarketRoutes(clock),
    "GET /quotes": ({ query }) => {
      const now = clock();
      const symbols = (query.get("tickers") ?? "").split(",");
      return {
        quotes: bySymbol(symbols, (instrument) => sampleQuote(instrument, now)),
        fxRates: sampleRates(now),
        timestamp: now.toISOString(),
      };
    },
    "GET /quotes/fx": () => sampleRates(clock()),
    "GET /quotes/info": ({ query }) => tickerInfo(requireInstrument(query.get("ticker") ?? "")),
    "POST /quotes/info-batch": ({ body }) => ({
      results: bySymbol(textList(body, "tickers"), tickerInfo),
    }),
    "GET /quotes/history/:symbol": ({ params: { symbol = "" }, query }) => {
      const history =
        rateHistory(symbol, clock()) ?? priceHistory(requireInstrument(symbol), clock());
      return {
        ticker: symbol,
        history: pointsOfPeriod(history, query.get("period") ?? "1mo", clock()),
        lastUpdate: clock().toISOString(),
      };
    },
    "POST /quotes/history-batch": ({ body }) => {
      const period = (body as { period?: unknown }).period;
      return {
        histories: bySymbol(textList(body, "tickers"), (instrument) =>
          historyOfPeriod(instrument, typeof period === "string" ? period : "1mo", clock()),
        ),
      };
    },
    "GET /quotes/search": ({ query }) => search(query.get("q") ?? ""),
    "GET /quotes/splits/:symbol": ({ params, query }) => {
      const splits = (findInstrument(params.symbol ?? "")?.splits ?? []).map(
        ({ date, from, to }): StockSplit => ({
          date,
          numerator: to,
          denominator: from,
          direction: to > from ? "forward" : "reverse",
        }),
      );
      return { ticker: params.symbol, splits: splitsAround(splits, query.get("around")) };
    },
    "GET /quotes/financials/:symbol": ({ params, query }) =>
      sampleFinancials(requireInstrument(params.symbol), query.get("period") ?? "annual", clock()),
    "POST /quotes/fundamentals-batch": ({ body }) => ({
      fundamentals: bySymbol(textList(body, "tickers"), (instrument) =>
        sampleFundamentals(instrument, clock()),
      ),
    }),
  };
}

function tickerInfo(instrument: SampleInstrument): TickerInfo {
  return {
    ticker: instrument.symbol,
    nom: instrument.name,
    devise: instrument.currency,
    bourse: instrument.market,
    type: instrument.kind === "ETF" ? "ETF" : "ACTION",
    secteur: instrument.sector,
    yahooSector: null,
    yahooIndustry: instrument.industry,
    yahooExchange: instrument.exchange,
  };
}

function fold(text: string): string {
  return text
    .normalize("NFD")
    .replace(/\p{Diacritic}/gu, "")
    .toLowerCase()
    .trim();
}

/** By ticker, ISIN or any part of the name; the closest ticker first. */
export function search(query: string): SearchAnswer {
  const asked = fold(query);
  const isin = query.trim().toUpperCase();
  const byIsin = INSTRUMENTS.find((instrument) => instrument.isin === isin);
  if (byIsin) {
    return {
      results: [searchRow(byIsin)],
      query: byIsin.symbol,
      rewrites: [{ reason: "isin_to_yahoo", from: isin, to: byIsin.symbol }],
    };
  }
  const words = asked.split(/\s+/);
  const rank = (instrument: SampleInstrument) => {
    const symbol = fold(instrument.symbol);
    if (symbol === asked || symbol.split(".")[0] === asked) return 0;
    if (symbol.startsWith(asked)) return 1;
    const name = fold(instrument.name);
    if (name.startsWith(asked)) return 2;
    return words.every((word) => name.includes(word)) ? 3 : 4;
  };
  const results = INSTRUMENTS.filter((instrument) => instrument.kind !== "METAL")
    .map((instrument) => ({ instrument, rank: rank(instrument) }))
    .filter((row) => asked !== "" && row.rank < 4)
    .sort((a, b) => a.rank - b.rank)
    .slice(0, 10)
    .map((row) => searchRow(row.instrument));
  return { results, query: query.trim(), rewrites: [] };
}

function searchRow(instrument: SampleInstrument): SearchResult {
  return {
    ticker: instrument.symbol,
    nom: instrument.name,
    exchange: instrument.exchange,
    type: instrument.kind,
    industry: instrument.industry,
    ...(instrument.isin ? { isin: instrument.isin } : {}),
  };
}
