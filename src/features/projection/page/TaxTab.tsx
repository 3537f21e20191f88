/*
 * Shows how much sooner the capital runs out once withdrawals are taxed. When the positions and
 * accounts yield tax entries, each account is taxed by its own regime and two withdrawal orders
 * are compared; otherwise the whole capital is treated as lying in one regime, and PEA and CTO are
 * compared. Both panels follow the same path: a plan with the net withdrawal goes into the engine,
 * both variants are computed in one memo, and the variant chosen in the state feeds the main
 * figures. The choices are written back through the projection's `change`, so they are kept
 * outside this tab.
 */
import { Info } from "lucide-react";
import type { ReactNode } from "react";
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { findAccount, hasKnownContributions } from "../../../core/accounts/rules";
import { mergeClassNames } from "../../../core/format/classNames";
import { formatPercent } from "../../../core/format/numbers";
import { REGIME_LABEL_KEYS } from "../../../core/tax/fiscalRates";
import { useFiscalRates, useRateTexts } from "../../../core/tax/useFiscalRates";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { Badge } from "../../../ui/Badge";
import { Card, CardContent, CardHeader, CardTitle } from "../../../ui/Card";
import { Notice } from "../../../ui/Notice";
import { SegmentedSwitch } from "../../../ui/SegmentedSwitch";
import { Tip } from "../../../ui/Tip";
import { longevityText } from "../engine/projection";
import {
  accountsForTaxProjection,
  isTaxedAsWhole,
  runTaxedMultiAccountProjection,
  scaleTaxAccounts,
  type TaxAccountEntry,
  taxEntriesOfCapital,
  WITHDRAWAL_ORDER_LABEL_KEYS,
} from "../engine/taxedAccounts";
import { compareTaxedProjectionPeaCto, type TaxedOutcome } from "../engine/taxedProjection";
import type { Projection } from "./useProjection";
import { AssumptionSlider, ProjectionKpiCard, ProjectionKpiRow } from "./widgets";

/**
 * Most texts of the tab sit under this key. The titles of the tiles and sections have keys of
 * their own and are written out in full.
 */
const TEXTS = "projection.fiscalite";
/**
 * These values are at once the options of the switch, the keys of the computed results and the
 * keys of the labels. The order here is the order on screen, and `as const` keeps the literal
 * types that `run` needs.
 */
const ORDERS = ["cto-first", "pea-first"] as const;
/**
 * As with the orders, each value also indexes the results, so a regime added here needs a result
 * under the same key.
 */
const REGIMES = ["pea", "cto"] as const;
/** Below it two taxes are the same. */
const NOTICEABLE_EUR = 0.5;

/** A tax is no change: it has no sign. */
const formatShare = (fraction: number) => formatPercent(100 * fraction, false);

/** What is withdrawn is net here, the tax comes on top of it. */
function useTaxedPlan({ inputs, state }: Projection) {
  // The withdrawal held in the state takes the place of the one in `inputs`; every other input is
  // kept as it is.
  const { retraitMensuel } = state;
  // The memo keeps the same object between renders. The panels have this plan among the
  // dependencies of their projections, and a fresh object each time would run those again on every
  // render.
  return useMemo(() => ({ ...inputs, retraitMensuel }), [inputs, retraitMensuel]);
}

/** How much sooner the capital ends because of the tax on what is withdrawn. */
export function TaxTab({ projection }: { projection: Projection }) {
  const { t } = useTranslation();
  const { positions, accounts, capital, perimeter } = projection;
  // Taken out of `perimeter` so that the memo below depends on the bricks alone and not on the
  // object around them.
  const { bricks } = perimeter;
  // An empty list is the signal for the single-regime panel.
  const entries = useMemo(() => {
    const invested = accountsForTaxProjection(positions, accounts);
    if (invested.length === 0) return [];
    // The entries are first drawn from the bricks and the invested accounts, then scaled with the
    // capital of the plan, so that the tax is worked out on the same capital as the projection.
    return scaleTaxAccounts(taxEntriesOfCapital(bricks, invested, accounts), capital);
  }, [positions, accounts, capital, bricks]);
  return (
    <Card>
      <CardHeader>
        <CardTitle>{t("projection.sections.frenchTax")}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-5">
        {entries.length > 0 ? (
          <PerAccountTaxPanel projection={projection} entries={entries} />
        ) : (
          <SingleRegimeTaxPanel projection={projection} />
        )}
      </CardContent>
    </Card>
  );
}

/**
 * The two panels share these tiles. `scope` is the ready-made text under the first one and tells
 * what the result covers: all accounts, or a single regime.
 */
