/*
 * Groups positions into slices by ticker or sector and hands them to a ring with their total. It
 * is memoized, so a parent that wants to spare it a redraw must keep the positions and the click
 * handler the same between renders.
 */
import { memo, useMemo } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { ShareRing } from "../../ui/charts/ShareRing";
import { type AllocationSlice, allocationSlices } from "./slices";

interface RepartitionChartProps {
  positions: readonly ValuedPosition[];
  groupBy?: "ticker" | "secteur";
  onSegmentClick?: ((slice: AllocationSlice) => void) | undefined;
}

/** How the value is spread. */
export const RepartitionChart = memo(function RepartitionChart(props: RepartitionChartProps) {
  const { positions, groupBy = "ticker", onSegmentClick } = props;
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  const slices = useMemo(
    () => allocationSlices(positions, groupBy, customSectors),
    [positions, groupBy, customSectors],
  );
  // Placed after the hooks, which must run on each render, even an empty one.
  if (slices.length === 0) {
    return <p className="py-16 text-center text-muted">{t("repartitionChart.empty")}</p>;
  }
  // Summed from the slices and not from the positions, so that the ring's parts and its whole
  // agree.
  const total = slices.reduce((sum, { value }) => sum + value, 0);
  return <ShareRing slices={slices} total={total} format={format} onOpen={onSegmentClick} />;
});
