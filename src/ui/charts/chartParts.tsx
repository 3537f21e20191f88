import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { Tooltip } from "recharts";
import { mergeClassNames } from "../../core/format/classNames";
import { formatDate, formatDateAs } from "../../core/format/dates";
import { ColorDot } from "./ColorDot";

export const axisStyle = {
  tick: { fontSize: 12, fill: "var(--color-muted)" },
  tickLine: false,
} as const;

export const gridStyle = {
  vertical: false,
  stroke: "var(--color-border)",
  strokeDasharray: "3 3",
} as const;

/**
 * How many decimals tell the ticks of an axis apart once written in thousands or millions:
 * with one alone, a portfolio that moves around a million would read "1 M €" at every line.
 */
export function compactTickDigits(values: readonly number[]): number {
  const highest = Math.max(...values);
  const unit = highest >= 1e6 ? 1e6 : 1e3;
  const step = (highest - Math.min(...values)) / 4;
  const digits = Math.ceil(Math.log10((4 * unit) / step));
  return Math.min(Math.max(digits, 1), 3);
}

interface RoundTicks {
  values: number[];
  /** As many as tell them apart. */
  decimals: number;
}

/** Three to six round numbers that enclose the values, for the axis beside them. */
export function roundTicks(values: readonly number[]): RoundTicks {
  const [low, high] = [Math.min(...values), Math.max(...values)];
  const smallest = (high - low || Math.abs(high) || 1) / 4;
  const power = 10 ** Math.floor(Math.log10(smallest));
  const step = power * ([1, 2, 5].find((factor) => factor * power >= smallest) ?? 10);
  const decimals = Math.max(0, -Math.floor(Math.log10(step) + 1e-9));
  const isFlat = low === high; // a line in the middle, not on the edge
  const first = Math.floor(low / step) - (isFlat ? 1 : 0);
  const count = Math.ceil(high / step) + (isFlat ? 1 : 0) - first + 1;
  return {
    values: Array.from({ length: count }, (_, index) =>
      Number(((first + index) * step).toFixed(decimals)),
    ),
    decimals,
  };
}

/** Along an axis, in the order of the reader's language: "12-04" could be either. */
export const axisDay = (day: string) => formatDateAs(day, { day: "numeric", month: "short" });

/** Where years go by. */
export const axisMonth = (day: string) => formatDateAs(day, { month: "short", year: "numeric" });

/**
 * The point that the pointer or the arrow keys are at, else the last one. `cursor` belongs in the
 * chart: a line alone, since the read-out above tells the values.
 */
export function usePointedAt<Point>(points: readonly Point[]) {
  const [index, setIndex] = useState<number | null>(null);
  const pointed = index === null ? undefined : points[index];
  return {
    point: pointed ?? points.at(-1),
    isHovered: pointed !== undefined,
    cursor: (
      <Tooltip
        cursor={{ stroke: "var(--color-muted)", strokeDasharray: "3 3" }}
        content={<Follower onMove={setIndex} />}
      />
    ),
  };
}

interface FollowerProps {
  onMove: (index: number | null) => void;
  /** From here on given by the chart. */
  active?: boolean;
  activeIndex?: string | null;
}

function Follower({ onMove, active = false, activeIndex = null }: FollowerProps) {
  const index = active && activeIndex !== null ? Number(activeIndex) : null;
  useEffect(() => onMove(index), [index, onMove]);
  return null;
}

export interface ReadOutValue {
  label: string;
  color: string;
  value: string;
  /** Beside the value, as a gain or a loss. */
  change?: { text: string; isGain: boolean } | undefined;
}

interface ReadOutProps {
  date: string;
  isHovered: boolean;
  values: readonly ReadOutValue[];
}

export function ReadOut({ date, isHovered, values }: ReadOutProps) {
  const { t } = useTranslation();
  return (
    <dl
      // What is live stays in reach behind a dialog too: only while it is moved.
      aria-live={isHovered ? "polite" : undefined}
      aria-atomic
      className="flex flex-wrap items-center gap-x-4 gap-y-1 text-sm"
    >
      <dt className="sr-only">{t(`evolutionCard.${isHovered ? "pointHovered" : "pointLast"}`)}</dt>
      <dd className="font-medium">{formatDate(date)}</dd>
      {values.map(({ label, color, value, change }) => (
        <div key={label} className="flex items-center gap-1.5">
          <ColorDot color={color} className="size-2" />
          <dt className="text-muted">{label}</dt>
          <dd className="tabular-nums">
            {value}
            {change && (
              <span className={mergeClassNames("ml-1", change.isGain ? "text-gain" : "text-loss")}>
                ({change.text})
              </span>
            )}
          </dd>
        </div>
      ))}
      <span aria-hidden className="ml-auto text-muted max-sm:hidden">
        {t(`evolutionCard.${isHovered ? "pointHovered" : "pointLast"}`)}
      </span>
    </dl>
  );
}
