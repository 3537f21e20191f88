import type { AccountType } from "../accounts/records";
import { resolveExpertSettings } from "../settings/expert";
import type { StoredExpertSettings } from "../settings/records";

/** Fractions: 0.172 is 17.2 %. */
export interface FiscalRates {
  /** Social levies. */
  prelevementsSociaux: number;
  /** The income-tax part of the flat tax. */
  irPfu: number;
}

export type TaxRegime = "pea" | "cto" | "per" | "av";

export const FISCAL_RATES_DEFAULT: Readonly<FiscalRates> = {
  prelevementsSociaux: 0.172,
  irPfu: 0.128,
};

/** Income tax on a life insurance after eight years. */
export const AV_REDUCED_RATE = 0.075;
/** Marginal income tax on the contributions that a PER pays back. */
export const PER_PRINCIPAL_RATE_DEFAULT = 0.3;

export const REGIME_LABEL_KEYS: Record<TaxRegime, string> = {
  pea: "projectionFiscaliteFr.regime.pea",
  cto: "projectionFiscaliteFr.regime.cto",
  per: "projectionFiscaliteFr.regime.per",
  av: "projectionFiscaliteFr.regime.av",
};

/** On the contributed share of a withdrawal. */
export const PRINCIPAL_TAX_RATES: Record<TaxRegime, number> = {
  pea: 0,
  cto: 0,
  per: PER_PRINCIPAL_RATE_DEFAULT,
  av: 0,
};

/** The rates that the user set among the expert settings; components read them with `useFiscalRates`. */
export function fiscalRatesOf(stored: StoredExpertSettings | null | undefined): FiscalRates {
  const { prelevementsSociauxPct, irPfuPct } = resolveExpertSettings(stored).fiscalSettings;
  return { prelevementsSociaux: prelevementsSociauxPct / 100, irPfu: irPfuPct / 100 };
}

/** On the gain share of a withdrawal. */
export function taxRateForRegime(regime: TaxRegime, rates: FiscalRates): number {
  const { prelevementsSociaux, irPfu } = rates;
  switch (regime) {
    case "pea":
      return prelevementsSociaux;
    case "av":
      return prelevementsSociaux + AV_REDUCED_RATE;
    case "cto":
    case "per":
      return irPfu + prelevementsSociaux;
  }
}

const REGIMES: Record<AccountType, TaxRegime> = {
  pea: "pea",
  "pea-pme": "pea",
  pee: "pea",
  av: "av",
  per: "per",
  cto: "cto",
  // Metals and crypto assets have no envelope that would shelter them.
  metaux: "cto",
  crypto: "cto",
};

export function regimeOfAccountType(type: AccountType): TaxRegime {
  return REGIMES[type];
}

/** The envelopes between which the tax of a gain can be compared. */
export function latentTaxFamily(type: AccountType): "cto" | "pea" | null {
  if (type === "cto") return "cto";
  return type === "pea" || type === "pea-pme" || type === "pee" ? "pea" : null;
}

/** Sales inside these accounts are not taxed: only withdrawals are. */
export function isTaxWrappedAccountType(type: AccountType): boolean {
  return type === "av" || type === "per" || type === "pea" || type === "pea-pme";
}
