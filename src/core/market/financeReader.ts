/*
 * Asks the finance data service for quotes, exchange rates, instrument details, histories and
 * fundamentals, and maps the answers to the program's records. Small request functions share one
 * session and return loosely typed fields; the functions built on them convert units, pick
 * fallbacks and decide whether a gap means null, an empty list or an error. Quotes raise when
 * nothing came, while exchange rates fall back on built-in values. Prices leave here in major
 * units, and metals by the gram.
 */
import { withAnsweredRates } from "../reference/currencies";
import { EXCHANGES } from "../reference/exchangeTable";
import { getMetal, isMetalTicker, TROY_OUNCE_GRAMS } from "../reference/metals";
import { chunksOf } from "./chunks";
import { exchangeFromName } from "./exchangeNames";
import { currenciesOf, mapFundamentals } from "./fundamentalsMapping";
import type { Fundamentals } from "./fundamentalsRecord";
import type { HttpClient } from "./httpClient";
import { mapQuote, withoutMissing } from "./quoteMapping";
import type { FxRates, PriceHistoryPoint, Quote, QuotesAnswer, TickerInfo } from "./records";
import { classifySector } from "./sectorClassifier";
import { SERVICE_HOSTS, type ServiceHosts } from "./serviceHosts";
import { createServiceSession } from "./serviceSession";
import {
  dayOf,
  type Fields,
  fieldsOf,
  isUnknownSymbol,
  listOf,
  majorCurrency,
  numberOf,
  textOf,
  unitsPerMajor,
} from "./serviceValues";
import { mapTimeseries, type PublishedRow } from "./statementSeries";
import { isSameSymbol, mapSymbols, toDataServiceTicker } from "./symbols";

/**
 * 120 symbols make three requests, of 50, 50 and 20.
 */
const SYMBOLS_PER_REQUEST = 50;
/**
 * Kinds that need a second summary request, for their profile and holdings.
 */
const FUND_TYPES = ["ETF", "MUTUALFUND"];
const SUMMARY_MODULES =
  "summaryDetail,financialData,defaultKeyStatistics,price,recommendationTrend,calendarEvents";

/** Of all exchanges that we know: without its rate a share would count its yen as euros. */
export const FX_PAIRS: readonly string[] = [
  ...new Set(["RUB", "CNH", ...EXCHANGES.map(({ currency }) => currency)]),
].flatMap((currency) => (currency === "EUR" ? [] : `${currency}EUR=X`));

export type FinanceReader = ReturnType<typeof createFinanceReader>;

/**
 * Reads the finance data service itself and turns its answers into our records. A status other
 * than 200 counts as "nothing known"; what raises is a request that got no answer at all.
 */
