/*
 * Checks the projection engine from the plain yearly run to random markets, the planner, taxed
 * withdrawals and the choice of what counts as capital. Growth and inflation are often 0, so that
 * the expected figures follow from simple sums. The parts are also held against each other: a
 * simulation without uncertainty must match the plain projection, and the solvers must agree with
 * hand-made savings plans. The last groups cover the steps before a taxed run, where positions,
 * accounts and other wealth become entries with a value and a gain.
 */
import { describe, expect, it, test } from "vitest";
import type { Account } from "../../../core/accounts/records";
import { FISCAL_RATES_DEFAULT as RATES } from "../../../core/tax/fiscalRates";
import type { WealthItem } from "../../../core/wealth/records";
import { mulberry32, percentile, simulateMonteCarlo } from "./monteCarlo";
import {
  buildCapitalBricks,
  type CapitalBrick,
  perimeterIncludedTotal,
  toggleBrickOverride,
} from "./perimeter";
import { depletionDate, type ProjectionInputs, runProjection } from "./projection";
import { solveEarliestFiYear, solveRequiredSavings, targetCapital } from "./solvers";
import {
  accountsForTaxProjection,
  runTaxedMultiAccountProjection,
  scaleTaxAccounts,
  type TaxAccountEntry,
  taxEntriesOfCapital,
} from "./taxedAccounts";
import { runTaxedProjection } from "./taxedProjection";

/**
 * The base case: 12,000 a year out of 100,000, with nothing growing, lasts 8.33 years and so ends
 * in the ninth.
 */
const plan: ProjectionInputs = {
  capitalInitial: 100_000,
  retraitMensuel: 1_000,
  rendementAnnuel: 0,
  inflation: 0,
};

describe("a capital that pays a monthly withdrawal", () => {
  const event = (annee: number, montant: number) => ({ annee, montant, label: "" });
  // Each row changes the base plan and names only the figures that matter to it. A longevity of 50
  // means that the money lasts to the default horizon.
  test.each<[string, Partial<ProjectionInputs>, object]>([
    [
      "runs out in the ninth year",
      {},
      { longevity: 9, depleted: true, taux_retrait_initial: 0.12 },
    ],
    ["outlives the horizon", { rendementAnnuel: 0.1, retraitMensuel: 500 }, { longevity: 50 }],
    ["is gone at once when it is nothing", { capitalInitial: 0 }, { longevity: 0, depleted: true }],
    [
      "is first saved up",
      { capitalInitial: 0, versementMensuel: 500, anneeDecrochage: 5.9, retraitMensuel: 100 },
      { capitalAuDecrochage: 30_000, longevity: 30, depleted: true },
    ],
    [
      "only grows when independence lies beyond the horizon",
      { dureeMaxAnnees: 10, anneeDecrochage: 80, versementMensuel: 100 },
      { capitalAuDecrochage: 112_000, taux_retrait_decrochage: 0, depleted: false },
    ],
    [
      "is helped and hurt by single events, unreadable ones apart",
      { evenements: [event(0, 12_000), event(0.5, -20_000), event(2, Number.NaN)] },
      { longevity: 8 },
    ],
    [
      "pays what dividends leave open",
      { revenuPassifAnnuelEur: 13_000 },
      { longevity: 50, depleted: false },
    ],
  ])("%s", (_name, changes, expected) => {
    expect(runProjection({ ...plan, ...changes })).toMatchObject(expected);
  });

  it("measures the first withdrawal in the money of its year", () => {
    const later = { ...plan, inflation: 0.02, anneeDecrochage: 10 };
    const { taux_retrait_decrochage } = runProjection(later);
    // After ten years at 2% the 12,000 have become about 14,628, so the rate is 0.146 and not
    // 0.12.
    expect(taux_retrait_decrochage).toBeCloseTo((12_000 * 1.02 ** 10) / 100_000, 10);
  });

  it("names the day on which it ends where the user is", () => {
    // Half past eleven at night on the last day of a year. In time zones behind UTC the UTC date
    // is already 1 January, so a result taken from it would be a day and a year off.
    const lateEvening = new Date(2026, 11, 31, 23, 30);
    expect(depletionDate({ longevity: 12, depleted: true }, lateEvening)).toBe("2038-12-31");
    expect(depletionDate({ longevity: 50, depleted: false })).toBeNull();
  });
});

