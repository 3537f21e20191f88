/*
 * Works out which positions and sectors a batch should cover. Detection fetches current news for
 * what is already analysed, counts the articles its analysis didn't know, and keeps the entries
 * with a count above zero. The chosen mode then picks among the full, missing and stale lists.
 */
import { runPool } from "../../../core/format/async";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { stockAnalysisKey } from "../analysis/analysisStore";
import type { AnalysisMap, SectorAnalysis, StockAnalysis } from "../analysis/records";
import { latestAnalysisOf } from "../analysis/stored";
import { buildSectorContext, fetchStockNews } from "../client";
import { countNewerNews } from "../fallback";

export type BatchType = "deep" | "sector" | "both";
export type BatchMode = "missing" | "stale" | "all";

export interface BatchTargets {
  positions: ValuedPosition[];
  sectors: string[];
}

export interface StaleTargets extends BatchTargets {
  /** Newer articles, by ticker and by sector. */
  counts: Record<string, number>;
}

export function sectorsOf(positions: readonly ValuedPosition[]): string[] {
  // The Set keeps the order of first appearance; positions without a sector are left out.
  return [...new Set(positions.flatMap(({ secteur }) => (secteur ? [secteur] : [])))];
}

export function selectBatchScope(
  mode: BatchMode,
  lists: { all: BatchTargets; missing: BatchTargets; stale: BatchTargets },
): BatchTargets {
  const { all, missing, stale } = lists;
  if (mode === "missing") return missing;
  if (mode !== "stale") return all;
  // "stale" also takes in what was never analysed. Nothing removes duplicates, so an entry present
  // in both lists would be run twice.
  return {
    positions: [...missing.positions, ...stale.positions],
    sectors: [...missing.sectors, ...stale.sectors],
  };
}

interface Analyses {
  stocks: AnalysisMap<StockAnalysis>;
  sectors: AnalysisMap<SectorAnalysis>;
}

const PROBES_AT_ONCE = 4;

/** Which analysed positions and sectors have news that their analysis didn't know. */
export async function detectStale(
  analysed: BatchTargets,
  { stocks, sectors }: Analyses,
  onProbe: () => void,
): Promise<StaleTargets> {
  // Both pools write here, tickers and sector ids side by side.
  const counts: Record<string, number> = {};
  // Taken once, so that each count is measured against the same moment however long the probes
  // last.
  const now = new Date().toISOString();
  const probe = async (key: string, count: () => Promise<number>) => {
    try {
      // A failed fetch leaves the key without a count, which later reads as zero: the entry isn't
      // stale, and the other probes go on.
      counts[key] = await count();
    } catch (error) {
      console.warn("[detectStale]", key, error);
    }
    // Outside the try, so a failed probe counts as progress too and the caller's tally can reach
    // the total.
    onProbe();
  };
  await runPool(analysed.positions, PROBES_AT_ONCE, (position) =>
    probe(position.ticker, async () => {
      const analysis = latestAnalysisOf(stocks, stockAnalysisKey(position, stocks));
      const news = await fetchStockNews(position.ticker, position.nom);
      return countNewerNews(news, analysis?.news ?? [], analysis?.date, now);
    }),
  );
  // Starts once the positions are done, so the two pools don't add up their parallel requests.
  await runPool(analysed.sectors, PROBES_AT_ONCE, (sector) =>
    probe(sector, async () => {
      const analysis = latestAnalysisOf(sectors, sector);
      const { articles = [] } = await buildSectorContext(sector);
      return countNewerNews(articles, analysis?.source_news ?? [], analysis?.date, now);
    }),
  );
  const isStale = (key: string) => (counts[key] ?? 0) > 0;
  return {
    positions: analysed.positions.filter(({ ticker }) => isStale(ticker)),
    sectors: analysed.sectors.filter(isStale),
    counts,
  };
}
