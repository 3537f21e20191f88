import { formatDateAs } from "../../../core/format/dates";
import type { MarketHistory } from "../../../core/market/marketSeries";

export const HISTORY_PERIODS = ["1mo", "3mo", "6mo", "1y", "5y"] as const;
export type HistoryPeriod = (typeof HISTORY_PERIODS)[number];

export interface HistoryFigures {
  low: number;
  high: number;
  /** Over the period, in percent. */
  changePercent: number;
}

export function historyFigures(series: MarketHistory["series"]): HistoryFigures | undefined {
  const closes = series.map(({ close }) => close);
  const [first] = closes;
  const last = closes.at(-1);
  if (first === undefined || last === undefined) return undefined;
  return {
    low: Math.min(...closes),
    high: Math.max(...closes),
    // A rate below zero that rises has risen: its distance from zero is what counts.
    changePercent: first === 0 ? 0 : ((last - first) / Math.abs(first)) * 100,
  };
}

const TICKS: Record<HistoryPeriod, Intl.DateTimeFormatOptions> = {
  "1mo": { day: "2-digit", month: "2-digit" },
  "3mo": { day: "2-digit", month: "2-digit" },
  "6mo": { month: "short", year: "2-digit" },
  "1y": { month: "short", year: "2-digit" },
  "5y": { month: "short", year: "numeric" },
};

/** The label of a point below the chart. */
export function formatHistoryTick(date: string, period: HistoryPeriod): string {
  return formatDateAs(date, TICKS[period]);
}
