/*
 * Holds the page's choices as one plain record, with the reducer that changes it and the
 * conversions to and from a saved scenario. Loading fills the gaps of a scenario with defaults,
 * and the check for changes fills them the same way, so a scenario just loaded counts as
 * unmodified. Only the assumptions travel into a scenario; the other settings stay with the page.
 * The functions are pure and return new objects, and the amounts kept here are as the user entered
 * them, converted to gross or monthly ones on request.
 */
import { DEFAULT_RENTE_TAX_PCT, grossUpForTax } from "../../../core/tax/withdrawals";
import type { PerimeterOverrides } from "../engine/perimeter";
import type { ContributionPeriod, OneOffEvent, ProjectionScenario } from "../scenariosStore";

export const PROJECTION_WINDOW_YEARS = 50;
const DEFAULT_MONTHLY_WITHDRAWAL = 1_500;
const DEFAULT_SAVINGS_FI_YEAR = 15;

/**
 * Payments in a year for each period, which monthlyContribution uses to spread an amount over
 * twelve months.
 */
export const PERIODICITY_PER_YEAR: Readonly<Record<ContributionPeriod, number>> = {
  mensuel: 12,
  trimestriel: 4,
  semestriel: 2,
  annuel: 1,
};

export const PERIODICITY_LABEL_KEYS: Readonly<Record<ContributionPeriod, string>> = {
  mensuel: "projection.periodicityPer.mensuel",
  trimestriel: "projection.periodicityPer.trimestriel",
  semestriel: "projection.periodicityPer.semestriel",
  annuel: "projection.periodicityPer.annuel",
};

/** What the user assumes, and what a saved scenario keeps of it. */
export interface Assumptions {
  /** Chosen by hand; null while the capital follows the perimeter. */
  capitalOverride: number | null;
  perimetreOverrides: PerimeterOverrides;
  /** Net, in today's euros. */
  retraitMensuel: number;
  /**
   * In percent, such as 30, unlike the rates below, which are fractions such as 0.04.
   */
  renteTaxPct: number;
  rendementAnnuel: number;
  inflation: number;
  /**
   * Paid once per period of periodiciteVersement, so not always a monthly amount.
   */
  versementMontant: number;
  periodiciteVersement: ContributionPeriod;
  /** Years until the capital pays; 0 means at once. */
  anneeDecrochage: number;
  indexationVersements: number;
  evenements: readonly OneOffEvent[];
  includeDividends: boolean;
  /** Chosen by hand; null for the computed one. */
  padiManuel: number | null;
  dgrManuel: number | null;
}

type PlannerMode = "simuler" | "epargner" | "decrocher";
export type ChartMode = "deterministic" | "scenarios" | "montecarlo";

/**
 * The fields added here are not written to a scenario. Loading one leaves them as they are, except
 * scenarioId, which then names the loaded scenario.
 */
export interface ProjectionState extends Assumptions {
  mode: PlannerMode;
  dureeRetraite: number;
  chart: ChartMode;
  volatility: number;
  regime: "pea" | "cto";
  latentGainShare: number;
  withdrawalOrder: "cto-first" | "pea-first";
  household: "seul" | "couple";
  scenarioId: string | null;
}

/** A year's 4 % of the capital, up to a modest income. */
function defaultWithdrawal(capital: number): number {
  // Without this case an empty or negative capital would propose a withdrawal of 0 or less.
  if (capital <= 0) return DEFAULT_MONTHLY_WITHDRAWAL;
  // The cap is reached at a capital of 450,000, where 4 % over twelve months is 1,500.
  return Math.min(DEFAULT_MONTHLY_WITHDRAWAL, Math.round((capital * 0.04) / 12));
}

export function initialState(
  capital: number,
  perimetreOverrides: PerimeterOverrides = {},
): ProjectionState {
  return {
    capitalOverride: null,
    perimetreOverrides,
    retraitMensuel: defaultWithdrawal(capital),
    renteTaxPct: DEFAULT_RENTE_TAX_PCT,
    rendementAnnuel: 0.04,
    inflation: 0.02,
    versementMontant: 500,
    periodiciteVersement: "mensuel",
    anneeDecrochage: 0,
    indexationVersements: 0,
    evenements: [],
    includeDividends: false,
    padiManuel: null,
    dgrManuel: null,
    mode: "simuler",
    dureeRetraite: 30,
    chart: "deterministic",
    volatility: 0.15,
    regime: "cto",
    latentGainShare: 0.3,
    withdrawalOrder: "cto-first",
    household: "seul",
    scenarioId: null,
  };
}

/**
 * Picks the fields by name, because a whole ProjectionState may be passed and a spread would carry
 * its page settings along. The keys stand in the same order as in assumptionsOfScenario;
 * isModified compares texts and depends on that.
 */
