/*
 * Shows a company's published accounts as up to three charts, with switches for the period and the
 * source. Both choices are state of the exported panel and go with the ticker into
 * `useFinancials`; its answer comes back down as data, a loading flag and an error. Data and error
 * can be there together: the source switch then remains while the charts give way to the error
 * text. `Statements` splits the data into income, balance and cash flow, and the generic
 * `StatementChart` scales and draws one of them at a time.
 */
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { Bar, CartesianGrid, ComposedChart, Line, XAxis, YAxis } from "recharts";
import { formatNumber } from "../../../core/format/numbers";
import type { FinancialStatements } from "../../../core/market/records";
import { axisStyle, gridStyle, ReadOut, usePointedAt } from "../../../ui/charts/chartParts";
import { SizedChart } from "../../../ui/charts/SizedChart";
import { SegmentedSwitch } from "../../../ui/SegmentedSwitch";
import { Spinner } from "../../../ui/Spinner";
import { scaleOf } from "./amountScale";
import { type StatementsPeriod, useFinancials } from "./useFinancials";

const TEXTS = "financials";

const PRIMARY = "#3b82f6";
const SECONDARY = "#8b5cf6";
const TERTIARY = "#6b7280";
const LINE = "#f59e0b";

/** What a listed company has published of its accounts, year by year or quarter by quarter. */
export function FinancialStatementsPanel({ ticker }: { ticker: string }) {
  const { t } = useTranslation();
  const [period, setPeriod] = useState<StatementsPeriod>("annual");
  // "auto" goes out with the first request; the switch then marks the source named in the answer.
  // A change of period leaves this choice as it is.
  const [source, setSource] = useState("auto");
  const { data, loading, error } = useFinancials(ticker, period, source);
  // The period switch is outside every condition, so another period can be tried after an error
  // even when no data ever came. The loading line is just for the first load: with data at hand,
  // the old charts stay up meanwhile.
  return (
    <div className="space-y-6">
      <SegmentedSwitch
        label={t("positionDetail.financials.title")}
        size="sm"
        value={period}
        onChange={setPeriod}
        options={(["annual", "quarterly"] as const).map((value) => ({
          value,
          label: t(`${TEXTS}.period.${value}`),
        }))}
      />
      {data && (
        <SourceChoice
          data={data}
          failedSource={error ? source : undefined}
          period={period}
          onChange={setSource}
        />
      )}
      {error && <p className="text-warning">{t(`${TEXTS}.error`)}</p>}
      {!data && loading && (
        <p role="status" className="flex items-center gap-2 text-muted">
          <Spinner size="sm" />
          {t(`${TEXTS}.loading`)}
        </p>
      )}
      {data && !error && <Statements data={data} period={period} />}
    </div>
  );
}

interface StatementsProps {
  data: FinancialStatements;
  period: StatementsPeriod;
}

function Statements({ data, period }: StatementsProps) {
  const { t } = useTranslation();
  const { resultat, bilan, tresorerie } = data;
  // Counted over the three statements together. At 0 a message replaces the charts, and at 1 the
  // chart comes with a note that there is little to see.
  const rowCount = resultat.length + bilan.length + tresorerie.length;
  if (rowCount === 0) return <p className="text-muted">{t(`${TEXTS}.unavailable`)}</p>;
  const chart = { currency: data.devise, period };
  // `text` is looked up under its own statement, so "operating" can name the income in one chart
  // and the cash flow in another. The last line credits Yahoo for any source other than "edgar".
  return (
    <>
      {rowCount < 2 && <p className="text-muted">{t(`${TEXTS}.shallow`)}</p>}
      <StatementChart
        {...chart}
        statement="income"
        rows={resultat}
        series={[
          { key: "revenue", text: "revenue", color: PRIMARY },
          { key: "operatingIncome", text: "operating", color: SECONDARY },
          { key: "netIncome", text: "net", color: LINE, isLine: true },
        ]}
      />
      <StatementChart
        {...chart}
        statement="balance"
        rows={bilan}
        series={[
          { key: "totalAssets", text: "assets", color: PRIMARY },
          { key: "totalLiabilities", text: "liabilities", color: TERTIARY },
          { key: "equity", text: "equity", color: SECONDARY },
        ]}
      />
      <StatementChart
        {...chart}
        statement="cashflow"
        rows={tresorerie}
        series={[
          { key: "operatingCashFlow", text: "operating", color: PRIMARY },
          { key: "freeCashFlow", text: "free", color: SECONDARY },
        ]}
      />
      <p className="text-xs text-muted">
        {t(`${TEXTS}.${data.source === "edgar" ? "provenanceEdgar" : "provenanceYahoo"}`)}
      </p>
    </>
  );
}

interface SourceChoiceProps extends StatementsProps {
  /** The one that was asked last, if it didn't answer: the data are those of another. */
  failedSource: string | undefined;
  /**
   * Gets the source that was clicked, which the panel stores and thereby requests.
   */
  onChange: (source: string) => void;
}

