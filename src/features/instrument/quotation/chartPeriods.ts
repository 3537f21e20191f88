import { addMonths, dateInMonth } from "../../../core/format/calendar";

/** Each in months; the shortest shows the last days that have a price. */
export const CHART_PERIODS = {
  "5d": 0,
  "1mo": 1,
  "3mo": 3,
  "6mo": 6,
  "1y": 12,
  "2y": 24,
  "5y": 60,
  "10y": 120,
} as const;

export type ChartPeriod = keyof typeof CHART_PERIODS;

const SHORTEST_DAYS = 5;

/** By date: a crypto asset has a price every day, a share only when its exchange is open. */
export function pointsOfPeriod<Point extends { date: string }>(
  points: readonly Point[],
  period: ChartPeriod,
): readonly Point[] {
  const lastDay = points.at(-1)?.date;
  const months = CHART_PERIODS[period];
  if (!lastDay || months === 0) return points.slice(-SHORTEST_DAYS);
  const firstDay = dateInMonth(addMonths(lastDay.slice(0, 7), -months), Number(lastDay.slice(8)));
  return points.filter(({ date }) => date >= firstDay);
}
