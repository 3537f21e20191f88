/*
 * Shows what waiting changes about the tax on a holding: a comparison of selling now or after a
 * threshold, and the state of a life insurance contract. TaxSections decides which of the two
 * appear from the parts present in `tax`, and adds a button leading to the comparison of
 * withdrawals. The taxes, dates and days left arrive already worked out; here they are put into
 * words and formatted.
 */
import { useTranslation } from "react-i18next";
import { useLocation, useNavigate } from "react-router";
import { formatDate } from "../../../core/format/dates";
import { formatPercent } from "../../../core/format/numbers";
import type { HoldingPeriodStatus } from "../../../core/tax/holdingPeriods";
import { avAllowanceFor } from "../../../core/tax/withdrawals";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { Button } from "../../../ui/Button";
import { CollapsibleSection } from "../../../ui/CollapsibleSection";
import type { HoldingTax } from "./holdingTax";

const TEXTS = "positionDetail";

/** When a sale or a withdrawal costs less. */
export function TaxSections({ tax: { timing, lifeInsurance } }: { tax: HoldingTax }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { pathname, search } = useLocation();
  // With neither part there would be nothing above the button, so it goes as well. The check
  // follows the hooks, which have to run on each render.
  if (!timing && !lifeInsurance) return null;
  // Passes the current path with its query string as `from`, so the way back can lead to the same
  // view, filters in the address included.
  const compareWithdrawals = () =>
    navigate("/projection?tab=fiscalite", { state: { from: pathname + search } });
  return (
    <>
      {timing && <SaleTiming timing={timing} />}
      {lifeInsurance && <LifeInsurance holding={lifeInsurance} />}
      <Button variant="ghost" className="-ml-3 text-brand" onClick={compareWithdrawals}>
        <span aria-hidden>🧭</span> {t(`${TEXTS}.optimalStrategy.title`)} <span aria-hidden>→</span>
      </Button>
    </>
  );
}

/**
 * Compares the tax of a sale today with that after the threshold. The saving also appears in the
 * collapsed title, so it can be read without opening the section.
 */
function SaleTiming({ timing }: { timing: NonNullable<HoldingTax["timing"]> }) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { maintenant, apresSeuil, economie } = timing;
  // Gives the bare number for use inside a translated sentence: 0.3 becomes 30 percent and then
  // loses the sign, with the space before it if there is one. That space depends on the language,
  // hence the optional `\s`.
  const rate = (taux: number) => formatPercent(taux * 100, false, 1).replace(/\s?%$/, "");
  // The labels double as React keys below, so the three translations must differ from each other.
  // Amounts stay in EUR until `format` turns them into the display currency.
  const rows = [
    {
      label: t(`${TEXTS}.saleTax.now`, { taux: rate(maintenant.taux) }),
      amountEur: maintenant.impot,
      color: "text-loss",
    },
    {
      label: t(`${TEXTS}.saleTax.after`, {
        date: formatDate(apresSeuil.dateEligibilite),
        taux: rate(apresSeuil.taux),
      }),
      amountEur: apresSeuil.impot,
      color: "",
    },
    {
      label: t(`${TEXTS}.saleTax.saving`, { jours: apresSeuil.joursRestants }),
      amountEur: economie,
      color: "text-gain",
    },
  ];
  return (
    <CollapsibleSection
      emoji="💸"
      title={t(`${TEXTS}.saleTax.title`)}
      defaultExpanded={false}
      collapsedSummary={t(`${TEXTS}.saleTax.collapsedSummary`, { economie: format(economie) })}
    >
      <dl className="space-y-2">
        {rows.map(({ label, amountEur, color }) => (
          <div key={label} className="flex justify-between gap-4">
            <dt className="text-muted">{label}</dt>
            <dd className={`font-medium tabular-nums ${color}`}>{format(amountEur)}</dd>
          </div>
        ))}
      </dl>
      <p className="mt-3 text-xs text-muted">{t(`${TEXTS}.saleTax.disclaimer`)}</p>
    </CollapsibleSection>
  );
}

/**
 * Words the contract's state in two ways: the allowances once the threshold has been passed, the
 * date and the days left before that.
 */
function LifeInsurance({ holding }: { holding: HoldingPeriodStatus }) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { status, dateEligibilite, joursRestants: jours } = holding;
  // Any status other than "eligible" is worded as pending, so a new status added to the type would
  // land there without a warning.
  const isEligible = status === "eligible";
  // The keys are the placeholders of the `eligible` text and have to match it. One amount is for a
  // single person, the other for a couple, both in the display currency.
  const allowances = {
    seul: format(avAllowanceFor("seul")),
    couple: format(avAllowanceFor("couple")),
  };
  return (
    <CollapsibleSection
      emoji="💼"
      title={t(`${TEXTS}.avTax.title`)}
      defaultExpanded={false}
      collapsedSummary={t(
        `${TEXTS}.avTax.${isEligible ? "collapsedEligible" : "collapsedPending"}`,
        {
          jours,
        },
      )}
    >
      <p>
        {isEligible
          ? t(`${TEXTS}.avTax.eligible`, allowances)
          : t(`${TEXTS}.avTax.pending`, { date: formatDate(dateEligibilite), jours })}
      </p>
      <p className="mt-2 text-sm text-muted">{t(`${TEXTS}.avTax.pointer`)}</p>
    </CollapsibleSection>
  );
}
