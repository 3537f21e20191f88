import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { Pie, PieChart, Tooltip } from "recharts";
import { useStore } from "zustand";
import { formatPercent } from "../../core/format/numbers";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { chartTooltipStyle, SizedChart } from "../../ui/charts/SizedChart";
import { type AllocationSlice, allocationSlices } from "./slices";

export interface RepartitionChartProps {
  positions: readonly ValuedPosition[];
  groupBy?: "ticker" | "secteur";
  onSegmentClick?: ((slice: AllocationSlice) => void) | undefined;
}

const DONUT_PX = 200;
const RING_MARGIN_PX = 5;
/** A fund's whole name is wider than the ring, beyond which nothing is drawn. */
const wrappingTooltip = {
  ...chartTooltipStyle.contentStyle,
  whiteSpace: "normal",
  maxWidth: DONUT_PX - 2 * RING_MARGIN_PX,
} as const;

/** How the value is spread; each slice stands in the list beside the ring, which opens it. */
export function RepartitionChart(props: RepartitionChartProps) {
  const { positions, groupBy = "ticker", onSegmentClick } = props;
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  const slices = useMemo(
    () => allocationSlices(positions, groupBy, customSectors),
    [positions, groupBy, customSectors],
  );
  const total = slices.reduce((sum, { value }) => sum + value, 0);
  const shareOf = (value: number) =>
    total > 0 ? formatPercent((value / total) * 100, false, 1) : "—";
  if (slices.length === 0) {
    return <p className="py-16 text-center text-muted">{t("repartitionChart.empty")}</p>;
  }
  return (
    <div className="flex flex-wrap items-center gap-4">
      <div className="w-50 shrink-0 max-sm:mx-auto">
        <SizedChart
          height={DONUT_PX}
          render={(width) => (
            <PieChart width={width} height={DONUT_PX} accessibilityLayer={false}>
              <Pie
                data={slices.map((slice) => ({ ...slice, fill: slice.color }))}
                dataKey="value"
                nameKey="label"
                innerRadius={55}
                outerRadius={95}
                paddingAngle={slices.length > 1 ? 2 : 0}
                stroke="none"
                isAnimationActive={false}
                className={onSegmentClick ? "cursor-pointer" : ""}
                onClick={(_, index) => {
                  const slice = slices[index];
                  if (slice) onSegmentClick?.(slice);
                }}
              />
              <Tooltip
                {...chartTooltipStyle}
                contentStyle={wrappingTooltip}
                formatter={(value) => `${format(Number(value))} (${shareOf(Number(value))})`}
              />
            </PieChart>
          )}
        />
      </div>
      <ul className="max-h-80 min-w-0 flex-1 basis-56 overflow-y-auto">
        {slices.map((slice) => (
          <li key={slice.key}>
            <SliceRow slice={slice} share={shareOf(slice.value)} onOpen={onSegmentClick} />
          </li>
        ))}
      </ul>
    </div>
  );
}

interface SliceRowProps {
  slice: AllocationSlice;
  share: string;
  onOpen: ((slice: AllocationSlice) => void) | undefined;
}

function SliceRow({ slice, share, onOpen }: SliceRowProps) {
  const { format } = useDisplayCurrency();
  const { label, color, value } = slice;
  const content = (
    <>
      <span
        aria-hidden
        style={{ backgroundColor: color }}
        className="size-2.5 shrink-0 rounded-full"
      />
      <span className="min-w-0 flex-1 truncate">{label}</span>
      <span title={format(value)} className="text-muted tabular-nums">
        {share}
      </span>
    </>
  );
  const lineClass = "flex min-h-10 w-full items-center gap-2 rounded-lg px-2 text-left text-sm";
  if (!onOpen) return <span className={lineClass}>{content}</span>;
  return (
    <button type="button" onClick={() => onOpen(slice)} className={`${lineClass} hover:bg-raised`}>
      {content}
    </button>
  );
}
