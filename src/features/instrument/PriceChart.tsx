/*
 * Fetches the price history of a ticker for the chosen period and draws it with its moving
 * averages. Changing the ticker or the period empties the answer and starts a new request, so old
 * prices never stand under a new period. What is on screen follows from that answer: loading while
 * it is empty, then an error, a note that there is no history, or the chart.
 */
import { useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { messageOf } from "../../core/format/messageOf";
import { formatCurrencyNarrow, formatNumber } from "../../core/format/numbers";
import { fetchHistory } from "../../core/market/marketData";
import type { PriceHistoryPoint } from "../../core/market/records";
import { ChartError, ChartLoading } from "../../ui/charts/SizedChart";
import { TotalEvolutionChart } from "../../ui/charts/TotalEvolutionChart";
import { SegmentedSwitch } from "../../ui/SegmentedSwitch";
import { withMovingAverages } from "../scoring/movingAverages";

/**
 * The single list behind both the switch and the `Period` type; each value also needs its text
 * under `positionDetail.chart.periods`.
 */
const PERIODS = ["1mo", "6mo", "1y", "5y", "10y"] as const;
type Period = (typeof PERIODS)[number];

const HEIGHT = 220;

/** The security's price over a period that the user chooses. */
export function PriceChart({ ticker, currency }: { ticker: string; currency: string }) {
  const { t } = useTranslation();
  const [period, setPeriod] = useState<Period>("1y");
  const { history, error } = useHistory(ticker, period);
  const points = useMemo(() => withMovingAverages(history ?? []), [history]);
  // An error is tested against undefined because its message may be an empty string. Ticks below
  // 10 keep two decimals, so 9.5 does and 12 has none. Days are cut by position: from YYYY-MM-DD,
  // one month shows MM-DD and longer periods YYYY-MM.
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
        <TotalEvolutionChart
          data={points}
          label={t("positionDetail.stats.currentPrice")}
          formatValue={(price) => formatCurrencyNarrow(price, currency)}
          formatTick={(price) => formatNumber(price, price < 10 ? 2 : 0)}
          formatDay={(day) => (period === "1mo" ? day.slice(5) : day.slice(0, 7))}
          height={HEIGHT}
        />
      )}
    </div>
  );
}

/**
 * An empty object means that the answer is still awaited; afterwards it holds either `history` or
 * `error`.
 */
function useHistory(ticker: string, period: Period) {
  const [answer, setAnswer] = useState<{ history?: PriceHistoryPoint[]; error?: string }>({});
  useEffect(() => {
    // Each run of the effect has its own flag. If "5y" is chosen while "1y" is under way, the
    // cleanup clears the first flag and a late "1y" answer is dropped.
    let isCurrent = true;
    setAnswer({});
    fetchHistory(ticker, period).then(
      ({ history }) => isCurrent && setAnswer({ history }),
      (failure: unknown) => isCurrent && setAnswer({ error: messageOf(failure, "") }),
    );
    return () => {
      isCurrent = false;
    };
  }, [ticker, period]);
  return answer;
}