describe("many lives of the markets", () => {
  const inputs = { ...plan, rendementAnnuel: 0.05, inflation: 0.02, rendementVol: 0.15 };

  it("are the same ones each time", () => {
    const first = simulateMonteCarlo({ ...inputs, trajectoires: 200 });
    expect(simulateMonteCarlo({ ...inputs, trajectoires: 200 })).toEqual(first);
    expect(simulateMonteCarlo({ ...inputs, trajectoires: 200, seed: 1 })).not.toEqual(first);
    const next = mulberry32(1);
    // The exact numbers are pinned, because any change to the generator would change all simulated
    // results for the same seed.
    expect([next(), next()]).toEqual([0.6270739405881613, 0.002735721180215478]);
  });

  it("follow the plain projection when nothing is uncertain", () => {
    // Without volatility all paths are the same one, so the three percentiles must coincide with
    // the plain projection year by year.
    const calm = { ...inputs, rendementVol: 0, inflationVol: 0, versementMensuel: 200 };
    const evenements = [
      { annee: 5, montant: 30_000, label: "" },
      // Too late to help.
      { annee: 45, montant: 900_000, label: "" },
    ];
    const life = { ...calm, anneeDecrochage: 3, evenements };
    const { bands, successRate } = simulateMonteCarlo(life);
    const { years, depleted } = runProjection(life);
    expect(depleted).toBe(true);
    // Money that arrives after the capital has run out doesn't turn the path into a success.
    expect(successRate).toBe(0);
    for (const { year, capitalFin } of years) {
      const band = bands[year];
      for (const value of [band?.p10, band?.p50, band?.p90])
        expect(value).toBeCloseTo(capitalFin, 4);
    }
  });

  it("tell chances within the horizon only", () => {
    const { survival } = simulateMonteCarlo({ ...inputs, dureeMaxAnnees: 25, trajectoires: 0 });
    expect(survival.map(({ year }) => year)).toEqual([10, 20]);
    // An empty list gives 0, and a position between two values is interpolated: the middle of 1 to
    // 4 is 2.5.
    expect([[], [4], [1, 2, 3, 4]].map((list) => percentile(list, 0.5))).toEqual([0, 4, 2.5]);
  });
});

describe("the planner", () => {
  const retirement = { retraitMensuel: 1_000, rendementAnnuel: 0.04, inflation: 0.04 };

  it("finds the savings that build the capital needed", () => {
    const years = { dureeRetraiteAnnees: 30 };
    // Return and inflation are equal and cancel out, so each of the 30 years costs the same today.
    // The division by 1.04 remains because the capital grows for a year before the first
    // withdrawal.
    expect(targetCapital({ ...retirement, ...years })).toBeCloseTo((12_000 * 30) / 1.04, 6);
    const flat = { ...retirement, ...years, rendementAnnuel: 0, inflation: 0 };
    // The target is 360,000, so 300,000 are missing. The 0.4 years count as one full year: 300,000
    // / 12 = 25,000 a month.
    const asked = { ...flat, capitalActuel: 60_000, anneesAvantRetraite: 0.4 };
    expect(solveRequiredSavings(asked)).toMatchObject({ epargneMensuelle: 25_000 });
    expect(solveRequiredSavings({ ...asked, capitalActuel: 400_000 })).toMatchObject({
      objectifDejaAtteint: true,
      epargneMensuelle: 0,
    });
  });

  it("finds the first year that lasts, or says that there is none", () => {
    const saver = { ...retirement, inflation: 0, rendementAnnuel: 0, indexationVersements: 0 };
    const inTen = { ...saver, dureeRetraiteAnnees: 10, capitalActuel: 0, versementMensuel: 1_000 };
    // After ten years the savings are spent to the last cent, which counts as run out.
    expect(solveEarliestFiYear(inTen)).toMatchObject({ atteignable: true, anneeDecrochage: 11 });
    const never = { ...inTen, versementMensuel: 0 };
    expect(solveEarliestFiYear(never)).toMatchObject({ atteignable: false, anneeDecrochage: null });
  });

  // Ten years of withdrawals need 120,000, and the saver has 1,000. The gift covers that at once.
  // With the house to pay, 15 years give 1,000 + 180,000 - 60,000 = 121,000, while 14 years give
  // only 109,000.
  test.each([
    ["a gift brings the day nearer", 0, 200_000, { anneeDecrochage: 0 }, 0],
    ["a house puts it off", 6, -60_000, { anneeDecrochage: 15 }, 1_500],
  ])("%s", (_name, annee, montant, earliest, monthlySavings) => {
    const flat = { ...retirement, rendementAnnuel: 0, inflation: 0, dureeRetraiteAnnees: 10 };
    const saver = { ...flat, capitalActuel: 1_000, evenements: [{ annee, montant, label: "" }] };
    const monthly = { versementMensuel: 1_000, indexationVersements: 0 };
    expect(solveEarliestFiYear({ ...saver, ...monthly })).toMatchObject(earliest);
    const { epargneMensuelle } = solveRequiredSavings({ ...saver, anneesAvantRetraite: 10 });
    // For the house, 120,000 + 60,000 - 1,000 over 120 months is 1,500 less 8.33. The && keeps the
    // gift's row at exactly 0 instead of below it.
    expect(epargneMensuelle).toBeCloseTo(monthlySavings - (monthlySavings && 1_000 / 120), 6);
  });
});

