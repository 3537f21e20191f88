/*
 * Draws the planner's charts and the survival figures of the simulation. The charts over years
 * share one frame, which owns the axes, the tooltip and the empty state, while each chart turns
 * engine results into flat rows and adds its own lines as children. Those lines find their values
 * by key, so the keys of the rows and the `dataKey` of the series have to match. The backtest
 * chart has a frame of its own because it runs over dates and not over numbered years.
 */
import { type ReactNode, useMemo } from "react";
import { useTranslation } from "react-i18next";
import {
  Area,
  CartesianGrid,
  ComposedChart,
  Legend,
  Line,
  ReferenceLine,
  Tooltip,
  XAxis,
  YAxis,
} from "recharts";
import { formatDate } from "../../../core/format/dates";
import { formatCurrencyCompact, formatNumber, formatPercent } from "../../../core/format/numbers";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { axisMonth, axisStyle, gridStyle } from "../../../ui/charts/chartParts";
import { chartTooltipStyle, SizedChart } from "../../../ui/charts/SizedChart";
import type { ValuePoint } from "../engine/backtest";
import type { MonteCarloResult } from "../engine/monteCarlo";
import { PROJECTION_SCENARIOS, type ProjectionResult, type ScenarioId } from "../engine/projection";
import type { OneOffEvent } from "../scenariosStore";

const BLUE = "#3b82f6";
const GREEN = "#22c55e";
const HEIGHT = 300;
const formatCompactEur = (value: number) => formatCurrencyCompact(value, "EUR");

interface YearsChartProps {
  /** What the chart shows, for assistive technology. */
  name: string;
  /**
   * Each row needs a numeric `annee`, which the horizontal axis reads. The other keys are up to
   * the series passed as children.
   */
  data: Record<string, unknown>[];
  height?: number;
  withLegend?: boolean;
  /** Takes the place of the usual tooltip. */
  tooltip?: ReactNode;
  /**
   * Recharts elements, such as lines, areas and marks. They are placed after the grid and the
   * axes, inside the same chart.
   */
  children: ReactNode;
}

/** The frame that the charts over years share. */
function YearsChart({
  name,
  data,
  height = HEIGHT,
  withLegend,
  tooltip,
  children,
}: YearsChartProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // This return stands after the hooks, which React must see in the same order on every render.
  if (data.length === 0) return <p className="text-muted">{t("projection.charts.noData")}</p>;
  return (
    <SizedChart
      height={height}
      render={(width) => (
        <ComposedChart
          aria-label={name}
          width={width}
          height={height}
          data={data}
          margin={{ top: 16, right: 12 }}
        >
          <CartesianGrid {...gridStyle} />
          <XAxis
            dataKey="annee"
            type="number"
            domain={["dataMin", "dataMax"]}
            tickCount={8}
            allowDecimals={false}
            height={44}
            label={{
              value: t("projection.charts.yearsAxis"),
              position: "insideBottom",
              fontSize: 12,
              fill: "var(--color-muted)",
            }}
            {...axisStyle}
          />
          <YAxis width={64} tickFormatter={formatCompactEur} axisLine={false} {...axisStyle} />
          {tooltip ?? (
            <Tooltip
              {...chartTooltipStyle}
              labelFormatter={(year) => t("projection.charts.yearLabel", { year })}
              formatter={(value) => (typeof value === "number" ? format(value, 0) : "—")}
            />
          )}
          {withLegend && <Legend wrapperStyle={{ fontSize: 12 }} />}
          {children}
        </ComposedChart>
      )}
    />
  );
}

/**
 * Spread first on each line, so that a property written after it wins. `as const` is needed
 * because Recharts accepts only certain words for `type`, and a plain string would not fit.
 */
const lineStyle = {
  type: "monotone",
  strokeWidth: 2,
  dot: false,
  isAnimationActive: false,
} as const;
const markLabel = { fontSize: 12, fill: "var(--color-muted)" };

