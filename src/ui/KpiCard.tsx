/*
 * Lays out one figure as a card: a label with an optional icon, the value in large digits below,
 * then an optional hint. Nothing is computed here: the value comes ready to show, and the trend
 * only picks its colour.
 */
import type { ReactNode } from "react";
import { mergeClassNames } from "../core/format/classNames";
import { AutoFitText } from "./AutoFitText";
import { Card } from "./Card";
import { TREND_COLORS, type Trend } from "./trend";

export interface KpiCardProps {
  label: ReactNode;
  value: ReactNode;
  hint?: ReactNode;
  /** Colours the value; its sign must tell the same. */
  trend?: Trend | undefined;
  icon?: ReactNode;
  className?: string | undefined;
}

/**
 * Without a trend the value keeps the plain text colour. The icon is hidden from screen readers,
 * so nothing may be told by it alone.
 */
export function KpiCard({ label, value, hint, trend, icon, className }: KpiCardProps) {
  return (
    <Card className={mergeClassNames("min-w-0 p-4", className)}>
      <div className="flex items-center justify-between gap-2 text-xs font-medium tracking-wide text-muted uppercase wrap-anywhere">
        {label}
        {icon && (
          <span aria-hidden className="shrink-0">
            {icon}
          </span>
        )}
      </div>
      <AutoFitText
        className={mergeClassNames(
          "mt-1 text-2xl font-semibold tabular-nums",
          trend ? TREND_COLORS[trend] : "text-text",
        )}
      >
        {value}
      </AutoFitText>
      {hint && <div className="mt-1 text-sm text-muted">{hint}</div>}
    </Card>
  );
}
