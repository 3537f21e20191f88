/*
 * Turns a junior's cash, profit margin, operating margin trend and revenue growth into one signal.
 * Each figure gives positive or negative points, and 0 when it is missing or unremarkable. The sum
 * is then set against the points that were actually given, so silent figures don't dilute the
 * result.
 */
import type { Fundamentals } from "../../core/market/fundamentals";
import type { OperatingMarginTrend } from "../../core/market/fundamentalsRecord";
import { finiteOrNull } from "./figures";
import { type VerdictCriterion, verdictFromScore } from "./verdictCriterion";

/** Fewer quarters may show a season rather than a trend. */
const MIN_TREND_QUARTERS = 3;

/** Judges a junior by what keeps it alive: cash, first profits, margins and growth. */
export function juniorFactualCriterion(
  fundamentals: Fundamentals | null | undefined,
): VerdictCriterion {
  const points = [
    cashPoints(finiteOrNull(fundamentals?.totalCash), finiteOrNull(fundamentals?.totalDebt)),
    (finiteOrNull(fundamentals?.profitMargins) ?? 0) > 0 ? 1 : 0,
    marginTrendPoints(fundamentals?.operatingMarginTrend),
    growthPoints(finiteOrNull(fundamentals?.revenueGrowth)),
  ];
  // With no debt (1.5), no profit (0), no trend (0) and revenue down 30 % (-0.75), this is 2.25
  // and the total 0.75. The score is 0.75 / 2.25 * 2 = 0.67, on a scale from -2 to 2.
  const attainable = points.reduce((sum, point) => sum + Math.abs(point), 0);
  // Also keeps the division below from 0 / 0.
  if (attainable === 0) return { id: "factual", signal: "unknown" };
  const total = points.reduce((sum, point) => sum + point, 0);
  return { id: "factual", signal: verdictFromScore((total / attainable) * 2) };
}

function cashPoints(cash: number | null, debt: number | null): number {
  if (cash === null || debt === null) return 0;
  // Has to come before the division; even a company without cash gets full points when it owes
  // nothing.
  if (debt === 0) return 1.5;
  const coverage = cash / debt;
  if (coverage > 2) return 1.5;
  if (coverage > 1) return 1;
  if (coverage < 0.2) return -1.5;
  return coverage < 0.5 ? -0.5 : 0;
}

function marginTrendPoints(trend: OperatingMarginTrend | null | undefined): number {
  if (!trend || trend.quartersCount < MIN_TREND_QUARTERS) return 0;
  const change = Math.abs(trend.deltaQ4Q1);
  // The reward reaches its cap of 1 at a change of 0.2; a decline reaches its smaller cap of 0.75
  // at 0.1875.
  if (trend.direction === "improving") return Math.min(1, change * 5);
  return trend.direction === "declining" ? -Math.min(0.75, change * 4) : 0;
}

function growthPoints(revenueGrowth: number | null): number {
  if (revenueGrowth === null) return 0;
  if (revenueGrowth > 0.5) return 1;
  if (revenueGrowth > 0.2) return 0.5;
  if (revenueGrowth < -0.2) return -0.75;
  return revenueGrowth < 0 ? -0.25 : 0;
}