interface CapitalChartProps {
  result: ProjectionResult;
  /**
   * Counted from zero, like the years of the result. Zero, also the default, draws no mark.
   */
  decrochageYear?: number | undefined;
  evenements?: readonly OneOffEvent[] | undefined;
  /**
   * Read by position: the value at an index belongs to the year at the same index of the result.
   */
  netWorthByYear?: readonly number[] | undefined;
}

export function CapitalChart({
  result: { years },
  decrochageYear = 0,
  evenements = [],
  netWorthByYear,
}: CapitalChartProps) {
  const { t } = useTranslation();
  // The engine counts years from 0 and the axis from 1, so year 0 with its closing capital stands
  // at 1. If the net worth has no value for a year, the closing capital fills in. Without any net
  // worth the key is left out, as are its line and the legend.
  const data = useMemo(
    () =>
      years.map(({ year, capitalFin }, index) => ({
        annee: year + 1,
        capital: Math.round(capitalFin),
        ...(netWorthByYear && { netWorth: Math.round(netWorthByYear[index] ?? capitalFin) }),
      })),
    [years, netWorthByYear],
  );
  // Half of the capital at the start of the first year: 200,000 gives a mark at 100,000. Without
  // years or without capital it is 0 and the mark is not drawn.
  const half = (years[0]?.capitalDebut ?? 0) / 2;
  return (
    <YearsChart
      name={t("projection.charts.capital")}
      data={data}
      withLegend={netWorthByYear !== undefined}
    >
      {half > 0 && (
        <ReferenceLine
          y={half}
          stroke="var(--color-muted)"
          strokeDasharray="4 4"
          label={{
            ...markLabel,
            value: t("projection.charts.halfInitialCapital"),
            position: "insideBottomRight",
          }}
        />
      )}
      {decrochageYear > 0 && (
        <ReferenceLine
          x={decrochageYear + 1}
          stroke={GREEN}
          strokeDasharray="4 4"
          label={{ ...markLabel, value: t("projection.charts.fiMarker"), position: "insideTop" }}
        />
      )}
      {evenements
        .map((event, index) => ({ ...event, index }))
        .map(({ annee, montant, index }) => {
          // Money coming in and money going out get different colours and signs; an amount of zero
          // counts as coming in. The mark is placed on a whole year and shifted by one like the
          // data: 3.7 becomes 3 and stands at 4, and a negative year stands at 1. The index serves
          // as key because two events may share a year.
          const color = montant >= 0 ? "#a855f7" : "#f97316";
          return (
            <ReferenceLine
              key={index}
              x={Math.max(0, Math.floor(annee)) + 1}
              stroke={color}
              strokeDasharray="4 4"
              label={{
                ...markLabel,
                fill: color,
                value: montant >= 0 ? "＋" : "－",
                position: "top",
              }}
            />
          );
        })}
      <Line {...lineStyle} dataKey="capital" name={t("projection.charts.capital")} stroke={BLUE} />
      {netWorthByYear && (
        <Line
          {...lineStyle}
          dataKey="netWorth"
          name={t("projection.charts.netWorth")}
          stroke={GREEN}
        />
      )}
    </YearsChart>
  );
}

/**
 * One line per scenario, with name and colour taken from `PROJECTION_SCENARIOS`. The ids there are
 * also the keys of the rows built below.
 */
export function ScenarioComparisonChart({
  scenarios,
}: {
  scenarios: Record<ScenarioId, ProjectionResult>;
}) {
  const { t } = useTranslation();
  const data = useMemo(() => {
    // The longest scenario sets the number of rows, as the others may end sooner.
    const length = Math.max(...Object.values(scenarios).map(({ years }) => years.length));
    return Array.from({ length }, (_, index) => ({
      annee: index + 1,
      ...Object.fromEntries(
        Object.entries(scenarios).map(([id, { years }]) => {
          // Past the end of a shorter scenario there is no row. Its value is then `null` and not
          // 0, so the line stops where the data stop: with 12 and 30 years, the first line ends at
          // 12.
          const row = years[index];
          return [id, row ? Math.round(row.capitalFin) : null];
        }),
      ),
    }));
  }, [scenarios]);
  return (
    <YearsChart
      name={t("projection.sections.scenariosCompared")}
      data={data}
      height={280}
      withLegend
    >
      {PROJECTION_SCENARIOS.map(({ id, emoji, label, color }) => (
        <Line {...lineStyle} key={id} dataKey={id} name={`${emoji} ${t(label)}`} stroke={color} />
      ))}
    </YearsChart>
  );
}