interface TaxFiguresProps {
  result: TaxedOutcome;
  scope: string;
}

function TaxFigures({ result, scope }: TaxFiguresProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // Years lost to tax: with 25 years before tax and 22 after it, this is 3, the first tile turns
  // to a warning and the second shows the loss.
  const lost = result.longevityBrute - result.longevity;
  // Used only when no year is lost. Tax of one cent or more still shortens the capital by less
  // than a year; below a cent, as with 0.004, the tile says that there is no cost.
  const small = result.totalImpot >= 0.01 ? "lessThanOneYear" : "none";
  return (
    <ProjectionKpiRow>
      <ProjectionKpiCard
        label={t("projection.kpi.netLongevityAfterTax")}
        value={longevityText(result)}
        sublabel={scope}
        tone={lost > 0 ? "warning" : "positive"}
        testId="fiscalite-longevite-nette"
      />
      <ProjectionKpiCard
        label={t("projection.kpi.taxCost")}
        value={lost > 0 ? t(`${TEXTS}.minusYears`, { count: lost }) : t(`${TEXTS}.${small}`)}
        sublabel={t(`${TEXTS}.vsNoTax`)}
      />
      <ProjectionKpiCard
        label={t("projection.kpi.totalTax")}
        value={format(result.totalImpot)}
        sublabel={t(`${TEXTS}.overPeriod`)}
        testId="fiscalite-impot-total"
      />
      <ProjectionKpiCard
        label={t("projection.kpi.avgEffectiveRate")}
        value={formatShare(result.tauxEffectifMoyen)}
        sublabel={t(`${TEXTS}.onWithdrawals`)}
      />
    </ProjectionKpiRow>
  );
}

/**
 * The year also serves as `count`, from which the plural is chosen. `name` is the last part of the
 * translation key, as each panel words the note in its own way.
 */
function LifecycleNote({ year, name }: { year: number; name: string }) {
  const { t } = useTranslation();
  // Zero means that withdrawals start at once, so there is no saving phase to explain.
  if (year <= 0) return null;
  return (
    <p data-testid="fiscalite-cycle-note" className="text-sm text-muted">
      <Info aria-hidden size={14} className="mr-1.5 inline-block align-[-0.125em] text-info" />
      <b>{t(`${TEXTS}.cycleNoteTitle`)}</b>
      {t(`${TEXTS}.${name}`, { count: year })}
    </p>
  );
}

interface ComparisonProps {
  title: string;
  /**
   * `isChosen` does no more than colour the border. Both tiles keep their figures whichever one is
   * picked.
   */
  tiles: { id: string; label: string; result: TaxedOutcome; isChosen: boolean }[];
  children: ReactNode;
}

/**
 * Sets the variants side by side, with the longevity and the total tax of each. The children come
 * below the tiles and hold the tip about the money saved, which may be absent.
 */
function Comparison({ title, tiles, children }: ComparisonProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  return (
    <section className="space-y-3">
      <h3 className="font-medium">{title}</h3>
      <div className="grid gap-3 sm:grid-cols-2">
        {tiles.map(({ id, label, result, isChosen }) => (
          <div
            key={id}
            className={mergeClassNames(
              "rounded-lg border border-border p-3",
              isChosen && "border-brand",
            )}
          >
            <p className="text-sm text-muted">{label}</p>
            <p className="font-semibold">{longevityText(result)}</p>
            <p className="text-sm text-muted">
              {t(`${TEXTS}.taxAmount`, { amount: format(result.totalImpot) })}
            </p>
          </div>
        ))}
      </div>
      {children}
    </section>
  );
}

/**
 * The visible label is a plain paragraph without a link to the control, which is why the callers
 * also pass the same text to the switch itself.
 */
function Choice({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div>
      <p className="mb-1.5 text-sm text-muted">{label}</p>
      {children}
    </div>
  );
}

interface PerAccountTaxPanelProps {
  projection: Projection;
  entries: readonly TaxAccountEntry[];
}