describe("withdrawals after tax", () => {
  const taxed = { ...plan, partPlusValueLatente: 0.3 };
  const entry = (type: "pea" | "cto" | "av", valeur: number, gain: number): TaxAccountEntry => ({
    id: type,
    label: type,
    type,
    regime: type,
    valeur,
    plusValueLatente: gain,
  });

  it("take what leaves the net amount, from principal and gain in proportion", () => {
    const { years } = runTaxedProjection({ ...taxed, regime: "pea" }, RATES);
    const rate = 0.3 * 0.172;
    // Withdrawals take gain and principal in proportion, so the gain's share stays 0.3 and the
    // rate is the same in both years. To keep 12,000 net, about 12,653 must be taken out.
    for (const year of years.slice(0, 2)) {
      expect(year.retraitBrut).toBeCloseTo(12_000 / (1 - rate), 6);
      expect(year.impot).toBeCloseTo(year.retraitBrut * rate, 6);
    }
    const { tauxEffectifMoyen } = runTaxedProjection({ ...taxed, regime: "per" }, RATES);
    expect(tauxEffectifMoyen).toBeCloseTo(0.3, 10);
  });

  it("leave no capital out of sight after a loss", () => {
    const falling = { ...taxed, rendementAnnuel: -0.5, partPlusValueLatente: 0 };
    const [first] = runTaxedProjection({ ...falling, regime: "pea" }, RATES).years;
    // The loss comes first, then the withdrawal: 100,000 halves to 50,000, less 12,000. There is
    // no gain, so no tax is due.
    expect(first?.capitalFin).toBeCloseTo(50_000 - 12_000, 6);
  });

  it("empty the accounts in the order asked for, each with its own tax", () => {
    // The first account gains nothing and the second has 40% gain. Each alone covers the first
    // year's 12,000, so the tax shows which one was emptied first.
    const comptes = [entry("pea", 50_000, 0), entry("cto", 50_000, 20_000)];
    const run = (ordreRetrait: "cto-first" | "pea-first") =>
      runTaxedMultiAccountProjection({ ...plan, comptes, ordreRetrait }, RATES).years[0]?.impot;
    expect(run("cto-first")).toBeGreaterThan(1_000);
    expect(run("pea-first")).toBe(0);
  });

  it("use the allowance of a life insurance before its income tax", () => {
    const run = (retraitMensuel: number, foyer: "seul" | "couple") => {
      const comptes = [entry("av", 100_000, 50_000)];
      const inputs = { ...plan, retraitMensuel, comptes, foyer };
      const [year] = runTaxedMultiAccountProjection(inputs, RATES).years;
      return { gross: year?.retraitBrut ?? 0, tax: year?.impot ?? 0 };
    };
    // Half of each withdrawal is gain. Here that is about 2,735, below the allowance of 4,600, so
    // only the rate of 0.172 applies.
    expect(run(5_000 / 12, "seul").gross).toBeCloseTo(5_000 / (1 - 0.5 * 0.172), 6);
    const { gross, tax } = run(2_000, "seul");
    // Now the gain is about 13,494. The 0.172 falls on all of it, the 0.075 only on what exceeds
    // 4,600.
    expect(tax).toBeCloseTo(gross * 0.5 * 0.172 + (gross * 0.5 - 4_600) * 0.075, 6);
    expect(gross - tax).toBeCloseTo(24_000, 6);
    expect(run(2_000, "couple").tax).toBeLessThan(tax);
  });

  // Leaves compteId out altogether when there is none, rather than setting it to undefined.
  const line = (compteId: string | undefined, valeurTotaleEUR: number, plusValueEUR: number) => ({
    ...(compteId && { compteId }),
    valeurTotaleEUR,
    plusValueEUR,
  });

  it("know the accounts from their lines, lines without account included", () => {
    const accounts = [
      { id: "a", type: "pea", label: "A", tauxImpositionMoyenPct: 20 },
      { id: "empty", type: "cto", label: "B" },
    ] as Account[];
    // The last two lines belong to no known account and are put together as one taxable entry of
    // 60. Their gains add up to 90 but can't exceed the value, and the loss of the first line
    // counts as 0. The empty account gives no entry.
    const lines = [line("a", 40, -5), line(undefined, 30, 10), line("gone", 30, 80)];
    const entries = accountsForTaxProjection(lines, accounts);
    expect(entries).toMatchObject([
      { id: "a", valeur: 40, plusValueLatente: 0, tauxOverridePct: 20 },
      { type: "cto", valeur: 60, plusValueLatente: 60 },
    ]);
    // Scaling keeps the proportions: 100 becomes 200, so each value doubles.
    expect(scaleTaxAccounts(entries, 200).map(({ valeur }) => valeur)).toEqual([80, 120]);
  });

  it("counts each part of the capital at its own value, and cash without a gain", () => {
    // An apportsNets of 0 is read as not known. Taken as a real figure, it would turn the whole
    // value into gain.
    const unknown = { apportsNets: 0, type: "pea" };
    const accounts = ["a", "cash", "left out"].map((id) => ({ ...unknown, id, label: id }));
    const invested = accountsForTaxProjection([line("a", 40, 30)], accounts as Account[]);
    const brick = (id: string, montantEUR: number, inclus = true) =>
      ({ id, label: id, montantEUR, inclus }) as CapitalBrick;
    // The first brick is worth more than its lines; its gain stays 30 and doesn't grow with it.
    // The last one belongs to no account and is taxed at 0%.
    const bricks = [brick("a", 100), brick("cash", 5), brick("left out", 9, false), brick("l", 50)];
    expect(taxEntriesOfCapital(bricks, invested, accounts as Account[])).toMatchObject([
      { id: "a", regime: "pea", valeur: 100, plusValueLatente: 30 },
      { id: "cash", regime: "pea", valeur: 5, plusValueLatente: 0 },
      { id: "l", valeur: 50, plusValueLatente: 0, tauxOverridePct: 0 },
    ]);
  });
});