/**
 * Both fields are optional because the element is created without props; Recharts fills them in
 * when the pointer moves over the chart.
 */
interface PointedBand {
  active?: boolean;
  payload?: readonly { payload?: { annee: number; p10: number; p50: number; p90: number } }[];
}

function MonteCarloTooltip({ active, payload }: PointedBand) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // The first series is enough, since each one carries the whole row it was drawn from, with all
  // three percentiles.
  const band = payload?.[0]?.payload;
  // Nothing is shown while the pointer is outside the chart or on no row.
  if (!active || !band) return null;
  const value = (amount: number) => ({ value: format(amount, 0) });
  return (
    <div role="status" className="rounded-lg border border-border bg-card p-2.5 text-xs">
      <p className="text-muted">{t("projection.charts.yearLabel", { year: band.annee })}</p>
      <p className="text-gain">{t("projection.charts.mcOptimistic", value(band.p90))}</p>
      <p>{t("projection.charts.mcMedian", value(band.p50))}</p>
      <p className="text-loss">{t("projection.charts.mcPessimistic", value(band.p10))}</p>
    </div>
  );
}

/**
 * The band is made of two stacked areas: a transparent one from zero up to p10, then a coloured
 * one as high as the distance to p90. Their shared `stackId` and their order matter, because the
 * coloured area would otherwise start at zero.
 */
export function MonteCarloBandChart({ result: { bands } }: { result: MonteCarloResult }) {
  const { t } = useTranslation();
  const data = useMemo(
    () =>
      bands.map(({ year, ...band }) => {
        // Rounding comes before the subtraction, so that the band ends exactly at the p90 of the
        // tooltip: 100.4 and 250.6 become 100 and 251, and the band is 151 high. The cast restores
        // the fixed length, which `map` loses from the type.
        const [p10, p50, p90] = [band.p10, band.p50, band.p90].map(Math.round) as [
          number,
          number,
          number,
        ];
        // The year is used as it comes, without the shift by one that the capital chart makes. The
        // floor of 0 keeps the height of the band from turning negative.
        return { annee: year, p10, p50, p90, bande: Math.max(0, p90 - p10) };
      }),
    [bands],
  );
  return (
    <YearsChart
      name={t("projection.charts.p10p90Range")}
      data={data}
      tooltip={<Tooltip content={<MonteCarloTooltip />} />}
    >
      <Area
        dataKey="p10"
        stackId="band"
        stroke="none"
        fill="transparent"
        isAnimationActive={false}
      />
      <Area
        dataKey="bande"
        stackId="band"
        name={t("projection.charts.p10p90Range")}
        stroke="none"
        fill={BLUE}
        fillOpacity={0.2}
        isAnimationActive={false}
      />
      <Line {...lineStyle} dataKey="p50" name={t("projection.charts.medianP50")} stroke={BLUE} />
    </YearsChart>
  );
}

/**
 * Both limits belong to the better colour: exactly 0.8 is still a gain and exactly 0.5 still a
 * warning.
 */
const survivalColor = (probability: number) =>
  probability >= 0.8 ? "text-gain" : probability >= 0.5 ? "text-warning" : "text-loss";

