/*
 * Turns fetched price histories and today's holdings into EUR series, and computes them again only
 * when an input changes. usePortfolioHistory does the fetching and also returns the raw histories,
 * which useSectorHistory takes as an argument and so needs no fetch of its own.
 */
import { useMemo } from "react";
import { useStore } from "zustand";
import type { FxRates } from "../../core/market/records";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { ValuedPosition } from "../../core/valuation/valuation";
import {
  buildSectorHistory,
  buildTotalHistory,
  type Histories,
  type SectorHistory,
} from "./history";
import { useHistories } from "./useHistories";

/** What today's holdings were worth on each past day, in EUR. */
export function usePortfolioHistory(
  positions: readonly ValuedPosition[],
  period: string,
  fxRates: FxRates | null,
) {
  const { histories, unread, loading, error } = useHistories(positions, period);
  // Missing histories count as an empty record and give an empty list, whereas useSectorHistory
  // gives undefined for them.
  const data = useMemo(
    () => buildTotalHistory(histories ?? {}, positions, fxRates),
    [histories, positions, fxRates],
  );
  return { data, histories, unread, loading, error };
}

/** The same for each sector; nothing while there are no prices. */
export function useSectorHistory(
  histories: Histories | undefined,
  positions: readonly ValuedPosition[],
  fxRates: FxRates | null,
): SectorHistory | undefined {
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  return useMemo(
    () => histories && buildSectorHistory(histories, positions, fxRates, customSectors),
    [histories, positions, fxRates, customSectors],
  );
}
