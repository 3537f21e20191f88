import { Dices } from "lucide-react";
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { formatDateAs } from "../../../core/format/dates";
import { formatNumber } from "../../../core/format/numbers";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { Card, CardContent, CardHeader, CardTitle } from "../../../ui/Card";
import { Notice } from "../../../ui/Notice";
import { SegmentedSwitch } from "../../../ui/SegmentedSwitch";
import { Tip } from "../../../ui/Tip";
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
import { earliestIndependence, requiredSavings } from "./figures";
import { type ChartMode, grossWithdrawal } from "./state";
import type { Projection } from "./useProjection";
import { AssumptionSlider, ProjectionKpiCard, ProjectionKpiRow } from "./widgets";

const TRAJECTORIES = 1_000;

interface PartProps {
  projection: Projection;
}

/** The answer to the question that the planner asks. */
export function Results({ projection }: PartProps) {
  const { mode, anneeDecrochage } = projection.state;
  if (mode === "epargner") return <RequiredSavings projection={projection} />;
  if (mode === "decrocher") return <DepartureDate projection={projection} />;
  return (
    <>
      {anneeDecrochage > 0 ? (
        <LifecycleFigures projection={projection} />
      ) : (
        <DrawdownFigures projection={projection} />
      )}
      <ChartCard projection={projection} />
    </>
  );
}

function LifecycleFigures({ projection: { state, result } }: PartProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { anneeDecrochage: count } = state;
  const isFunded = !result.depleted;
  const covered = Math.max(0, result.longevity - count);
  const isSustainable = result.taux_retrait_decrochage <= WITHDRAWAL_RULE_RATE;
  const effort = result.years.reduce((sum, { versementAjuste }) => sum + versementAjuste, 0);
  return (
    <ProjectionKpiRow testId="projection-cycle-kpis">
      <ProjectionKpiCard
        label={t("projection.kpi.capitalAtFI")}
        value={format(result.capitalAuDecrochage, 0)}
        sublabel={t("projection.cycle.builtInYears", { count })}
        tone="positive"
      />
      <ProjectionKpiCard
        label={t("projection.kpi.onceFI")}
        value={
          isFunded
            ? t("projection.cycle.sustainableCapital")
            : t("projection.cycle.yearsCovered", { count: covered })
        }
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
  );
}

function DrawdownFigures({ projection: { state, result, plain, capital } }: PartProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { includeDividends, renteTaxPct } = state;
  const end = depletionDate(result);
  const rate = result.taux_retrait_initial;
  const isSustainable = rate <= WITHDRAWAL_RULE_RATE;
  const added = result.longevity - plain.longevity;
  const held = t("projection.kpi.capitalHeldWholeWindow");
  const plainNote = added > 0 ? t("projection.kpi.dividendsAddYears", { count: added }) : undefined;
  return (
    <ProjectionKpiRow>
      <ProjectionKpiCard
        label={t(
          `projection.kpi.${includeDividends ? "longevityWithDividends" : "estimatedLongevity"}`,
        )}
        value={longevityText(result)}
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
  );
}

function ChartCard({ projection }: PartProps) {
  const { t } = useTranslation();
  const { state, change, result, netWorth } = projection;
  const titles: Record<ChartMode, string> = {
    deterministic: t("projection.sections.capitalEvolution", {
      rendement: formatRate(state.rendementAnnuel),
      inflation: formatRate(state.inflation),
    }),
    scenarios: t("projection.sections.scenariosCompared"),
    montecarlo: t("projection.sections.monteCarlo", { count: TRAJECTORIES }).replace(
      String(TRAJECTORIES),
      formatNumber(TRAJECTORIES, 0),
    ),
  };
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
  const simulation = useMemo(() => {
    const { evenements: _, ...inputs } = inputsAtRest;
    return simulateMonteCarlo({ ...inputs, rendementVol: volatility, trajectoires: TRAJECTORIES });
  }, [inputsAtRest, volatility]);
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

function RequiredSavings({ projection: { state, capital } }: PartProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { dureeRetraite: duration, anneeDecrochage: count } = state;
  const perMonth = t("projection.units.perMonth");
  const goal = requiredSavings(state, capital, duration);
  const { objectifDejaAtteint: isReached } = goal;
  return (
    <Card>
      <CardHeader>
        <CardTitle>{t("projection.sections.monthlySavings")}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-4">
        <p>
          {t("projection.savings.introPrefix")}{" "}
          <b>
            {format(state.retraitMensuel, 0)}
            {perMonth}
          </b>{" "}
          {t("projection.savings.introMiddle", { duration })}{" "}
          <b>{t("projection.hints.fiInYearsValue", { count })}</b>
          {t("projection.savings.introSuffix", { capital: format(capital, 0) })}
        </p>
        <ProjectionKpiRow>
          <ProjectionKpiCard
            label={t("projection.kpi.monthlySavingsRequired")}
            value={
              isReached
                ? t("projection.savings.targetReached")
                : format(goal.epargneMensuelle, 0) + perMonth
            }
            sublabel={
              isReached
                ? t("projection.savings.targetReachedSublabel")
                : t("projection.savings.duringYears", { count })
            }
            tone={isReached ? "positive" : "warning"}
            testId="objectif-epargne"
          />
          <ProjectionKpiCard
            label={t("projection.kpi.targetCapitalRetirement")}
            value={format(goal.capitalCible, 0)}
            sublabel={t("projection.savings.forYearsWithdrawal", { duration })}
            testId="objectif-capital-cible"
          />
          <ProjectionKpiCard
            label={t("projection.kpi.projectedCurrentCapital")}
            value={format(goal.capitalActuelProjete, 0)}
            sublabel={t("projection.savings.inYearsNoSavings", { count })}
          />
        </ProjectionKpiRow>
        <Tip variante="garde">
          {t("projection.savings.assumptionsNote", {
            rendement: formatRate(state.rendementAnnuel),
          })}
        </Tip>
      </CardContent>
    </Card>
  );
}

function DepartureDate({ projection: { state, capital } }: PartProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { dureeRetraite: duration, periodiciteVersement } = state;
  const found = earliestIndependence(state, capital, duration);
  const contribution = `${format(state.versementMontant, 0)} ${t(`projection.periodicityPer.${periodiciteVersement}`)}`;
  return (
    <Card>
      <CardHeader>
        <CardTitle>{t("projection.sections.departureDate")}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-4">
        <p>
          {t("projection.date.introPrefix")} <b>{contribution}</b>{" "}
          {t("projection.date.introSuffix", {
            lifestyle: format(state.retraitMensuel, 0),
            duration,
            capital: format(capital, 0),
          })}
        </p>
        <div data-testid="decrochage-kpis">
          {found.atteignable ? (
            <ProjectionKpiRow>
              <ProjectionKpiCard
                label={t("projection.kpi.canRetireIn")}
                value={
                  found.anneeDecrochage
                    ? t("projection.hints.fiInYearsValue", { count: found.anneeDecrochage })
                    : t("projection.date.rightNow")
                }
                sublabel={t("projection.date.thenYearsFunded", { duration })}
                tone="positive"
                testId="decrochage-annee"
              />
              <ProjectionKpiCard
                label={t("projection.kpi.capitalAtThatPoint")}
                value={format(found.capitalAuDecrochage, 0)}
                sublabel={t("projection.date.fireNumber")}
              />
            </ProjectionKpiRow>
          ) : (
            <Notice tone="warning">{t("projection.date.unreachable", { duration })}</Notice>
          )}
        </div>
        <Tip variante="garde">{t("projection.date.estimationNote")}</Tip>
      </CardContent>
    </Card>
  );
}
