/*
 * Shows how long the capital lasts, as a row of figures followed by a chart card. A positive
 * state.anneeDecrochage selects the figures for saving first and withdrawing later; otherwise
 * withdrawals start at once. Both rows and the deterministic chart read the result already held by
 * the projection, while the scenario and Monte Carlo runs happen inside their own components, so
 * that work waits until its chart is selected. The chart choice and the volatility go back through
 * projection.change and return as state.
 */
import { Dices } from "lucide-react";
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { formatDateAs } from "../../../core/format/dates";
import { formatNumber } from "../../../core/format/numbers";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { Card, CardContent, CardHeader, CardTitle } from "../../../ui/Card";
import { SegmentedSwitch } from "../../../ui/SegmentedSwitch";
import { simulateMonteCarlo } from "../engine/monteCarlo";
import {
  depletionDate,
  longevityText,
  PROJECTION_SCENARIOS,
  runScenarioProjections,
  WITHDRAWAL_RULE_RATE,
} from "../engine/projection";
import { formatRate } from "./AssumptionsCard";
import {
  CapitalChart,
  MonteCarloBandChart,
  MonteCarloSurvivalStats,
  ScenarioComparisonChart,
} from "./charts";
import { type ChartMode, grossWithdrawal } from "./state";
import type { Projection } from "./useProjection";
import { AnswerInSight, AssumptionSlider, ProjectionKpiCard, ProjectionKpiRow } from "./widgets";

/**
 * Feeds both the simulation and the chart title, so the number announced is the number run.
 */
const MONTE_CARLO_TRAJECTORIES = 1_000;

interface PartProps {
  projection: Projection;
}

/** How long the capital lasts. */
export function CapitalLongevity({ projection }: PartProps) {
  return (
    <>
      {projection.state.anneeDecrochage > 0 ? (
        <LifecycleFigures projection={projection} />
      ) : (
        <DrawdownFigures projection={projection} />
      )}
      <ChartCard projection={projection} />
    </>
  );
}

/**
 * Judges two things separately: whether the capital runs out, and whether the withdrawal rate at
 * the switch stays within the rule. One card can therefore be positive while another warns.
 */
function LifecycleFigures({ projection: { state, result } }: PartProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { anneeDecrochage: count } = state;
  const isFunded = !result.depleted;
  // The saving years come off the longevity: 32 with a count of 20 leaves 12 years covered.
  // Capital gone before the switch, say 15 against 20, would give -5 and is shown as 0.
  const covered = Math.max(0, result.longevity - count);
  const isSustainable = result.taux_retrait_decrochage <= WITHDRAWAL_RULE_RATE;
  // Sums the contributions of every projected year, and an empty list gives 0. Rounding waits
  // until display, so yearly fractions still count towards the total.
  const effort = result.years.reduce((sum, { versementAjuste }) => sum + versementAjuste, 0);
  // Spread into both AnswerInSight and the KPI card, which keeps their label and value identical.
  const answer = {
    label: t("projection.kpi.onceFI"),
    value: isFunded
      ? t("projection.cycle.sustainableCapital")
      : t("projection.cycle.yearsCovered", { count: covered }),
  };
  return (
    <>
      <AnswerInSight {...answer} />
      <ProjectionKpiRow testId="projection-cycle-kpis">
        <ProjectionKpiCard
          label={t("projection.kpi.capitalAtFI")}
          value={format(result.capitalAuDecrochage, 0)}
          sublabel={t("projection.cycle.builtInYears", { count })}
          tone="positive"
        />
        <ProjectionKpiCard
          {...answer}
          sublabel={t(
            `projection.cycle.${isFunded ? "sustainableSublabel" : "yearsCoveredSublabel"}`,
          )}
          tone={isFunded ? "positive" : "warning"}
        />
        <ProjectionKpiCard
          label={t("projection.kpi.withdrawalRateAtFI")}
          value={formatRate(result.taux_retrait_decrochage)}
          sublabel={t(
            `projection.cycle.${isSustainable ? "withdrawalRateBelow" : "withdrawalRateAbove"}`,
          )}
          tone={isSustainable ? "positive" : "warning"}
        />
        <ProjectionKpiCard
          label={t("projection.kpi.totalSavingsEffort")}
          value={format(Math.round(effort), 0)}
          sublabel={t("projection.cycle.paidOverYears", { count })}
        />
      </ProjectionKpiRow>
    </>
  );
}

