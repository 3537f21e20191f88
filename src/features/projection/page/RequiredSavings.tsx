/*
 * Works out how much has to be put aside each month before withdrawals start, and shows it next to
 * the figures it rests on. State and capital go once through `requiredSavings`, and the resulting
 * goal feeds all three tiles. The headline answer is built ahead of the markup because it is
 * rendered twice: as the first tile of the row and by `AnswerInSight` after the card.
 */
import { useTranslation } from "react-i18next";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { Card, CardContent, CardHeader, CardTitle } from "../../../ui/Card";
import { Tip } from "../../../ui/Tip";
import { formatRate } from "./AssumptionsCard";
import { requiredSavings } from "./figures";
import type { Projection } from "./useProjection";
import { AnswerInSight, ProjectionKpiCard, ProjectionKpiRow } from "./widgets";

/** How much to save. */
export function RequiredSavings({ projection: { state, capital } }: { projection: Projection }) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // `count` is the number of years until withdrawals start, `duration` the number of years they
  // last. The name `count` matters: i18next picks the plural form from the option of that name, so
  // renaming it would lose the plural.
  const { dureeRetraite: duration, anneeDecrochage: count } = state;
  const perMonth = t("projection.units.perMonth");
  const goal = requiredSavings(state, capital, duration);
  // This flag decides the value, the sublabel and the tone of the first tile together. A change to
  // one of them has to keep the other two in step.
  const { objectifDejaAtteint: isReached } = goal;
  // Both places that show it spread this object, so a key added here reaches the tile and
  // `AnswerInSight` alike.
  const answer = {
    label: t("projection.kpi.monthlySavingsRequired"),
    value: isReached
      ? t("projection.savings.targetReached")
      : format(goal.epargneMensuelle, 0) + perMonth,
  };
  return (
    <>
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
              {...answer}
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
      <AnswerInSight {...answer} />
    </>
  );
}