/** The user's own accounts, each taxed by its own rules. */
function PerAccountTaxPanel({ projection, entries }: PerAccountTaxPanelProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const rates = useFiscalRates();
  const rateTexts = useRateTexts();
  // Its withdrawal is what the user wants to receive; the engine adds the tax to it.
  const plan = useTaxedPlan(projection);
  const { state, change } = projection;
  const { household, withdrawalOrder } = state;
  // Both orders are computed each time because the comparison needs them. `withdrawalOrder` is
  // therefore no dependency: flipping the switch only picks the other result and runs nothing
  // again.
  const results = useMemo(() => {
    // The starting capital is left out, since here the money comes from the accounts passed as
    // `comptes`.
    const { capitalInitial: _, ...inputs } = plan;
    const run = (ordreRetrait: (typeof ORDERS)[number]) =>
      runTaxedMultiAccountProjection(
        { ...inputs, comptes: entries, foyer: household, ordreRetrait },
        rates,
      );
    return { "cto-first": run("cto-first"), "pea-first": run("pea-first") };
  }, [plan, entries, household, rates]);
  const result = results[withdrawalOrder];
  // Positive when emptying the CTO first costs less: with 12,000 of tax for PEA first and 9,500
  // for CTO first, it is 2,500. A difference of half a euro or less, or a negative one, shows no
  // tip.
  const saved = results["pea-first"].totalImpot - results["cto-first"].totalImpot;
  // Given to the translations under this name so that they can choose between singular and plural.
  const count = entries.length;
  // Collects the accounts named in the warning. Three things must hold: the account still exists,
  // its entry is taxed as a whole, and its contributions are unknown. An entry without a matching
  // account is passed over, as there is nothing to ask the user about.
  const withoutContributions = entries.filter((entry) => {
    const account = findAccount(projection.accounts, entry.id);
    return account && isTaxedAsWhole(entry) && !hasKnownContributions(account);
  });

  return (
    <>
      <p>
        {t(`${TEXTS}.perAccountIntroPrefix`)} <b>{t(`${TEXTS}.accountsCount`, { count })}</b>{" "}
        {t(`${TEXTS}.perAccountIntroSuffix`, rateTexts)}
      </p>
      <LifecycleNote year={state.anneeDecrochage} name="cycleNotePerAccount" />
      {withoutContributions.length > 0 && (
        <Notice tone="warning">
          {t(`${TEXTS}.contributionsMissing`, {
            accounts: withoutContributions.map(({ label }) => label).join(", "),
          })}
        </Notice>
      )}
      <div className="flex flex-wrap gap-x-6 gap-y-3">
        <Choice label={t(`${TEXTS}.withdrawalOrder`)}>
          <SegmentedSwitch
            label={t(`${TEXTS}.withdrawalOrder`)}
            options={ORDERS.map((value) => ({
              value,
              "data-testid": `fiscalite-ordre-${value}`,
              label: t(WITHDRAWAL_ORDER_LABEL_KEYS[value]),
            }))}
            value={withdrawalOrder}
            onChange={(order) => change({ withdrawalOrder: order })}
          />
        </Choice>
        {entries.some(({ regime }) => regime === "av") && (
          <Choice label={t(`${TEXTS}.foyer.label`)}>
            <SegmentedSwitch
              label={t(`${TEXTS}.foyer.label`)}
              options={(["seul", "couple"] as const).map((value) => ({
                value,
                "data-testid": `fiscalite-foyer-${value}`,
                label: t(`${TEXTS}.foyer.${value}`),
              }))}
              value={household}
              onChange={(foyer) => change({ household: foyer })}
            />
          </Choice>
        )}
      </div>
      <TaxFigures result={result} scope={t(`${TEXTS}.allAccounts`)} />
      <section data-testid="fiscalite-comptes">
        <h3 className="font-medium">{t(`${TEXTS}.yourAccounts`, { count })}</h3>
        <ul className="divide-y divide-border">
          {result.parCompte.map((account) => (
            <li key={account.id} className="flex flex-wrap items-center gap-x-3 gap-y-1 py-2.5">
              <Badge variant={account.regime === "pea" ? "green" : "orange"}>
                {formatShare(account.taux)}
              </Badge>
              <span className="min-w-0 flex-1 basis-32 truncate">{account.label}</span>
              {account.tauxPrincipal !== undefined && (
                <span className="text-sm text-muted">
                  {t(`${TEXTS}.perCapitalRate`, { rate: formatShare(account.tauxPrincipal) })}
                </span>
              )}
              <span className="text-sm text-muted tabular-nums">
                {format(account.valeurInitiale)} · {format(account.impotTotal)}{" "}
                {t(`${TEXTS}.taxSuffix`)}
              </span>
            </li>
          ))}
        </ul>
      </section>
      <Comparison
        title={t(`${TEXTS}.orderImpactTitle`)}
        tiles={ORDERS.map((id) => ({
          id,
          result: results[id],
          isChosen: id === withdrawalOrder,
          label: t(WITHDRAWAL_ORDER_LABEL_KEYS[id]),
        }))}
      >
        {saved > NOTICEABLE_EUR && (
          <Tip>
            {t(`${TEXTS}.ctoFirstSavingsPrefix`)} <b>{t(`${TEXTS}.ctoFirst`)}</b>{" "}
            {t(`${TEXTS}.ctoFirstSavingsMiddle`)} <b className="text-gain">{format(saved)}</b>{" "}
            {t(`${TEXTS}.ctoFirstSavingsSuffix`)}
          </Tip>
        )}
      </Comparison>
      <Tip variante="garde">
        {t(`${TEXTS}.perAccountDisclaimerPrefix`, rateTexts)} <b>{t(`${TEXTS}.perAvDisclaimer`)}</b>
        {t(`${TEXTS}.perAccountDisclaimerSuffix`)}
      </Tip>
    </>
  );
}

