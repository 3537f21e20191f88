/*
 * Tells after how many saving years the capital can fund the chosen retirement length, or that
 * this cannot be reached. The year, once turned into text, goes both to the KPI card and to
 * AnswerInSight, which is rendered in either case.
 */
import { useTranslation } from "react-i18next";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { Card, CardContent, CardHeader, CardTitle } from "../../../ui/Card";
import { Notice } from "../../../ui/Notice";
import { Tip } from "../../../ui/Tip";
import { earliestIndependence } from "./figures";
import { PERIODICITY_LABEL_KEYS } from "./state";
import type { Projection } from "./useProjection";
import { AnswerInSight, ProjectionKpiCard, ProjectionKpiRow } from "./widgets";

/** When one can stop working. */
export function DepartureDate({ projection: { state, capital } }: { projection: Projection }) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { dureeRetraite: duration, periodiciteVersement } = state;
  // Runs on every render. Check atteignable before using the year or the capital, as the branches
  // below do.
  const found = earliestIndependence(state, capital, duration);
  // The amount applies per period, so both are joined: the figure alone would not say how often it
  // is paid.
  const contribution = `${format(state.versementMontant, 0)} ${t(PERIODICITY_LABEL_KEYS[periodiciteVersement])}`;
  const label = t("projection.kpi.canRetireIn");
  // Three outcomes: unreachable gives a dash, year 0 is falsy and reads as right now, and 12 reads
  // as a count of years. Testing atteignable first keeps a failed search from passing for an
  // immediate departure.
  const year = found.atteignable
    ? found.anneeDecrochage
      ? t("projection.hints.fiInYearsValue", { count: found.anneeDecrochage })
      : t("projection.date.rightNow")
    : "—";
  return (
    <>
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
                  label={label}
                  value={year}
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
      <AnswerInSight label={label} value={year} />
    </>
  );
}
