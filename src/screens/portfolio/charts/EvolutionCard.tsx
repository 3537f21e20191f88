/*
 * Draws how the value of the given positions moved over a period, either as one total or as a line
 * per sector. The card gets price histories from useHistories and turns them into chart data with
 * the builders from history, using the exchange rates and custom sectors held in the portfolio
 * store. Its view state decides which of the two charts is mounted, and loading and error
 * placeholders take precedence over both. The sector chart keeps its own state for the unit shown
 * and the sectors hidden.
 */
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { Area, AreaChart, CartesianGrid, Line, LineChart, Tooltip, XAxis, YAxis } from "recharts";
import { useStore } from "zustand";
import { mergeClassNames } from "../../../core/format/classNames";
import { formatDate } from "../../../core/format/dates";
import { formatNumber } from "../../../core/format/numbers";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Card, CardContent } from "../../../shell/ui/Card";
import { SegmentedSwitch } from "../../../shell/ui/SegmentedSwitch";
import {
  ChartError,
  ChartLoading,
  chartTooltipStyle,
  SizedChart,
} from "../../../shell/ui/SizedChart";
import {
  buildSectorHistory,
  buildTotalHistory,
  type SectorHistory,
  type TotalPoint,
} from "./history";
import { useHistories } from "./useHistories";

const TEXTS = "evolutionCard";
/**
 * Shared by the charts, the loading and error placeholders and the empty message, so that the plot
 * area keeps its height when one replaces another.
 */
const HEIGHT = 220;

const axisStyle = { tick: { fontSize: 12, fill: "var(--color-muted)" }, tickLine: false } as const;
const gridStyle = {
  vertical: false,
  stroke: "var(--color-border)",
  strokeDasharray: "3 3",
} as const;
/**
 * Drops the first five characters for the axis ticks, so "2025-03-14" becomes "03-14". This relies
 * on days written year first with four digits; the tooltip shows the day through formatDate
 * instead.
 */
const withoutYear = (day: string) => day.slice(5);

export interface EvolutionCardProps {
  positions: readonly ValuedPosition[];
  title: string;
  /**
   * Handed unchanged to useHistories, so it must be a period that hook understands.
   */
  period?: string;
}

/** What today's holdings were worth on each past day, together or by sector. */
export function EvolutionCard({ positions, title, period = "1mo" }: EvolutionCardProps) {
  // Hooks run unconditionally here; the choice between loading, error and chart is made later, in
  // the markup.
  const { t } = useTranslation();
  const [view, setView] = useState<"total" | "sector">("total");
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  const { histories, loading, error } = useHistories(positions, period);
  // Computed in both views, so switching back to the total needs no new calculation. Until
  // histories arrive, an empty object stands in for them and the builder still runs.
  const total = useMemo(
    () => buildTotalHistory(histories ?? {}, positions, fxRates),
    [histories, positions, fxRates],
  );
  // Built only while the sector view is chosen. The undefined result of the total view does a
  // second job: the markup below tests bySector, not view, to pick the chart.
  const bySector = useMemo(
    () =>
      view === "sector"
        ? buildSectorHistory(histories ?? {}, positions, fxRates, customSectors)
        : undefined,
    [view, histories, positions, fxRates, customSectors],
  );
  return (
    <Card>
      <CardContent className="space-y-3">
        <header className="flex flex-wrap items-center justify-between gap-2">
          <div>
            <h2 className="text-lg font-semibold">{title}</h2>
            <p className="text-sm text-muted">{t(`${TEXTS}.subtitleExclCash`)}</p>
          </div>
          <SegmentedSwitch
            label={title}
            size="sm"
            value={view}
            onChange={setView}
            options={[
              { value: "total", label: t(`${TEXTS}.toggleTotal`) },
              { value: "sector", label: t(`${TEXTS}.toggleSector`) },
            ]}
          />
        </header>
        {loading ? (
          <ChartLoading
            height={HEIGHT}
            label={t(`${TEXTS}.loadingTotal`, { count: positions.length })}
          />
        ) : error !== undefined ? (
          <ChartError height={HEIGHT} error={error} />
        ) : bySector ? (
          <SectorEvolutionChart history={bySector} />
        ) : (
          <TotalEvolutionChart data={total} />
        )}
      </CardContent>
    </Card>
  );
}

/**
 * Takes the place of a chart when there are no points, at the same height.
 */
function Empty({ children }: { children: React.ReactNode }) {
  return (
    <p className="flex items-center justify-center text-muted" style={{ height: HEIGHT }}>
      {children}
    </p>
  );
}

/**
 * Plots one area from the "prix" field of each point against its "date". The gradient in defs is
 * referred to by its id in the area's fill, so the two strings have to change together.
 */
