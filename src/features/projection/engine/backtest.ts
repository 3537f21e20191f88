/*
 * Works out what money would have become at past prices, for one security, a basket held
 * unchanged, or the trades really made. The first two end in measure, which turns a dated series
 * of values into growth, yearly rate and worst fall. The replay has its own figures, because its
 * money comes and goes along the way. An index is run over the days of a finished result and with
 * the same amount, so that compareWithBenchmark can subtract one from the other. The backtests
 * return null where fewer than two days can be valued.
 */
import type { PriceHistoryPoint } from "../../../core/market/records";
import type { ReplayTrade } from "../activeAccountTrades";
import {
  datesFrom,
  type Histories,
  historyBetween,
  type PricePoint,
  parseDateMs,
  priceReader,
  sortedByDate,
  usablePrices,
  YEAR_MS,
} from "./histories";

export interface ValuePoint {
  date: string;
  valeur: number;
}

export interface BacktestResult {
  montantInitial: number;
  valeurFinale: number;
  /**
   * In percent, unlike cagr and maxDrawdown, which are fractions: a doubled sum gives 100 here.
   */
  performancePct: number;
  /** A fraction a year; 0 for less than half a year. */
  cagr: number;
  /** The worst fall from a peak, a fraction below 0. */
  maxDrawdown: number;
  dureeAnnees: number;
  /** Dividends were reinvested. */
  totalReturn: boolean;
  serie: ValuePoint[];
  /**
   * This and the next two are set for a basket only.
   */
  holdingsUsed?: number;
  holdingsTotal?: number;
  fenetreDepuis?: string;
}

function durationYears(serie: readonly ValuePoint[]): number {
  const first = parseDateMs(serie[0]?.date) ?? 0;
  const last = parseDateMs(serie.at(-1)?.date) ?? 0;
  return Math.max(0, (last - first) / YEAR_MS);
}

/**
 * Keeps the highest value so far and measures each day against it: 1,000, 750, 1,250 gives -0.25.
 * As long as the peak is 0 nothing can have fallen, and the division is skipped.
 */
function worstFall(serie: readonly ValuePoint[], firstPeak: number): number {
  let peak = firstPeak;
  let worst = 0;
  for (const { valeur } of serie) {
    peak = Math.max(peak, valeur);
    if (peak > 0) worst = Math.min(worst, (valeur - peak) / peak);
  }
  return worst;
}

/**
 * The amount must be above 0, which the callers check, since growth is a division by it. A yearly
 * rate is withheld below half a year because it would exaggerate: 10% in one month would read as
 * about 214% a year.
 */
function measure(serie: ValuePoint[], amount: number) {
  const valeurFinale = serie.at(-1)?.valeur ?? 0;
  const growth = valeurFinale / amount;
  const dureeAnnees = durationYears(serie);
  return {
    montantInitial: amount,
    valeurFinale,
    performancePct: (growth - 1) * 100,
    cagr: dureeAnnees >= 0.5 ? growth ** (1 / dureeAnnees) - 1 : 0,
    maxDrawdown: worstFall(serie, serie[0]?.valeur ?? 0),
    dureeAnnees,
    serie,
  };
}

/** A sum put into one security at the start of its history. */
export function backtestSingleAsset(
  history: readonly PriceHistoryPoint[] | null | undefined,
  amountEur: number,
): BacktestResult | null {
  const { totalReturn, points } = usablePrices(history ?? []);
  const [first] = points;
  // Written as a negation so that NaN is turned away as well.
  if (!first || points.length < 2 || !(amountEur > 0)) return null;
  const serie = points.map(({ date, value }) => {
    return { date, valeur: (amountEur * value) / first.value };
  });
  return { ...measure(serie, amountEur), totalReturn };
}

/**
 * The weight is the line's value in euros; it becomes a share only once it is known which lines
 * take part.
 */
interface WeightedPriceSeries {
  weight: number;
  totalReturn: boolean;
  pairs: PricePoint[];
}