function SourceChoice({ data, failedSource, period, onChange }: SourceChoiceProps) {
  const { t } = useTranslation();
  const { source, sourcesDisponibles, resultat } = data;
  // With fewer than two sources there is nothing to choose.
  if (sourcesDisponibles.length < 2) return null;
  // After a failure the switch marks the source that was asked for, not the one whose data are
  // still held. The number of periods is left out then, since it would describe the other source's
  // rows.
  return (
    <div className="flex flex-wrap items-center gap-3 text-sm text-muted">
      <SegmentedSwitch
        label={t(`${TEXTS}.sourceLabel`)}
        size="sm"
        value={failedSource ?? source}
        onChange={onChange}
        options={sourcesDisponibles.map((value) => ({
          value,
          label: t(`${TEXTS}.source.${value}`),
          title: t(`${TEXTS}.source.${value}Tip`),
          "data-testid": `financials-source-${value}`,
        }))}
      />
      {!failedSource && t(`${TEXTS}.depth.${period}`, { count: resultat.length })}
    </div>
  );
}

interface Series<Key> {
  /**
   * The field of the row that holds the amount.
   */
  key: Key;
  /** Names its text within the statement's. */
  text: string;
  color: string;
  /**
   * Drawn as a line when set, as bars when absent.
   */
  isLine?: true;
}

interface StatementChartProps<Row extends { date: string }> {
  statement: "income" | "balance" | "cashflow";
  rows: readonly Row[];
  /**
   * Leaves out `date` and non-string keys, so a series that names a field its rows don't have
   * fails to compile.
   */
  series: readonly Series<Exclude<keyof Row & string, "date">>[];
  currency: string;
  period: StatementsPeriod;
}

/**
 * Used for the sized container and for the chart inside it, which have to agree.
 */
const HEIGHT = 200;

function StatementChart<Row extends { date: string }>(props: StatementChartProps<Row>) {
  const { statement, rows, series, currency, period } = props;
  const { t } = useTranslation();
  const { point, isHovered, cursor } = usePointedAt(rows);
  // Kept between renders, so that pointing at the chart doesn't work out the scale again for the
  // same rows.
  const scale = useMemo(() => scaleOf(rows, currency), [rows, currency]);
  // A statement without a point to read out disappears with its title. This has to stay below the
  // hooks, which must run on each render.
  if (!point) return null;
  // Relies on ISO dates: "2023-12-31" becomes "2023" for years and "23-12" for quarters.
  const dateText = (day: string) => (period === "annual" ? day.slice(0, 4) : day.slice(2, 7));
  // With a divisor of 1,000,000, an amount of 2,500,000 becomes 2.5. A missing amount becomes NaN
  // and not 0, so a gap isn't read as a published zero.
  const scaled = (amount: unknown) =>
    typeof amount === "number" ? amount / scale.divisor : Number.NaN;
  // Bars and lines are drawn from the raw amounts; the division applies to the read-out and the
  // axis labels, so both must go through `scaled` to match the unit in the heading. The rows are
  // copied because a readonly array doesn't fit where a mutable one is expected.
  return (
    <section className="space-y-2">
      <div className="flex flex-wrap items-baseline justify-between gap-x-3">
        <h4 className="font-semibold">{t(`${TEXTS}.${statement}.title`)}</h4>
        <p className="text-sm text-muted">{t(`${TEXTS}.unitNote`, { unit: scale.unit || "—" })}</p>
      </div>
      <ReadOut
        date={point.date}
        isHovered={isHovered}
        values={series.map(({ key, text, color }) => ({
          label: t(`${TEXTS}.${statement}.${text}`),
          color,
          value: formatNumber(scaled(point[key])),
        }))}
      />
      <SizedChart
        height={HEIGHT}
        render={(width) => (
          <ComposedChart
            aria-label={t(`${TEXTS}.${statement}.title`)}
            width={width}
            height={HEIGHT}
            data={[...rows]}
            margin={{ top: 8, right: 8 }}
          >
            <CartesianGrid {...gridStyle} />
            <XAxis {...axisStyle} dataKey="date" tickFormatter={dateText} />
            <YAxis
              {...axisStyle}
              width="auto"
              tickFormatter={(amount: number) => {
                const value = scaled(amount);
                // Small ticks get one decimal so that neighbours such as 2 and 2.5 stay apart; 0
                // and values from 10 up get none. The absolute value treats losses the same way.
                return formatNumber(value, Math.abs(value) < 10 && value !== 0 ? 1 : 0);
              }}
            />
            {cursor}
            {series.map(({ key, color, isLine }) =>
              isLine ? (
                <Line
                  key={key}
                  dataKey={(row: Row) => row[key]}
                  type="monotone"
                  stroke={color}
                  strokeWidth={2}
                  dot={{ r: 2 }}
                  isAnimationActive={false}
                />
              ) : (
                <Bar
                  key={key}
                  dataKey={(row: Row) => row[key]}
                  fill={color}
                  isAnimationActive={false}
                />
              ),
            )}
          </ComposedChart>
        )}
      />
    </section>
  );
}
