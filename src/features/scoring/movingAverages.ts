import type { PriceHistoryPoint } from "../../core/market/records";

export interface AveragedPoint {
  date: string;
  prix: number;
  /** Null until enough closes exist. */
  ma50: number | null;
  ma200: number | null;
}

export type MaTrend = "haussier" | "baissier" | "neutre";

/** Where the last close stands against an average. */
interface AverageReading {
  average: number;
  /** Consecutive days above it; negative for days below, 0 when the close is on it. */
  days: number;
}

export interface LatestAverages {
  ma50: AverageReading | null;
  ma200: AverageReading | null;
}

/** A close this near to its average is on neither side. */
const SIDE_TOLERANCE = 0.001;

export function simpleMovingAverage(values: readonly number[], window: number): (number | null)[] {
  if (window <= 0) return values.map(() => null);
  let sum = 0;
  return values.map((value, index) => {
    sum += value - (values[index - window] ?? 0);
    return index >= window - 1 ? sum / window : null;
  });
}

/** Daily closes, oldest first, with their averages. */
export function withMovingAverages(points: readonly PriceHistoryPoint[]): AveragedPoint[] {
  const closes = points.map((point) => point.prix);
  const ma50 = simpleMovingAverage(closes, 50);
  const ma200 = simpleMovingAverage(closes, 200);
  return points.map(({ date, prix }, index) => ({
    date,
    prix,
    ma50: ma50[index] ?? null,
    ma200: ma200[index] ?? null,
  }));
}

export function maTrend(price: number, average: number | null | undefined, band = 0.005): MaTrend {
  if (!average || !Number.isFinite(average) || average < 0) return "neutre";
  // 100.5 / 100 is not exactly 1.005 for the machine: a price on the band's edge is inside.
  const edge = band + 1e-9;
  const gap = price / average - 1;
  if (gap > edge) return "haussier";
  return gap < -edge ? "baissier" : "neutre";
}

/** See `AverageReading.days`; null when the last day has no average. */
export function daysVersusMovingAverage(
  closes: readonly number[],
  averages: readonly (number | null)[],
): number | null {
  const lastClose = closes.at(-1);
  const lastAverage = averages.at(-1) ?? null;
  if (lastClose === undefined || lastAverage === null) return null;
  if (Math.abs(lastClose - lastAverage) / lastAverage < SIDE_TOLERANCE) return 0;

  const direction = lastClose > lastAverage ? 1 : -1;
  let days = 1;
  for (let index = closes.length - 2; index >= 0; index -= 1) {
    const close = closes[index];
    const average = averages[index] ?? null;
    if (close === undefined || average === null) break;
    const isOnSameSide =
      direction > 0
        ? close >= average * (1 - SIDE_TOLERANCE)
        : close <= average * (1 + SIDE_TOLERANCE);
    if (!isOnSameSide) break;
    days += 1;
  }
  return direction * days;
}

export function latestAverages(points: readonly AveragedPoint[]): LatestAverages {
  const closes = points.map((point) => point.prix);
  const read = (column: "ma50" | "ma200"): AverageReading | null => {
    const averages = points.map((point) => point[column]);
    const average = averages.at(-1) ?? null;
    const days = daysVersusMovingAverage(closes, averages);
    return average === null || days === null ? null : { average, days };
  };
  return { ma50: read("ma50"), ma200: read("ma200") };
}
