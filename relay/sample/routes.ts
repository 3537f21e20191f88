/*
 * Plugs the sample data into the relay's routes: quoteRoutes receives a set of readers that look
 * up an instrument and compute the answer from it. The clock is passed down to whatever depends on
 * the time, so a fixed clock gives repeatable answers. An unknown symbol is no error here;
 * depending on the reader it yields null, an empty list or no entry. Search works on the same list
 * of instruments, first by ISIN, then by a rank.
 */
import type {
  SearchAnswer,
  SearchResult,
  StockSplit,
  TickerInfo,
} from "../../src/core/market/records";
import { quoteRoutes } from "../quotes/routes";
import type { Routes } from "../router";
import { sampleFilingRoutes } from "./filings";
import { sampleFinancials, sampleFundamentals } from "./fundamentals";
import { findInstrument, INSTRUMENTS, type SampleInstrument } from "./instruments";
import { sampleMarketRoutes } from "./markets";
import { pointsOfPeriod, priceHistory, rateHistory, sampleQuote, sampleRates } from "./prices";

/** Answers every request offline with coherent, made-up market data. */
export function sampleRoutes(clock: () => Date = () => new Date()): Routes {
  // Turns a reader of instruments into a reader of symbols, with null for an unknown symbol.
  const ofInstrument =
    <Answer>(read: (instrument: SampleInstrument) => Answer) =>
    (symbol: string) => {
      const instrument = findInstrument(symbol);
      return instrument ? read(instrument) : null;
    };

  return {
    ...sampleFilingRoutes(clock),
    "GET /releases/latest": () => null,
    ...sampleMarketRoutes(clock),
    ...quoteRoutes({
      requireAccess: () => {},
      readQuotes: (symbols) => {
        // The empty list makes flatMap drop unknown symbols, so one of them doesn't spoil the
        // other quotes.
        const instruments = symbols.flatMap((symbol) => findInstrument(symbol) ?? []);
        const quotes = instruments.map((instrument) => sampleQuote(instrument, clock()));
        return {
          quotes: Object.fromEntries(quotes.map((quote) => [quote.ticker, quote])),
          fxRates: sampleRates(clock()),
        };
      },
      readRates: () => sampleRates(clock()),
      readInfo: ofInstrument(tickerInfo),
      readHistory: (symbol, period) => {
        // Currency pairs come first, then instruments. If neither knows the symbol, null passes
        // through the line below unchanged.
        const history =
          rateHistory(symbol, clock()) ??
          ofInstrument((instrument) => priceHistory(instrument, clock()))(symbol);
        return history && pointsOfPeriod(history, period, clock());
      },
      readSplits: (symbol) => findInstrument(symbol)?.splits.map(splitOf) ?? [],
      readStatements: (symbol, period) =>
        ofInstrument((instrument) => sampleFinancials(instrument, period, clock()))(symbol) ?? [],
      readFundamentals: ofInstrument((instrument) => sampleFundamentals(instrument, clock())),
      search,
      // Each ISIN asked for gets an entry, with an empty list if no instrument has it.
      readListings: (isins) => Object.fromEntries(isins.map((isin) => [isin, symbolsOf(isin)])),
      clock,
    }),
  };
}

/**
 * One share becoming four (from 1, to 4) gives 4 over 1, forward; ten becoming one gives 1 over
 * 10, reverse.
 */
function splitOf({ date, from, to }: SampleInstrument["splits"][number]): StockSplit {
  return {
    date,
    numerator: to,
    denominator: from,
    direction: to > from ? "forward" : "reverse",
  };
}

/**
 * Here whatever isn't an ETF is an "ACTION", cryptocurrencies included; searchRow passes the kind
 * on as it is.
 */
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

/**
 * NFD splits an accented letter into letter and mark, so it must run before the marks are removed:
 * " Société " becomes "societe".
 */
function fold(text: string): string {
  return text
    .normalize("NFD")
    .replace(/\p{Diacritic}/gu, "")
    .toLowerCase()
    .trim();
}

/** By ticker, ISIN or any part of the name; the closest ticker first. */
function search(query: string): SearchAnswer {
  const asked = fold(query);
  const isin = query.trim().toUpperCase();
  // Only a whole ISIN counts, in upper or lower case. This way also finds metals, which the search
  // by name leaves out.
  const byIsin = INSTRUMENTS.find((instrument) => instrument.isin === isin);
  if (byIsin) {
    return {
      results: [searchRow(byIsin)],
      query: byIsin.symbol,
      rewrites: [{ reason: "isin_to_yahoo", from: isin, to: byIsin.symbol }],
    };
  }
  const words = asked.split(/\s+/);
  // Lower is closer, 4 is no match. For a symbol "ABC.PA", "abc" ranks 0 and "ab" ranks 1. Rank 3
  // wants all words somewhere in the name, in any order.
  const rank = (instrument: SampleInstrument) => {
    const symbol = fold(instrument.symbol);
    if (symbol === asked || symbol.split(".")[0] === asked) return 0;
    if (symbol.startsWith(asked)) return 1;
    const name = fold(instrument.name);
    if (name.startsWith(asked)) return 2;
    return words.every((word) => name.includes(word)) ? 3 : 4;
  };
  // Every text starts with the empty one, so without the check on asked an empty query would match
  // everything. The sort is stable: equal ranks keep the order of INSTRUMENTS. The cut to ten
  // comes after it, or close matches could be lost.
  const results = INSTRUMENTS.filter((instrument) => instrument.kind !== "METAL")
    .map((instrument) => ({ instrument, rank: rank(instrument) }))
    .filter((row) => asked !== "" && row.rank < 4)
    .sort((a, b) => a.rank - b.rank)
    .slice(0, 10)
    .map((row) => searchRow(row.instrument));
  return { results, query: query.trim(), rewrites: [] };
}

/**
 * Several instruments may share an ISIN, so this returns all their symbols, while search takes the
 * first.
 */
function symbolsOf(isin: string): string[] {
  return INSTRUMENTS.filter((instrument) => instrument.isin === isin).map(({ symbol }) => symbol);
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
