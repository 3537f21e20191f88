/*
 * Ties the price histories of the given positions to the year-to-date calculation. One year of
 * prices is requested, and the figures stay at NO_YTD until they are there.
 */
import { useMemo } from "react";
import type { FxRates } from "../../../core/market/records";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { useHistories } from "../../allocation/useHistories";
import { computeYtd, NO_YTD, type YtdFigures } from "./ytdPerformance";

export function useYtdPerformance(
  positions: readonly ValuedPosition[],
  fxRates: FxRates | null,
): YtdFigures & { loading: boolean } {
  // Without prices the card does without the figure.
  const { histories, loading } = useHistories(positions, "1y");
  // The year is read from the clock only when an input changes, so a page left open over New Year
  // keeps the old year's figures until then.
  const figures = useMemo(
    () =>
      histories ? computeYtd(positions, histories, fxRates, new Date().getFullYear()) : NO_YTD,
    [positions, histories, fxRates],
  );
  return { ...figures, loading };
}