function toWeightedPriceSeries(
  ticker: string,
  weight: number,
  histories: Histories,
): WeightedPriceSeries | null {
  const { totalReturn, points } = usablePrices(histories.get(ticker));
  if (!(weight > 0) || points.length < 2) return null;
  return { weight, totalReturn, pairs: sortedByDate(points) };
}

export interface BacktestHolding {
  ticker: string;
  valeurEUR: number;
}

/**
 * Today's portfolio with today's weights, bought at the start and left alone. `notBefore` is the
 * first day of what it is compared with.
 */
export function backtestPortfolioBuyHold(
  holdings: readonly BacktestHolding[],
  histories: Histories,
  amountEur: number,
  notBefore = "",
): BacktestResult | null {
  // Lines without a positive value are not counted in holdingsTotal either.
  const valued = holdings.filter(({ valeurEUR }) => valeurEUR > 0);
  const series = valued.flatMap(({ ticker, valeurEUR }) => {
    return toWeightedPriceSeries(ticker, valeurEUR, histories) ?? [];
  });
  if (!(amountEur > 0) || series.length === 0) return null;
  // Only lines with a usable history share the sum, so it is always fully invested: if one of
  // three equal lines has no prices, the other two get 50% each.
  const totalWeight = series.reduce((sum, { weight }) => sum + weight, 0);
  // The latest of the first days: every line has a price from then on.
  const start = [notBefore, ...series.map(({ pairs }) => pairs[0]?.date ?? "")].sort().at(-1) ?? "";
  const dates = datesFrom(
    start,
    series.map(({ pairs }) => pairs),
  );
  if (dates.length < 2) return null;
  const lines = series.map(({ weight, pairs }) => {
    const priceOn = priceReader(pairs);
    // The base may be a price from before the start if that day has none. Dividing by it leaves
    // pure growth, so prices in different currencies need no conversion here.
    return { share: weight / totalWeight, priceOn, base: priceOn(start) };
  });
  // The shares apply to the starting amount and are never rebalanced, so a line that rises weighs
  // more and more.
  const serie = dates.map((date) => ({
    date,
    valeur: lines.reduce(
      (sum, { share, priceOn, base }) => sum + amountEur * share * (priceOn(date) / base),
      0,
    ),
  }));
  return {
    ...measure(serie, amountEur),
    totalReturn: series.every((line) => line.totalReturn),
    holdingsUsed: series.length,
    holdingsTotal: valued.length,
    fenetreDepuis: start,
  };
}

/**
 * The two series have the same days, so value and money put in can be laid over each other. The
 * net amount is purchases less sales, not below 0.
 */
export interface ReplayBacktestResult {
  serie: ValuePoint[];
  serieInvesti: ValuePoint[];
  valeurFinale: number;
  totalInvestiNet: number;
  plusValue: number;
  performancePct: number;
  maxDrawdown: number;
  dureeAnnees: number;
  totalReturn: boolean;
  tickersUsed: number;
  tickersTotal: number;
  fenetreDepuis: string;
}

/**
 * The portfolio as the user really built it. A factor turns a security's price into euros:
 * its exchange rate of today.
 */
