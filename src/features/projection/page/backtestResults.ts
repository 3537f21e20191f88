/*
 * Turns fetched price histories into the results of one of three backtests: a single security,
 * today's portfolio beside an index, or the replayed journal. Each function first finds how many
 * years the data allow and limits the wanted depth to that. The first two cut the histories before
 * they compute, while the replay computes on everything and cuts its series afterwards.
 */
import type { PriceHistoryPoint } from "../../../core/market/records";
import type { ReplayTrade } from "../activeAccountTrades";
import {
  type BacktestHolding,
  type BacktestResult,
  type BenchmarkComparison,
  backtestBenchmark,
  backtestPortfolioBuyHold,
  backtestPortfolioReplay,
  backtestSingleAsset,
  compareWithBenchmark,
  type ReplayBacktestResult,
} from "../engine/backtest";
import {
  type Histories,
  shortestFullYearsSpan,
  trimHistoriesToYears,
  trimHistoryToYears,
} from "../engine/histories";

export interface BacktestResults {
  /** How deep the view can go. */
  maxYears: number;
  /**
   * The depth in use: the wanted one, or `maxYears` if that is smaller.
   */
  years: number;
  /**
   * From here on, a missing field means that this kind of backtest does not compute it, while
   * `null` means that it gave no result.
   */
  asset?: BacktestResult | null;
  basket?: BacktestResult | null;
  index?: BacktestResult | null;
  comparison?: BenchmarkComparison | null;
  replay?: ReplayBacktestResult | null;
}

interface Fetched {
  histories: Histories;
  benchmark: PriceHistoryPoint[] | undefined;
}

/** A sum in one security. */
export function assetResults(
  { histories }: Fetched,
  ticker: string,
  wantedYears: number,
  amountEur: number,
): BacktestResults {
  // At least one year, even when the histories hold no full year. With 7 full years and 10 wanted,
  // the view shows 7.
  const maxYears = Math.max(1, shortestFullYearsSpan(histories.values()));
  const years = Math.min(wantedYears, maxYears);
  const history = trimHistoryToYears(histories.get(ticker), years);
  return { maxYears, years, asset: backtestSingleAsset(history, amountEur) };
}

/** A sum in today's portfolio, and in an index over the same time. */
export function basketResults(
  { histories, benchmark }: Fetched,
  holdings: readonly BacktestHolding[],
  wantedYears: number,
  amountEur: number,
): BacktestResults {
  // The index counts too: if its history is the shortest, it limits the portfolio as well.
  const maxYears = Math.max(1, shortestFullYearsSpan([...histories.values(), benchmark]));
  const years = Math.min(wantedYears, maxYears);
  const trimmed = trimHistoriesToYears(histories, years) ?? new Map();
  const compared = trimHistoryToYears(benchmark, years);
  // The first date of the cut index goes along, so that both can be set against the same start; it
  // is undefined when there is no index history.
  const basket = backtestPortfolioBuyHold(holdings, trimmed, amountEur, compared[0]?.date);
  // Without a basket there is nothing to compare, and its `null` runs on through the next two
  // values.
  const index = basket && backtestBenchmark(compared, basket);
  const comparison = basket && index && compareWithBenchmark(basket, index);
  return { maxYears, years, basket, index, comparison };
}

/** The whole journal is replayed: the depth only says how much of it is on view. */
export function replayResults(
  { histories }: Fetched,
  trades: readonly ReplayTrade[],
  priceFactors: ReadonlyMap<string, number>,
  wantedYears: number,
): BacktestResults {
  const replay = backtestPortfolioReplay(trades, histories, priceFactors);
  // Rounded up, so that the last step shows everything: 3.2 years of journal give a depth of 4.
  // Without a replay it is 1.
  const maxYears = Math.max(1, Math.ceil(replay?.dureeAnnees ?? 0));
  const years = Math.min(wantedYears, maxYears);
  // At full depth the series stay whole, as cutting them could drop their first days.
  if (!replay || years === maxYears) return { maxYears, years, replay };
  const serie = trimHistoryToYears(replay.serie, years);
  const serieInvesti = trimHistoryToYears(replay.serieInvesti, years);
  // Only the two series are shortened; the other figures still describe the whole journal.
  return { maxYears, years, replay: { ...replay, serie, serieInvesti } };
}
