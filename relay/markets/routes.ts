/*
 * Answers the markets page's requests: a snapshot of rows and central bank rates, a mining
 * sector's metal, and the history of one rate or symbol. Figures and the time both come through
 * the MarketSource that the caller hands in, so the handlers keep no state of their own. The
 * snapshot survives a partial failure by filling the gaps, while a history whose reading fails
 * raises. Rate histories are first cut to their period; then all histories are thinned by day,
 * week or month.
 */
import type { MarketHistory } from "../../src/core/market/marketSeries";
import {
  type CentralBankRates,
  type MarketSnapshot,
  RATE_SERIES,
  type RatePoint,
  type RateSeries,
} from "../../src/core/market/marketSnapshot";
import type { PriceHistoryPoint } from "../../src/core/market/records";
import { HttpError, type Routes } from "../router";
import { type MarketQuote, quotedRows } from "./rows";
import { readSectorMetal } from "./sectorMetals";

export type Closes = MarketHistory["series"];

/** Where the markets page's figures come from: the outside services, or the samples. */
export interface MarketSource {
  /** By symbol. */
  readQuotes: () => Promise<{ quotes: Record<string, MarketQuote>; readAt: number }>;
  /** At least the last five years, oldest first. Raises when the series can't be read. */
  readRates: (series: RateSeries) => Promise<Closes>;
  readPrices: (symbol: string, period: string) => Promise<readonly PriceHistoryPoint[]>;
  /**
   * In milliseconds, on the same scale as `readAt`: their difference gives the age of the cache.
   */
  clock: () => number;
}

export function marketRoutes({ readQuotes, readRates, readPrices, clock }: MarketSource): Routes {
  return {
    "GET /marches/snapshot": async (): Promise<MarketSnapshot> => {
      // Both readings start together and neither rejects: failed quotes are caught here, failed
      // rates inside readCentralBanks.
      const [quotes, banks] = await Promise.all([
        readQuotes().catch((error: unknown) => {
          console.warn("[marches] no quotes:", error instanceof Error ? error.message : error);
          // The empty quotes give rows full of nulls, and `readAt` set to now gives an age near
          // zero. The `error` key marks the failure for the check below.
          return { quotes: {}, readAt: clock(), error };
        }),
        readCentralBanks(readRates),
      ]);
      // Half a page is still worth sending: the request fails only when the quotes and every rate
      // failed, and then with the quotes' error.
      if ("error" in quotes && banks.static_fallback) throw quotes.error;
      return {
        ...quotedRows(quotes.quotes),
        central_banks: banks,
        cache_age_seconds: Math.round((clock() - quotes.readAt) / 1000),
      };
    },
    "GET /marches/metal/:sector": async ({ params: { sector = "" } }) => ({
      metal: await readSectorMetal(sector, (symbol) => readPrices(symbol, "1y")),
    }),
    "GET /marches/history/:type/:symbol": async ({
      params: { type = "", symbol = "" },
      query,
    }): Promise<MarketHistory> => {
      const period = query.get("period") ?? "1mo";
      if (type === "centralbank") {
        // Looking the symbol up in the known list narrows free text to a RateSeries, so no other
        // name reaches readRates.
        const series = RATE_SERIES.find((known) => known === symbol);
        if (!series) throw new HttpError(404, `Série inconnue : ${symbol}`);
        // Rates arrive with five years or more whatever the period, so they are cut here; prices
        // are already asked for by period.
        const closes = closesOfPeriod(await readRates(series), period, clock());
        return { series: lastOfEach(period === "5y" ? weekOf : dayOf, closes) };
      }
      const prices = await readPrices(symbol, period);
      const closes = prices.map(({ date, prix }) => ({ date, close: prix }));
      return { series: lastOfEach(SPANS[period] ?? dayOf, closes) };
    },
  };
}

/** Values to stand in while a bank can't be read. The yields move too much for that. */
const LAST_KNOWN: Partial<Record<RateSeries, { value: number; date: string }>> = {
  fed_funds_upper: { value: 3.75, date: "2025-12-11" },
  fed_funds_lower: { value: 3.5, date: "2025-12-11" },
  ecb_deposit: { value: 2, date: "2025-06-11" },
  boe_bank_rate: { value: 3.75, date: "2025-12-18" },
  boj_policy: { value: 0.75, date: "2025-12-22" },
  snb_policy: { value: 0, date: "2025-06-20" },
};

async function readCentralBanks(readRates: MarketSource["readRates"]): Promise<CentralBankRates> {
  const failures: string[] = [];
  const points = await Promise.all(
    RATE_SERIES.map(async (series): Promise<[RateSeries, RatePoint]> => {
      try {
        const last = (await readRates(series)).at(-1);
        // Lands in the catch just below, so an empty series counts as a failure too.
        if (!last) throw new Error("no value");
        return [series, { value: last.close, date: last.date, partial_fallback: false }];
      } catch (error) {
        failures.push(`${series} (${error instanceof Error ? error.message : error})`);
        // These defaults replace undefined only: a known rate of 0 stays 0, and a series without
        // an entry gets null twice.
        const { value = null, date = null } = LAST_KNOWN[series] ?? {};
        return [series, { value, date, partial_fallback: true }];
      }
    }),
  );
  if (failures.length > 0) console.warn("[marches] rates not read:", failures.join(", "));
  return {
    data: Object.fromEntries(points) as Record<RateSeries, RatePoint>,
    static_fallback: failures.length === RATE_SERIES.length,
  };
}

const DAY_MS = 86_400_000;
const PERIOD_DAYS: Record<string, number> = { "1mo": 31, "3mo": 92, "6mo": 183, "1y": 366 };
/**
 * Five years with two leap days: 5 × 365 + 2.
 */
const FIVE_YEARS_DAYS = 1827;

/** Some series have one value a month: two of them at least, or there is no line to draw. */
function closesOfPeriod(closes: Closes, period: string, now: number): Closes {
  const days = PERIOD_DAYS[period] ?? FIVE_YEARS_DAYS;
  const firstDay = new Date(now - days * DAY_MS).toISOString().slice(0, 10);
  const start = closes.findIndex(({ date }) => date >= firstDay);
  // With 60 monthly closes and only the last one in the period, `start` is 59 and the cut moves
  // back to 58. With none in the period, the last two stay; an empty series stays empty.
  return closes.slice(start < 0 ? -2 : Math.min(start, Math.max(closes.length - 2, 0)));
}

const dayOf = (date: string) => date;
/**
 * Day 0, 1 January 1970, was a Thursday; adding 3 makes weeks begin on Monday. Sunday the 4th
 * gives (3 + 3) / 7, week 0, and Monday the 5th gives week 1.
 */
const weekOf = (date: string) => String(Math.floor((Date.parse(date) / DAY_MS + 3) / 7));
const monthOf = (date: string) => date.slice(0, 7);

/** Long periods are drawn by week or by month. */
const SPANS: Record<string, typeof dayOf> = { "1y": weekOf, "5y": monthOf };

/** The first close stays, since changes are counted from it. */
function lastOfEach(spanOf: typeof dayOf, closes: Closes): Closes {
  return closes.filter(({ date }, index) => {
    const next = closes[index + 1];
    // Needs closes in date order, since a span ends where the next close belongs to another one.
    // The very last close stays even in an unfinished span.
    return index === 0 || !next || spanOf(next.date) !== spanOf(date);
  });
}
