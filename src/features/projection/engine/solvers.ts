import { clamp, runProjection } from "./projection";

const clampYears = (years: number) => clamp(Math.round(years), 1, 100);

interface RetirementPlan {
  /** In EUR, as it is paid in the first year of independence. */
  retraitMensuel: number;
  rendementAnnuel: number;
  inflation: number;
  dureeRetraiteAnnees: number;
}

/** The capital that pays the withdrawals of the whole retirement, each at the end of its year. */
export function targetCapital(plan: RetirementPlan): number {
  const withdrawal = 12 * Math.max(0, plan.retraitMensuel);
  const years = clampYears(plan.dureeRetraiteAnnees);
  const ratio = (1 + plan.inflation) / (1 + plan.rendementAnnuel);
  const annuity = Math.abs(1 - ratio) < 1e-9 ? years : (1 - ratio ** years) / (1 - ratio);
  return (withdrawal / (1 + plan.rendementAnnuel)) * annuity;
}

interface RequiredSavingsResult {
  capitalCible: number;
  capitalActuelProjete: number;
  epargneMensuelle: number;
  objectifDejaAtteint: boolean;
  effortTotalEpargne: number;
}

/** What to save each month to be independent on a given date. */
export function solveRequiredSavings(
  plan: RetirementPlan & { capitalActuel: number; anneesAvantRetraite: number },
): RequiredSavingsResult {
  const { rendementAnnuel: rate } = plan;
  const years = clampYears(plan.anneesAvantRetraite);
  const growth = (1 + rate) ** years;
  const capitalCible = targetCapital(plan);
  const capitalActuelProjete = Math.max(0, plan.capitalActuel) * growth;
  const gap = capitalCible - capitalActuelProjete;
  const savedPerEuro = Math.abs(rate) < 1e-9 ? years : (growth - 1) / rate;
  const epargneMensuelle = Math.max(0, gap) / savedPerEuro / 12;
  return {
    capitalCible,
    capitalActuelProjete,
    epargneMensuelle,
    objectifDejaAtteint: gap <= 0,
    effortTotalEpargne: epargneMensuelle * 12 * years,
  };
}

interface EarliestFiResult {
  atteignable: boolean;
  /** Years from now. */
  anneeDecrochage: number | null;
  capitalAuDecrochage: number;
}

/** The first year from which the capital lasts through the retirement. */
export function solveEarliestFiYear(
  plan: RetirementPlan & {
    capitalActuel: number;
    versementMensuel: number;
    indexationVersements: number;
    maxAnnees?: number;
  },
): EarliestFiResult {
  const { retraitMensuel, rendementAnnuel, inflation, versementMensuel } = plan;
  const retirementYears = clampYears(plan.dureeRetraiteAnnees);
  const lastYear = clampYears(plan.maxAnnees ?? 40);
  const independentIn = (anneeDecrochage: number) =>
    runProjection({
      retraitMensuel,
      rendementAnnuel,
      inflation,
      versementMensuel,
      anneeDecrochage,
      capitalInitial: plan.capitalActuel,
      indexationVersements: plan.indexationVersements,
      dureeMaxAnnees: anneeDecrochage + retirementYears,
    });
  for (let year = 0; year <= lastYear; year += 1) {
    const { depleted, capitalAuDecrochage } = independentIn(year);
    if (!depleted) return { atteignable: true, anneeDecrochage: year, capitalAuDecrochage };
  }
  const { capitalAuDecrochage } = independentIn(lastYear);
  return { atteignable: false, anneeDecrochage: null, capitalAuDecrochage };
}
