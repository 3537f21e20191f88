/*
 * Checks the criteria that make up the assessment of a share, from single notes to the full list.
 * Most cases are tables whose rows sit on both sides of a bound, so a changed comparison or
 * default threshold shows up as a failing row. The thresholds come from the expert settings
 * resolved from null. The last group runs the whole assessment and checks how the criteria
 * combine.
 */
import { describe, expect, it } from "vitest";
import type { Fundamentals } from "../../core/market/fundamentals";
import type { AnalystConsensus } from "../../core/market/fundamentalsRecord";
import { resolveExpertSettings } from "../../core/settings/expert";
import { company, share } from "../../testing/companies";
import { consensusCriterion } from "./consensusCriterion";
import {
  factualCriterion,
  noteToScore,
  scoreDebtCriterion,
  scoreGrowthCriterion,
  scoreMaCriterion,
  scoreProfitCriterion,
} from "./factualCriterion";
import { juniorFactualCriterion } from "./juniorFactualCriterion";
import type { LatestAverages } from "./movingAverages";
import { estimateRoic } from "./roic";
import { assessShare } from "./shareAssessment";
import { verdictFromScore } from "./verdictCriterion";

const settings = resolveExpertSettings(null);
const thresholds = settings.factualThresholds;

/** Days above (or below) the 50-day and the 200-day average. */
function daysAgainst(ma50: number | null, ma200: number | null): LatestAverages {
  // Null days make the whole average missing, which is not the same as 0 days. The average of 100
  // is a filler, as the note is drawn from the days.
  const reading = (days: number | null) => (days === null ? null : { average: 100, days });
  return { ma50: reading(ma50), ma200: reading(ma200) };
}

describe("factual criterion of a mature company", () => {
  // At 3 days below the 200-day average the note falls to 1, at 2 days it is still 2. When the
  // price is above both, the smaller count decides: 4 and 10 days give 3, 6 and 10 give 4.
  it.each([
    [5, null, null],
    [5, -3, 1],
    [5, -2, 2],
    [5, 0, 2],
    [4, 10, 3],
    [6, 10, 4],
    [1, 10, 2],
    [-1, 10, 2],
    [null, 6, 4],
    [null, 1, 2],
  ])("%s days against the 50-day average, %s against the other: note %s", (ma50, ma200, note) => {
    expect(scoreMaCriterion(daysAgainst(ma50, ma200), thresholds.ma)).toBe(note);
  });

  // Cash equal to the debt is enough for a 4. Paybacks of exactly 2 and 8 years both get a 2, so
  // note 3 needs less than 2 years and note 1 more than 8.
  it.each([
    [{ totalCash: null, totalDebt: 5 }, null],
    [{ totalCash: 0, totalDebt: 0 }, 4],
    [{ totalCash: 5, totalDebt: 5 }, 4],
    [{ totalCash: 1, totalDebt: 5, debtPaybackYears: null }, 1],
    [{ totalCash: 1, totalDebt: 5, debtPaybackYears: 1.9 }, 3],
    [{ totalCash: 1, totalDebt: 5, debtPaybackYears: 2 }, 2],
    [{ totalCash: 1, totalDebt: 5, debtPaybackYears: 8 }, 2],
    [{ totalCash: 1, totalDebt: 5, debtPaybackYears: 8.1 }, 1],
  ])("debt of %o: note %s", (figures, note) => {
    expect(scoreDebtCriterion(company(figures), thresholds.debt)).toBe(note);
  });

  // Histories run from the newest year to the oldest, so [3, 2, 1] is growth. A missing third year
  // caps the note at 3, and a missing EBITDA history leaves 2 even when revenue falls.
  it.each([
    [[3], [3, 2, 1], null],
    [[3, 2, 1], [3, 2, 1], 4],
    [[3, 2, 1], [-1, -2, -3], 4],
    [[3, 2, 1], [3, 2], 3],
    [[3, 2, 5], [3, 2, 1], 3],
    [[2, 3], [2, 3], 1],
    [[2, 3], null, 2],
    [[3, 2], [2, 3], 2],
  ])("revenue %o and EBITDA %o: note %s", (revenueHistory3y, ebitdaHistory3y, note) => {
    expect(scoreGrowthCriterion(company({ revenueHistory3y, ebitdaHistory3y }))).toBe(note);
  });

  // Half notes round up: a net margin of 0 gives 1 and an EBITDA margin of 0.31 gives 4, whose
  // mean of 2.5 becomes 3. Without a net margin there is no note, whatever else is known.
  it.each<[Partial<Fundamentals>, number | null]>([
    [{ operatingMargins: 0.3 }, null],
    [{ profitMargins: 0.11, operatingMargins: 0.15 }, 4],
    [{ profitMargins: 0.04, operatingMargins: 0.01 }, 2],
    [{ profitMargins: 0, ebitda: 31, totalRevenue: 100 }, 3],
    [{ profitMargins: 0.11, returnOnEquity: 0.02 }, 3],
  ])("profits of %o: note %s", (figures, note) => {
    expect(scoreProfitCriterion(company(figures), thresholds.profit)).toBe(note);
  });

  it("is drawn from the company, not from its price alone", () => {
    const signal = (figures: Partial<Fundamentals>, averages = daysAgainst(10, 10)) =>
      factualCriterion(company(figures), averages, settings).signal;
    // The price stands 10 days above both averages, yet the signal stays "unknown" because no
    // figure of the company is graded.
    expect(signal({})).toBe("unknown");
    expect(signal({ totalCash: 1, totalDebt: 0 })).toBe("renforcer");
    // Debt 1 and price 1
    expect(signal({ totalCash: 1, totalDebt: 5 }, daysAgainst(-9, -9))).toBe("vendre");
  });

  // The notes go through the score first: 2.7 becomes 0.7, while 1.8 lies below 2 and counts
  // double, giving −0.4. Floating point misses these bounds by a hair, and the rows at 2.7 and 1.8
  // fail if that is not absorbed.
  it.each([
    [2.7, "renforcer"],
    [2.69, "conserver"],
    [1.81, "conserver"],
    [1.8, "alleger"],
    [1.3, "vendre"],
  ])("a mean note of %s is %s", (note, verdict) => {
    expect(verdictFromScore(noteToScore(note))).toBe(verdict);
  });
});

