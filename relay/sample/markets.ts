/*
 * Feeds the markets routes with computed quotes, rates and price histories. Every symbol goes
 * through pricesOf(), which tries the rate histories, then the courses defined here, then the
 * sample instruments. A course may follow a leader, so that related indices rise and fall
 * together. Policy rates are the exception: they are steps read from a table of decisions. The
 * clock is read again on each request.
 */
import type { RateSeries } from "../../src/core/market/marketSnapshot";
import type { PriceHistoryPoint } from "../../src/core/market/records";
import { PRECIOUS_METALS, TROY_OUNCE_GRAMS } from "../../src/core/reference/metals";
import { type Closes, marketRoutes } from "../markets/routes";
import { INDICES, MARKET_SYMBOLS, type MarketQuote } from "../markets/rows";
import { HttpError, type Routes } from "../router";
import { findInstrument } from "./instruments";
import { dayOf, type PriceCourse, pointsOfPeriod, priceHistory, rateHistory } from "./prices";

interface Course extends PriceCourse {
  /** The price that this one moves with, apart from its own small steps. */
  leader?: string | undefined;
}

/**
 * Returns a map entry. The kind and the zero share count are the same for all courses here.
 */
const course = (
  symbol: string,
  price: number,
  trend: number,
  volatility: number,
  leader?: string,
): [string, Course] => [
  symbol,
  { symbol, price, trend, volatility, leader, kind: "EQUITY", sharesM: 0 },
];

/** What the markets page shows and nobody holds. */
const COURSES = new Map([
  course("^GSPC", 6_850, 0.1, 0.15),
  course("^IXIC", 23_200, 0.03, 0.06, "^GSPC"),
  course("^DJI", 48_100, -0.01, 0.05, "^GSPC"),
  course("^STOXX50E", 5_800, -0.02, 0.06, "^GSPC"),
  course("^FCHI", 8_150, 0, 0.03, "^STOXX50E"),
  course("^GDAXI", 24_500, 0.02, 0.04, "^STOXX50E"),
  course("^FTSE", 9_930, -0.01, 0.05, "^STOXX50E"),
  course("^N225", 50_300, 0, 0.1, "^GSPC"),
  course("^HSI", 25_900, -0.06, 0.12, "^GSPC"),
  course("000001.SS", 3_970, -0.06, 0.1, "^GSPC"),
  course("BZ=F", 61, 0.02, 0.28),
  course("CL=F", 57.5, 0, 0.03, "BZ=F"),
  course("NG=F", 3.7, 0.03, 0.4),
  course("^TNX", 4.17, 0.04, 0.16),
  course("2YY=F", 3.48, 0, 0.05, "^TNX"),
  course("bund_10y", 2.85, 0, 0.05, "^TNX"),
  course("oat_10y", 3.55, 0, 0.04, "bund_10y"),
  course("^VIX", 15.8, 0, 0.35),
]);

/** Opening and closing hour in UTC. */
const HOURS = { asia: [1, 8], europe: [8, 16], americas: [14, 21] } as const;
const REGION_OF = new Map(INDICES.map(({ ticker, region }) => [ticker, region]));

/** Each value holds from its day on. */
const DECISIONS: Partial<Record<RateSeries, [from: string, value: number][]>> = {
  fed_funds_upper: [
    ["2020-03-16", 0.25],
    ["2022-03-17", 0.5],
    ["2022-06-16", 1.75],
    ["2022-09-22", 3.25],
    ["2022-12-15", 4.5],
    ["2023-07-27", 5.5],
    ["2024-09-19", 5],
    ["2024-12-19", 4.5],
    ["2025-12-11", 3.75],
  ],
  ecb_deposit: [
    ["2019-09-18", -0.5],
    ["2022-07-27", 0],
    ["2022-11-02", 1.5],
    ["2023-03-22", 3],
    ["2023-09-20", 4],
    ["2024-06-12", 3.75],
    ["2024-12-18", 3],
    ["2025-06-11", 2],
  ],
  boe_bank_rate: [["2020-03-19", 3.75]],
  boj_policy: [
    ["2016-02-16", -0.1],
    ["2024-03-21", 0.1],
    ["2024-08-01", 0.25],
    ["2025-01-27", 0.5],
    ["2025-12-22", 0.75],
  ],
  snb_policy: [["2020-03-19", 0]],
};
/**
 * In percentage points, the distance from the upper to the lower bound.
 */
const FED_RANGE = 0.25;

const DAY_MS = 86_400_000;
/**
 * Six years of calendar days, without leap days: 2190 entries.
 */
const RATE_DAYS = 6 * 365;

