import { i18n } from "../../i18n/i18n";
import type { AccountType } from "../accounts/records";
import { getFormatLocale } from "../format/locale";
import { roundCents } from "../format/numbers";
import {
  type FiscalRates,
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

interface LatentGain {
  plusValueEUR: number;
  /** Null where only a rate of the user's own can tell the tax. */
  regime: TaxRegime | null;
  /** The user's own rate for the account, in percent: it wins over that of the regime. */
  overrideRatePct?: number | null | undefined;
  /** The tax falls on this amount instead of the gain: sales of metals are taxed whole. */
  grossBaseEUR?: number | undefined;
}

function manualRate(ratePct: number | null | undefined): number | null {
  const isUsable = typeof ratePct === "number" && Number.isFinite(ratePct) && ratePct >= 0;
  return isUsable ? ratePct / 100 : null;
}

/** Null without a regime and without a rate of the user's own. */
export function computeLatentTax(gain: LatentGain, rates: FiscalRates): LatentTax | null {
  const { plusValueEUR, regime, overrideRatePct, grossBaseEUR } = gain;
  const manual = manualRate(overrideRatePct);
  if (manual === null && !regime) return null;
  const taux = manual ?? (regime ? taxRateForRegime(regime, rates) : 0);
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
export function compareLatentTaxPeaCto(
  line: ComparedLine,
  rates: FiscalRates,
): LatentTaxComparison | null {
  const { plusValueEUR, accountType, accountCreatedAt, overrideRatePct, now } = line;
  const family = latentTaxFamily(accountType);
  if (manualRate(overrideRatePct) !== null || !family) return null;
  const gainEur = Math.max(0, plusValueEUR);
  const at = (taux: number): TaxMoment => ({ taux, impot: gainEur * taux });
  const asCto = at(taxRateForRegime("cto", rates));
  const asPea = at(taxRateForRegime("pea", rates));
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
