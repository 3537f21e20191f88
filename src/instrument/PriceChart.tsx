/*
 * Draws the price curve of one security and lets the user choose how far back it goes. The chosen
 * period and the ticker drive the fetch, and its answer selects exactly one of four views: error,
 * loading, no history or chart. The currency only formats the price in the tooltip; no amount is
 * converted here.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { Area, AreaChart, CartesianGrid, Tooltip, XAxis, YAxis } from "recharts";
import { formatDate } from "../core/format/dates";
import { formatCurrencyNarrow, formatNumber } from "../core/format/numbers";
import { fetchHistory } from "../core/market/marketData";
import type { PriceHistoryPoint } from "../core/market/records";
import { SegmentedSwitch } from "../shell/ui/SegmentedSwitch";
import { ChartError, ChartLoading, chartTooltipStyle, SizedChart } from "../shell/ui/SizedChart";

/**
 * Each value goes to `fetchHistory` as it stands and also ends a label key, so a new period needs
 * its text under `positionDetail.chart.periods` in both languages.
 */
const PERIODS = ["1mo", "6mo", "1y", "5y", "10y"] as const;
type Period = (typeof PERIODS)[number];

/**
 * Shared by the chart, its loading state and its error, so that the content below doesn't jump
 * when one replaces another.
 */
const HEIGHT = 220;

/** The security's price over a period that the user chooses. */
export function PriceChart({ ticker, currency }: { ticker: string; currency: string }) {
  const { t } = useTranslation();
  const [period, setPeriod] = useState<Period>("1y");
  // An error counts as soon as it is defined, even when its message is empty.
  const { history, error } = useHistory(ticker, period);
  return (
    <div className="space-y-3">
      <SegmentedSwitch
        label={t("positionDetail.quotation.title")}
        size="sm"
        value={period}
        onChange={setPeriod}
        options={PERIODS.map((value) => ({
          value,
          label: t(`positionDetail.chart.periods.${value}`),
        }))}
      />
      {error !== undefined && <ChartError height={HEIGHT} error={error} />}
      {error === undefined && !history && (
        <ChartLoading height={HEIGHT} label={t("evolutionCard.loadingTotal", { count: 1 })} />
      )}
      {history?.length === 0 && (
        <p className="py-8 text-center text-muted">{t("positionDetail.quotation.noHistory")}</p>
      )}
      {history && history.length > 0 && (
        <SizedChart
          height={HEIGHT}
          render={(width) => (
            <AreaChart width={width} height={HEIGHT} data={history} margin={{ top: 8, right: 8 }}>
              <defs>
                <linearGradient id="price-fill" x1="0" y1="0" x2="0" y2="1">
                  <stop offset="0" stopColor="var(--color-brand-vane)" stopOpacity={0.3} />
                  <stop offset="1" stopColor="var(--color-brand-vane)" stopOpacity={0} />
                </linearGradient>
              </defs>
              <CartesianGrid vertical={false} stroke="var(--color-border)" strokeDasharray="3 3" />
              <XAxis
                dataKey="date"
                minTickGap={60}
                tick={{ fontSize: 12, fill: "var(--color-muted)" }}
                tickFormatter={(day: string) => (period === "1mo" ? day.slice(5) : day.slice(0, 7))}
              />
              <YAxis
                width={52}
                domain={["auto", "auto"]}
                tick={{ fontSize: 12, fill: "var(--color-muted)" }}
                tickFormatter={(price: number) => formatNumber(price, price < 10 ? 2 : 0)}
              />
              <Tooltip
                {...chartTooltipStyle}
                labelFormatter={(day) => formatDate(String(day))}
                formatter={(price) => [
                  formatCurrencyNarrow(Number(price), currency),
                  t("positionDetail.stats.currentPrice"),
                ]}
              />
              <Area
                dataKey="prix"
                type="monotone"
                stroke="var(--color-brand-vane)"
                strokeWidth={2}
                fill="url(#price-fill)"
                isAnimationActive={false}
              />
            </AreaChart>
          )}
        />
      )}
    </div>
  );
}

/**
 * Gives an empty object while the request runs, then either `history` or `error`, never both.
 */
function useHistory(ticker: string, period: Period) {
  const [answer, setAnswer] = useState<{ history?: PriceHistoryPoint[]; error?: string }>({});
  useEffect(() => {
    // Belongs to this run of the effect alone. If the user goes from "1y" to "5y" and the answer
    // for "1y" comes last, its own flag is already false and the answer is dropped.
    let isCurrent = true;
    // Without this the curve of the former ticker or period would stay on show under the new
    // choice until the answer came.
    setAnswer({});
    fetchHistory(ticker, period).then(
      ({ history }) => isCurrent && setAnswer({ history }),
      (failure: unknown) =>
        isCurrent && setAnswer({ error: failure instanceof Error ? failure.message : "" }),
    );
    // Runs before the next request starts and when the chart is removed. It doesn't cancel the
    // request, it only makes its answer count for nothing.
    return () => {
      isCurrent = false;
    };
  }, [ticker, period]);
  return answer;
}
