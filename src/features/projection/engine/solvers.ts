import type { OneOffEvent } from "../scenariosStore";
import { clamp, readPlan, runProjection } from "./projection";

const clampYears = (years: number) => clamp(Math.round(years), 1, 100);

interface RetirementPlan {
  /** In EUR, as it is paid in the first year of independence. */
  retraitMensuel: number;
  rendementAnnuel: number;
  inflation: number;
  dureeRetraiteAnnees: number;
  evenements?: readonly OneOffEvent[];
}

/**
 * The capital that pays the withdrawals of the whole retirement, each at the end of its year. An inheritance
 * pays for what comes after it, and for nothing before.
 */
export function targetCapital(plan: RetirementPlan, firstYear = 0): number {
  const { withdrawalIn, eventIn } = readPlan({ ...plan, capitalInitial: 0 });
  let needed = 0;
  for (let year = clampYears(plan.dureeRetraiteAnnees) - 1; year >= 0; year -= 1) {
    const spent = withdrawalIn(year) - eventIn(firstYear + year);
    needed = Math.max(0, needed + spent) / (1 + plan.rendementAnnuel);
  }
  return needed;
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
  const capitalCible = targetCapital(plan, years);
  const { eventIn } = readPlan({ ...plan, capitalInitial: 0 });
  let capitalActuelProjete = Math.max(0, plan.capitalActuel);
  for (let year = 0; year < years; year += 1) {
    capitalActuelProjete = capitalActuelProjete * (1 + rate) + eventIn(year);
  }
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
  const { retraitMensuel, rendementAnnuel, inflation, versementMensuel, evenements = [] } = plan;
  const retirementYears = clampYears(plan.dureeRetraiteAnnees);
  const lastYear = clampYears(plan.maxAnnees ?? 40);
  const independentIn = (anneeDecrochage: number) =>
    runProjection({
      retraitMensuel,
      rendementAnnuel,
      inflation,
      versementMensuel,
      evenements,
      anneeDecrochage,
      capitalInitial: plan.capitalActuel,
      indexationVersements: plan.indexationVersements,
      dureeMaxAnnees: anneeDecrochage + retirementYears,
    });
  for (let year = 0; year <= lastYear; year += 1) {
    const { years, depleted, capitalAuDecrochage } = independentIn(year);
    // An expense that the savings can't pay stays to be paid.
    const isSpent = years.some(({ capitalDebut, capitalFin }) => capitalDebut > 0 && !capitalFin);
    if (!depleted && !isSpent)
      return { atteignable: true, anneeDecrochage: year, capitalAuDecrochage };
  }
  const { capitalAuDecrochage } = independentIn(lastYear);
  return { atteignable: false, anneeDecrochage: null, capitalAuDecrochage };
}