// For the first two types the gain is the whole value less contributions, 103,500 - 80,000 =
// 23,500, although the lines now show only 500.
test.each([
  ["av", 23_500],
  ["pea", 23_500],
  // Its sales were taxed when they were made.
  ["cto", 500],
] as const)(
  "what a contract of type %s gained before all of it moved to other lines",
  (type, gain) => {
    const account = { id: "a", label: "A", type, apportsNets: 80_000 } as Account;
    const bricks = [{ id: "a", label: "A", montantEUR: 103_500, inclus: true } as CapitalBrick];
    const lines = [{ compteId: "a", valeurTotaleEUR: 103_000, plusValueEUR: 500 }];
    const invested = accountsForTaxProjection(lines, [account]);
    const [entry] = taxEntriesOfCapital(bricks, invested, [account]);
    expect(entry).toMatchObject({ valeur: 103_500, plusValueLatente: gain });
  },
);

describe("the capital to project", () => {
  const item = (id: string, category: WealthItem["category"], value: number, devise = "EUR") =>
    ({ id, label: id, category, value, devise }) as WealthItem;
  const sources = {
    accounts: [
      { id: "pea", label: "PEA", liquidites: 2_000 },
      { id: "old", label: "Old", liquidites: 9, archivedAt: "2025-01-01" },
    ] as Account[],
    positionsParCompte: new Map([["pea", 50_000]]),
    wealthItems: [item("livret", "savings", 10_000), item("flat", "real_estate", 200_000, "USD")],
    fxRates: { EUR: 1, USD: 0.9 } as never,
  };

  it("is what is invested and saved, and what the user adds", () => {
    const bricks = buildCapitalBricks(sources);
    // 50,000 in positions, 2,000 in cash and 10,000 in savings. The archived account and the flat
    // are not counted by default.
    expect(perimeterIncludedTotal(bricks)).toBe(62_000);
    const flat = bricks.find(({ id }) => id === "flat");
    if (!flat) throw new Error("no flat");
    const overrides = toggleBrickOverride({}, flat);
    const withFlat = buildCapitalBricks({ ...sources, overrides });
    // The flat counts in euros: 200,000 × 0.9 = 180,000 on top of 62,000.
    expect(perimeterIncludedTotal(withFlat)).toBe(242_000);
    // Going back to the default removes the override instead of storing it, so the result is an
    // empty object.
    expect(toggleBrickOverride(overrides, { ...flat, inclus: true })).toEqual({});
  });
});
