/*
 * Turns the page's assumptions into what the projection engine and the solvers are asked, and
 * reads a net worth out of the engine's answer. Withdrawals are grossed up for tax and
 * contributions brought to a month on the way, so the engines get neither net amounts nor
 * quarterly ones. Nothing is kept between calls: the result of a run on the built inputs is what
 * the yearly net worth starts from.
 */
import type { FxRates } from "../../../core/market/records";
import { convertToEur } from "../../../core/reference/currencies";
import { liabilityRemainingAt } from "../../../core/wealth/loans";
import type { Liability, WealthItem } from "../../../core/wealth/records";
import { type ProjectionInputs, type ProjectionResult, runProjection } from "../engine/projection";
import { solveEarliestFiYear, solveRequiredSavings } from "../engine/solvers";
import {
  type Assumptions,
  grossWithdrawal,
  monthlyContribution,
  PROJECTION_WINDOW_YEARS,
} from "./state";

interface DividendPlan {
  /** EUR a year. */
  income: number;
  growth: number;
}

/** What all engines are asked. */
export function projectionInputs(
  assumptions: Assumptions,
  capital: number,
  dividends: DividendPlan,
): ProjectionInputs {
  const { anneeDecrochage, rendementAnnuel, inflation, includeDividends } = assumptions;
  // Contributions end when the capital starts to pay. With year 0 they and their indexation go in
  // as 0, whatever amount the form still holds.
  const saves = anneeDecrochage > 0;
  return {
    capitalInitial: capital,
    retraitMensuel: grossWithdrawal(assumptions),
    rendementAnnuel,
    inflation,
    anneeDecrochage,
    dureeMaxAnnees: PROJECTION_WINDOW_YEARS,
    revenuPassifAnnuelEur: includeDividends ? dividends.income : 0,
    dgrRevenuPassif: includeDividends ? dividends.growth : 0,
    versementMensuel: saves ? monthlyContribution(assumptions) : 0,
    indexationVersements: saves ? assumptions.indexationVersements : 0,
    evenements: [...assumptions.evenements],
  };
}

export function withoutDividends(inputs: ProjectionInputs): ProjectionResult {
  return runProjection({ ...inputs, revenuPassifAnnuelEur: 0, dgrRevenuPassif: 0 });
}

/** What the user wants to spend is told in today's euros: by then it has grown with the prices. */
export function requiredSavings(assumptions: Assumptions, capital: number, years: number) {
  const { rendementAnnuel, inflation, anneeDecrochage, evenements } = assumptions;
  // The solver gets at least one year of saving, even for year 0. The same count inflates the
  // withdrawal: 2,000 gross at 2 % over 20 years is asked as about 2,972.
  const anneesAvantRetraite = Math.max(1, anneeDecrochage);
  return solveRequiredSavings({
    rendementAnnuel,
    inflation,
    evenements,
    anneesAvantRetraite,
    retraitMensuel: grossWithdrawal(assumptions) * (1 + inflation) ** anneesAvantRetraite,
    dureeRetraiteAnnees: years,
    capitalActuel: capital,
  });
}

export function earliestIndependence(assumptions: Assumptions, capital: number, years: number) {
  const { rendementAnnuel, inflation, indexationVersements, evenements } = assumptions;
  return solveEarliestFiYear({
    rendementAnnuel,
    inflation,
    indexationVersements,
    evenements,
    retraitMensuel: grossWithdrawal(assumptions),
    versementMensuel: monthlyContribution(assumptions),
    dureeRetraiteAnnees: years,
    capitalActuel: capital,
  });
}

interface OutsideCapital {
  /** Those of the perimeter are in the projected capital already. */
  wealthItems: readonly WealthItem[];
  liabilities: readonly Liability[];
  fxRates: FxRates | null;
}

/** The capital with what lies beside it and without what is still owed, at the end of each year. */
export function netWorthByYear(
  { years }: ProjectionResult,
  { wealthItems, liabilities, fxRates }: OutsideCapital,
  today: Date = new Date(),
): number[] | undefined {
  const worth = wealthItems.reduce(
    (sum, { value, devise }) => sum + convertToEur(value, devise, fxRates),
    0,
  );
  // With nothing to add or take off, the curve would only repeat the capital.
  if (liabilities.length === 0 && worth === 0) return undefined;
  return years.map(({ year, capitalFin }) => {
    // A copy for each year, since setFullYear changes the date in place and the offsets would
    // otherwise add up. Year 0 ends one year from today.
    const end = new Date(today);
    end.setFullYear(end.getFullYear() + year + 1);
    const owed = liabilities.reduce(
      (sum, loan) => sum + convertToEur(liabilityRemainingAt(loan, end), loan.devise, fxRates),
      0,
    );
    return capitalFin + worth - owed;
  });
}
