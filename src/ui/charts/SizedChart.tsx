import { type ReactNode, useDeferredValue } from "react";
import { useTranslation } from "react-i18next";
import { Spinner } from "../Spinner";
import { useElementSize } from "../useElementSize";

/** The n-th series, from 0, takes the entry n modulo 15. */
const CHART_PALETTE = [
  "#3b82f6",
  "#22c55e",
  "#f97316",
  "#a855f7",
  "#eab308",
  "#ef4444",
  "#06b6d4",
  "#ec4899",
  "#84cc16",
  "#f59e0b",
  "#8b5cf6",
  "#10b981",
  "#d946ef",
  "#6366f1",
  "#14b8a6",
] as const;

export function chartColor(index: number): string {
  return CHART_PALETTE[index % CHART_PALETTE.length] ?? CHART_PALETTE[0];
}

/** Spread it on the chart's tooltip: `<Tooltip {...chartTooltipStyle} />`. */
export const chartTooltipStyle = {
  contentStyle: {
    background: "var(--color-card)",
    border: "1px solid var(--color-border)",
    borderRadius: 8,
    color: "var(--color-text)",
    fontSize: 12,
  },
  itemStyle: { color: "var(--color-text)" },
  labelStyle: { color: "var(--color-muted)", marginBottom: 2 },
} as const;

interface SizedChartProps {
  height: number;
  render: (width: number) => ReactNode;
}

/**
 * Draws a chart once its width is known: at width 0 a chart warns and never recovers. The page's
 * figures don't wait for it: it takes its place once they are shown.
 */
export function SizedChart({ height, render }: SizedChartProps) {
  const { ref, width: measured } = useElementSize();
  const width = useDeferredValue(measured, 0);
  return (
    <div
      ref={ref}
      // The figures stay where they are until an arrow key is pressed: a chart that hears of its
      // focus, by a click too, goes to its first point.
      onFocusCapture={(event) => event.stopPropagation()}
      // A ring around the chart itself would be cut off.
      // On paper the chart keeps the width that was measured on the screen: it is scaled, not cut off.
      className="w-full min-w-0 overflow-hidden rounded-sm outline-offset-2 outline-focus has-[svg:focus-visible]:outline-2 [&_svg]:outline-none print:[&_.recharts-legend-wrapper]:inset-x-0! print:[&_.recharts-legend-wrapper]:w-full! print:[&_.recharts-wrapper]:w-full!"
      style={{ height }}
    >
      {width > 0 && render(width)}
    </div>
  );
}

export function ChartLoading({ height, label }: { height: number; label: ReactNode }) {
  return (
    <div
      role="status"
      className="flex flex-col items-center justify-center gap-2 text-sm text-muted"
      style={{ height }}
    >
      <Spinner />
      {label}
    </div>
  );
}

export function ChartError({ height, error }: { height: number; error: string }) {
  const { t } = useTranslation();
  return (
    <div
      role="alert"
      className="flex items-center justify-center text-center text-sm text-warning"
      style={{ height }}
    >
      {t("evolutionCard.error", { error })}
    </div>
  );
}
