/*
 * Puts together the price part of an instrument's page: the chart, the averages, the technical
 * indicators and the figures of the day. The parent hands in one history, which feeds the
 * averages, the indicators and the chart's periods up to two years. For longer periods
 * `PriceChart` asks for a second history by itself. A history that is loading keeps the place of
 * the panels, while a failed one removes them and leaves a message instead of the chart.
 */
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { formatBarePrice, formatNumber, formatPrice } from "../../../core/format/numbers";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { CollapsibleSection } from "../../../ui/CollapsibleSection";
import { axisDay, axisMonth } from "../../../ui/charts/chartParts";
import { ChartLoading } from "../../../ui/charts/SizedChart";
import { TotalEvolutionChart } from "../../../ui/charts/TotalEvolutionChart";
import { SegmentedSwitch } from "../../../ui/SegmentedSwitch";
import { type AveragedPoint, maTrend } from "../../scoring/movingAverages";
import { type PriceHistory, usePriceHistory } from "../useInstrumentData";
import { CHART_PERIODS, type ChartPeriod, pointsOfPeriod } from "./chartPeriods";
import { MarketData } from "./MarketData";
import { lastAverages, MaTrendPanel, TrendArrow } from "./MaTrendPanel";
import { TechnicalIndicatorsPanel } from "./TechnicalIndicatorsPanel";

const TEXTS = "positionDetail";

/**
 * `Object.keys` keeps the order in which these keys are written, so the switch runs from the
 * shortest period to the longest.
 */
const PERIODS = Object.keys(CHART_PERIODS) as ChartPeriod[];

/**
 * Shared by the chart, its loading state and the messages, so that the section keeps about the
 * same height whichever is shown.
 */
const CHART_HEIGHT = 240;
/** Below that no average says anything. */
const MIN_AVERAGED_DAYS = 50;

interface QuotationSectionProps {
  line: ValuedPosition;
  /**
   * Serves the averages and the periods up to two years; the longer ones don't read it.
   */
  history: PriceHistory;
  /** The price shown for the line, in its `coursActuelDevise`. */
  price: number;
}

/** The price: its course, where it stands in it, and the figures of the day. */
export function QuotationSection({ line, history, price }: QuotationSectionProps) {
  const { t } = useTranslation();
  // Compared with false, so a setting that was never stored counts as switched on.
  const showsIndicators = useStore(
    portfolioStore,
    (state) => state.settings.showTechnicalIndicators !== false,
  );
  // Undefined both while loading and after a failure. The panels therefore test the status as
  // well, or a failed history would look like one that is still on its way.
  const points = history.status === "loaded" ? history.points : undefined;
  // Keeps the same array between renders, as `TechnicalIndicatorsPanel` computes its indicators
  // anew whenever `closes` is another one.
  const closes = useMemo(() => points?.map(({ prix }) => prix), [points]);
  const currency = line.coursActuelDevise;
  // Their place is kept while the history is on its way.
  const isAveraged = !points || points.length >= MIN_AVERAGED_DAYS;
  // With 49 loaded points both panels are left out, with 50 they appear. The figures of the day
  // don't depend on the history and stay in each case.
  return (
    <CollapsibleSection
      emoji="📈"
      title={t(`${TEXTS}.quotation.title`)}
      rightSlot={points && <AverageTrends price={price} points={points} />}
    >
      <div className="space-y-4">
        <PriceChart history={history} line={line} />
        {history.status !== "failed" && isAveraged && (
          <MaTrendPanel price={price} points={points} currency={currency} />
        )}
        {history.status !== "failed" && showsIndicators && isAveraged && (
          <TechnicalIndicatorsPanel closes={closes} devise={currency} />
        )}
        <MarketData line={line} />
      </div>
    </CollapsibleSection>
  );
}

interface PriceChartProps {
  history: PriceHistory;
  line: ValuedPosition;
}

