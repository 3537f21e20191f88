import { i18n } from "../../i18n/i18n";
import type { AccountType } from "../accounts/records";
import { getFormatLocale } from "../format/locale";
import { roundCents } from "../format/numbers";
import {
  latentTaxFamily,
  REGIME_LABEL_KEYS,
  type TaxRegime,
  taxRateForRegime,
} from "./fiscalRates";
import { peaEligibilityStatus } from "./holdingPeriods";

/** What would be due if the gain were cashed in today. */
export interface LatentTax {
  plusValueEUR: number;
  /** Null when the user's own rate was used. */
  regime: TaxRegime | null;
  regimeLabel: string;
  taux: number;
  impotLatent: number;
  netApresImpot: number;
  isManualRate: boolean;
  taxOnGross: boolean;
}

interface LatentTaxOptions {
  /** The tax falls on this amount instead of the gain: sales of metals are taxed whole. */
  grossBaseEUR?: number | undefined;
}

function manualRate(ratePct: number | null | undefined): number | null {
  const isUsable = typeof ratePct === "number" && Number.isFinite(ratePct) && ratePct >= 0;
  return isUsable ? ratePct / 100 : null;
}

export function computeLatentTax(
  plusValueEUR: number,
  regime: TaxRegime | null,
  manualRatePct?: number | null,
  { grossBaseEUR }: LatentTaxOptions = {},
): LatentTax | null {
  const manual = manualRate(manualRatePct);
  if (manual === null && !regime) return null;
  const taux = manual ?? (regime ? taxRateForRegime(regime) : 0);
  const taxOnGross = Number.isFinite(grossBaseEUR);
  const taxedEUR = Math.max(0, taxOnGross ? (grossBaseEUR ?? 0) : plusValueEUR);
  const impotLatent = taxedEUR * taux;
  return {
    plusValueEUR,
    regime: manual === null ? regime : null,
    regimeLabel: manual === null && regime ? i18n.t(REGIME_LABEL_KEYS[regime]) : manualLabel(taux),
    taux,
    impotLatent,
    netApresImpot: roundCents(plusValueEUR) - roundCents(impotLatent),
    isManualRate: manual !== null,
    taxOnGross,
  };
}

function manualLabel(taux: number): string {
  const rate = (taux * 100).toLocaleString(getFormatLocale(), { maximumFractionDigits: 2 });
  return i18n.t("positionDetail.stats.latentTaxManualRate", { rate });
}

interface TaxMoment {
  taux: number;
  impot: number;
}

export interface LatentTaxComparison {
  plusValueEUR: number;
  maintenant: TaxMoment & { clotureePea?: true };
  apresSeuil: (TaxMoment & { dateEligibilite: string; joursRestants: number }) | null;
  economie: number;
}

interface ComparedLine {
  plusValueEUR: number;
  accountType: AccountType;
  accountCreatedAt: string | null;
  overrideRatePct: number | null;
  now?: Date;
}

/** What waiting for the fifth anniversary of a PEA saves. */
export function compareLatentTaxPeaCto(line: ComparedLine): LatentTaxComparison | null {
  const { plusValueEUR, accountType, accountCreatedAt, overrideRatePct, now } = line;
  const family = latentTaxFamily(accountType);
  if (manualRate(overrideRatePct) !== null || !family) return null;
  const gainEur = Math.max(0, plusValueEUR);
  const at = (taux: number): TaxMoment => ({ taux, impot: gainEur * taux });
  const asCto = at(taxRateForRegime("cto"));
  const asPea = at(taxRateForRegime("pea"));
  const settled = (maintenant: TaxMoment) => {
    return { plusValueEUR, maintenant, apresSeuil: null, economie: 0 };
  };
  if (family === "cto") return settled(asCto);
  const holding = accountCreatedAt ? peaEligibilityStatus(accountCreatedAt, now) : null;
  if (!holding || holding.status === "eligible") return settled(asPea);
  const { dateEligibilite, joursRestants } = holding;
  return {
    plusValueEUR,
    maintenant: { ...asCto, clotureePea: true },
    apresSeuil: { ...asPea, dateEligibilite, joursRestants },
    economie: asCto.impot - asPea.impot,
  };
}
