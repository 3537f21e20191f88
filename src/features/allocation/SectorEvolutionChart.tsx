/*
 * Draws a line for each sector, with a read-out above and a legend below that hides or shows
 * lines. The mode chooses between two ready-made series of the same history, one counted from 100
 * and one in money, and that choice also sets the axis and the read-out. Pointing at a day picks
 * the point whose values the read-out shows. Mode and hidden sectors are kept here, so they are
 * lost when the chart is unmounted.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { CartesianGrid, Line, LineChart, XAxis, YAxis } from "recharts";
import { mergeClassNames } from "../../core/format/classNames";
import { formatNumber, formatPercent } from "../../core/format/numbers";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import { ColorDot } from "../../ui/charts/ColorDot";
import {
  axisDay,
  axisStyle,
  gridStyle,
  ReadOut,
  type ReadOutValue,
  usePointedAt,
} from "../../ui/charts/chartParts";
import { SizedChart } from "../../ui/charts/SizedChart";
import { SegmentedSwitch } from "../../ui/SegmentedSwitch";
import type { SectorHistory } from "./history";

const TEXTS = "evolutionCard";

interface SectorEvolutionChartProps {
  /**
   * Each point of data and dataPct holds a date and one number under each sector's key.
   */
  history: SectorHistory;
  /** What the chart shows, for assistive technology. */
  name: string;
  height: number;
}

/** One line for each sector, from a common start or in money. */
export function SectorEvolutionChart({ history, name, height }: SectorEvolutionChartProps) {
  const { t } = useTranslation();
  const { devise, formatCompact } = useDisplayCurrency();
  const [mode, setMode] = useState<"pct" | "eur">("pct");
  // Holds the hidden keys and not the shown ones, so a sector that appears later is visible from
  // the start.
  const [hidden, setHidden] = useState<ReadonlySet<string>>(new Set());
  const { sectors } = history;
  // Both series use the same sector keys, so lines, colours and hidden sectors carry over when the
  // mode changes.
  const points = mode === "pct" ? history.dataPct : history.data;
  const { point, isHovered, cursor } = usePointedAt(points);
  // Without a point there is nothing to read out or draw. The check follows the hooks, which must
  // run on each render.
  if (!point) {
    return (
      <p className="flex items-center justify-center text-muted" style={{ height }}>
        {t(`${TEXTS}.empty`)}
      </p>
    );
  }
  const toggle = (key: string) =>
    setHidden((current) => {
      // A copy, because React skips the update if it gets the same Set back. delete returns true
      // when the key was there, so a hidden sector is shown again and any other becomes hidden.
      const next = new Set(current);
      if (!next.delete(key)) next.add(key);
      return next;
    });
  // Keeps the order of sectors, so a line that comes back takes its old place in the read-out.
  const shown = sectors.filter(({ key }) => !hidden.has(key));
  // In percent mode the value counts from 100: 104.2 is read out as such with a change of 4.2
  // percent, and 97 with one of -3. Exactly 100 counts as a gain. Money has no change beside it.
  const readValue = (value: number): Pick<ReadOutValue, "value" | "change"> => {
    if (mode === "eur") return { value: formatCompact(value) };
    const change = { text: formatPercent(value - 100, true, 1), isGain: value >= 100 };
    return { value: formatNumber(value, 1), change };
  };
  // The value axis fits the visible lines and need not start at zero, so small moves stay
  // readable. The legend goes through all the sectors and not just the shown ones, or a hidden one
  // could not be brought back. The label of the money mode has its "EUR" replaced by the currency
  // on display.
  return (
    <div className="space-y-3">
      <SegmentedSwitch
        label={t(`${TEXTS}.toggleSector`)}
        size="sm"
        value={mode}
        onChange={setMode}
        options={[
          { value: "pct", label: t(`${TEXTS}.modePct`) },
          { value: "eur", label: t(`${TEXTS}.modeEur`).replace("EUR", devise) },
        ]}
      />
      <ReadOut
        date={point.date}
        isHovered={isHovered}
        values={shown.map(({ key, label, color }) => ({
          label,
          color,
          ...readValue(Number(point[key])),
        }))}
      />
      <SizedChart
        height={height}
        render={(width) => (
          <LineChart
            aria-label={name}
            width={width}
            height={height}
            data={points}
            margin={{ top: 8, right: 8 }}
          >
            <CartesianGrid {...gridStyle} />
            <XAxis {...axisStyle} dataKey="date" minTickGap={40} tickFormatter={axisDay} />
            <YAxis
              {...axisStyle}
              width={mode === "eur" ? "auto" : 40}
              domain={["auto", "auto"]}
              tickFormatter={mode === "eur" ? formatCompact : (value) => formatNumber(value, 0)}
            />
            {cursor}
            {shown.map(({ key, label, color }) => (
              <Line
                key={key}
                dataKey={key}
                name={label}
                stroke={color}
                strokeWidth={2}
                dot={false}
                activeDot={{ r: 4 }}
                isAnimationActive={false}
              />
            ))}
          </LineChart>
        )}
      />
      <div className="flex flex-wrap gap-x-2">
        {sectors.map(({ key, label, color }) => (
          <button
            key={key}
            type="button"
            aria-pressed={!hidden.has(key)}
            onClick={() => toggle(key)}
            className={mergeClassNames(
              "inline-flex min-h-10 items-center gap-1.5 px-1 text-sm",
              hidden.has(key) && "text-muted line-through",
            )}
          >
            <ColorDot color={color} />
            {label}
          </button>
        ))}
      </div>
      <p className="text-sm text-muted">{t(`${TEXTS}.legendHint`)}</p>
    </div>
  );
}
