/*
 * Fetches a year of prices for the given positions and computes their year-to-date figures. The
 * tickers, joined into one string, start the fetch and are stored with its result, which counts
 * only while they still match.
 */
import { useEffect, useMemo, useState } from "react";
import { fetchHistoryBatch } from "../../../core/market/marketData";
import type { FxRates, PriceHistoryPoint } from "../../../core/market/records";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { computeYtd, NO_YTD, type YtdFigures } from "./ytdPerformance";

interface Fetched {
  tickers: string;
  histories: Record<string, PriceHistoryPoint[]>;
}

export function useYtdPerformance(
  positions: readonly ValuedPosition[],
  fxRates: FxRates | null,
): YtdFigures & { loading: boolean } {
  const tickers = useMemo(() => {
    const quoted = positions.filter((position) => !position.valorisationManuelle);
    // A string compares by value: positions B, A, B give "A,B", and a new array with the same
    // tickers doesn't fetch again.
    return [...new Set(quoted.map((position) => position.ticker))].sort().join(",");
  }, [positions]);
  const [fetched, setFetched] = useState<Fetched | null>(null);

  useEffect(() => {
    if (!tickers) return;
    let isWanted = true;
    fetchHistoryBatch(tickers.split(","), "1y")
      .catch(() => ({})) // without prices the card does without the figure
      .then((histories) => isWanted && setFetched({ tickers, histories }));
    return () => {
      isWanted = false;
    };
  }, [tickers]);

  const histories = fetched?.tickers === tickers ? fetched.histories : null;
  const figures = useMemo(
    () =>
      histories ? computeYtd(positions, histories, fxRates, new Date().getFullYear()) : NO_YTD,
    [positions, histories, fxRates],
  );
  // Without a quoted ticker nothing is fetched, so loading would otherwise never end.
  return { ...figures, loading: tickers !== "" && histories === null };
}