export function createFinanceReader(http: HttpClient, hosts: ServiceHosts = SERVICE_HOSTS) {
  // One session serves all requests of this reader, and its functions are handed out again with
  // the reader's own.
  const session = createServiceSession(http, hosts);
  const { fetchPublicJson, fetchWithCrumb } = session;

  /** The rows by the symbols that were asked; nothing when the service refused to answer. */
  async function fetchQuoteRows(
    symbols: readonly string[],
  ): Promise<Record<string, Fields> | null> {
    const answer = await fetchWithCrumb(`${hosts.api}/v7/finance/quote`, {
      symbols: symbols.join(","),
    });
    // Null means refused, an empty record means answered without a known symbol. readQuotes relies
    // on the difference to decide whether to raise.
    if (answer === null) return null;
    const rows = listOf(fieldsOf(fieldsOf(answer).quoteResponse).result)
      .map(fieldsOf)
      .filter((row) => !isUnknownSymbol(row));
    // The keys are the symbols as they were asked, not as the rows spell them, so a caller finds
    // its own spelling again.
    return Object.fromEntries(
      symbols.flatMap((symbol) => {
        const row = rows.find((other) => isSameSymbol(textOf(other.symbol) ?? "", symbol));
        return row ? [[symbol, row]] : [];
      }),
    );
  }

  async function fetchSummary(symbol: string, modules: string): Promise<Fields | null> {
    const path = `/v10/finance/quoteSummary/${encodeURIComponent(symbol)}`;
    const answer = await fetchWithCrumb(hosts.api + path, { modules });
    const [summary] = listOf(fieldsOf(fieldsOf(answer).quoteSummary).result);
    return summary ? fieldsOf(summary) : null;
  }

  async function fetchPublishedRows(
    symbol: string,
    series: readonly string[],
    since: Date,
  ): Promise<PublishedRow[]> {
    const path = `/ws/fundamentals-timeseries/v1/finance/timeseries/${encodeURIComponent(symbol)}`;
    const answer = await fetchWithCrumb(hosts.api + path, {
      symbol,
      type: series.join(","),
      period1: epochSeconds(since),
      period2: epochSeconds(new Date()),
      merge: "false",
    });
    return mapTimeseries(answer, series);
  }

  async function fetchChart(symbol: string, query: Record<string, string>): Promise<Fields> {
    const path = `/v8/finance/chart/${encodeURIComponent(symbol)}`;
    // The query comes last, so a caller could replace the daily interval.
    const answer = await fetchPublicJson(hosts.api + path, { interval: "1d", ...query });
    return fieldsOf(listOf(fieldsOf(fieldsOf(answer).chart).result)[0]);
  }

  /** Raises when the service answered none of the requests; tickers that it doesn't know are missing. */
  async function readQuotes(tickers: readonly string[]): Promise<Record<string, Quote>> {
    // Several tickers may share a symbol, as HSLV and HSLV.V do with HSLV.TO. It is asked for
    // once, and byTicker hands the row to each of them. A metal is asked for by its underlying.
    const { symbols, byTicker } = mapSymbols(
      tickers,
      (ticker) => getMetal(ticker)?.underlying ?? toDataServiceTicker(ticker),
    );
    const chunks = chunksOf(symbols, SYMBOLS_PER_REQUEST);
    // Settled one by one, so that a failed request costs its own 50 symbols and not those of the
    // others.
    const outcomes = await Promise.allSettled(chunks.map(fetchQuoteRows));
    const answers = outcomes.flatMap((outcome) =>
      outcome.status === "fulfilled" && outcome.value ? [outcome.value] : [],
    );
    // Without symbols there are no requests and no answers either, and that is no failure.
    if (symbols.length > 0 && answers.length === 0) {
      // An error from the network says more than a refusal, so the first one is passed on if there
      // is any.
      const failure = outcomes.find((outcome) => outcome.status === "rejected");
      throw failure?.reason ?? refusal();
    }
    return byTicker(Object.assign({}, ...answers) as Record<string, Fields>, (row, ticker) =>
      mapQuote(row, ticker, isMetalTicker(ticker)),
    );
  }

  async function fetchQuotesNative(tickers: readonly string[]): Promise<QuotesAnswer> {
    const quotes = await readQuotes(tickers);
    // The service may have answered and still known none of the tickers, which readQuotes lets
    // pass.
    if (tickers.length > 0 && Object.keys(quotes).length === 0) {
      throw new Error("La source de données de marché n'a donné aucun cours.");
    }
    // A failure here doesn't cost the quotes, as the built-in rates take over.
    const fxRates = await fetchFxRatesNative();
    return { quotes, fxRates, timestamp: new Date().toISOString() };
  }

  /** Raises when the service gave no rate at all; for single missing ones the built-in rates step in. */
  async function readFxRates(): Promise<FxRates> {
    const rows = await fetchQuoteRows(FX_PAIRS);
    const rates = Object.entries(rows ?? {}).flatMap(([symbol, row]) => {
      const rate = numberOf(row.regularMarketPrice);
      // "USDEUR=X" gives the key "USD". A rate of 0 is treated as missing, since it would make
      // everything held in that currency worthless.
      return rate !== null && rate > 0 ? [[symbol.slice(0, 3), rate] as const] : [];
    });
    if (rates.length === 0) throw refusal();
    return withBuiltInRates(Object.fromEntries(rates));
  }

  async function fetchFxRatesNative(): Promise<FxRates> {
    // Callers that must know whether the service gave rates use readFxRates, which raises instead.
    return readFxRates().catch(() => withBuiltInRates({}));
  }

  async function fetchTickerInfoNative(symbol: string): Promise<TickerInfo | null> {
    const [rows, summary] = await Promise.all([
      fetchQuoteRows([symbol]),
      fetchSummary(symbol, "assetProfile,price"),
    ]);
    const [row] = Object.values(rows ?? {});
    // The quote row decides whether the instrument is known. Without a summary the record still
    // comes, with fewer details.
    if (!row) return null;
    const price = fieldsOf(summary?.price);
    const profile = fieldsOf(summary?.assetProfile);
    // The names of the summary go before those of the quote row, and a long one before a short one
    // from the same source. Empty names are passed over.
    const name =
      [price.longName, price.shortName, row.longName, row.shortName].map(textOf).find(Boolean) ??
      null;
    const kind = textOf(row.quoteType)?.toUpperCase();
    const sector = textOf(profile.sector);
    const industry = textOf(profile.industry);
    const exchange = textOf(row.fullExchangeName);
    // There are just two types here: a mutual fund is an "ACTION" too, and only its sector tells
    // it apart.
    return {
      ticker: symbol,
      nom: name,
      devise: majorCurrency(row.currency),
      bourse: exchangeFromName(exchange),
      type: kind === "ETF" ? "ETF" : "ACTION",
      secteur:
        kind === "MUTUALFUND"
          ? "fonds_geres"
          : classifySector({ sector, industry, name, isEtf: kind === "ETF" }),
      yahooSector: sector,
      yahooIndustry: industry,
      yahooExchange: exchange,
    };
  }

  async function fetchHistoryNative(symbol: string, period = "1mo"): Promise<PriceHistoryPoint[]> {
    const metal = getMetal(symbol);
    // Unlike readQuotes, this sends any symbol but a metal's as it stands, so it must already be
    // the one the service uses.
    const chart = await fetchChart(metal?.underlying ?? symbol, daysOfPeriod(period));
    const currency = fieldsOf(chart.meta).currency;
    // Pence are divided by 100, and the price of an ounce of metal by the grams in it.
    const divisor = unitsPerMajor(currency) * (metal ? TROY_OUNCE_GRAMS : 1);
    const indicators = fieldsOf(chart.indicators);
    const bars = fieldsOf(listOf(indicators.quote)[0]);
    const closes = listOf(bars.close);
    const volumes = listOf(bars.volume);
    const adjustedCloses = listOf(fieldsOf(listOf(indicators.adjclose)[0]).adjclose);
    // The day of a currency begins at midnight in London: at 23:00 UTC of the day before in summer.
    const dayStartS = symbol.endsWith("=X") ? 3600 : 0;
    // Timestamps, closes, volumes and adjusted closes are parallel lists. Days are dropped only
    // inside this loop, because filtering one list beforehand would shift its figures to other
    // days.
    return listOf(chart.timestamp).flatMap((timestamp, index) => {
      // For a currency, 23:00 UTC on 1 June plus 3600 seconds is midnight on 2 June; in winter
      // 00:00 becomes 01:00 of the same day. A timestamp that is no number becomes NaN, as 0 would
      // date the close to 1970.
      const date = dayOf((numberOf(timestamp) ?? Number.NaN) + dayStartS);
      const close = numberOf(closes[index]);
      if (!date || close === null) return [];
      const adjustedClose = numberOf(adjustedCloses[index]);
      return {
        date,
        prix: close / divisor,
        ...withoutMissing({
          adjClose: adjustedClose === null ? null : adjustedClose / divisor,
          volume: metal ? null : numberOf(volumes[index]),
        }),
      };
    });
  }

  /** What one unit of a currency is worth in another; null when the service doesn't tell. */
  async function fetchPairRate(from: string | null, to: string | null): Promise<number | null> {
    // Equal codes need no request.
    if (from === to) return 1;
    const rows = await fetchQuoteRows([`${from}${to}=X`]);
    const rate = numberOf(Object.values(rows ?? {})[0]?.regularMarketPrice);
    return rate !== null && rate > 0 ? rate : null;
  }

  async function fetchFundamentalsNative(symbol: string): Promise<Fundamentals | null> {
    const now = new Date();
    // The Date constructor carries negative months into earlier years: 18 months before January
    // 2026 is July 2024.
    const monthsAgo = (months: number) =>
      new Date(now.getFullYear(), now.getMonth() - months, now.getDate());
    const fourYearsAgo = monthsAgo(4 * 12);
    // None of these six needs the result of another, so they run together. If one of them raises,
    // the whole call does.
    const [summary, annualIncome, quarterlyIncome, shareCounts, rows, chart] = await Promise.all([
      fetchSummary(symbol, SUMMARY_MODULES),
      fetchPublishedRows(
        symbol,
        ["annualTotalRevenue", "annualEBITDA", "annualOperatingIncome"],
        fourYearsAgo,
      ),
      fetchPublishedRows(
        symbol,
        ["quarterlyTotalRevenue", "quarterlyOperatingIncome"],
        monthsAgo(18),
      ),
      fetchPublishedRows(symbol, ["annualOrdinarySharesNumber"], fourYearsAgo),
      fetchQuoteRows([symbol]),
      fetchChart(symbol, {
        period1: epochSeconds(monthsAgo(30 * 12)),
        period2: epochSeconds(now),
        events: "div",
      }),
    ]);
    // The summary is indispensable: without it the other answers are discarded.
    if (!summary) return null;
    const kind = textOf(fieldsOf(summary.price).quoteType)?.toUpperCase() ?? "";
    const { quoted, accounts } = currenciesOf(summary);
    // These wait for the summary, which tells the kind of instrument and the two currencies. A
    // rate of null goes on to the mapping, which then leaves out the ratios that need it.
    const [fundSummary, accountsRate] = await Promise.all([
      FUND_TYPES.includes(kind) ? fetchSummary(symbol, "fundProfile,topHoldings") : null,
      fetchPairRate(quoted, accounts),
    ]);
    const quoteRow = Object.values(rows ?? {})[0] ?? {};
    return mapFundamentals(symbol, {
      summary,
      annualIncome,
      quarterlyIncome,
      shareCounts,
      quoteRow,
      chart,
      fundSummary,
      accountsRate,
    });
  }

  // The session comes first, so a function of the reader would win over one of the same name.
  return {
    ...session,
    fetchQuoteRows,
    fetchPublishedRows,
    fetchChart,
    readQuotes,
    readFxRates,
    fetchQuotesNative,
    fetchFxRatesNative,
    fetchTickerInfoNative,
    fetchHistoryNative,
    fetchFundamentalsNative,
  };
}

function withBuiltInRates(rates: Record<string, number>): FxRates {
  const timestamp = new Date().toISOString();
  // The time is that of this call, even when all the rates are built-in ones.
  return { ...withAnsweredRates(null, { ...rates, builtIn: "" }), timestamp };
}

/** Of its "max" the service gives months or quarters: only from day to day it gives every day. */
function daysOfPeriod(period: string): Record<string, string> {
  // Other periods go to the service as they are. "max" becomes a span from 1970 until now, which
  // keeps the daily interval of fetchChart.
  if (period !== "max") return { range: period };
  return { period1: "0", period2: epochSeconds(new Date()) };
}

function refusal(): Error {
  return new Error("La source de données de marché a refusé de répondre.");
}

function epochSeconds(date: Date): string {
  // Whole seconds, as text, because query values are strings.
  return String(Math.floor(date.getTime() / 1000));
}
