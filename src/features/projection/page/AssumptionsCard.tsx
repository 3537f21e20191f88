/*
 * Renders the card of sliders and switches that set the assumptions of a projection. The parts
 * hold no state of their own: they read the `projection` object and send partial updates to its
 * `change`, or to `toggleBrick` for the bricks of the capital. The mode, together with the year of
 * independence, decides which parts appear and how some are worded. Returns, inflation and growth
 * travel as fractions such as 0.05, whereas the simulated tax is a percentage from 0 to 60. Where
 * a computed figure can be overridden, a link puts the override back to null.
 */
import { TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { formatPercent } from "../../../core/format/numbers";
import { useRateTexts } from "../../../core/tax/useFiscalRates";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { Card, CardContent, CardHeader, CardTitle } from "../../../ui/Card";
import { Checkbox } from "../../../ui/Checkbox";
import { SegmentedSwitch } from "../../../ui/SegmentedSwitch";
import { DEFAULT_DGR } from "../../income/dividendGrowth";
import type { ContributionPeriod } from "../scenariosStore";
import { CapitalPerimeterPanel } from "./CapitalPerimeterPanel";
import { grossWithdrawal, monthlyContribution, PERIODICITY_PER_YEAR } from "./state";
import type { Projection } from "./useProjection";
import { AmountSlider, AssumptionSlider } from "./widgets";

/**
 * `Object.keys` is typed as `string[]`, hence the cast. The order of the keys is the order of the
 * buttons in `Contributions`, and a new key also needs its text under `projection.periodicity`.
 */
const PERIODS = Object.keys(PERIODICITY_PER_YEAR) as ContributionPeriod[];
/**
 * Applies to growth rates as fractions, so 0.001 is a tenth of a percentage point.
 */
const NEGLIGIBLE_GROWTH = 0.001;

/**
 * Takes a fraction, while `formatPercent` takes a percentage: 0.05 is passed on as 5. A value that
 * is already a percentage, such as `renteTaxPct`, must go to `formatPercent` directly or it would
 * show a hundred times too large.
 */
export const formatRate = (fraction: number) => formatPercent(100 * fraction);

/**
 * Wraps the currency hook, so it has to be called at the top of a component. The function it
 * returns is an ordinary one, which can be used in conditions or handed down, as `Capital` does
 * with `fmtMoney`.
 */
function useMoney() {
  const { format } = useDisplayCurrency();
  return (amountEur: number) => format(amountEur, 0);
}

/**
 * Sits in the `action` slot of a slider. The callers show it only while the user's value differs
 * from the computed one, and their `onClick` writes null instead of copying the computed value.
 */
function ResetLink({ label, onClick }: { label: string; onClick: () => void }) {
  return (
    <button type="button" onClick={onClick} className="min-h-10 font-medium text-brand">
      {label}
    </button>
  );
}

/** Everything that the projections assume, from the capital to the dividends. */
export function AssumptionsCard({ projection }: { projection: Projection }) {
  const { t } = useTranslation();
  const { state } = projection;
  // Contributions matter only if there are years before independence. With "simuler", year 0 gives
  // false and year 5 gives true; "decrocher" gives true whatever the year, and "epargner" gives
  // false.
  const isSaving =
    state.mode === "decrocher" || (state.mode === "simuler" && state.anneeDecrochage > 0);
  // The first group can't be empty, because a mode differs from "decrocher" or from "simuler":
  // "epargner" shows the year and the duration, "decrocher" the contributions and the duration,
  // "simuler" the year and perhaps the contributions. The group of the dividends is inside its
  // condition, as it would otherwise leave a bare border in the other modes.
  return (
    <Card>
      <CardHeader>
        <CardTitle>{t("projection.sections.assumptions")}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-5">
        <Capital projection={projection} />
        <Group>
          {state.mode !== "decrocher" && <IndependenceYear projection={projection} />}
          {isSaving && <Contributions projection={projection} />}
          {state.mode !== "simuler" && <RetirementDuration projection={projection} />}
        </Group>
        <Withdrawal projection={projection} />
        <Markets projection={projection} />
        {state.mode === "simuler" && (
          <Group>
            <Dividends projection={projection} />
          </Group>
        )}
      </CardContent>
    </Card>
  );
}

/**
 * Draws its separator on top, so a group needs something above it and should not be rendered
 * without children.
 */
function Group({ children }: { children: ReactNode }) {
  return <div className="space-y-5 border-t border-border pt-5">{children}</div>;
}

interface PartProps {
  projection: Projection;
}

/**
 * Shows the capital in use beside the total of the included bricks. Moving the slider stores an
 * override, which the link clears; toggling a brick goes through `toggleBrick` and doesn't write
 * the override here.
 */
function Capital({ projection }: PartProps) {
  const { t } = useTranslation();
  const money = useMoney();
  const { change, capital, perimeter, holderLabel, toggleBrick } = projection;
  const { includedEur, excludedEur, exclusCount, bricks } = perimeter;
  // The last two entries can be falsy, and `filter(Boolean)` drops them before the join, so no
  // "false" ends up in the text. The whole list is passed over when nothing is included, in favour
  // of the hint for an empty capital.
  const hints = [
    t("projection.hints.initialCapitalTotal", { total: money(includedEur) }),
    holderLabel && t("projection.hints.initialCapitalScope", { perimetre: holderLabel }),
    exclusCount > 0 &&
      t("projection.hints.initialCapitalExcluded", {
        count: exclusCount,
        montant: money(excludedEur),
      }),
  ];
  // Both sides are rounded, so cents alone don't bring up the link: 12,000.40 against 12,000.20
  // counts as unchanged. With an included total of 0 there is nothing to return to, and the link
  // stays hidden.
  const isChanged = includedEur > 0 && Math.round(capital) !== Math.round(includedEur);
  // The upper bound grows with the accounts, which keeps a large total within reach of the slider:
  // 1,500,000 included gives a maximum of 3,000,000, while 400,000 leaves it at 2,000,000.
  return (
    <>
      <AmountSlider
        label={t("projection.sliders.initialCapital")}
        value={capital}
        min={1_000}
        max={Math.max(2_000_000, Math.round(2 * includedEur))}
        step={1_000}
        onChange={(capitalOverride) => change({ capitalOverride })}
        hint={
          includedEur > 0
            ? hints.filter(Boolean).join(" ")
            : t("projection.hints.initialCapitalEmpty")
        }
        action={
          isChanged && (
            <ResetLink
              label={t("projection.hints.useMyAccountsTotal")}
              onClick={() => change({ capitalOverride: null })}
            />
          )
        }
      />
      <CapitalPerimeterPanel
        briques={bricks}
        exclusEUR={excludedEur}
        onBasculer={toggleBrick}
        fmtMoney={money}
      />
    </>
  );
}

/**
 * Year 0 means independence now and has its own text. It can be chosen in "simuler" but not in
 * "epargner", where the minimum is 1. In "simuler", moving to 0 also removes the contributions
 * from the card and changes the wording of the withdrawal.
 */
function IndependenceYear({ projection: { state, change } }: PartProps) {
  const { t } = useTranslation();
  const isGoal = state.mode === "epargner";
  const { anneeDecrochage: year } = state;
  return (
    <AssumptionSlider
      label={t(`projection.sliders.${isGoal ? "retirementStart" : "fiIn"}`)}
      displayValue={
        year === 0 ? t("projection.hints.fiNow") : t("projection.hints.fiInYears", { count: year })
      }
      value={year}
      min={isGoal ? 1 : 0}
      max={40}
      step={1}
      onChange={(value) => change({ anneeDecrochage: Math.round(value) })}
      hint={t(`projection.hints.${isGoal ? "fiSavingsHint" : "fiSimulateHint"}`)}
    />
  );
}

function Contributions({ projection: { state, change } }: PartProps) {
  const { t } = useTranslation();
  const money = useMoney();
  const { versementMontant, periodiciteVersement: period, indexationVersements } = state;
  // `versementMontant` is an amount per chosen period, so the yearly hint is worked out from the
  // whole state and not from the slider's value. Changing the period sends only the period: an
  // amount of 300 stays 300, and it is this hint that moves.
  const amount = money(Math.round(12 * monthlyContribution(state)));
  return (
    <>
      <AmountSlider
        label={t("projection.sliders.recurringContribution")}
        value={versementMontant}
        min={0}
        max={10_000}
        step={50}
        onChange={(value) => change({ versementMontant: value })}
        hint={t("projection.hints.contributionPerYear", { amount })}
      />
      <div className="flex flex-wrap items-center justify-between gap-2">
        <span className="text-sm text-muted">{t("projection.labels.periodicity")}</span>
        <SegmentedSwitch
          size="sm"
          label={t("projection.labels.periodicity")}
          options={PERIODS.map((value) => ({ value, label: t(`projection.periodicity.${value}`) }))}
          value={period}
          onChange={(periodiciteVersement) => change({ periodiciteVersement })}
        />
      </div>
      <AssumptionSlider
        label={t("projection.sliders.contributionGrowth")}
        displayValue={formatRate(indexationVersements)}
        value={indexationVersements}
        min={0}
        max={0.05}
        step={0.005}
        onChange={(value) => change({ indexationVersements: value })}
        hint={t("projection.hints.contributionGrowth")}
      />
    </>
  );
}

/**
 * Rounds before it stores, as the year of independence does, so that the state holds whole years
 * and the plural chosen by `count` fits.
 */
function RetirementDuration({ projection: { state, change } }: PartProps) {
  const { t } = useTranslation();
  return (
    <AssumptionSlider
      label={t("projection.sliders.retirementDuration")}
      displayValue={t("projection.hints.yearsValue", { count: state.dureeRetraite })}
      value={state.dureeRetraite}
      min={10}
      max={40}
      step={1}
      onChange={(value) => change({ dureeRetraite: Math.round(value) })}
      hint={t("projection.hints.retirementDuration")}
    />
  );
}

function Withdrawal({ projection: { state, change } }: PartProps) {
  const { t } = useTranslation();
  const money = useMoney();
  const { retraitMensuel, renteTaxPct, mode, anneeDecrochage } = state;
  // In the modes other than "simuler" the withdrawal is always worded as a later one. In "simuler"
  // it depends on the year: 0 gives "monthlyWithdrawal", 10 gives "lifestyleOnceFI".
  const isLater = mode !== "simuler" || anneeDecrochage > 0;
  const once = isLater ? "lifestyleOnceFI" : "monthlyWithdrawal";
  const label = mode === "simuler" ? once : "targetLifestyleRetirement";
  // Computed from the whole state and shown only if the tax is above 0. The yearly figure below is
  // 12 times the unrounded amount, so it can differ slightly from 12 times the monthly figure on
  // screen.
  const gross = grossWithdrawal(state);
  return (
    <>
      <AmountSlider
        label={t(`projection.sliders.${label}`)}
        per={t("projection.units.perMonth")}
        value={retraitMensuel}
        min={100}
        max={10_000}
        step={50}
        onChange={(value) => change({ retraitMensuel: value })}
        hint={t(`projection.hints.${isLater ? "withdrawalOnceFI" : "withdrawalPerYear"}`, {
          amount: money(12 * retraitMensuel),
        })}
      />
      <AssumptionSlider
        label={t("projection.sliders.simulatedTaxOnIncome")}
        displayValue={formatPercent(renteTaxPct, false, 0)}
        value={renteTaxPct}
        min={0}
        max={60}
        step={1}
        onChange={(value) => change({ renteTaxPct: value })}
        hint={t("projection.hints.simulatedTax")}
      />
      {renteTaxPct > 0 && (
        <p className="text-sm">
          {t("projection.hints.grossWithdrawalPrefix")}{" "}
          <b>
            {money(gross)}
            {t("projection.units.perMonth")}
          </b>{" "}
          {t("projection.hints.grossWithdrawalMiddle")}{" "}
          <span className="text-muted">
            {t("projection.hints.grossWithdrawalTax", {
              taxPct: renteTaxPct,
              grossYear: money(12 * gross),
            })}
          </span>
        </p>
      )}
    </>
  );
}

/**
 * Both values are stored as fractions, so a step of 0.005 is half a percentage point and the
 * maximum return of 0.08 reads as 8 percent.
 */
function Markets({ projection: { state, change } }: PartProps) {
  const { t } = useTranslation();
  return (
    <>
      <AssumptionSlider
        label={t("projection.sliders.annualReturn")}
        displayValue={formatRate(state.rendementAnnuel)}
        value={state.rendementAnnuel}
        min={0}
        max={0.08}
        step={0.005}
        onChange={(value) => change({ rendementAnnuel: value })}
        hint={t("projection.hints.annualReturn")}
      />
      <AssumptionSlider
        label={t("projection.sliders.inflation")}
        displayValue={formatRate(state.inflation)}
        value={state.inflation}
        min={0}
        max={0.05}
        step={0.005}
        onChange={(value) => change({ inflation: value })}
        hint={t("projection.hints.inflation")}
      />
    </>
  );
}

/**
 * `dividends` holds the values that the sliders show, while `computed` feeds the hints and is what
 * the links compare with. Growth may be negative, down to -0.1, unlike the other rates on the
 * card.
 */
function Dividends({ projection: { state, change, computed, dividends } }: PartProps) {
  const { t } = useTranslation();
  const money = useMoney();
  // Needed only for the warning, yet called on every render, since a hook can't depend on
  // `includeDividends`.
  const rateTexts = useRateTexts();
  const { padiManuel, dgrManuel, includeDividends } = state;
  // A computed growth within 0.001 of the default is treated as the default, and the hint then
  // prints `DEFAULT_DGR` itself.
  const isObserved = Math.abs(computed.growth - DEFAULT_DGR) > NEGLIGIBLE_GROWTH;
  // The test is against null because 0 is a valid choice. A manual 0.05 against a computed 0.0496
  // is too close to count, so no link appears; the income, by contrast, is compared exactly.
  const isGrowthChosen =
    dgrManuel !== null && Math.abs(dgrManuel - computed.growth) > NEGLIGIBLE_GROWTH;
  // The maximum income follows the computed one: 20,000 a year allows up to 60,000, and anything
  // below about 16,667 keeps the floor of 50,000.
  return (
    <>
      <Checkbox
        label={t("projection.dividends.includeLabel")}
        hint={t("projection.dividends.includeHint")}
        checked={includeDividends}
        onChange={(checked) => change({ includeDividends: checked })}
      />
      {includeDividends && (
        <>
          <AmountSlider
            label={t("projection.sliders.grossDividendIncome")}
            per={t("projection.units.perYear")}
            value={dividends.income}
            min={0}
            max={Math.max(50_000, Math.round(3 * computed.income))}
            step={100}
            onChange={(value) => change({ padiManuel: value })}
            hint={
              computed.income > 0
                ? t("projection.dividends.padiAutoHint", { amount: money(computed.income) })
                : t("projection.dividends.padiManualHint")
            }
            action={
              padiManuel !== null &&
              padiManuel !== computed.income && (
                <ResetLink
                  label={t("projection.dividends.useComputedPadi")}
                  onClick={() => change({ padiManuel: null })}
                />
              )
            }
          />
          <AssumptionSlider
            label={t("projection.sliders.dividendGrowth")}
            displayValue={formatRate(dividends.growth)}
            value={dividends.growth}
            min={-0.1}
            max={0.15}
            step={0.005}
            onChange={(value) => change({ dgrManuel: value })}
            hint={t(`projection.dividends.${isObserved ? "dgrAutoHint" : "dgrDefaultHint"}`, {
              pct: formatRate(isObserved ? computed.growth : DEFAULT_DGR),
            })}
            action={
              isGrowthChosen && (
                <ResetLink
                  label={t("projection.dividends.useComputedDgr")}
                  onClick={() => change({ dgrManuel: null })}
                />
              )
            }
          />
          <p className="text-sm text-muted">
            <TriangleAlert aria-hidden size={14} className="mr-1.5 inline-block text-warning" />
            <b>{t("projection.dividends.warningTitle")}</b>{" "}
            {t("projection.dividends.warningBody", rateTexts)}
          </p>
        </>
      )}
    </>
  );
}