export function backtestPortfolioReplay(
  trades: readonly ReplayTrade[],
  histories: Histories,
  priceFactors: ReadonlyMap<string, number>,
): ReplayBacktestResult | null {
  const tickers = [...new Set(trades.map(({ ticker }) => ticker))];
  const series = new Map<string, { totalReturn: boolean; points: PricePoint[] }>();
  for (const ticker of tickers) {
    // A security without an exchange rate gets 0 and is left out below; it still counts in
    // tickersTotal.
    const factor = priceFactors.get(ticker) ?? 0;
    const { totalReturn, points } = usablePrices(histories.get(ticker));
    if (!(factor > 0) || !Number.isFinite(factor) || points.length < 2) continue;
    const inEuros = points.map(({ date, value }) => ({ date, value: value * factor }));
    series.set(ticker, { totalReturn, points: sortedByDate(inEuros) });
  }
  // Prices are those of a day: an hour of trading would give the day two places in the series.
  const replayed = sortedByDate(
    trades
      .filter(({ ticker }) => series.has(ticker))
      .map((trade) => ({ ...trade, date: trade.date.slice(0, 10) })),
  );
  const [first] = replayed;
  if (!first) return null;
  // The days of trades are valued too, even those on which no security has a price of its own.
  const lists = [replayed, ...Array.from(series.values(), ({ points }) => points)];
  const dates = datesFrom(first.date, lists);
  if (dates.length < 2) return null;

  const held = new Map(
    Array.from(series, ([ticker, { points }]) => [
      ticker,
      { quantity: 0, priceOn: priceReader(points) },
    ]),
  );
  const serie: ValuePoint[] = [];
  const serieInvesti: ValuePoint[] = [];
  let investedEur = 0;
  let next = 0;
  for (const date of dates) {
    // Books everything due up to this day before valuing it. The index only moves forward, so each
    // trade counts once, and both lists must be in ascending order.
    for (let trade = replayed[next]; trade && trade.date <= date; trade = replayed[next]) {
      const line = held.get(trade.ticker);
      if (line) line.quantity += trade.type === "BUY" ? trade.quantity : -trade.quantity;
      // Purchases are negative, so subtracting adds them: -1,000 raises the sum to 1,000, and a
      // sale of 600 lowers it to 400.
      investedEur -= trade.amountEur;
      next += 1;
    }
    let valeur = 0;
    for (const { quantity, priceOn } of held.values()) {
      const price = priceOn(date);
      // If more was sold than the trades ever bought, the quantity is below 0 and the line counts
      // for nothing.
      if (quantity > 0) valeur += quantity * price;
    }
    serie.push({ date, valeur });
    // Only the figure shown stops at 0. The running sum may go below it when sales bring in more
    // than purchases cost, and later purchases start from there.
    serieInvesti.push({ date, valeur: Math.max(0, investedEur) });
  }

  const valeurFinale = serie.at(-1)?.valeur ?? 0;
  const totalInvestiNet = Math.max(0, investedEur);
  // The first purchases of a portfolio swing widely and say nothing of its risk.
  const deployed = 0.1 * serie.reduce((most, { valeur }) => Math.max(most, valeur), 0);
  return {
    serie,
    serieInvesti,
    valeurFinale,
    totalInvestiNet,
    plusValue: valeurFinale - totalInvestiNet,
    performancePct: totalInvestiNet > 0 ? (valeurFinale / totalInvestiNet - 1) * 100 : 0,
    maxDrawdown: worstFall(
      serie.filter(({ valeur }) => valeur >= deployed),
      0,
    ),
    dureeAnnees: durationYears(serie),
    totalReturn: [...series.values()].every((line) => line.totalReturn),
    tickersUsed: series.size,
    tickersTotal: tickers.length,
    fenetreDepuis: first.date,
  };
}

/** An index over the days of a portfolio: only what ran over the same time can be compared. */
export function backtestBenchmark(
  history: readonly PriceHistoryPoint[] | undefined,
  { serie, montantInitial }: BacktestResult,
): BacktestResult | null {
  const [first, last] = [serie[0], serie.at(-1)];
  if (!history || !first || !last) return null;
  // The same amount as the portfolio's, so the two series can be drawn on one scale.
  return backtestSingleAsset(historyBetween(history, first.date, last.date), montantInitial);
}

type Measured = Pick<BacktestResult, "performancePct" | "cagr">;

export interface BenchmarkComparison {
  /** In percentage points. */
  surperformancePct: number;
  deltaCagr: number;
  /**
   * A tie counts as beaten.
   */
  batBenchmark: boolean;
}

export function compareWithBenchmark(result: Measured, benchmark: Measured): BenchmarkComparison {
  return {
    surperformancePct: result.performancePct - benchmark.performancePct,
    deltaCagr: result.cagr - benchmark.cagr,
    batBenchmark: result.performancePct >= benchmark.performancePct,
  };
}
