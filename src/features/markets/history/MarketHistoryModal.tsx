/*
 * Shows the history of one market row in a dialog: its current value, a choice of period, then a
 * chart with the low, the high and the change. The row's type selects the number format, the unit
 * sign and the first period. A hook fetches the series for the chosen period while the dialog is
 * open and reports one of three states, which the body turns into a loader, an error, an empty
 * note or the chart. Both formatters are made once in the dialog and handed down, so that figures
 * and axis agree.
 */
import { TrendingDown, TrendingUp } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { messageOf } from "../../../core/format/messageOf";
import { formatNumber, formatPercent } from "../../../core/format/numbers";
import { fetchMarketHistory, type MarketHistory } from "../../../core/market/marketSeries";
import { ChartLoading } from "../../../ui/charts/SizedChart";
import { TotalEvolutionChart } from "../../../ui/charts/TotalEvolutionChart";
import { DialogFrame } from "../../../ui/DialogFrame";
import { Notice } from "../../../ui/Notice";
import { SegmentedSwitch } from "../../../ui/SegmentedSwitch";
import { Tip } from "../../../ui/Tip";
import { trendColor } from "../../../ui/trend";
import {
  formatHistoryTick,
  HISTORY_PERIODS,
  type HistoryFigures,
  type HistoryPeriod,
  historyFigures,
} from "./historyFigures";

type MarketSeriesType = "fx" | "index" | "commodity" | "yield" | "centralbank" | "crypto";

/** The row of the markets page whose history is shown. */
export interface MarketHistoryOf {
  /**
   * Selects the look of the dialog and is also sent with the request for the series.
   */
  type: MarketSeriesType;
  /** A ticker, or the name of a central bank's series. */
  symbol: string;
  label: string;
  emoji?: string | undefined;
  currentPrice?: number | null | undefined;
  /** Of the day, in percent. */
  changePercent?: number | null | undefined;
  unit?: string | undefined;
}

/**
 * How a type of series is presented: decimals, whether values are percentages, and the period
 * shown on opening.
 */
interface Look {
  digits: number;
  isRate: boolean;
  firstPeriod: HistoryPeriod;
}

const PRICE: Look = { digits: 2, isRate: false, firstPeriod: "6mo" };
/**
 * Variations on PRICE. An fx value has four decimals, a yield two and a percent sign; a central
 * bank's rate also has the percent sign but opens on five years.
 */
const LOOKS: Record<MarketSeriesType, Look> = {
  index: PRICE,
  commodity: PRICE,
  crypto: PRICE,
  fx: { ...PRICE, digits: 4 },
  yield: { ...PRICE, isRate: true },
  centralbank: { ...PRICE, isRate: true, firstPeriod: "5y" },
};

/**
 * Shared by the loading, failed, empty and loaded bodies, so the dialog does not jump in height
 * when the period changes.
 */
const BODY_HEIGHT = 280;

/**
 * The status tells which other field exists: the history can be read only once loaded, the message
 * only once failed.
 */
type HistoryLookup =
  | { status: "loading" }
  | { status: "loaded"; history: MarketHistory }
  | { status: "failed"; message: string };

interface MarketHistoryModalProps extends MarketHistoryOf {
  open: boolean;
  onClose: () => void;
}

/** How a price or a rate got where it is. */
export function MarketHistoryModal({ open, onClose, ...row }: MarketHistoryModalProps) {
  const { t } = useTranslation();
  const { type, symbol, label, emoji, unit } = row;
  const { digits, isRate, firstPeriod } = LOOKS[type];
  // The initial value counts at the first mount alone; later resets are up to the effect below.
  const [period, setPeriod] = useState(firstPeriod);
  const lookup = useMarketHistory(row, period, open);
  // Returns to the type's first period on closing, so the next opening does not inherit the last
  // choice. It also follows a change of type while the dialog is closed, but leaves the user's
  // period alone while it is open.
  useEffect(() => {
    if (!open) setPeriod(firstPeriod);
  }, [open, firstPeriod]);
  // Added to the figures and to the axis ticks alike. The ticks differ in that the chart chooses
  // their number of decimals.
  const suffix = isRate ? " %" : "";
  const formatValue = (value: number) => formatNumber(value, digits) + suffix;
  const priceLabel = unit
    ? t("marches.history.priceWithUnit", { unit })
    : t("marches.history.price");

  return (
    <DialogFrame
      open={open}
      onClose={onClose}
      focusField={false}
      size="lg"
      title={emoji ? `${emoji} ${label}` : label}
      description={
        <>
          <span className="font-mono">{symbol}</span>
          {unit && ` · ${unit}`}
        </>
      }
    >
      <div className="space-y-4">
        <div className="flex flex-wrap items-center justify-between gap-x-6 gap-y-3">
          <CurrentValue {...row} formatValue={formatValue} />
          <div data-testid="marches-history-period-selector">
            <SegmentedSwitch
              label={t("marches.viewHistory")}
              size="sm"
              options={HISTORY_PERIODS.map((value) => ({
                value,
                label: t(`marches.history.periods.${value}`),
              }))}
              value={period}
              onChange={setPeriod}
            />
          </div>
        </div>
        <HistoryBody
          lookup={lookup}
          name={label}
          period={period}
          label={isRate ? t("marches.history.rate") : priceLabel}
          formatValue={formatValue}
          formatTick={(value, decimals) => formatNumber(value, decimals) + suffix}
          inSteps={type === "centralbank"}
        />
        <Tip tailleIcone={11}>
          {t(`marches.history.${type === "centralbank" ? "footerCentralBank" : "footerYahoo"}`)}
        </Tip>
      </div>
    </DialogFrame>
  );
}