function DrawdownFigures({ projection: { state, result, plain, capital } }: PartProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { includeDividends, renteTaxPct } = state;
  // Without a date, the card says that the capital held for the whole window.
  const end = depletionDate(result);
  const rate = result.taux_retrait_initial;
  // The limit itself still counts as sustainable, as in the lifecycle figures.
  const isSustainable = rate <= WITHDRAWAL_RULE_RATE;
  // Years gained over the plain run: 27 against 24 gives 3. The note appears under the plain
  // figure when that run is depleted, and a gain of zero or less leaves it undefined rather than
  // announcing 0 added years.
  const added = result.longevity - plain.longevity;
  const held = t("projection.kpi.capitalHeldWholeWindow");
  const plainNote = added > 0 ? t("projection.kpi.dividendsAddYears", { count: added }) : undefined;
  const answer = {
    label: t(
      `projection.kpi.${includeDividends ? "longevityWithDividends" : "estimatedLongevity"}`,
    ),
    value: longevityText(result),
  };
  // The yearly withdrawal is twelve times the gross amount, so 2,500 reads as 30,000 a year. The
  // tax suffix is added when renteTaxPct is above zero.
  return (
    <>
      <AnswerInSight {...answer} />
      <ProjectionKpiRow>
        <ProjectionKpiCard
          {...answer}
          sublabel={
            end
              ? t("projection.kpi.depletionAround", {
                  date: formatDateAs(end, { month: "long", year: "numeric" }),
                })
              : held
          }
          tone={includeDividends ? "positive" : "neutral"}
        />
        {includeDividends && (
          <ProjectionKpiCard
            label={t("projection.kpi.longevityNoDividends")}
            value={longevityText(plain)}
            sublabel={plain.depleted ? plainNote : held}
          />
        )}
        <ProjectionKpiCard
          label={t("projection.kpi.initialWithdrawalRate")}
          value={formatRate(rate)}
          sublabel={
            t("projection.kpi.withdrawalRatePerYear", {
              withdrawal: format(12 * grossWithdrawal(state), 0),
              capital: format(capital, 0),
            }) + (renteTaxPct > 0 ? t("projection.kpi.grossTaxIncludedSuffix") : "")
          }
        />
        <ProjectionKpiCard
          label={t("projection.kpi.vsFourPercentRule")}
          value={t(`projection.kpi.${isSustainable ? "sustainable" : "high"}`)}
          sublabel={t(`projection.kpi.${isSustainable ? "belowTrinity" : "aboveTrinity"}`, {
            pct: formatRate(rate),
          })}
          tone={isSustainable ? "positive" : "warning"}
        />
      </ProjectionKpiRow>
    </>
  );
}

/**
 * Title, switch and chart all follow state.chart. Changing mode unmounts the previous chart, so
 * its memoized results are dropped and computed again on return.
 */
