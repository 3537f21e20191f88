/*
 * Lets the user choose what to backtest, over how many years and with what sum, and shows the
 * outcome as key figures and a chart. Choices come in from the page and changes go back through
 * `onChange`; `useBacktest` turns them, with the projection, into results, a status and a `run`
 * function. The pickers and the results share that one hook result, so it is called once in the
 * tab and handed down. Results come in three shapes, for an asset, a basket or a replay of trades,
 * and one shape at most is drawn.
 */
import { RefreshCw, TriangleAlert } from "lucide-react";
import { useTranslation } from "react-i18next";
import { formatPercent } from "../../../core/format/numbers";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { Button } from "../../../ui/Button";
import { Card, CardContent, CardHeader, CardTitle } from "../../../ui/Card";
import { Notice } from "../../../ui/Notice";
import { SegmentedSwitch } from "../../../ui/SegmentedSwitch";
import { StockSearch } from "../../../ui/search/StockSearch";
import { Tip } from "../../../ui/Tip";
import type { BacktestResult } from "../engine/backtest";
import { formatRate } from "./AssumptionsCard";
import { BacktestChart } from "./charts";
import { BACKTEST_PRESETS, type BacktestChoices, useBacktest } from "./useBacktest";
import type { Projection } from "./useProjection";
import { AssumptionSlider, ProjectionKpiCard, ProjectionKpiRow } from "./widgets";

/**
 * Prefix of this tab's own texts. Many keys are put together at run time from it and a suffix, so
 * a search for a full key won't find where it is used.
 */
const TEXTS = "projection.backtest";
/**
 * Looks only at the sign, so it serves percentages and sums alike. Exactly 0 counts as positive.
 */
const toneOf = (amount: number) => (amount >= 0 ? "positive" : "warning");
/**
 * Keeps the first seven characters, which suits days written year first: "2021-03-15" becomes
 * "2021-03". A missing day gives an empty text instead of an error.
 */
const monthOf = (day: string | undefined) => (day ?? "").slice(0, 7);

interface BacktestTabProps {
  projection: Projection;
  /** Held by the page: they outlive the tab. */
  choices: BacktestChoices;
  /**
   * Receives only the fields that change, such as `{ years: 5 }`; whoever holds the choices has to
   * merge them into the rest.
   */
  onChange: (changes: Partial<BacktestChoices>) => void;
}

/**
 * Derived from the hook, so a change in what it returns reaches the components below without a
 * second definition to update.
 */
type Backtest = ReturnType<typeof useBacktest>;

/** What a sum invested some years ago would be worth today. */
export function BacktestTab({ projection, choices, onChange }: BacktestTabProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const backtest = useBacktest(projection, choices);
  // `method` is taken from the hook and not from `choices`, although the switch writes it to the
  // choices. The controls and hints must follow the method that the hook reports, or they could
  // describe another calculation than the one displayed.
  const { results, method, isLoading, error, run } = backtest;
  const { subject, amount } = choices;
  // The depth slider shows the years and the limit that come with the results, while moving it
  // writes to the choices. Reading `choices.years` instead could put the slider outside its
  // current limit.
  const { maxYears, years } = results;
  const isPortfolio = subject === "portefeuille";
  // Both conditions count. The method concerns portfolios only, and without the first test a
  // method of "replay" would also hide the sum to invest when a single asset is chosen.
  const isReplay = isPortfolio && method === "replay";

  // The error notice waits until loading is over, so a retry removes it while the new run is under
  // way. `error` is itself the last part of a text key, which means that each error the hook can
  // report needs a text. With a `maxYears` of 1 the depth slider has equal bounds and can't move,
  // hence the shorter hint.
  return (
    <Card>
      <CardHeader>
        <CardTitle>{t("projection.sections.backtest")}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-5">
        <p>
          {t(`${TEXTS}.introPrefix`)} <b>{t(`${TEXTS}.introBold`)}</b> {t(`${TEXTS}.introSuffix`)}
        </p>
        <SegmentedSwitch
          label={t("projection.sections.backtest")}
          options={(
            [
              ["portefeuille", "subjectPortfolio"],
              ["actif", "subjectAsset"],
            ] as const
          ).map(([value, name]) => ({
            value,
            label: t(`${TEXTS}.${name}`),
            "data-testid": `backtest-sujet-${value}`,
          }))}
          value={subject}
          onChange={(chosen) => onChange({ subject: chosen })}
        />
        {isPortfolio ? (
          <PortfolioChoices backtest={backtest} choices={choices} onChange={onChange} />
        ) : (
          <AssetChoices choices={choices} onChange={onChange} />
        )}
        <AssumptionSlider
          label={t(`${TEXTS}.depthLabel`)}
          displayValue={t(`${TEXTS}.depthValue`, { count: years })}
          value={years}
          min={1}
          max={maxYears}
          step={1}
          onChange={(value) => onChange({ years: value })}
          hint={
            maxYears === 1
              ? t(`${TEXTS}.depthHintShort`)
              : t(`${TEXTS}.${isReplay ? "depthHintReplay" : "depthHint"}`, { max: maxYears })
          }
        />
        {!isReplay && (
          <AssumptionSlider
            label={t("projection.sliders.lumpSum")}
            displayValue={format(amount, 0)}
            value={amount}
            min={1_000}
            max={100_000}
            step={1_000}
            onChange={(value) => onChange({ amount: Math.round(value) })}
            hint={t(`${TEXTS}.${isPortfolio ? "lumpSumHintPortfolio" : "lumpSumHintAsset"}`)}
          />
        )}
        <div className="flex flex-wrap items-center gap-3">
          <Button data-testid="backtest-run" disabled={isLoading} onClick={run}>
            {t(`${TEXTS}.${isLoading ? "computing" : "refresh"}`)}
          </Button>
          <span className="text-sm text-muted">{t(`${TEXTS}.autoUpdateNote`)}</span>
        </div>
        {error && !isLoading && (
          <Notice
            tone="warning"
            action={
              <Button size="sm" data-testid="backtest-retry" onClick={run}>
                <RefreshCw aria-hidden size={14} />
                {t(`${TEXTS}.retry`)}
              </Button>
            }
          >
            {t(`${TEXTS}.${error}`)}
          </Notice>
        )}
        <BacktestResults backtest={backtest} choices={choices} />
      </CardContent>
    </Card>
  );
}

