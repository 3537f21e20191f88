import { type FiscalRates, gainRatesOf } from "./fiscalRates";

const AV_ALLOWANCE_SINGLE = 4600;
const AV_ALLOWANCE_COUPLE = 9200;
/** Above this sum of premiums the reduced rate is lost. */
const AV_PREMIUMS_THRESHOLD = 150_000;
export const PEA_CEILING = 150_000;
export const PEA_PME_COMBINED_CEILING = 225_000;
export const PER_MARGINAL_RATES = [0, 0.11, 0.3, 0.41, 0.45] as const;
/** The box of the income-tax form for PER contributions. */
export const PER_DEDUCTION_BOX = "6NS";
export const DEFAULT_RENTE_TAX_PCT = 30;

export type Foyer = "seul" | "couple";

interface AvWithdrawalTax {
  gainLatent: number;
  /** Social levies. */
  ps: number;
  /** Income tax. */
  ir: number;
  total: number;
  abattementApplique: number;
  regime: "avant-8" | "apres-8";
  tauxIrApplique: number;
}

interface AvWithdrawal {
  valeurEUR: number;
  primesVerseesEUR: number;
  apres8Ans: boolean;
  foyer: Foyer;
}

export function avAllowanceFor(foyer: Foyer): number {
  return foyer === "couple" ? AV_ALLOWANCE_COUPLE : AV_ALLOWANCE_SINGLE;
}

/** Of a whole life-insurance contract withdrawn at once. */
export function computeAvWithdrawalTax(
  { valeurEUR, primesVerseesEUR, apres8Ans, foyer }: AvWithdrawal,
  rates: FiscalRates,
): AvWithdrawalTax {
  const gainLatent = Math.max(0, valeurEUR - primesVerseesEUR);
  const abattementApplique = apres8Ans ? Math.min(avAllowanceFor(foyer), gainLatent) : 0;
  const hasReducedRate = apres8Ans && primesVerseesEUR <= AV_PREMIUMS_THRESHOLD;
  const { levies, incomeTax } = gainRatesOf(hasReducedRate ? "av" : "cto", rates);
  const ps = gainLatent * levies; // on the whole gain: the allowance is for income tax
  const ir = (gainLatent - abattementApplique) * incomeTax;
  return {
    gainLatent,
    ps,
    ir,
    total: ps + ir,
    abattementApplique,
    regime: apres8Ans ? "apres-8" : "avant-8",
    tauxIrApplique: incomeTax,
  };
}

/** What waiting for the eighth anniversary of the contract saves. */
export function compareAvWithdrawalTax(
  contract: Omit<AvWithdrawal, "apres8Ans">,
  rates: FiscalRates,
) {
  const avant = computeAvWithdrawalTax({ ...contract, apres8Ans: false }, rates);
  const apres = computeAvWithdrawalTax({ ...contract, apres8Ans: true }, rates);
  return { avant, apres, economie: Math.max(0, avant.total - apres.total) };
}

export const peaRemainingRoom = (peaEur: number) => Math.max(0, PEA_CEILING - peaEur);

export const peaPmeRemainingRoom = (peaEur: number, peaPmeEur: number) =>
  Math.max(0, PEA_PME_COMBINED_CEILING - peaEur - peaPmeEur);

interface PerContributions {
  versementsEUR: number;
  /** Marginal income-tax rate, a fraction. */
  tmi: number;
  plafondEUR?: number | null | undefined;
}

export function perDeductionSaving({ versementsEUR, tmi, plafondEUR }: PerContributions) {
  const paidEur = Math.max(0, versementsEUR);
  const ceilingEur = plafondEUR == null ? Number.POSITIVE_INFINITY : Math.max(0, plafondEUR);
  const versementsRetenus = Math.min(paidEur, ceilingEur);
  return {
    economie: versementsRetenus * Math.max(0, tmi),
    versementsRetenus,
    depassementPlafond: Math.max(0, paidEur - ceilingEur),
  };
}

/** The withdrawal that leaves this much after tax. */
export function grossUpForTax(net: number, taxPct: number): number {
  return net / (1 - Math.min(Math.max(0, taxPct), 99) / 100);
}