function TotalEvolutionChart({ data }: { data: TotalPoint[] }) {
  const { t } = useTranslation();
  const { format, formatCompact } = useDisplayCurrency();
  // Comes after the hooks, because React needs the same hooks in the same order on every render.
  if (data.length === 0) return <Empty>{t(`${TEXTS}.emptyTotal`)}</Empty>;
  return (
    <SizedChart
      height={HEIGHT}
      render={(width) => (
        <AreaChart width={width} height={HEIGHT} data={data} margin={{ top: 8, right: 8 }}>
          <defs>
            <linearGradient id="evolution-fill" x1="0" y1="0" x2="0" y2="1">
              <stop offset="0" stopColor="var(--color-brand-vane)" stopOpacity={0.3} />
              <stop offset="1" stopColor="var(--color-brand-vane)" stopOpacity={0} />
            </linearGradient>
          </defs>
          <CartesianGrid {...gridStyle} />
          <XAxis {...axisStyle} dataKey="date" minTickGap={40} tickFormatter={withoutYear} />
          <YAxis
            {...axisStyle}
            width={64}
            domain={["auto", "auto"]}
            tickFormatter={formatCompact}
          />
          <Tooltip
            {...chartTooltipStyle}
            labelFormatter={(day) => formatDate(String(day))}
            formatter={(value) => [format(Number(value)), t(`${TEXTS}.price`)]}
          />
          <Area
            dataKey="prix"
            type="monotone"
            stroke="var(--color-brand-vane)"
            strokeWidth={2}
            fill="url(#evolution-fill)"
            isAnimationActive={false}
          />
        </AreaChart>
      )}
    />
  );
}

/**
 * Because the card mounts this only for the sector view, going to the total and back resets both
 * the unit and the hidden sectors. Each sector's key serves as the field name in the data rows, as
 * the React key and as the entry in the hidden set.
 */
function SectorEvolutionChart({ history }: { history: SectorHistory }) {
  const { t } = useTranslation();
  const { format, formatCompact } = useDisplayCurrency();
  const [mode, setMode] = useState<"pct" | "eur">("pct");
  // Stores what is hidden and not what is shown, so a sector that appears later is visible without
  // further work.
  const [hidden, setHidden] = useState<ReadonlySet<string>>(new Set());
  // Two row sets with the same sector keys: mode picks one, and the lines stay the same.
  const { data, dataPct, sectors } = history;
  if (data.length === 0) return <Empty>{t(`${TEXTS}.empty`)}</Empty>;
  const toggle = (key: string) =>
    setHidden((current) => {
      // Copied first, since React skips the update when it gets the same Set back. delete returns
      // false when the key was absent, and that is the case where it must be added: one call both
      // tests and removes.
      const next = new Set(current);
      if (!next.delete(key)) next.add(key);
      return next;
    });
  // Used by the tooltip. Amounts go through the display currency, while percentages are formatted
  // as plain numbers with one digit; the axis makes the same choice but with shorter forms.
  const show = (value: number) => (mode === "eur" ? format(value) : formatNumber(value, 1));
  return (
    <div className="space-y-3">
      <SegmentedSwitch
        label={t(`${TEXTS}.toggleSector`)}
        size="sm"
        value={mode}
        onChange={setMode}
        options={[
          { value: "pct", label: t(`${TEXTS}.modePct`) },
          { value: "eur", label: t(`${TEXTS}.modeEur`) },
        ]}
      />
      <SizedChart
        height={HEIGHT}
        render={(width) => (
          <LineChart
            width={width}
            height={HEIGHT}
            data={mode === "pct" ? dataPct : data}
            margin={{ top: 8, right: 8 }}
          >
            <CartesianGrid {...gridStyle} />
            <XAxis {...axisStyle} dataKey="date" minTickGap={40} tickFormatter={withoutYear} />
            <YAxis
              {...axisStyle}
              width={64}
              domain={["auto", "auto"]}
              tickFormatter={mode === "eur" ? formatCompact : (value) => formatNumber(value, 0)}
            />
            <Tooltip
              {...chartTooltipStyle}
              labelFormatter={(day) => formatDate(String(day))}
              formatter={(value) => show(Number(value))}
            />
            {sectors
              .filter(({ key }) => !hidden.has(key))
              .map(({ key, label, color }) => (
                <Line
                  key={key}
                  dataKey={key}
                  name={label}
                  stroke={color}
                  strokeWidth={2}
                  dot={false}
                  isAnimationActive={false}
                />
              ))}
          </LineChart>
        )}
      />
      <div title={t(`${TEXTS}.legendHint`)} className="flex flex-wrap gap-x-2">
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
            <span
              aria-hidden
              style={{ backgroundColor: color }}
              className="size-2.5 rounded-full"
            />
            {label}
          </button>
        ))}
      </div>
    </div>
  );
}
