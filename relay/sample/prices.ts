/*
 * Builds price, volume and exchange-rate series from a seed text and a date, so one seed gives the
 * same numbers again. pathUntil walks a random path per seed and keeps it in a shared map; share
 * prices and rates both take their days and values from there. A quote is derived from the last
 * two points of the price history, and a current rate from the last point of the path that its
 * history shows, so both agree with their charts.
 */
import type { PriceHistoryPoint, Quote } from "../../src/core/market/records";
import { CURRENCIES, type SampleInstrument } from "./instruments";

const DAY_MS = 86_400_000;
/**
 * Months count from 0: this is 1 December 2015. Moving it changes which draw falls on which day,
 * and so the paths.
 */
const FIRST_DAY = Date.UTC(2015, 11, 1);
const ANCHOR_DAY = "2026-01-02";
const TRADING_DAYS = 252;

/** The same numbers for the same seed, on every machine and in every run. */
function seededRandom(seed: string): () => number {
  let state = 2166136261;
  for (const character of seed) state = Math.imul(state ^ character.charCodeAt(0), 16777619);
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    // An odd factor loses no bits in a 32-bit multiplication; the 1 here and the 61 below keep it
    // odd.
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // Made unsigned first, so the result runs from 0 up to, but not including, 1.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/**
 * Box-Muller: two even draws become one from the normal distribution with mean 0 and deviation 1.
 * As random() stays below 1, the logarithm never meets 0.
 */
function normal(random: () => number): number {
  return Math.sqrt(-2 * Math.log(1 - random())) * Math.cos(2 * Math.PI * random());
}

export function dayOf(instant: number): string {
  return new Date(instant).toISOString().slice(0, 10);
}

interface PathOptions {
  seed: string;
  /** The value on the anchor day. */
  value: number;
  /**
   * Growth over 252 steps: 0.1 multiplies the value by 1.1, the random part aside.
   */
  trend: number;
  volatility: number;
  everyDay?: boolean;
}

interface Path {
  days: string[];
  values: number[];
}

/**
 * The key holds the seed and the day only, so a seed must come with the same options each time.
 * Callers share the arrays and must not change them.
 */
const paths = new Map<string, Path>();

/** A random walk over the days up to today. Yesterday's value is the same tomorrow. */
function pathUntil(today: string, options: PathOptions): Path {
  const key = `${options.seed}@${today}`;
  const known = paths.get(key);
  if (known) return known;
  const random = seededRandom(options.seed);
  const stepVolatility = options.volatility / Math.sqrt(TRADING_DAYS);
  const stepTrend = Math.log(1 + options.trend) / TRADING_DAYS;
  const days: string[] = [];
  const logs: number[] = [];
  let log = 0;
  let anchor = 0;
  // The walk reaches the anchor day even when today is earlier; otherwise the anchor, and with it
  // past values, would move from day to day.
  const lastDay = today > ANCHOR_DAY ? today : ANCHOR_DAY;
  for (let instant = FIRST_DAY; dayOf(instant) <= lastDay; instant += DAY_MS) {
    const weekday = new Date(instant).getUTCDay();
    // Skipped before anything is drawn: a weekend uses up no random numbers.
    if (!options.everyDay && (weekday === 0 || weekday === 6)) continue;
    log += stepTrend + stepVolatility * normal(random);
    const day = dayOf(instant);
    if (day <= ANCHOR_DAY) anchor = log;
    days.push(day);
    logs.push(log);
  }
  // Days after today go. Before the first day nothing is left and the path is empty.
  const count = days.findLastIndex((day) => day <= today) + 1;
  // On the anchor day the exponent is 0 and the factor 1, which gives exactly options.value.
  const path = {
    days: days.slice(0, count),
    values: logs.slice(0, count).map((value) => options.value * Math.exp(value - anchor)),
  };
  if (paths.size > 500) paths.clear(); // a relay that runs for weeks
  paths.set(key, path);
  return path;
}

/**
 * 123.456 becomes 123.46 and 3.14159 becomes 3.1416. Negative numbers also get four digits.
 */
function round(value: number): number {
  const digits = value >= 10 ? 2 : 4;
  return Number(value.toFixed(digits));
}

/** What the course of a price depends on. */
export type PriceCourse = Pick<
  SampleInstrument,
  "symbol" | "price" | "trend" | "volatility" | "kind" | "sharesM"
>;

export function priceHistory(instrument: PriceCourse, now: Date): PriceHistoryPoint[] {
  const random = seededRandom(`volume ${instrument.symbol}`);
  const { days, values } = pathUntil(dayOf(now.getTime()), {
    seed: instrument.symbol,
    value: instrument.price,
    trend: instrument.trend,
    volatility: instrument.volatility,
    everyDay: instrument.kind === "CRYPTOCURRENCY",
  });
  return days.map((date, index) => {
    const price = round(values[index] ?? 0);
    // With sharesM at 1000, between 1 and 3 million. The draws have their own seed, one per day in
    // order, so past volumes stay as the history grows.
    const volume = Math.round((0.5 + random()) * instrument.sharesM * 2000);
    return { date, prix: price, adjClose: price, volume };
  });
}

export function sampleQuote(instrument: SampleInstrument, now: Date): Quote {
  const history = priceHistory(instrument, now);
  const last = history.at(-1);
  const previous = history.at(-2);
  if (!last || !previous) throw new Error(`No sample prices for ${instrument.symbol}`);
  const change = last.prix - previous.prix;
  // On a weekend the last point of a share is Friday's, so its market counts as closed at any
  // hour.
  const isTradingDay = last.date === dayOf(now.getTime());
  const hour = now.getUTCHours();
  return {
    ticker: instrument.symbol,
    prix: last.prix,
    devise: instrument.currency,
    variation: round(change),
    variationPct: Number(((change / previous.prix) * 100).toFixed(2)),
    volume: last.volume ?? 0,
    ...(instrument.sharesM ? { marketCap: Math.round(last.prix * instrument.sharesM * 1e6) } : {}),
    marketState: isTradingDay && hour >= 8 && hour < 16 ? "REGULAR" : "CLOSED",
    prixOuverture: round((last.prix + previous.prix * 3) / 4),
    prixHaut: round(Math.max(last.prix, previous.prix) * 1.004),
    prixBas: round(Math.min(last.prix, previous.prix) * 0.996),
    prixCloturePrec: previous.prix,
    timestamp: now.toISOString(),
  };
}

function ratePath(currency: string, value: number, now: Date): Path {
  const seed = `${currency} in EUR`;
  return pathUntil(dayOf(now.getTime()), { seed, value, trend: 0, volatility: 0.05 });
}

/**
 * Five significant digits, so that small rates keep their precision: 0.00612345 keeps more
 * decimals than 1.08.
 */
const rounded = (rate: number) => Number(rate.toPrecision(5));

export function sampleRates(now: Date): Record<string, number | string> {
  const rates = Object.entries(CURRENCIES).map(([currency, value]) => {
    return [currency, rounded(ratePath(currency, value, now).values.at(-1) ?? value)];
  });
  return { EUR: 1, ...Object.fromEntries(rates), builtIn: "", timestamp: now.toISOString() };
}

/** What one unit of a currency was worth in EUR, for a symbol such as "USDEUR=X". */
export function rateHistory(symbol: string, now: Date): PriceHistoryPoint[] | undefined {
  // Undefined for any other symbol, which lets the caller look for an instrument instead.
  const currency = /^([A-Z]{3})EUR=X$/.exec(symbol)?.[1] ?? "";
  const value = CURRENCIES[currency];
  if (!value) return undefined;
  const { days, values } = ratePath(currency, value, now);
  return days.map((date, index) => ({ date, prix: rounded(values[index] ?? value) }));
}

const PERIOD_DAYS: Record<string, number> = {
  "5d": 7,
  "1mo": 31,
  "3mo": 92,
  "6mo": 183,
  "1y": 366,
  "2y": 731,
  "5y": 1827,
  "10y": 3653,
};

export function pointsOfPeriod(
  history: PriceHistoryPoint[],
  period: string,
  now: Date,
): PriceHistoryPoint[] {
  if (period === "max") return history;
  // Calendar days, first day included: on 2026-03-10 "5d" starts at 2026-03-03 and holds six
  // weekdays. An unknown period counts as 31 days.
  const firstDay =
    period === "ytd"
      ? `${now.getUTCFullYear()}-01-01`
      : dayOf(now.getTime() - (PERIOD_DAYS[period] ?? 31) * DAY_MS);
  return history.filter((point) => point.date >= firstDay);
}
