/*
 * Draws a value over time as a filled area, with its moving averages as lines and a read-out
 * above. `usePointedAt` links the two: its cursor sits inside the chart and reports where the
 * pointer or the keys are, and the point it returns feeds the read-out. The vertical axis is
 * computed from the values and the averages together, so that no line leaves the grid.
 * `SizedChart` calls `render` once it has a width above 0.
 */
import { useId } from "react";
import { useTranslation } from "react-i18next";
import { Area, CartesianGrid, ComposedChart, Line, XAxis, YAxis } from "recharts";
import { axisDay, axisStyle, gridStyle, ReadOut, roundTicks, usePointedAt } from "./chartParts";
import { SizedChart } from "./SizedChart";

interface EvolutionPoint {
  date: string;
  prix: number;
  /**
   * Null and absent mean the same: no entry in the read-out for that day, and a line that runs
   * straight across the gap.
   */
  ma50?: number | null;
  ma200?: number | null;
}

interface TotalEvolutionChartProps {
  /**
   * The order counts: the last point is read out while none is pointed at, and the day labels are
   * compared with their neighbours.
   */
  data: readonly EvolutionPoint[];
  /** What the chart shows, for assistive technology. */
  name: string;
  /** What the values are. */
  label: string;
  formatValue: (value: number) => string;
  /** Shorter, beside the grid. The decimals tell its lines apart. */
  formatTick: (value: number, decimals: number) => string;
  /**
   * Also decides which days get a tick, through `daysWithNewLabel`: a coarser text gives fewer of
   * them.
   */
  formatDay?: (day: string) => string;
  height?: number;
  color?: string;
  /** Each value holds until the next one, as a bank's rate does. */
  inSteps?: boolean;
}

/**
 * `column` is both the key read from a point and the `dataKey` of the line, so it must match a
 * field of `EvolutionPoint`.
 */
const AVERAGES = [
  { column: "ma50", label: "MA 50", color: "#f59e0b" },
  { column: "ma200", label: "MA 200", color: "#a855f7" },
] as const;

/** A value from day to day, with its moving averages where the points carry them. */
export function TotalEvolutionChart(props: TotalEvolutionChartProps) {
  const { data, name, label, formatValue, formatTick, formatDay = axisDay } = props;
  const { height = 200, color = "var(--color-brand-vane)", inSteps = false } = props;
  const { t } = useTranslation();
  const fillId = useId(); // a dialog may show one chart over another
  const { point, isHovered, cursor } = usePointedAt(data);
  // Without a pointed one `point` is the last, so it is missing only when `data` is empty. The
  // return stands after the hooks, which must run at every render.
  if (!point) {
    return (
      <p className="flex items-center justify-center text-muted" style={{ height }}>
        {t("evolutionCard.emptyTotal")}
      </p>
    );
  }
  // One number anywhere keeps the column, and 0 counts as a number.
  const averages = AVERAGES.filter(({ column }) => data.some((each) => each[column] != null));
  // A missing average is replaced by the day's own value, which leaves the range as it is. With
  // values of 100 and 180 and an average of 90, the range is 90 to 180, the step 50 and the ticks
  // 50, 100, 150 and 200.
  const ticks = roundTicks(
    data.flatMap(({ prix, ma50, ma200 }) => [prix, ma50 ?? prix, ma200 ?? prix]),
  );
  return (
    <div className="space-y-2">
      <ReadOut
        date={point.date}
        isHovered={isHovered}
        values={[
          { label, color, value: formatValue(point.prix) },
          ...averages.flatMap(({ column, label, color }) => {
            // The column may be kept for other days and still be empty at this one: the entry is
            // then dropped.
            const average = point[column];
            return average == null ? [] : [{ label, color, value: formatValue(average) }];
          }),
        ]}
      />
      <SizedChart
        height={height}
        render={(width) => (
          <ComposedChart
            aria-label={name}
            width={width}
            height={height}
            data={[...data]}
            margin={{ top: 8, right: 8 }}
          >
            <defs>
              <linearGradient id={fillId} x1="0" y1="0" x2="0" y2="1">
                <stop offset="0" stopColor={color} stopOpacity={0.3} />
                <stop offset="1" stopColor={color} stopOpacity={0} />
              </linearGradient>
            </defs>
            <CartesianGrid {...gridStyle} />
            <XAxis
              {...axisStyle}
              dataKey="date"
              ticks={daysWithNewLabel(data, formatDay)}
              minTickGap={40}
              tickFormatter={formatDay}
            />
            <YAxis
              {...axisStyle}
              width="auto"
              domain={[ticks.values[0] ?? 0, ticks.values.at(-1) ?? 0]}
              ticks={ticks.values}
              tickFormatter={(value) => formatTick(value, ticks.decimals)}
            />
            {cursor}
            <Area
              dataKey="prix"
              type={inSteps ? "stepAfter" : "monotone"}
              stroke={color}
              strokeWidth={2}
              fill={`url(#${fillId})`}
              isAnimationActive={false}
            />
            {averages.map(({ column, label, color }) => (
              <Line
                key={column}
                dataKey={column}
                name={label}
                stroke={color}
                strokeWidth={1.5}
                dot={false}
                connectNulls
                isAnimationActive={false}
              />
            ))}
          </ComposedChart>
        )}
      />
    </div>
  );
}

/** A month that is written at one of its days isn't written again at the next. */
function daysWithNewLabel(
  data: readonly EvolutionPoint[],
  formatDay: (day: string) => string,
): string[] {
  const labels = data.map(({ date }) => formatDay(date));
  // The first day is compared with undefined and so is kept. With labels by month, 30 January, 31
  // January and 1 February leave 30 January and 1 February.
  return data.filter((_, index) => labels[index] !== labels[index - 1]).map(({ date }) => date);
}
