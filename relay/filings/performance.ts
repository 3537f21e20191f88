import type { InvestorPerformance, PerformancePoint } from "../../src/core/market/investorRecords";
import type { PriceHistoryPoint } from "../../src/core/market/records";
import { type FiledHolding, quarterEnd } from "./holdings";

/** With less of the filed value priced, a curve would speak of another portfolio. */
const MIN_COVERAGE = 0.85;
const MIN_QUARTERS = 4;
/** A close this many days before the quarter's end still is its last one. */
const CLOSE_DAYS = 7;
const DAY_MS = 86_400_000;

interface FiledQuarter {
  /** Last day of the quarter. */
  period: string;
  holdings: readonly FiledHolding[];
}

interface PerformanceSources {
  /** Newest first. */
  quarters: readonly FiledQuarter[];
  tickers: ReadonlyMap<string, string | null>;
  /** By ticker, oldest first. */
  prices: ReadonlyMap<string, readonly PriceHistoryPoint[]>;
  benchmarkTicker: string;
  today: string;
}

interface Segment {
  start: string;
  end: string;
  coverage: number;
  growth: number;
  benchmarkGrowth: number | null;
}

/** What can have a share price: neither options nor convertible bonds do. */
export function pricedTicker(
  { option, quantityType, cusip }: FiledHolding,
  tickers: ReadonlyMap<string, string | null>,
): string | null {
  return option || quantityType !== "SH" ? null : (tickers.get(cusip) ?? null);
}

/**
 * Each filing is held from the end of its quarter to the end of the next one. Quarters are
 * chained backwards from the last complete one, as far as enough of their value has a price.
 */
export function measurePerformance(sources: PerformanceSources): InvestorPerformance {
  const segments = sources.quarters
    .filter(({ period }) => quarterEnd(period, 1) <= sources.today)
    .map((quarter) => measureQuarter(quarter, sources));
  const [latest] = segments;
  if (!latest || segments.length < 2) return { mesurable: false, raison: "trop_peu_de_depots" };
  if (latest.coverage < MIN_COVERAGE) {
    return {
      mesurable: false,
      raison: "couverture_insuffisante",
      couvertureDerniere: latest.coverage,
      seuil: MIN_COVERAGE,
    };
  }
  if (latest.benchmarkGrowth === null) return { mesurable: false, raison: "cours_indisponibles" };

  const endOfChain = segments.findIndex(
    ({ coverage, benchmarkGrowth, end }, index) =>
      coverage < MIN_COVERAGE ||
      benchmarkGrowth === null ||
      (index > 0 && end !== segments[index - 1]?.start),
  );
  const chain = endOfChain < 0 ? segments : segments.slice(0, endOfChain);
  if (chain.length < MIN_QUARTERS) {
    return {
      mesurable: false,
      raison: "historique_trop_court",
      segmentsRetenus: chain.length,
      segmentsMin: MIN_QUARTERS,
    };
  }
  const firstLeftOut = segments[chain.length];
  const points = chainQuarters(chain.toReversed());
  const coverages = chain.map(({ coverage }) => coverage);
  return {
    mesurable: true,
    points,
    debut: points[0]?.date,
    fin: points.at(-1)?.date,
    trimestres: chain.length,
    couvertureMin: Math.min(...coverages),
    couvertureMax: Math.max(...coverages),
    tronquee: firstLeftOut !== undefined && firstLeftOut.coverage < MIN_COVERAGE,
  };
}

function measureQuarter(
  { period, holdings }: FiledQuarter,
  { tickers, prices, benchmarkTicker }: PerformanceSources,
): Segment {
  const end = quarterEnd(period, 1);
  const growthOf = (ticker: string | null) => {
    const history = ticker ? prices.get(ticker) : undefined;
    const first = history && closeOn(history, period);
    const last = history && closeOn(history, end);
    return first && last ? last / first : null;
  };
  let filedUsd = 0;
  let pricedUsd = 0;
  let grownUsd = 0;
  for (const holding of holdings) {
    filedUsd += holding.valueUsd;
    const growth = growthOf(pricedTicker(holding, tickers));
    if (growth === null) continue;
    pricedUsd += holding.valueUsd;
    grownUsd += holding.valueUsd * growth;
  }
  return {
    start: period,
    end,
    coverage: filedUsd > 0 ? pricedUsd / filedUsd : 0,
    growth: pricedUsd > 0 ? grownUsd / pricedUsd : 1,
    benchmarkGrowth: growthOf(benchmarkTicker),
  };
}

/** With dividends reinvested: the adjusted close. */
function closeOn(history: readonly PriceHistoryPoint[], day: string): number | undefined {
  const point = history.findLast(({ date }) => date <= day);
  if (!point || Date.parse(day) - Date.parse(point.date) > CLOSE_DAYS * DAY_MS) return undefined;
  return point.adjClose ?? point.prix;
}

function chainQuarters(segments: readonly Segment[]): PerformancePoint[] {
  let portefeuille = 100;
  let indice = 100;
  const [first] = segments;
  const points = first ? [{ date: first.start, portefeuille, indice }] : [];
  for (const { end, growth, benchmarkGrowth } of segments) {
    portefeuille *= growth;
    indice *= benchmarkGrowth ?? 1;
    points.push({ date: end, portefeuille, indice });
  }
  return points;
}