function ChartCard({ projection }: PartProps) {
  const { t } = useTranslation();
  const { state, change, result, netWorth } = projection;
  // The Record type demands a title for each mode. For Monte Carlo, count stays a number so that
  // i18next can choose the plural form, and the inserted "1000" is then swapped for its formatted
  // version; replace leaves the text alone if it finds no such digits.
  const titles: Record<ChartMode, string> = {
    deterministic: t("projection.sections.capitalEvolution", {
      rendement: formatRate(state.rendementAnnuel),
      inflation: formatRate(state.inflation),
    }),
    scenarios: t("projection.sections.scenariosCompared"),
    montecarlo: t("projection.sections.monteCarlo", { count: MONTE_CARLO_TRAJECTORIES }).replace(
      String(MONTE_CARLO_TRAJECTORIES),
      formatNumber(MONTE_CARLO_TRAJECTORIES, 0),
    ),
  };
  // value and name are separate because the stored mode and the translation key can differ in
  // case: montecarlo against monteCarlo. The Monte Carlo entry sets its label after the spread, so
  // the one with the icon wins.
  const option = (value: ChartMode, name: string) => ({
    value,
    "data-testid": `projection-mode-${value}`,
    label: t(`projection.modes.${name}`),
  });
  return (
    <Card>
      <CardHeader className="flex flex-wrap items-center justify-between gap-3">
        <CardTitle>{titles[state.chart]}</CardTitle>
        <SegmentedSwitch
          size="sm"
          label={titles[state.chart]}
          options={[
            option("deterministic", "deterministic"),
            option("scenarios", "scenarios"),
            {
              ...option("montecarlo", "monteCarlo"),
              label: (
                <span className="flex items-center gap-1.5">
                  <Dices aria-hidden size={14} className="max-sm:hidden" />
                  {t("projection.modes.monteCarlo")}
                </span>
              ),
            },
          ]}
          value={state.chart}
          onChange={(chart) => change({ chart })}
        />
      </CardHeader>
      <CardContent className="space-y-4">
        {state.chart === "deterministic" && (
          <CapitalChart
            result={result}
            decrochageYear={state.anneeDecrochage}
            evenements={state.evenements}
            netWorthByYear={netWorth}
          />
        )}
        {state.chart === "scenarios" && <Scenarios projection={projection} />}
        {state.chart === "montecarlo" && <MonteCarlo projection={projection} />}
      </CardContent>
    </Card>
  );
}

function Scenarios({ projection: { inputs } }: PartProps) {
  const { t } = useTranslation();
  // Reruns when the inputs object changes identity. The outcome is keyed by scenario id, so each
  // card picks its own entry while the chart takes the whole set.
  const scenarios = useMemo(() => runScenarioProjections(inputs), [inputs]);
  return (
    <>
      <p className="text-sm text-muted">{t("projection.modes.scenariosHint")}</p>
      <div className="grid gap-3 sm:grid-cols-3">
        {PROJECTION_SCENARIOS.map(({ id, emoji, label, color, rendementAnnuel, inflation }) => (
          <div key={id} className="rounded-lg border p-3" style={{ borderColor: color }}>
            <p className="text-sm">
              {emoji} {t(label)}
            </p>
            <p className="font-semibold" style={{ color }}>
              {longevityText(scenarios[id])}
            </p>
            <p className="text-xs text-muted">
              {t("projection.scenarios.returnInflationLine", {
                rendement: formatRate(rendementAnnuel),
                inflation: formatRate(inflation),
              })}
            </p>
          </div>
        ))}
      </div>
      <ScenarioComparisonChart scenarios={scenarios} />
    </>
  );
}

function MonteCarlo({ projection: { state, change, inputsAtRest } }: PartProps) {
  const { t } = useTranslation();
  const { volatility } = state;
  // The fields after the spread win over any of the same name in inputsAtRest. Without volatility
  // among the dependencies, moving the slider would leave the old simulation on screen.
  const simulation = useMemo(
    () =>
      simulateMonteCarlo({
        ...inputsAtRest,
        rendementVol: volatility,
        trajectoires: MONTE_CARLO_TRAJECTORIES,
      }),
    [inputsAtRest, volatility],
  );
  // The slider works in fractions, from 0.02 to 0.3. The statistics and the bands share one
  // simulation, so they describe the same trajectories.
  return (
    <>
      <AssumptionSlider
        label={t("projection.sliders.volatility")}
        displayValue={formatRate(volatility)}
        value={volatility}
        min={0.02}
        max={0.3}
        step={0.01}
        onChange={(value) => change({ volatility: value })}
        hint={t("projection.hints.volatility")}
      />
      <MonteCarloSurvivalStats result={simulation} />
      <MonteCarloBandChart result={simulation} />
    </>
  );
}