/**
 * Taken from the tab's props so that the pickers send their changes with the same partial updates.
 */
type ChoicesProps = Pick<BacktestTabProps, "choices" | "onChange">;

/**
 * Ticker and label have to change together, because the label also names the asset in the results.
 * A preset is passed whole, while a search result is mapped, its `nom` becoming the label.
 */
function AssetChoices({ choices: { ticker, label }, onChange }: ChoicesProps) {
  const { t } = useTranslation();
  // An asset found by search may match no preset, in which case no button is pressed. The line at
  // the bottom names the selection in either case.
  return (
    <div data-testid="backtest-ticker" className="space-y-3">
      <p className="text-sm text-muted">{t(`${TEXTS}.assetLabel`)}</p>
      <div className="flex flex-wrap gap-2">
        {BACKTEST_PRESETS.map((preset) => (
          <Button
            key={preset.ticker}
            size="sm"
            aria-pressed={preset.ticker === ticker}
            className={preset.ticker === ticker ? "border-brand text-brand" : undefined}
            onClick={() => onChange(preset)}
          >
            {preset.label}
          </Button>
        ))}
      </div>
      <StockSearch
        placeholder={t(`${TEXTS}.searchPlaceholder`)}
        onSelect={(found) => onChange({ ticker: found.ticker, label: found.nom })}
      />
      <p data-testid="backtest-selected-asset" className="text-sm">
        {t(`${TEXTS}.assetSelected`)} <b>{label}</b>{" "}
        <span className="font-mono text-muted">({ticker})</span>
      </p>
    </div>
  );
}

/**
 * The choice of method is offered only if there are trades to replay. The benchmark and the basket
 * summary belong to "buyhold"; a replay is compared with the money invested instead.
 */