/** A capital that lies in no account yet: all of it in a PEA, or all of it outside. */
function SingleRegimeTaxPanel({ projection }: { projection: Projection }) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const rates = useFiscalRates();
  const rateTexts = useRateTexts();
  const plan = useTaxedPlan(projection);
  const { state, change } = projection;
  // `latentGainShare` is a fraction, not a percentage. The slider moves it from 0 to 0.8 in steps
  // of 0.05, and `formatShare` multiplies it by 100 for display, so 0.35 is shown as 35 percent.
  const { latentGainShare, regime } = state;
  // One call returns both regimes. The chosen one is no dependency, so switching between them only
  // reads the other half of the result, while moving the slider runs the comparison again.
  const results = useMemo(
    () => compareTaxedProjectionPeaCto({ ...plan, partPlusValueLatente: latentGainShare }, rates),
    [plan, latentGainShare, rates],
  );
  // The tax of the CTO minus that of the PEA, so it is positive when the PEA is cheaper. The tip
  // below is written for that case alone and does not appear otherwise.
  const saved = results.cto.totalImpot - results.pea.totalImpot;
  // Additional years that the capital lasts in the PEA. It is mentioned inside the tip, so it
  // shows only when the tax saved is noticeable too; a saving that does not add a year leaves this
  // part out.
  const longer = results.pea.longevity - results.cto.longevity;
  return (
    <>
      <p>
        {t(`${TEXTS}.monoIntroPrefix`)} <b>{t(`${TEXTS}.net`)}</b>
        {t(`${TEXTS}.monoIntroSuffix`)}
      </p>
      <LifecycleNote year={state.anneeDecrochage} name="cycleNoteMono" />
      <SegmentedSwitch
        label={t("projection.sections.frenchTax")}
        options={REGIMES.map((value) => ({
          value,
          "data-testid": `fiscalite-regime-${value}`,
          label: t(REGIME_LABEL_KEYS[value]),
        }))}
        value={regime}
        onChange={(chosen) => change({ regime: chosen })}
      />
      <AssumptionSlider
        label={t("projection.sliders.latentGainShare")}
        displayValue={formatShare(latentGainShare)}
        value={latentGainShare}
        min={0}
        max={0.8}
        step={0.05}
        onChange={(share) => change({ latentGainShare: share })}
        hint={t(`${TEXTS}.latentGainHint`)}
      />
      <TaxFigures
        result={results[regime]}
        scope={t(`${TEXTS}.frameworkLabel`, { framework: regime.toUpperCase() })}
      />
      <Comparison
        title={t(`${TEXTS}.peaVsCtoTitle`)}
        tiles={REGIMES.map((id) => ({
          id,
          result: results[id],
          isChosen: id === regime,
          label: t(REGIME_LABEL_KEYS[id]),
        }))}
      >
        {saved > NOTICEABLE_EUR && (
          <Tip>
            {t(`${TEXTS}.peaSavingsPrefix`)} <b>{t(`${TEXTS}.peaAfter5yParen`)}</b>{" "}
            {t(`${TEXTS}.peaSavingsMiddle`)} <b className="text-gain">{format(saved)}</b>{" "}
            {t(`${TEXTS}.peaSavingsTaxOverPeriod`)}
            {longer > 0 && (
              <>
                {" "}
                {t(`${TEXTS}.peaSavingsHoldsPrefix`)}{" "}
                <b className="text-gain">
                  {t("projection.hints.fiInYearsValue", { count: longer })}
                </b>{" "}
                {t(`${TEXTS}.peaSavingsHoldsSuffix`)}
              </>
            )}
            .
          </Tip>
        )}
      </Comparison>
      <Tip variante="garde">{t(`${TEXTS}.monoDisclaimer`, rateTexts)}</Tip>
    </>
  );
}
