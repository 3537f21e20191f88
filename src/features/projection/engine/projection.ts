/*
 * Projects a capital year by year, through savings first and withdrawals after. readPlan bounds
 * the inputs and makes yearly amounts of the monthly ones; runProjection then walks the years,
 * takes the flows of each from yearOf and stops at the first withdrawal year that ends with
 * nothing. The scenarios run the same projection with preset rates, and the last functions turn
 * its longevity into a text or a date.
 */
import { dayKey } from "../../../core/format/calendar";
import { i18n } from "../../../i18n/i18n";
import type { OneOffEvent } from "../scenariosStore";

/** Amounts in EUR, rates as fractions a year. Years count from 0. */
export interface ProjectionInputs {
  capitalInitial: number;
  /** In today's euros. */
  retraitMensuel: number;
  rendementAnnuel: number;
  inflation: number;
  dureeMaxAnnees?: number;
  /** Dividends, in today's euros. */
  revenuPassifAnnuelEur?: number;
  dgrRevenuPassif?: number;
  /** Savings until the year of independence. */
  versementMensuel?: number;
  /** The first year of withdrawals; 0 means at once. */
  anneeDecrochage?: number;
  indexationVersements?: number;
  evenements?: readonly OneOffEvent[];
}

interface ProjectionYear {
  year: number;
  capitalDebut: number;
  retraitAjuste: number;
  revenuPassifAjuste: number;
  /** What the capital itself pays. */
  retraitNet: number;
  versementAjuste: number;
  phase: "accumulation" | "retrait";
  capitalFin: number;
  depleted: boolean;
}

export interface ProjectionResult {
  years: ProjectionYear[];
  /** In years, those of the savings phase included. */
  longevity: number;
  depleted: boolean;
  taux_retrait_initial: number;
  capitalAuDecrochage: number;
  taux_retrait_decrochage: number;
}

const DEFAULT_HORIZON = 50;

export const clamp = (value: number, min: number, max: number) =>
  Math.min(max, Math.max(min, value));

/** The plan that all engines follow, its inputs within their bounds. */
export function readPlan(inputs: ProjectionInputs) {
  // Bounded but not rounded: with 2.5 the loop of runProjection still runs years 0, 1 and 2. The
  // Monte Carlo and multi-account runs round the value before they pass it on.
  const horizon = clamp(inputs.dureeMaxAnnees ?? DEFAULT_HORIZON, 1, 100);
  const withdrawal = 12 * Math.max(0, inputs.retraitMensuel);
  const contribution = 12 * Math.max(0, inputs.versementMensuel ?? 0);
  const passiveIncome = Math.max(0, inputs.revenuPassifAnnuelEur ?? 0);
  // Rates aren't bounded here, unlike the amounts, so a negative one makes the yearly amounts
  // shrink.
  const { inflation, dgrRevenuPassif = 0, indexationVersements = 0 } = inputs;
  const events = eventsByYear(inputs.evenements);
  return {
    capital: Math.max(0, inputs.capitalInitial),
    horizon,
    withdrawal,
    contribution,
    passiveIncome,
    independenceYear: clamp(Math.floor(inputs.anneeDecrochage ?? 0), 0, horizon),
    // Year 0 isn't indexed: at 2% inflation, 12,000 a year becomes 12,240 in year 1 and 12,484.80
    // in year 2.
    withdrawalIn: (year: number) => withdrawal * (1 + inflation) ** year,
    passiveIncomeIn: (year: number) => passiveIncome * (1 + dgrRevenuPassif) ** year,
    contributionIn: (year: number) => contribution * (1 + indexationVersements) ** year,
    hasEvents: events.size > 0,
    /** What comes in that year, or less than nothing for an expense. */
    eventIn: (year: number) => events.get(year) ?? 0,
  };
}

function eventsByYear(events: readonly OneOffEvent[] = []): Map<number, number> {
  const amounts = new Map<number, number>();
  for (const { annee, montant } of events) {
    // One NaN would spread to the capital of that year and of those after it, and a NaN capital
    // never tests as depleted.
    if (!Number.isFinite(annee) || !Number.isFinite(montant)) continue;
    // An event at 3.7 falls in year 3 and one before now in year 0. Amounts of the same year add
    // up, so an expense can cancel an inheritance.
    const year = Math.max(0, Math.floor(annee));
    amounts.set(year, (amounts.get(year) ?? 0) + montant);
  }
  return amounts;
}

