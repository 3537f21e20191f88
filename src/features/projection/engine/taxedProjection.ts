import {
  type FiscalRates,
  PRINCIPAL_TAX_RATES,
  type TaxRegime,
  taxRateForRegime,
} from "../../../core/tax/fiscalRates";
import { clamp, type ProjectionInputs, readPlan, runProjection } from "./projection";

/** `retraitMensuel` is what the user wants to have left after tax. */
interface TaxedProjectionInputs extends ProjectionInputs {
  regime: TaxRegime;
  partPlusValueLatente?: number;
}

interface TaxedProjectionYear {
  year: number;
  capitalDebut: number;
  retraitNetSouhaite: number;
  retraitBrut: number;
  impot: number;
  capitalFin: number;
  depleted: boolean;
}

export interface TaxedOutcome {
  years: TaxedProjectionYear[];
  longevity: number;
  depleted: boolean;
  totalImpot: number;
  /** Without any tax. */
  longevityBrute: number;
  tauxEffectifMoyen: number;
}

interface TaxedProjectionResult extends TaxedOutcome {
  regime: TaxRegime;
}

const DEFAULT_LATENT_GAIN_SHARE = 0.3;
/** Below it an amount is a rounding error. */
export const NOTHING_EUR = 0.000001;

/** What the capital still has to pay, after tax, beside the passive income. */
function netDesiredWithdrawal(plan: ReturnType<typeof readPlan>, year: number): number {
  return Math.max(0, plan.withdrawalIn(year) - plan.passiveIncomeIn(year));
}

/** A capital, and how much of it is gain; the gain is negative after losses. */
export interface Holding {
  principal: number;
  gain: number;
}

export const worthOf = ({ principal, gain }: Holding) => principal + gain;

/** The share of a withdrawal that is taxed as a gain. */
export function gainShareOf(holding: Holding): number {
  const value = worthOf(holding);
  return value > 0 ? Math.min(1, Math.max(0, holding.gain) / value) : 0;
}

/** Takes an amount from principal and gain in proportion: what stays has the same share of gain. */
export function takeOut(holding: Holding, amount: number): void {
  const value = worthOf(holding);
  const kept = value > 0 ? Math.max(0, 1 - amount / value) : 0;
  holding.principal *= kept;
  holding.gain *= kept;
}

interface WithdrawalYear {
  gross: number;
  tax: number;
  /** The net amount couldn't be paid in full. */
  isExhausted: boolean;
}

interface TaxedPlan {
  inputs: ProjectionInputs;
  total: () => number;
  grow: () => void;
  save: (contribution: number) => void;
  withdraw: (net: number) => WithdrawalYear;
}

/** The years that all taxed projections share; what is held, and how it is taxed, is the caller's. */
export function runTaxedYears({ inputs, total, grow, save, withdraw }: TaxedPlan): TaxedOutcome {
  const plan = readPlan(inputs);
  const { horizon, independenceYear } = plan;
  const longevityBrute = runProjection(inputs).longevity;
  if (total() === 0) {
    const amounts = { capitalDebut: 0, retraitBrut: 0, impot: 0, capitalFin: 0 };
    const row = {
      year: 0,
      ...amounts,
      retraitNetSouhaite: netDesiredWithdrawal(plan, 0),
      depleted: true,
    };
    const sums = { totalImpot: 0, tauxEffectifMoyen: 0, longevityBrute };
    return { years: [row], longevity: 0, depleted: true, ...sums };
  }

  const years: TaxedProjectionYear[] = [];
  let totalGross = 0;
  let totalImpot = 0;
  let depleted = false;
  for (let year = 0; year < horizon && !depleted; year += 1) {
    const capitalDebut = total();
    const isSaving = year < independenceYear;
    const retraitNetSouhaite = isSaving ? 0 : netDesiredWithdrawal(plan, year);
    const saved = isSaving ? plan.contributionIn(year) : 0;
    const added = saved + plan.eventIn(year) - retraitNetSouhaite;
    let { gross, tax, isExhausted }: WithdrawalYear = { gross: 0, tax: 0, isExhausted: false };
    grow();
    if (added < 0) ({ gross, tax, isExhausted } = withdraw(-added));
    else save(added);
    const end = total();
    depleted = !isSaving && (isExhausted || end <= NOTHING_EUR);
    totalGross += gross;
    totalImpot += tax;
    const capitalFin = depleted ? Math.max(0, end) : end;
    const paid = { retraitNetSouhaite, retraitBrut: gross, impot: tax };
    years.push({ year, capitalDebut, ...paid, capitalFin, depleted });
  }
  const tauxEffectifMoyen = totalGross > 0 ? totalImpot / totalGross : 0;
  const sums = { totalImpot, longevityBrute, tauxEffectifMoyen };
  return { years, longevity: years.length, depleted, ...sums };
}

/** One envelope for the whole capital. */
export function runTaxedProjection(
  inputs: TaxedProjectionInputs,
  rates: FiscalRates,
): TaxedProjectionResult {
  const { regime, partPlusValueLatente = DEFAULT_LATENT_GAIN_SHARE, rendementAnnuel } = inputs;
  const capital = Math.max(0, inputs.capitalInitial);
  const gain = capital * clamp(partPlusValueLatente, 0, 1);
  const held: Holding = { principal: capital - gain, gain };
  const gainRate = taxRateForRegime(regime, rates);
  const principalRate = PRINCIPAL_TAX_RATES[regime];
  const outcome = runTaxedYears({
    inputs,
    total: () => worthOf(held),
    grow: () => {
      held.gain += worthOf(held) * rendementAnnuel;
    },
    save: (contribution) => {
      held.principal += contribution;
    },
    withdraw: (net) => {
      const value = worthOf(held);
      const share = gainShareOf(held);
      const rate = share * gainRate + (1 - share) * principalRate;
      const needed = rate < 1 ? net / (1 - rate) : net;
      const isExhausted = needed >= value;
      const gross = isExhausted ? value : needed;
      takeOut(held, gross);
      return { gross, tax: gross * rate, isExhausted };
    },
  });
  return { ...outcome, regime };
}

export function compareTaxedProjectionPeaCto(
  inputs: Omit<TaxedProjectionInputs, "regime">,
  rates: FiscalRates,
) {
  return {
    pea: runTaxedProjection({ ...inputs, regime: "pea" }, rates),
    cto: runTaxedProjection({ ...inputs, regime: "cto" }, rates),
  };
}