function PriceChart({ history: recent, line }: PriceChartProps) {
  const { t } = useTranslation();
  const [period, setPeriod] = useState<ChartPeriod>("6mo");
  // The long history is asked for once someone wants to see it.
  const isLong = CHART_PERIODS[period] > CHART_PERIODS["2y"];
  // Never set back to false: returning to a short period keeps the long history requested, so a
  // second look at ten years needn't start over.
  const [isLongAsked, setIsLongAsked] = useState(false);
  // Hooks must run on every render in the same order, so the condition is passed as an argument
  // instead of being put around the call.
  const longHistory = usePriceHistory(line.ticker, isLongAsked, "10y");
  const history = isLong ? longHistory : recent;
  // The period and the request change in the same event, so React renders them together. With 24
  // months as the limit, "5y" (60) and "10y" (120) ask for the long history and "2y" does not.
  const choose = (chosen: ChartPeriod) => {
    setPeriod(chosen);
    if (CHART_PERIODS[chosen] > CHART_PERIODS["2y"]) setIsLongAsked(true);
  };
  const points = history.status === "loaded" ? history.points : undefined;
  // The empty fallback is made inside the callback: as a dependency, a new array on each render
  // would defeat the memo.
  const shown = useMemo(() => pointsOfPeriod(points ?? [], period), [points, period]);
  const currency = line.coursActuelDevise;
  const text = (content: string) => (
    <p
      className="flex items-center justify-center text-center text-muted"
      style={{ height: CHART_HEIGHT }}
    >
      {content}
    </p>
  );
  // A failure and a loaded but empty history both end in a text. A line that is valued by hand
  // gets its own explanation first, even when the request failed, since no quote is expected for
  // it.
  if (history.status === "failed" || (history.status === "loaded" && !history.points.length)) {
    if (line.valorisationManuelle) return text(t(`${TEXTS}.quotation.managedFundNoQuote`));
    return text(
      history.status === "failed"
        ? t(`${TEXTS}.quotation.dataUnavailable`, { error: history.error })
        : t(`${TEXTS}.quotation.noHistory`),
    );
  }
  return (
    <div className="space-y-3">
      <SegmentedSwitch
        label={t(`${TEXTS}.quotation.title`)}
        size="sm"
        className="max-sm:grid max-sm:grid-cols-4"
        value={period}
        onChange={choose}
        options={PERIODS.map((value) => ({
          value,
          label: t(`${TEXTS}.chart.periods.${value}`),
        }))}
      />
      {history.status === "loading" ? (
        // As high as the chart with its values, which take two lines on a phone.
        <div className="max-sm:pb-6">
          <ChartLoading
            height={CHART_HEIGHT + 28}
            label={t("evolutionCard.loadingTotal", { count: 1 })}
          />
        </div>
      ) : (
        <TotalEvolutionChart
          data={shown}
          name={t(`${TEXTS}.quotation.title`)}
          label={t(`${TEXTS}.stats.currentPrice`)}
          formatValue={(value) => formatPrice(value, currency)}
          formatTick={formatNumber}
          formatDay={CHART_PERIODS[period] > CHART_PERIODS["6mo"] ? axisMonth : axisDay}
          height={CHART_HEIGHT}
        />
      )}
    </div>
  );
}

/** Beside the title, where the price stands can be seen at a glance. */
function AverageTrends({ price, points }: { price: number; points: readonly AveragedPoint[] }) {
  const { t } = useTranslation();
  const { ma50, ma200 } = lastAverages(points);
  // An average that can't be computed yet is left out, so a history may show MA50 alone.
  const averages = [
    { ma: "MA50", average: ma50 },
    { ma: "MA200", average: ma200 },
  ].filter(({ average }) => average !== null);
  return (
    <span className="flex gap-3 text-sm text-muted max-sm:hidden">
      {averages.map(({ ma, average }) => (
        <span
          key={ma}
          className="whitespace-nowrap"
          title={t(`${TEXTS}.quotation.maTooltip`, {
            ma,
            cours: formatBarePrice(price),
            maValue: formatBarePrice(average),
          })}
        >
          {ma} <TrendArrow trend={maTrend(price, average)} />
        </span>
      ))}
    </span>
  );
}