/**
 * Four quarters are the default; one case below passes 2 to show that a short history is not
 * graded, even with a marked decline.
 */
const trendOf = (direction: "improving" | "declining", deltaQ4Q1: number, quartersCount = 4) => ({
  operatingMarginTrend: { direction, deltaQ4Q1, quartersCount, latestMargin: 0 },
});

// The scores quoted beside the rows fit twice the difference of the points over their sum: 2 × (1
// − 0.75) / 1.75 is 0.29, and 2 × (0.5 − 0.75) / 1.25 is −0.4.
it.each<[string, Partial<Fundamentals>, string]>([
  [
    "rich and growing",
    { totalCash: 3, totalDebt: 1, profitMargins: 0.1, revenueGrowth: 0.6 },
    "renforcer",
  ],
  ["short of cash, shrinking", { totalCash: 1, totalDebt: 10, revenueGrowth: -0.3 }, "vendre"],
  ["without any marked trait", { totalCash: 8, totalDebt: 10, revenueGrowth: 0.1 }, "unknown"],
  ["with a short margin history", trendOf("declining", -0.3, 2), "unknown"],
  // 1 for the profit against 0.75 for the margins: a score of 0.29.
  [
    "profitable, margins falling",
    { profitMargins: 0.1, ...trendOf("declining", -0.3) },
    "conserver",
  ],
  // 0.5 for the margins against 0.75 for the revenue: a score of −0.4.
  ["shrinking, margins rising", { revenueGrowth: -0.3, ...trendOf("improving", 0.1) }, "alleger"],
])("a junior that is %s", (_name, figures, signal) => {
  expect(juniorFactualCriterion(company(figures))).toEqual({ id: "factual", signal });
});

describe("analysts' consensus", () => {
  const nobody = { strongBuy: 0, buy: 0, hold: 0, sell: 0, strongSell: 0 };
  // In the last row the mean of 0 gives way to the distribution: (3 × 2 + 1 × 3) / 4 is 2.25, and
  // the total of 4 replaces the missing number of analysts.
  it.each([
    [2.49, 8, nobody, "renforcer"],
    [2.5, 8, nobody, "conserver"],
    [4.5, 8, nobody, "vendre"],
    [2, 0, nobody, "unknown"],
    [0, 12, nobody, "unknown"],
    [0, null, { ...nobody, buy: 3, hold: 1 }, "renforcer"],
  ])("mean %s of %s analysts", (recommendationMean, numberOfAnalysts, distribution, signal) => {
    const consensus = { recommendationMean, numberOfAnalysts, distribution } as AnalystConsensus;
    expect(consensusCriterion(consensus).signal).toBe(signal);
  });
});

// Operating profit is 0.2 × 1000 = 200, but the expected results fit 150. In the first row equity
// is 500 / 0.5 = 1000, so capital is 1500 and the return 0.1; in the second, equity of 300 / 2 =
// 150 gives 1.
it.each<[string, Partial<Fundamentals>, number | null, boolean]>([
  ["equity from debt to equity, in percent", { totalDebt: 500, debtToEquity: 50 }, 0.1, true],
  ["equity from the price to book", { marketCapInAccountsCurrency: 300, priceToBook: 2 }, 1, false],
  ["no equity", { totalDebt: 500 }, null, false],
])("return on invested capital: %s", (_name, figures, roic, reliable) => {
  const operations = { operatingMargins: 0.2, totalRevenue: 1000 };
  expect(estimateRoic(company({ ...operations, ...figures }))).toMatchObject({ roic, reliable });
});

describe("assessment of a share", () => {
  it("reads debt to equity in percent and says nothing above renforcer", () => {
    // Debt to equity is given in percent, as in the finance data; the "D/E 0.50" expected below
    // shows that the assessment converts it itself.
    const cheap = company({
      marketCap: 100e9,
      trailingPE: 5,
      priceToBook: 0.5,
      debtToEquity: 50,
      beta: 0.5,
    });
    const { risk, valuation, criteria, isJunior } = assessShare(
      share(),
      cheap,
      daysAgainst(9, 9),
      settings,
    );
    expect(isJunior).toBe(false);
    expect(risk.rationale).toContain("D/E 0.50");
    // The valuation verdict keeps "acheter", while the criterion drawn from it in the list below
    // is capped at "renforcer".
    expect(valuation.signal).toBe("acheter");
    expect(criteria).toEqual([
      { id: "factual", signal: "unknown" },
      { id: "valuation", signal: "renforcer" },
      { id: "risk", signal: "renforcer" },
      { id: "consensus", signal: "unknown" },
    ]);
  });

  it("leaves every axis open for a company without data", () => {
    const { maturity, criteria } = assessShare(share(), null, daysAgainst(9, 9), settings);
    expect(maturity.tier).toBe("junior");
    // The set collapses equal signals, so a single "unknown" proves that no axis was judged.
    expect(new Set(criteria.map(({ signal }) => signal))).toEqual(new Set(["unknown"]));
  });
});