function PortfolioChoices({ backtest, choices, onChange }: ChoicesProps & { backtest: Backtest }) {
  const { t } = useTranslation();
  const { method, hasTrades, basketSize } = backtest;
  // Clicking a benchmark sends its ticker alone, under `benchmark`. Passing the whole preset, as
  // `AssetChoices` does, would overwrite the asset chosen for the other subject.
  return (
    <div className="space-y-4">
      {hasTrades && (
        <div className="space-y-2">
          <p className="text-sm text-muted">{t(`${TEXTS}.method`)}</p>
          <SegmentedSwitch
            label={t(`${TEXTS}.method`)}
            options={(
              [
                ["buyhold", "flavorBuyhold"],
                ["replay", "flavorReplay"],
              ] as const
            ).map(([value, name]) => ({
              value,
              label: t(`${TEXTS}.${name}`),
              "data-testid": `backtest-flavor-${value}`,
            }))}
            value={method}
            onChange={(chosen) => onChange({ method: chosen })}
          />
          <p className="text-sm text-muted">
            {t(`${TEXTS}.methodHintPrefix`)} <b>{t(`${TEXTS}.methodHintBold`)}</b>{" "}
            {t(`${TEXTS}.methodHintSuffix`)}
          </p>
        </div>
      )}
      {method === "buyhold" && (
        <div className="space-y-2">
          <p className="text-sm text-muted">{t(`${TEXTS}.compareToBenchmark`)}</p>
          <div className="flex flex-wrap gap-2">
            {[...BACKTEST_PRESETS, { ticker: "", label: t(`${TEXTS}.none`) }].map((preset) => (
              <Button
                key={preset.ticker}
                size="sm"
                aria-pressed={preset.ticker === choices.benchmark}
                className={
                  preset.ticker === choices.benchmark ? "border-brand text-brand" : undefined
                }
                onClick={() => onChange({ benchmark: preset.ticker })}
              >
                {preset.label}
              </Button>
            ))}
          </div>
          <p className="text-sm text-muted">{t(`${TEXTS}.basketSummary`, { count: basketSize })}</p>
        </div>
      )}
    </div>
  );
}

/**
 * Expects a fraction, unlike the performance figures beside it, which are already percentages. The
 * tone is fixed, so even a fall of 0 is shown as a warning.
 */
function WorstFall({ fraction }: { fraction: number }) {
  const { t } = useTranslation();
  return (
    <ProjectionKpiCard
      label={t("projection.kpi.worstDrawdown")}
      value={formatRate(fraction)}
      sublabel={t(`${TEXTS}.peakToTrough`)}
      tone="warning"
    />
  );
}

/**
 * Picks the layout from whichever result is present, testing asset, then basket, then replay. The
 * order decides if more than one is set. It doesn't look at `choices.subject`, so the layout
 * follows the data and not the switch.
 */