export function MonteCarloSurvivalStats({ result }: { result: MonteCarloResult }) {
  const { t } = useTranslation();
  const { medianLongevity: median, longevityP10: p10, longevityP90: p90 } = result;
  // A median that reaches the longest simulated duration is only a lower bound, hence the sign: 50
  // out of 50 years is shown as "≥ 50". The number itself is still passed as `count` for the
  // plural, and the text goes in as `label`.
  const label = median >= result.dureeMaxAnnees ? `≥ ${median}` : String(median);
  const card = "rounded-lg border border-border bg-raised px-3 py-2";
  return (
    <div className="space-y-3">
      <dl className="grid grid-cols-2 gap-2 md:grid-cols-4">
        {result.survival.map(({ year, probability }) => (
          <div key={year} data-testid={`survival-${year}`} className={card}>
            <dt className="text-xs text-muted">
              {t("projection.charts.survivalAt", { count: year, year })}
            </dt>
            <dd className={`text-lg font-semibold ${survivalColor(probability)}`}>
              {formatPercent(100 * probability, false, 0)}
            </dd>
          </div>
        ))}
        <div className={card}>
          <dt className="text-xs text-muted">{t("projection.charts.medianLongevity")}</dt>
          <dd className="text-lg font-semibold">
            {t("projection.charts.medianYears", { count: median, label })}
          </dd>
          <dd className="text-xs text-muted">{t("projection.charts.ci80", { p10, p90 })}</dd>
        </div>
      </dl>
      <p className="text-sm text-muted">
        {t("projection.charts.mcNote", { n: formatNumber(result.trajectoires, 0) })}
      </p>
    </div>
  );
}

interface BacktestChartProps {
  serie: readonly ValuePoint[];
  /** What was invested at the start. */
  montant: number;
  /**
   * Without it, or when it is empty, neither the dashed line nor the legend is drawn.
   */
  benchmarkSerie?: readonly ValuePoint[] | undefined;
  serieLabel?: string | undefined;
  benchmarkLabel?: string | undefined;
}

/** Each day has its own place; the reference is told month by month. */
export function BacktestChart({
  serie,
  montant,
  benchmarkSerie = [],
  serieLabel,
  benchmarkLabel,
}: BacktestChartProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // Names both the line and the chart as a whole for assistive technology.
  const name = serieLabel ?? t("projection.charts.investment");
  const data = useMemo(() => {
    // Keeps year and month of an ISO date: "2024-03-15" becomes "2024-03".
    const monthOf = (day: string) => day.slice(0, 7);
    // When a month has several points, the last one in the series wins, because a later entry of a
    // map replaces an earlier one with the same key.
    const references = new Map(benchmarkSerie.map(({ date, valeur }) => [monthOf(date), valeur]));
    return serie.map(({ date, valeur }) => {
      // Every day of a month gets the same reference value. A month without one gives `null`, and
      // the `connectNulls` of the line bridges that gap; the rows themselves follow the dates of
      // the main series alone.
      const benchmark = references.get(monthOf(date));
      return {
        date,
        valeur: Math.round(valeur),
        benchmark: benchmark === undefined ? null : Math.round(benchmark),
      };
    });
  }, [serie, benchmarkSerie]);
  return (
    <SizedChart
      height={240}
      render={(width) => (
        <ComposedChart
          aria-label={name}
          width={width}
          height={240}
          data={data}
          margin={{ top: 8, right: 12 }}
        >
          <CartesianGrid {...gridStyle} />
          <XAxis dataKey="date" minTickGap={48} tickFormatter={axisMonth} {...axisStyle} />
          <YAxis width={64} tickFormatter={formatCompactEur} axisLine={false} {...axisStyle} />
          <Tooltip
            {...chartTooltipStyle}
            labelFormatter={(day) => formatDate(String(day))}
            formatter={(value) => (typeof value === "number" ? format(value, 0) : "—")}
          />
          {benchmarkSerie.length > 0 && <Legend wrapperStyle={{ fontSize: 12 }} />}
          <ReferenceLine y={montant} stroke="var(--color-muted)" strokeDasharray="4 4" />
          <Line {...lineStyle} dataKey="valeur" name={name} stroke={GREEN} />
          {benchmarkSerie.length > 0 && (
            <Line
              {...lineStyle}
              connectNulls
              dataKey="benchmark"
              name={benchmarkLabel ?? t("projection.charts.benchmark")}
              stroke="var(--color-muted)"
              strokeDasharray="5 4"
            />
          )}
        </ComposedChart>
      )}
    />
  );
}
