import type { Account } from "../../../core/accounts/records";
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
  const comparison = compareLatentTaxPeaCto(
    {
      plusValueEUR,
      accountType,
      // Money leaves a company savings plan without closing it.
      accountCreatedAt: (accountType !== "pee" && account?.createdAt) || null,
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
  const hasGain = roundCents(plusValueEUR) > 0;
  return {
    latentTax: latentTax && roundCents(latentTax.impotLatent) > 0 ? latentTax : undefined,
    timing: comparison && apresSeuil && hasGain ? { ...comparison, apresSeuil } : undefined,
    lifeInsurance:
      account?.type === "av" && account.createdAt
        ? avEligibilityStatus(account.createdAt, now)
        : undefined,
  };
}