function BacktestResults({
  backtest,
  choices,
}: { backtest: Backtest } & Pick<BacktestTabProps, "choices">) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // `index` and `comparison` only complete a basket: the first adds a second curve to the chart,
  // the second replaces the duration card.
  const { asset, basket, index, comparison, replay } = backtest.results;
  const { amount, benchmark, label } = choices;

  // `annualReturn` and `duration` are plain functions called while rendering, not components, and
  // serve both the asset and the basket. `cagr` is a fraction, so 0.07 reads as 7 percent,
  // followed by the unit per year.
  const annualReturn = (result: BacktestResult) => (
    <ProjectionKpiCard
      label={t("projection.kpi.annualizedReturn")}
      value={formatRate(result.cagr) + t("projection.units.perYear")}
      sublabel={t(`${TEXTS}.cagr`)}
    />
  );
  // Rounds to whole years, so 4.6 is shown as 5. The line below tells whether the result is a
  // total return or follows the price only.
  const duration = (result: BacktestResult) => (
    <ProjectionKpiCard
      label={t("projection.kpi.duration")}
      value={t("projection.hints.yearsValue", { count: Math.round(result.dureeAnnees) })}
      sublabel={t(`${TEXTS}.${result.totalReturn ? "totalReturn" : "priceOnly"}`)}
    />
  );

  if (asset) {
    // `performancePct` goes to `formatPercent` as it is, and using `formatRate` here would
    // multiply it by 100 again. The warning gains a second sentence when the result isn't a total
    // return.
    return (
      <>
        <ProjectionKpiRow>
          <ProjectionKpiCard
            label={t(`${TEXTS}.assetToday`, { label })}
            value={format(asset.valeurFinale, 0)}
            sublabel={formatPercent(asset.performancePct)}
            tone={toneOf(asset.performancePct)}
            testId="backtest-valeur-finale"
          />
          {annualReturn(asset)}
          <WorstFall fraction={asset.maxDrawdown} />
          {duration(asset)}
        </ProjectionKpiRow>
        <BacktestChart serie={asset.serie} montant={amount} />
        <Tip variante="garde">
          {t(`${TEXTS}.pastPerfWarning`)}
          {!asset.totalReturn && t(`${TEXTS}.totalReturnUnavailable`)}
        </Tip>
      </>
    );
  }
  if (basket) {
    const preset = BACKTEST_PRESETS.find(({ ticker }) => ticker === benchmark);
    // A benchmark that isn't among the presets has no label to show, so its ticker stands in.
    const benchmarkLabel = preset?.label ?? benchmark;
    // Both counts are optional. If they are missing they become 0 of 0, and the note on ignored
    // holdings stays away because 0 is not below 0; with 8 of 10 it appears.
    const { holdingsUsed: used = 0, holdingsTotal: total = 0 } = basket;
    // The row keeps four cards: the last one compares with the benchmark if there is a comparison
    // and otherwise gives the duration. Its text and tone both follow `batBenchmark`, not the sign
    // of the percentage, so they can't contradict each other.
    return (
      <>
        <ProjectionKpiRow>
          <ProjectionKpiCard
            label={t("projection.kpi.myPortfolioToday")}
            value={format(basket.valeurFinale, 0)}
            sublabel={formatPercent(basket.performancePct)}
            tone={toneOf(basket.performancePct)}
            testId="backtest-pf-valeur-finale"
          />
          {annualReturn(basket)}
          <WorstFall fraction={basket.maxDrawdown} />
          {comparison ? (
            <ProjectionKpiCard
              label={t(`${TEXTS}.vsBenchmark`, { benchmark: benchmarkLabel })}
              value={formatPercent(comparison.surperformancePct)}
              sublabel={t(
                `${TEXTS}.${comparison.batBenchmark ? "outperformance" : "underperformance"}`,
              )}
              tone={comparison.batBenchmark ? "positive" : "warning"}
              testId="backtest-pf-surperf"
            />
          ) : (
            duration(basket)
          )}
        </ProjectionKpiRow>
        <BacktestChart
          serie={basket.serie}
          montant={amount}
          benchmarkSerie={index?.serie}
          serieLabel={t(`${TEXTS}.myPortfolioSerie`)}
          benchmarkLabel={benchmarkLabel}
        />
        <p className="text-sm text-muted">
          {t(`${TEXTS}.holdingsSummary`, { used, count: used, total })}
          {used < total && t(`${TEXTS}.holdingsIgnored`)}
          {t(`${TEXTS}.windowSince`, { date: monthOf(basket.fenetreDepuis) })}
        </p>
        <Tip variante="garde">{t(`${TEXTS}.buyholdDisclaimer`)}</Tip>
      </>
    );
  }
  // With no result of any kind nothing is drawn, and the controls above remain on their own.
  if (!replay) return null;
  // `used` is passed to the summary twice, once for display and once as `count`, from which the
  // translation picks its plural form.
  const { tickersUsed: used, tickersTotal: total } = replay;
  // A replay has no single starting sum, so the chart gets a `montant` of 0 and the money invested
  // over time takes the place of the benchmark curve. The gap between the two curves is the gain
  // or loss. The annual return and duration cards are left out in favour of the net sum invested
  // and the gain.
  return (
    <>
      <ProjectionKpiRow>
        <ProjectionKpiCard
          label={t("projection.kpi.valueToday")}
          value={format(replay.valeurFinale, 0)}
          sublabel={t(`${TEXTS}.vsInvested`, { pct: formatPercent(replay.performancePct) })}
          tone={toneOf(replay.performancePct)}
          testId="backtest-replay-valeur"
        />
        <ProjectionKpiCard
          label={t("projection.kpi.netInvested")}
          value={format(replay.totalInvestiNet, 0)}
          sublabel={t(`${TEXTS}.buysMinusSells`)}
        />
        <ProjectionKpiCard
          label={t("projection.kpi.capitalGain")}
          value={format(replay.plusValue, 0)}
          sublabel={t(`${TEXTS}.valueMinusInvested`)}
          tone={toneOf(replay.plusValue)}
        />
        <WorstFall fraction={replay.maxDrawdown} />
      </ProjectionKpiRow>
      <BacktestChart
        serie={replay.serie}
        montant={0}
        benchmarkSerie={replay.serieInvesti}
        serieLabel={t(`${TEXTS}.portfolioValueSerie`)}
        benchmarkLabel={t(`${TEXTS}.netInvestedSerie`)}
      />
      <p className="text-sm text-muted">
        {t(`${TEXTS}.replaySummary`, { used, count: used, total })}
        {used < total && t(`${TEXTS}.replayExcluded`)}
        {t(`${TEXTS}.replaySince`, { date: monthOf(replay.fenetreDepuis) })}
      </p>
      <p className="text-sm text-muted">
        <TriangleAlert aria-hidden size={14} className="mr-1.5 inline-block text-warning" />
        <b>{t(`${TEXTS}.replaySalesBold`)}.</b> {t(`${TEXTS}.replayDisclaimerSuffix`)}
      </p>
    </>
  );
}
