/*
 * Checks the page's state and figures together, with the real engine and solver rather than mocks.
 * The starting state is built once from a capital of 300,000 and shared; the reducer and the
 * spreads return new objects, so no test changes it for another. Expected amounts are either exact
 * results of the defaults or bounds that hold whatever the engine's yearly detail.
 */
import { describe, expect, it, test } from "vitest";
import type { Liability, WealthItem } from "../../../core/wealth/records";
import { runProjection } from "../engine/projection";
import type { ProjectionScenario } from "../scenariosStore";
import { netWorthByYear, projectionInputs, requiredSavings } from "./figures";
import { initialState, isModified, reduceProjection, scenarioFieldsOf } from "./state";

const NO_DIVIDENDS = { income: 0, growth: 0 };
const state = { ...initialState(300_000), renteTaxPct: 0 };

// 100,000 × 0.04 / 12 rounds to 333 and 1,000 gives 3; 1,000,000 would give 3,333 and is capped at
// 1,500. No capital gets the cap too, not 0.
test.each([
  [100_000, 333],
  [1_000_000, 1_500],
  [1_000, 3],
  [0, 1_500],
])("a capital of %i first pays %i a month", (capital, amount) => {
  expect(initialState(capital).retraitMensuel).toBe(amount);
});

describe("a saved scenario", () => {
  const fields = scenarioFieldsOf({
    ...state,
    perimetreOverrides: { a: true, b: false },
    evenements: [{ annee: 1, montant: -5, label: "" }],
  });
  const scenario: ProjectionScenario = {
    ...fields,
    id: "s",
    label: "Mine",
    createdAt: "",
    updatedAt: "",
  };
  const loaded = reduceProjection(state, { type: "load", scenario });

  it("comes back as it was saved, whatever the order of its keys", () => {
    expect(isModified(loaded, scenario)).toBe(false);
    // The same overrides written in the other order: plain JSON text would differ here.
    const reordered = { ...loaded, perimetreOverrides: { b: false, a: true } };
    expect(isModified(reordered, scenario)).toBe(false);
    expect(isModified({ ...loaded, inflation: 0.03 }, scenario)).toBe(true);
  });

  it("with the first fields alone gets the values that it lacks", () => {
    const { id, label, createdAt, updatedAt } = scenario;
    const { retraitMensuel, rendementAnnuel, inflation, includeDividends } = scenario;
    const old: ProjectionScenario = {
      id,
      label,
      createdAt,
      updatedAt,
      retraitMensuel,
      rendementAnnuel,
      inflation,
      includeDividends,
      padiManuel: null,
      dgrManuel: null,
    };
    // Loaded over a state that holds an event, so the empty list shows that missing fields take
    // defaults and not the values in place.
    const read = reduceProjection(loaded, { type: "load", scenario: old });
    expect(read).toMatchObject({ versementMontant: 500, renteTaxPct: 30, evenements: [] });
    expect(isModified(read, old)).toBe(false);
  });
});

it("asks for a year of independence where savings need one", () => {
  const plan = (anneeDecrochage: number) =>
    reduceProjection({ ...state, anneeDecrochage }, { type: "plan", mode: "epargner" });
  expect([plan(0).anneeDecrochage, plan(7).anneeDecrochage]).toEqual([15, 7]);
});

it("saves enough for the whole retirement at the prices of then", () => {
  const plan = { ...state, retraitMensuel: 2_000, anneeDecrochage: 20 };
  const { epargneMensuelle } = requiredSavings(plan, 50_000, 30);
  const saved = { ...plan, versementMontant: epargneMensuelle };
  const inputs = projectionInputs(saved, 50_000, NO_DIVIDENDS);
  // Twenty years of saving and thirty of retirement end at 50, which is the usual window's limit;
  // 60 lets a capital that lasts too long show up.
  const { longevity } = runProjection({ ...inputs, dureeMaxAnnees: 60 });
  expect(Math.abs(longevity - 50)).toBeLessThanOrEqual(1);
});

test("the net worth adds what lies outside of the capital and takes off what is owed", () => {
  const result = runProjection(projectionInputs(state, 300_000, NO_DIVIDENDS));
  // The casts are enough because only the value and the currency of an item are read.
  const home = { value: 200_000, devise: "EUR" } as WealthItem;
  const loan = {
    principal: 100_000,
    annualRatePct: 2,
    termMonths: 120,
    insuranceMonthly: 0,
    startDate: new Date().toISOString().slice(0, 10),
    devise: "EUR",
  } as Liability;
  const capital = (year: number) => result.years[year]?.capitalFin ?? 0;
  const worth = netWorthByYear(result, { wealthItems: [home], liabilities: [loan], fxRates: null });
  // Index 11 is twelve years from today, past the loan's 120 months, so only the home is added.
  expect(worth?.[11]).toBeCloseTo(capital(11) + 200_000, 2);
  // After one year well over 80,000 is still owed, so the home adds less than 120,000.
  expect(worth?.[0]).toBeLessThan(capital(0) + 120_000);
  expect(
    netWorthByYear(result, { wealthItems: [], liabilities: [], fxRates: null }),
  ).toBeUndefined();
});
