import { roundCents } from "../format/numbers";
import type { DividendEntry } from "../journal/records";
import type { SecurityName } from "../reference/securities";
import { fiscalRatesOfYear } from "./fiscalRates";
import { canHoldForeignTax, isFrenchCompany } from "./foreignTaxCredit";

interface HeldBack {
  /** "YYYY-MM-DD": when the dividend was paid. */
  day: string;
  security: SecurityName;
  /** All that was held back. */
  heldEur: number;
  grossEur: number;
  /** What of it was foreign tax, where the user says so. */
  foreignEur?: number | undefined;
}

export type DividendTaxes = Pick<
  DividendEntry,
  "withholdingTaxEur" | "socialTaxEur" | "advancedIncomeTaxEur" | "untoldTax"
>;

/**
 * What was held back from a dividend, as the tax return tells it apart. French levies have known rates,
 * the income tax in advance may be waived or lowered by the foreign one: what fits neither is left open. Of a
 * French company it is what France keeps of dividends that are paid abroad, which no levy has touched.
 */
export function splitHeldBack({
  day,
  security,
  heldEur,
  grossEur,
  foreignEur,
}: HeldBack): DividendTaxes {
  const { prelevementsSociaux, irPfu } = fiscalRatesOfYear(Number(day.slice(0, 4)), "dividends");
  // Brokers round each levy, and convert at rates of their own.
  const toleranceEur = security.devise === "EUR" ? 0.02 : 0.01 * grossEur + 0.02;
  const isNear = (one: number, other: number) => Math.abs(one - other) <= toleranceEur;

  const leviesEur = prelevementsSociaux * grossEur;
  if (foreignEur === undefined && heldEur < leviesEur - toleranceEur) {
    return { withholdingTaxEur: heldEur };
  }
  if (foreignEur === undefined && canHoldForeignTax(security)) {
    return { withholdingTaxEur: heldEur, untoldTax: "kind" };
  }
  const withholdingTaxEur = foreignEur ?? 0;
  const frenchEur = heldEur - withholdingTaxEur;
  if (Math.abs(frenchEur) < 0.005) return { withholdingTaxEur };
  const advanceEur = frenchEur - leviesEur;
  const fullAdvanceEur = irPfu * grossEur;
  // Each bank lowers it by the foreign tax in its own way. Who tells that one has told the rest.
  const isLowered =
    foreignEur !== undefined && advanceEur > -toleranceEur && advanceEur < fullAdvanceEur;
  if (!isLowered && !isNear(0, advanceEur) && !isNear(fullAdvanceEur, advanceEur)) {
    const isKnown = foreignEur === undefined && isFrenchCompany(security);
    return { withholdingTaxEur: heldEur, ...(!isKnown && { untoldTax: "kind" }) };
  }
  const isWaived = isNear(0, advanceEur);
  const socialTaxEur = isWaived ? frenchEur : roundCents(leviesEur);
  return {
    ...(withholdingTaxEur > 0 && { withholdingTaxEur }),
    socialTaxEur,
    ...(!isWaived && { advancedIncomeTaxEur: roundCents(frenchEur - socialTaxEur) }),
  };
}
