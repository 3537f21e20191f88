export type Trend = "up" | "down" | "neutral";

export const TREND_COLORS: Record<Trend, string> = {
  up: "text-gain",
  down: "text-loss",
  neutral: "text-muted",
};

/** Of a change in money or percent. What isn't known and what reads "0.00" has no direction. */
export function trendOf(change: number | null | undefined): Trend {
  if (!change || Math.abs(change) < 0.005) return "neutral";
  return change > 0 ? "up" : "down";
}

export const trendColor = (change: number | null | undefined) => TREND_COLORS[trendOf(change)];