/** Asks again for each period; an answer that comes too late is left aside. */
function useMarketHistory(
  { type, symbol }: MarketHistoryOf,
  period: HistoryPeriod,
  open: boolean,
): HistoryLookup {
  const { t } = useTranslation();
  const [lookup, setLookup] = useState<HistoryLookup>({ status: "loading" });
  useEffect(() => {
    // A closed dialog asks for nothing. The last lookup stays in state until the next opening sets
    // it back to loading.
    if (!open) return;
    let isWanted = true;
    // Every change of state goes through this check, so an abandoned request can no longer alter
    // what is shown.
    const show = (answer: HistoryLookup) => isWanted && setLookup(answer);
    // Removes the previous period's chart at once; otherwise it would stay under the newly
    // selected period until the answer came.
    show({ status: "loading" });
    fetchMarketHistory(type, symbol, period).then(
      (history) => show({ status: "loaded", history }),
      (error: unknown) => {
        // Checked before logging as well, so the failure of an abandoned request leaves no trace
        // in the console.
        if (!isWanted) return;
        console.error("[marches/history] failed", error);
        show({ status: "failed", message: messageOf(error, t("marches.history.loadError")) });
      },
    );
    // Runs before the effect starts again and on unmount. Going from 6mo to 1y marks the 6mo
    // request as unwanted, even if it answers last.
    return () => {
      isWanted = false;
    };
  }, [open, type, symbol, period, t]);
  return lookup;
}

interface CurrentValueProps extends MarketHistoryOf {
  formatValue: (value: number) => string;
}

function CurrentValue({ currentPrice, changePercent, formatValue }: CurrentValueProps) {
  const { t } = useTranslation();
  // Catches null and undefined but lets 0 through, which is a real value for a rate. The empty
  // span keeps the period selector on the right of the row.
  if (currentPrice == null) return <span />;
  return (
    <p className="flex flex-wrap items-baseline gap-x-3 tabular-nums">
      <span className="text-2xl font-semibold">{formatValue(currentPrice)}</span>
      {changePercent != null && (
        <span className={trendColor(changePercent)}>
          {changePercent >= 0 && "+"}
          {t("marches.history.todayChange", { value: formatNumber(changePercent) })}
        </span>
      )}
    </p>
  );
}

/**
 * What the body needs to draw any of its states; the period serves here to format the days, not to
 * fetch.
 */
interface HistoryBodyProps {
  lookup: HistoryLookup;
  period: HistoryPeriod;
  name: string;
  /** What the values are. */
  label: string;
  formatValue: (value: number) => string;
  formatTick: (value: number, decimals: number) => string;
  /**
   * True for central banks: asks the chart to draw the values in steps.
   */
  inSteps: boolean;
}

function HistoryBody({
  lookup,
  period,
  name,
  label,
  formatValue,
  formatTick,
  inSteps,
}: HistoryBodyProps) {
  const { t } = useTranslation();
  if (lookup.status === "loading") {
    return (
      <div data-testid="marches-history-loading">
        <ChartLoading height={BODY_HEIGHT} label={t("marches.history.loading")} />
      </div>
    );
  }
  if (lookup.status === "failed") {
    return (
      <div style={{ minHeight: BODY_HEIGHT }}>
        <Notice tone="error">{lookup.message}</Notice>
      </div>
    );
  }
  const { series } = lookup.history;
  // Undefined just when the series is empty. A single point is enough for figures: low and high
  // are then equal and the change is 0.
  const figures = historyFigures(series);
  if (!figures) {
    return (
      <p
        className="flex items-center justify-center text-center text-muted"
        style={{ height: BODY_HEIGHT }}
      >
        {t("marches.history.noData")}
      </p>
    );
  }
  return (
    <div className="space-y-4" style={{ minHeight: BODY_HEIGHT }}>
      <Figures {...figures} formatValue={formatValue} />
      <div data-testid="marches-history-chart">
        <TotalEvolutionChart
          data={series.map(({ date, close }) => ({ date, prix: close }))}
          name={name}
          label={label}
          formatValue={formatValue}
          formatTick={formatTick}
          formatDay={(day) => formatHistoryTick(day, period)}
          color={`var(--color-${figures.changePercent >= 0 ? "gain" : "loss"})`}
          inSteps={inSteps}
        />
      </div>
    </div>
  );
}

interface FiguresProps extends HistoryFigures {
  formatValue: (value: number) => string;
}

function Figures({ low, high, changePercent, formatValue }: FiguresProps) {
  const { t } = useTranslation();
  // A change of 0 counts as rising, as it does for the chart's colour, so the two agree. Closes
  // going from 4 to 3 give -25, hence the falling icon and the loss colour.
  const isRising = changePercent >= 0;
  const Trend = isRising ? TrendingUp : TrendingDown;
  return (
    <dl data-testid="marches-history-stats" className="grid grid-cols-3 gap-4 tabular-nums">
      <div>
        <dt className="text-sm text-muted">{t("marches.history.low")}</dt>
        <dd className="font-medium">{formatValue(low)}</dd>
      </div>
      <div>
        <dt className="text-sm text-muted">{t("marches.history.high")}</dt>
        <dd className="font-medium">{formatValue(high)}</dd>
      </div>
      <div>
        <dt className="text-sm text-muted">{t("marches.history.overPeriod")}</dt>
        <dd
          className={`flex items-center gap-1.5 font-medium ${isRising ? "text-gain" : "text-loss"}`}
        >
          <Trend aria-hidden size={16} />
          {formatPercent(changePercent)}
        </dd>
      </div>
    </dl>
  );
}
