import { shallow } from "zustand/shallow";
import { createStore } from "zustand/vanilla";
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

export const FISCAL_RATES_DEFAULT: Readonly<FiscalRates> = fiscalRatesOf(undefined);

/** Income tax on a life insurance after eight years. */
const AV_REDUCED_RATE = 0.075;
/** Marginal income tax on the contributions that a PER pays back. */
const PER_PRINCIPAL_RATE_DEFAULT = 0.3;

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

/** Observable, so that what is on screen follows a change: see `useFiscalRates`. */
export const currentRates = createStore<FiscalRates>(() => FISCAL_RATES_DEFAULT);

/** The application hands over the user's rates when it starts and whenever he changes them. */
export function setFiscalRates(rates: FiscalRates): void {
  // The same ones would have every figure that depends on them drawn anew.
  if (!shallow(rates, getFiscalRates())) currentRates.setState(rates, true);
}

const getFiscalRates = (): FiscalRates => currentRates.getState();

/** The rates that stand among the expert settings. */
export function fiscalRatesOf(stored: StoredExpertSettings | null | undefined): FiscalRates {
  const { prelevementsSociauxPct, irPfuPct } = resolveExpertSettings(stored).fiscalSettings;
  return { prelevementsSociaux: prelevementsSociauxPct / 100, irPfu: irPfuPct / 100 };
}

/**
 * The law of December 2025 raised the levies on shares: on the gains of that year already, on dividends
 * from 2026. Life insurance kept the former rate, from which the settings start.
 */
const LEVIES_ON_SHARES = 0.186;

/** What the user changes holds for the time to come: a year that is over keeps the rates that it had. */
export function fiscalRatesOfYear(
  year: number,
  income: "gains" | "dividends",
  rates = getFiscalRates(),
): FiscalRates {
  const ofYear = year > 2025 ? rates : FISCAL_RATES_DEFAULT;
  const isRaised = year > 2025 || (year === 2025 && income === "gains");
  const isOwnRate = ofYear.prelevementsSociaux !== FISCAL_RATES_DEFAULT.prelevementsSociaux;
  return isRaised && !isOwnRate ? { ...ofYear, prelevementsSociaux: LEVIES_ON_SHARES } : ofYear;
}

/** What is due on a gain: social levies, and income tax. */
interface GainRates {
  levies: number;
  incomeTax: number;
}

/** Of a life insurance after eight years, its yearly allowance not counted. */
export function gainRatesOf(
  regime: TaxRegime,
  { prelevementsSociaux: levies, irPfu }: FiscalRates = getFiscalRates(),
): GainRates {
  switch (regime) {
    case "pea":
      return { levies, incomeTax: 0 };
    case "av":
      return { levies, incomeTax: AV_REDUCED_RATE };
    case "cto":
    case "per":
      return { levies, incomeTax: irPfu };
  }
}

/** On the gain share of a withdrawal. */
export function taxRateForRegime(regime: TaxRegime, rates?: FiscalRates): number {
  const { levies, incomeTax } = gainRatesOf(regime, rates);
  return levies + incomeTax;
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