function assumptionsOf(state: Assumptions): Assumptions {
  return {
    capitalOverride: state.capitalOverride,
    perimetreOverrides: state.perimetreOverrides,
    retraitMensuel: state.retraitMensuel,
    renteTaxPct: state.renteTaxPct,
    rendementAnnuel: state.rendementAnnuel,
    inflation: state.inflation,
    versementMontant: state.versementMontant,
    periodiciteVersement: state.periodiciteVersement,
    anneeDecrochage: state.anneeDecrochage,
    indexationVersements: state.indexationVersements,
    evenements: state.evenements,
    includeDividends: state.includeDividends,
    padiManuel: state.padiManuel,
    dgrManuel: state.dgrManuel,
  };
}

/** Older scenarios lack what came later. */
function assumptionsOfScenario(scenario: ProjectionScenario): Assumptions {
  // A new assumption needs its default here, or older scenarios would load it as undefined. When
  // cycleVie is false it wins over the stored year: false with year 12 reads as 0, while a missing
  // cycleVie leaves 12.
  return {
    capitalOverride: scenario.capitalOverride ?? null,
    perimetreOverrides: scenario.perimetreOverrides ?? {},
    retraitMensuel: scenario.retraitMensuel,
    renteTaxPct: scenario.renteTaxPct ?? DEFAULT_RENTE_TAX_PCT,
    rendementAnnuel: scenario.rendementAnnuel,
    inflation: scenario.inflation,
    versementMontant: scenario.versementMontant ?? 500,
    periodiciteVersement: scenario.periodiciteVersement ?? "mensuel",
    anneeDecrochage: scenario.cycleVie === false ? 0 : (scenario.anneeDecrochage ?? 0),
    indexationVersements: scenario.indexationVersements ?? 0,
    evenements: scenario.evenements ?? [],
    includeDividends: scenario.includeDividends,
    padiManuel: scenario.padiManuel ?? null,
    dgrManuel: scenario.dgrManuel ?? null,
  };
}

/** The fields of a stored scenario that the page's values give. */
export function scenarioFieldsOf(state: Assumptions) {
  // The overrides and the list of events are copied, so the stored scenario does not share them
  // with the page's state. cycleVie follows from the year, which makes reading the fields back
  // give the same year.
  const { perimetreOverrides, evenements, ...values } = assumptionsOf(state);
  return {
    ...values,
    perimetreOverrides: { ...perimetreOverrides },
    evenements: [...evenements],
    cycleVie: state.anneeDecrochage > 0,
  };
}

/** Whatever the order in which the fields were written. */
const inOrder = (value: unknown): unknown =>
  typeof value === "object" && value !== null && !Array.isArray(value)
    ? Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))
    : value;

export function isModified(state: Assumptions, scenario: ProjectionScenario | undefined): boolean {
  if (!scenario) return false;
  // Key order is evened out within the overrides and within each event, but the events keep their
  // sequence: swapping two of them counts as a change.
  const text = (assumptions: Assumptions) =>
    JSON.stringify({
      ...assumptions,
      perimetreOverrides: inOrder(assumptions.perimetreOverrides),
      evenements: assumptions.evenements.map(inOrder),
    });
  return text(assumptionsOf(state)) !== text(assumptionsOfScenario(scenario));
}

type ProjectionAction =
  | { type: "change"; changes: Partial<ProjectionState> }
  | { type: "plan"; mode: PlannerMode }
  | { type: "load"; scenario: ProjectionScenario };

export function reduceProjection(
  state: ProjectionState,
  action: ProjectionAction,
): ProjectionState {
  switch (action.type) {
    case "change":
      return { ...state, ...action.changes };
    case "plan": {
      // Saving needs at least one year before the capital pays, so year 0 becomes 15. A year
      // already chosen stays, and going back to another mode does not restore the 0.
      const needsYear = action.mode === "epargner" && state.anneeDecrochage < 1;
      const anneeDecrochage = needsYear ? DEFAULT_SAVINGS_FI_YEAR : state.anneeDecrochage;
      return { ...state, mode: action.mode, anneeDecrochage };
    }
    case "load":
      return {
        ...state,
        ...assumptionsOfScenario(action.scenario),
        scenarioId: action.scenario.id,
      };
  }
}

export function monthlyContribution({ versementMontant, periodiciteVersement }: Assumptions) {
  // 600 a quarter is 600 × 4 / 12 = 200 a month.
  return (versementMontant * PERIODICITY_PER_YEAR[periodiciteVersement]) / 12;
}

export function grossWithdrawal({ retraitMensuel, renteTaxPct }: Assumptions): number {
  return grossUpForTax(retraitMensuel, renteTaxPct);
}
