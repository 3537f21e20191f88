/*
 * Shows the headline figures of the overview as a grid of cards. The amounts arrive computed in
 * the props; what happens here is formatting and the choice of wording, above all where a figure
 * is null. For contributions and performance a null becomes a dash with a hint that says what is
 * missing, so that it can't be mistaken for zero.
 */
import { useTranslation } from "react-i18next";
import type { Account } from "../../core/accounts/records";
import { accountDisplayLabel } from "../../core/accounts/rules";
import { formatPercent, roundCents, withSign } from "../../core/format/numbers";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import { FitTogether } from "../../ui/AutoFitText";
import { KpiCard } from "../../ui/KpiCard";
import { trendColor, trendOf } from "../../ui/trend";
import { ActivityYtdCard } from "../journal/ActivityYtdCard";
import type { OverviewFigures } from "./figures";

/**
 * Prefix of the translation keys, joined with the rest at run time: a search for the full key
 * synthese.kpi.costsMissing finds no use here.
 */
const TEXTS = "synthese.kpi";

const listOf = (accounts: readonly Account[]) => accounts.map(accountDisplayLabel).join(", ");

/**
 * The contributions card looks at gain, not at netContributions: with a null gain the sum is
 * withheld although it has a value. The tax line needs at least a cent after rounding; 10,000 of
 * assets with 600 of latent tax shows 9,400.
 */
export function HeadlineFigures(figures: OverviewFigures) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { totalAssets, cash, latentTax, dayChange, dayChangePct } = figures;
  // The accounts in unmeasured change the wording in two ways. With a null gain, the hint speaks
  // of missing costs only if all of them have unknown costs; the check of the length is needed
  // because every is true on an empty list. With a known performance, they are named beneath it as
  // left out.
  const { netContributions, gain, performancePct, unmeasured } = figures;
  // The card's value is the percentage, but its trend and its hint come from the amount, and a
  // null amount leaves the hint out.
  const { unrealizedGain, unrealizedGainPct } = figures;
  // Nobody can enter these contributions: they follow once the shares' cost is told.
  const isCostMissing =
    unmeasured.length > 0 && unmeasured.every(({ hasUnknownCosts }) => hasUnknownCosts);
  return (
    // In two columns the first card takes a whole line, and so does a last one that is left alone.
    <div className="grid grid-cols-2 gap-3 max-md:[&>:last-child:nth-child(even)]:col-span-2 md:max-lg:[&>:last-child:nth-child(odd)]:col-span-2 lg:grid-cols-[repeat(auto-fit,minmax(11rem,1fr))]">
      <KpiCard
        className="max-md:col-span-2"
        label={t(`${TEXTS}.totalAssets`)}
        value={format(totalAssets)}
        hint={
          <>
            {dayChange !== null && dayChangePct !== null && (
              <span
                title={t(`${TEXTS}.vsYesterday`, { value: withSign(dayChange, format) })}
                className={`block font-medium ${trendColor(dayChange)}`}
              >
                {formatPercent(dayChangePct)} 24h
              </span>
            )}
            <span className="block">{t(`${TEXTS}.cashHint`, { amount: format(cash) })}</span>
            {roundCents(latentTax) > 0 && (
              <span data-testid="synthese-net-of-tax" className="block">
                {t(`${TEXTS}.netOfTax`, { value: format(totalAssets - latentTax) })}
              </span>
            )}
          </>
        }
      />
      <FitTogether>
        <KpiCard
          label={t(`${TEXTS}.netContributions`)}
          value={gain === null ? "—" : format(netContributions)}
          hint={
            gain === null
              ? t(`${TEXTS}.${isCostMissing ? "costsMissing" : "toSetInSettings"}`)
              : t(`${TEXTS}.gain`, { value: withSign(gain, format) })
          }
        />
        <KpiCard
          label={t(`${TEXTS}.overallPerformance`)}
          value={performancePct === null ? "—" : formatPercent(performancePct)}
          trend={trendOf(performancePct)}
          hint={
            <>
              {gain === null
                ? t(`${TEXTS}.${isCostMissing ? "costsNotSet" : "contributionsNotSet"}`)
                : t(`${TEXTS}.vsContributions`)}
              {performancePct !== null && unmeasured.length > 0 && (
                <span className="block">
                  {t(`${TEXTS}.unmeasured`, { accounts: listOf(unmeasured) })}
                </span>
              )}
            </>
          }
        />
        <KpiCard
          label={t(`${TEXTS}.unrealizedGain`)}
          value={formatPercent(unrealizedGainPct)}
          trend={trendOf(unrealizedGain)}
          hint={unrealizedGain !== null && withSign(unrealizedGain, format)}
        />
        <ActivityYtdCard variant="kpi" />
      </FitTogether>
    </div>
  );
}
