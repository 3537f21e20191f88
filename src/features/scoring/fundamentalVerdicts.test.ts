/*
 * Checks the valuation and risk verdicts through their notes, weights, signals and French texts.
 * Each verdict weighs the indicators it could grade by the company's maturity, and the cases use 1
 * for mature, 0 for junior and 0.5 for halfway.
 */
import { describe, expect, it } from "vitest";
import type { Fundamentals } from "../../core/market/fundamentals";
import { company } from "../../testing/companies";
import { withDebtRatio } from "./figures";
import { computeRiskVerdict } from "./riskVerdict";
import { computeValuationVerdict } from "./valuationVerdict";

const MATURE = 1;

/**
 * The figures are written in percent for debt to equity and converted here, because the risk
 * verdict grades a ratio. Null passes through as null.
 */
const riskOf = (figures: Partial<Fundamentals> | null, maturity = MATURE) =>
  computeRiskVerdict(withDebtRatio(figures && company(figures)), maturity);

describe("valuation", () => {
  // Both ratios earn a 4, so the mean is 4 whatever the weights; the breakdown is what reveals the
  // maturity. Weights are in percent of the graded rows, which leaves 0 for the three ratios
  // without data.
  it("weighs the ratios that are known by the company's maturity", () => {
    const figures = company({ trailingPE: 12, priceToBook: 1 });
    const verdict = computeValuationVerdict(figures, MATURE);
    expect(verdict).toMatchObject({ signal: "renforcer", rawNote: 4 });
    expect(verdict.rationale).toBe("PER (cours / bénéfice) 12.0, P/B (cours / actif net) 1.0");
    expect(verdict.breakdown.map(({ weight }) => Math.round(weight * 10) / 10)).toEqual([
      58.3, 41.7, 0, 0, 0,
    ]);
    const ofJunior = computeValuationVerdict(figures, 0);
    expect(ofJunior.breakdown.map(({ weight }) => weight)).toEqual([25, 75, 0, 0, 0]);
  });

  // A verdict takes at least two graded ratios. A lone one is named in the rationale, but its
  // weight is shown as 0.
  it.each([
    ["nothing", null, "Aucun ratio de valorisation disponible"],
    ["one ratio", { trailingPE: 12 }, "1 seul ratio disponible (PER (cours / bénéfice))"],
  ])("can't be judged from %s", (_name, figures, rationale) => {
    const verdict = computeValuationVerdict(figures && company(figures), MATURE);
    expect(verdict).toMatchObject({ signal: "unknown", rawNote: null, rationale });
    expect(verdict.breakdown.map(({ weight }) => weight)).toEqual([0, 0, 0, 0, 0]);
  });

  // A ratio that can't be graded has a null note, and its text tells a loss from a missing figure.
  // An EBITDA of 0 gets the same text as a negative one.
  it.each<[string, Partial<Fundamentals>, number | null, string]>([
    ["per", { trailingPE: -3 }, null, "Bénéfice négatif"],
    ["per", {}, null, "Indisponible"],
    ["priceToBook", { priceToBook: 0.8 }, 4, "0.80x"],
    ["evEbitda", { enterpriseValue: 100, ebitda: 10 }, 4, "10.0x"],
    ["evEbitda", { enterpriseValue: 100, ebitda: 0 }, null, "EBITDA négatif"],
    ["evEbitda", { enterpriseValue: -5, ebitda: 10 }, null, "Indisponible"],
    ["peg", { pegRatio: 2.5 }, 1, "2.50"],
    ["fcfYield", { freeCashFlow: 80, marketCapInAccountsCurrency: 1000 }, 5, "8.0 %"],
    ["fcfYield", { freeCashFlow: -80, marketCapInAccountsCurrency: 1000 }, null, "Indisponible"],
  ])("%s of %o", (criterion, figures, note, detail) => {
    const { breakdown } = computeValuationVerdict(company(figures), MATURE);
    expect(breakdown.find((row) => row.criterion === criterion)).toMatchObject({ note, detail });
  });
});

describe("risk", () => {
  // Runway is cash × 12 over the yearly loss: 300 × 12 / 100 is 36 months, and 49 gives 5.88,
  // displayed as 6. Dilution compares the newest share count with the one before: 970 after 1000
  // is −3 %. Beta and debt to equity still show their value when it earns no note.
  it.each<[string, Partial<Fundamentals>, number | null, string]>([
    ["beta", { beta: 0 }, null, "β 0.00"],
    ["debtEquity", { debtToEquity: 50 }, 4, "D/E 0.50"],
    ["debtEquity", { debtToEquity: -50 }, null, "D/E -0.50"],
    ["runway", { ebitda: 5 }, 5, "Cash-flow positif"],
    ["runway", { ebitda: -100, totalCash: 300 }, 5, "36 mois"],
    ["runway", { ebitda: -100, totalCash: 49 }, 1, "6 mois"],
    ["runway", { ebitda: -100 }, null, "Runway indisponible"],
    ["dilution", { sharesOutstandingHistory: [970, 1000] }, 4, "-3.0% y/y"],
    ["dilution", { sharesOutstandingHistory: [1250, 1000] }, 1, "+25.0% y/y"],
    ["dilution", { sharesOutstandingHistory: [1250, 0] }, null, "Historique actions indisponible"],
  ])("%s of %o", (criterion, figures, note, detail) => {
    const { breakdown } = riskOf(figures);
    expect(breakdown.find((row) => row.criterion === criterion)).toMatchObject({ note, detail });
  });

  // For a mature company debt to equity and beta outweigh the other two. In the halfway case the
  // sort is stable, so equal weights keep the order of the measures, and the mean of 3.5 is the
  // lowest that gives "renforcer".
  it("names the two heaviest indicators, equal ones in their order", () => {
    const figures = {
      beta: 1.2,
      ebitda: 5,
      sharesOutstandingHistory: [100, 100],
      debtToEquity: 200,
    };
    expect(riskOf(figures).rationale).toBe("D/E 2.00 · β 1.20");
    // Halfway, beta and dilution weigh the same.
    expect(riskOf({ ...figures, ebitda: null, debtToEquity: null }, 0.5)).toMatchObject({
      signal: "renforcer",
      rawNote: 3.5,
      rationale: "β 1.20 · +0.0% y/y",
    });
  });
});