/** How long a capital pays a monthly withdrawal, year by year. */
export function runProjection(inputs: ProjectionInputs): ProjectionResult {
  const plan = readPlan(inputs);
  const { capital: initialCapital, horizon, withdrawal, independenceYear } = plan;
  // Contributions count when at least one year comes before independence; with independence at
  // once, none is ever paid in.
  const saves = independenceYear > 0 && plan.contribution > 0;
  // Savings or an event can still build a capital from nothing, so such plans go through the loop.
  if (initialCapital === 0 && !saves && !plan.hasEvents) return emptyResult(plan);

  const years: ProjectionYear[] = [];
  let capital = initialCapital;
  let capitalAuDecrochage = 0;
  let depleted = false;
  for (let year = 0; year < horizon && !depleted; year += 1) {
    // Read before the year's growth and first withdrawal, so it is the capital on the day that
    // withdrawals begin.
    if (year === independenceYear) capitalAuDecrochage = capital;
    // The return applies to the opening capital alone; events, savings and withdrawals come at the
    // end of the year. So 100,000 at 4% with 12,000 withdrawn ends at 92,000.
    const grown = capital * (1 + inputs.rendementAnnuel) + plan.eventIn(year);
    const row = yearOf(plan, year);
    const end = grown + row.versementAjuste - row.retraitNet;
    // A savings year that ends at zero or below doesn't stop the run, since later contributions
    // can build the capital again. A withdrawal year that ends at exactly zero does.
    depleted = row.phase === "retrait" && end <= 0;
    const capitalFin = Math.max(0, end);
    years.push({ ...row, capitalDebut: capital, capitalFin, depleted });
    capital = capitalFin;
  }
  // The loop ends before it reaches this year, so the capital left by the last savings year is
  // taken instead.
  if (independenceYear === horizon) capitalAuDecrochage = capital;
  // Also keeps the rate below from dividing by zero.
  const hasWithdrawals = independenceYear < horizon && capitalAuDecrochage > 0;
  return {
    years,
    longevity: years.length,
    depleted,
    taux_retrait_initial: initialCapital > 0 ? withdrawal / initialCapital : 0,
    capitalAuDecrochage,
    taux_retrait_decrochage: hasWithdrawals
      ? plan.withdrawalIn(independenceYear) / capitalAuDecrochage
      : 0,
  };
}

type Plan = ReturnType<typeof readPlan>;

function yearOf(plan: Plan, year: number) {
  if (year < plan.independenceYear) {
    const versementAjuste = plan.contributionIn(year);
    const nothing = { retraitAjuste: 0, revenuPassifAjuste: 0, retraitNet: 0 };
    return { year, ...nothing, versementAjuste, phase: "accumulation" as const };
  }
  const retraitAjuste = plan.withdrawalIn(year);
  const revenuPassifAjuste = plan.passiveIncomeIn(year);
  // Passive income above the withdrawal isn't added to the capital: the surplus is dropped.
  const retraitNet = Math.max(0, retraitAjuste - revenuPassifAjuste);
  const paid = { retraitAjuste, revenuPassifAjuste, retraitNet };
  return { year, ...paid, versementAjuste: 0, phase: "retrait" as const };
}

function emptyResult(plan: Plan): ProjectionResult {
  // Independence is moved to year 0 so that the row shows a withdrawal even when the plan starts
  // with savings. The result has this one row, but a longevity of 0.
  const row = yearOf({ ...plan, independenceYear: 0 }, 0);
  return {
    years: [{ ...row, capitalDebut: 0, capitalFin: 0, depleted: true }],
    longevity: 0,
    depleted: true,
    taux_retrait_initial: 0,
    capitalAuDecrochage: 0,
    taux_retrait_decrochage: 0,
  };
}

export type ScenarioId = "optimiste" | "moyen" | "pessimiste";

interface ScenarioPreset {
  id: ScenarioId;
  /** A catalogue key. */
  label: string;
  emoji: string;
  rendementAnnuel: number;
  inflation: number;
  color: string;
}

/**
 * After inflation, the capital gains about 4.4% a year in the first scenario and 2% in the second,
 * and loses about 1% in the third.
 */
export const PROJECTION_SCENARIOS: readonly ScenarioPreset[] = [
  {
    id: "optimiste",
    label: "projection.scenario.optimiste",
    emoji: "🟢",
    rendementAnnuel: 0.06,
    inflation: 0.015,
    color: "#10b981",
  },
  {
    id: "moyen",
    label: "projection.scenario.moyen",
    emoji: "🟡",
    rendementAnnuel: 0.04,
    inflation: 0.02,
    color: "#f59e0b",
  },
  {
    id: "pessimiste",
    label: "projection.scenario.pessimiste",
    emoji: "🔴",
    rendementAnnuel: 0.02,
    inflation: 0.03,
    color: "#ef4444",
  },
];

export function runScenarioProjections(
  inputs: Omit<ProjectionInputs, "rendementAnnuel" | "inflation">,
): Record<ScenarioId, ProjectionResult> {
  const results = PROJECTION_SCENARIOS.map(({ id, rendementAnnuel, inflation }) => [
    id,
    runProjection({ ...inputs, rendementAnnuel, inflation }),
  ]);
  // The cast holds as long as the presets have an entry for each ScenarioId; the compiler wouldn't
  // notice a missing one.
  return Object.fromEntries(results) as Record<ScenarioId, ProjectionResult>;
}

/** The first year's share of the capital that is held to last. */
export const WITHDRAWAL_RULE_RATE = 0.04;

type Longevity = Pick<ProjectionResult, "longevity" | "depleted">;

export function longevityText({ longevity, depleted }: Longevity): string {
  // Comes before the test of depleted, since an empty result is depleted too and would otherwise
  // read as a count of 0 years.
  if (longevity === 0) return i18n.t("projection.longevity.depleted");
  return depleted
    ? i18n.t("projection.longevity.years", { count: longevity })
    : i18n.t("projection.longevity.capped", { years: longevity });
}

/** The day on which the capital runs out, where the user is. */
export function depletionDate(
  { longevity, depleted }: Longevity,
  today: Date = new Date(),
): string | null {
  if (!depleted) return null;
  // A copy, because setFullYear changes the date it is called on and the caller owns `today`.
  const day = new Date(today);
  // From 29 February, a target year that isn't a leap year gives 1 March.
  day.setFullYear(day.getFullYear() + longevity);
  return dayKey(day);
}
