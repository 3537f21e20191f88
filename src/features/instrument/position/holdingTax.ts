import type { Account } from "../../../core/accounts/records";
import { isPeaTypeAccount, openingDayOf } from "../../../core/accounts/rules";
import { roundCents } from "../../../core/format/numbers";
import { type FiscalRates, latentTaxFamily } from "../../../core/tax/fiscalRates";
import { avEligibilityStatus, type HoldingPeriodStatus } from "../../../core/tax/holdingPeriods";
import {
  compareLatentTaxPeaCto,
  computeLatentTax,
  type LatentTax,
  type LatentTaxComparison,
} from "../../../core/tax/latentTax";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { i18n } from "../../../i18n/i18n";

/** What the tax office would take of a line's gain; only what is worth telling. */
export interface HoldingTax {
  latentTax: LatentTax | undefined;
  /** What waiting for the fifth anniversary of the plan saves. */
  timing:
    | (LatentTaxComparison & { apresSeuil: NonNullable<LatentTaxComparison["apresSeuil"]> })
    | undefined;
  /** A life insurance is taxed as a whole. */
  lifeInsurance: HoldingPeriodStatus | undefined;
}

export function taxOfHolding(
  { plusValueEUR, valeurTotaleEUR, compte }: ValuedPosition,
  account: Account | undefined,
  rates: FiscalRates,
  now = new Date(),
): HoldingTax {
  const accountType = account?.type ?? (compte === "PEA" ? "pea" : "cto");
  const overrideRatePct = account?.tauxImpositionMoyenPct ?? null;
  const openedOn = account && openingDayOf(account);
  const comparison = compareLatentTaxPeaCto(
    {
      plusValueEUR,
      accountType,
      // Money leaves a company savings plan without closing it.
      accountCreatedAt: (accountType !== "pee" && openedOn) || null,
      overrideRatePct,
      now,
    },
    rates,
  );
  const apresSeuil = comparison?.apresSeuil;
  const latentTax = computeLatentTax(
    {
      plusValueEUR,
      // A sale closes a young plan, and is taxed as outside of it.
      regime: apresSeuil ? "cto" : latentTaxFamily(accountType),
      overrideRatePct,
      ...(accountType === "metaux" && { grossBaseEUR: valeurTotaleEUR }),
    },
    rates,
  );
  // They are due at any age; what else may be depends on a day that nobody has told.
  const isLeviesAlone = isPeaTypeAccount(account) && !openedOn && latentTax?.regime === "pea";
  const label = isLeviesAlone && { regimeLabel: i18n.t("positionDetail.stats.latentTaxLevies") };
  const hasGain = roundCents(plusValueEUR) > 0;
  return {
    latentTax:
      latentTax && roundCents(latentTax.impotLatent) > 0 ? { ...latentTax, ...label } : undefined,
    timing: comparison && apresSeuil && hasGain ? { ...comparison, apresSeuil } : undefined,
    lifeInsurance:
      accountType === "av" && openedOn ? avEligibilityStatus(openedOn, now) : undefined,
  };
}