/** The markets page's figures, made up in the same way as the prices of everything else. */
export function sampleMarketRoutes(clock: () => Date): Routes {
  return marketRoutes({
    readQuotes: async () => {
      const now = clock();
      const quotes = MARKET_SYMBOLS.map((symbol) => [symbol, quoteOf(symbol, now)]);
      return { quotes: Object.fromEntries(quotes), readAt: now.getTime() };
    },
    // The series that have no decisions take their values from pricesOf() too.
    readRates: async (series) => ratesOf(series, clock()),
    readPrices: async (symbol, period) =>
      pointsOfPeriod(pricesOf(symbol, clock()), period, clock()),
    clock: () => clock().getTime(),
  });
}

function pricesOf(symbol: string, now: Date): PriceHistoryPoint[] {
  const rates = rateHistory(symbol, now);
  if (rates) return rates;
  const own = COURSES.get(symbol);
  if (own) return ledPrices(own, now);
  // A future of a precious metal costs what its grams do.
  const metal = PRECIOUS_METALS.find(({ underlying }) => underlying === symbol);
  // The metal is found by its future's symbol, but its prices are kept under its own ticker.
  const instrument = findInstrument(metal?.ticker ?? symbol);
  if (!instrument) throw new HttpError(404, `Série inconnue : ${symbol}`);
  // Metal prices are per gram and the future is per troy ounce, so a gram at 100 makes about
  // 3,110.
  return scaled(priceHistory(instrument, now), () => (metal ? TROY_OUNCE_GRAMS : 1));
}

/**
 * Multiplies a course's own steps by its leader's movement, and the leader may have one itself:
 * ^FCHI follows ^STOXX50E, which follows ^GSPC. A circle of leaders would never end.
 */
function ledPrices(own: Course, now: Date): PriceHistoryPoint[] {
  const leader = COURSES.get(own.leader ?? "");
  const leading = leader ? ledPrices(leader, now) : [];
  // The leader counts relative to its base price: 7,535 against 6,850 gives 1.1. Points are paired
  // by index, so both histories must cover the same days; a point that the leader lacks counts as
  // 1.
  return scaled(priceHistory(own, now), (index) =>
    leader ? (leading[index]?.prix ?? leader.price) / leader.price : 1,
  );
}

function scaled(prices: PriceHistoryPoint[], factorAt: (index: number) => number) {
  // Seven significant digits rather than fixed decimals, which suits an index at 48,100 as well as
  // a rate at 2.85.
  return prices.map(({ date, prix }, index) => ({
    date,
    prix: Number((prix * factorAt(index)).toPrecision(7)),
  }));
}

function quoteOf(symbol: string, now: Date): MarketQuote {
  // The change needs two points; with only one, last is undefined and the error below is thrown.
  const [previous, last] = pricesOf(symbol, now).slice(-2);
  if (!previous || !last) throw new Error(`No sample prices for ${symbol}`);
  // A symbol that isn't an index, such as an oil future, keeps the American hours.
  const [opening, closing] = HOURS[(REGION_OF.get(symbol) ?? "americas") as keyof typeof HOURS];
  const hour = now.getUTCHours();
  // Open needs a price dated today as well as the hour. The closing hour is excluded: Europe is
  // open from 8:00 to 15:59 UTC.
  const isOpen = last.date === dayOf(now.getTime()) && hour >= opening && hour < closing;
  return {
    price: last.prix,
    changePercent: (last.prix / previous.prix - 1) * 100,
    marketState: isOpen ? "REGULAR" : "CLOSED",
    timestamp: `${last.date}T12:00:00.000Z`,
  };
}

function ratesOf(series: RateSeries, now: Date): Closes {
  // Derived from the upper bound so that the two can't drift apart: 3.75 gives 3.5.
  if (series === "fed_funds_lower") {
    const upper = ratesOf("fed_funds_upper", now);
    return upper.map(({ date, close }) => ({ date, close: close - FED_RANGE }));
  }
  const decisions = DECISIONS[series];
  if (!decisions) return pricesOf(series, now).map(({ date, prix }) => ({ date, close: prix }));
  // One entry for each calendar day, oldest first; the last index gives today.
  return Array.from({ length: RATE_DAYS }, (_, index) => {
    const date = dayOf(now.getTime() - (RATE_DAYS - 1 - index) * DAY_MS);
    // The latest decision on or before the day, so each list must be in rising order: 2022-08-01
    // gives 1.75 for fed_funds_upper. A day before the first decision gives 0.
    return { date, close: decisions.findLast(([from]) => from <= date)?.[1] ?? 0 };
  });
}
