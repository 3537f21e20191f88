/*
 * Checks the maturity score from end to end, then the sector settings and the logarithmic scale on
 * their own. Most score rows start from a company that earns full marks and spoil a few figures,
 * so the distance from 100 shows what those figures weigh. Each run shares one fixed date, because
 * the age of the listing is part of the score.
 */
import { describe, expect, it } from "vitest";
import type { Fundamentals } from "../../core/market/fundamentals";
import { company, share } from "../../testing/companies";
import { type QuotedPosition, withDebtRatio } from "./figures";
import {
  computeMaturityScore,
  interpolateLogAnchors,
  MATURITY_MODEL,
  resolveMaturityConfig,
} from "./maturityScore";

const now = new Date("2026-03-05");

/** Best in every criterion. */
const giant: Partial<Fundamentals> = {
  marketCap: 200e9,
  totalRevenue: 60e9,
  ebitda: 20e9,
  freeCashFlow: 10e9,
  profitMargins: 0.2,
  debtToEquity: 20,
  beta: 0.5,
  analystConsensus: { numberOfAnalysts: 30 } as Fundamentals["analystConsensus"],
  averageVolume: 100e6,
  sharesOutstandingHistory: [90, 100],
  firstTradeDate: "1990-01-01",
};

/**
 * Takes the figures through the same debt conversion as the real assessment, so rows give debt to
 * equity in percent: 400 is a ratio of 4.
 */
function scoreOf(
  figures: Partial<Fundamentals> | null,
  position: Partial<QuotedPosition> = {},
  model = MATURITY_MODEL,
) {
  return computeMaturityScore(
    share(position),
    withDebtRatio(figures && company(figures)),
    model,
    now,
  );
}

describe("maturity score", () => {
  // The listing date weighs 5 points, hence 95. Without volume and share history too, 80 points
  // would remain, but three gaps hold the score at 50. With negative equity the debt is left out
  // of stability: the mean of 100 for profit and 0 for beta costs 7.5 points, and volatility
  // another 5, which gives 87.5.
  it.each([
    ["all criteria at their best", giant, 100, "mature"],
    ["a missing criterion scores nothing", { ...giant, firstTradeDate: null }, 95, "mature"],
    [
      "three missing ones cap the score",
      { ...giant, firstTradeDate: null, averageVolume: null, sharesOutstandingHistory: [90] },
      50,
      "mid",
    ],
    // Stability: 0 for the debt, 100 for the cash flow, 100 for beta: 5 points less.
    ["debt is read in percent", { ...giant, debtToEquity: 400 }, 95, "mature"],
    [
      "used-up equity proves no stability",
      { ...giant, debtToEquity: -400, beta: 3 },
      87.5,
      "mature",
    ],
    // Profitability loses 10 points, and a runway of 6 months takes 5 from stability.
    [
      "losses count against the cash that is left",
      { ...giant, ebitda: -20e9, freeCashFlow: -1, totalCash: 10e9 },
      85,
      "mature",
    ],
    ["nothing known", null, 0, "junior"],
  ] as const)("%s", (_name, figures, value, tier) => {
    expect(scoreOf(figures && ({ ...figures } as Partial<Fundamentals>))).toEqual({
      value,
      tier,
      applicable: true,
    });
  });

  it("decides the tier before rounding", () => {
    // 100 - 60.04 is 39.96, which is shown as 40 yet must still be judged as 39.96.
    const model = { ...MATURITY_MODEL, sectorOffsets: { autre: -60.04 } };
    expect(scoreOf(giant, { secteur: "autre" }, model)).toMatchObject({
      value: 40,
      tier: "junior",
    });
  });

  it.each([
    ["a warrant", { isWarrant: true }, giant],
    ["a fund", { type: "ETF" }, giant],
    ["a line that the finance data call a fund", {}, { ...giant, quoteType: "MutualFund" }],
  ] as const)("has no say on %s", (_name, position, figures) => {
    expect(scoreOf(figures, position)).toEqual({ value: 0, tier: "na", applicable: false });
  });

  it.each([
    ["permissive", [-7, -5, -4, -2]],
    ["standard", [-15, -10, -8, -5]],
    ["strict", [-22, -15, -12, -7]],
    ["unreadable", [-15, -10, -8, -5]],
  ])("takes off points by sector, %s", (severity, expected) => {
    // The cast lets a severity that the type forbids through, to show that it falls back to the
    // standard one.
    const settings = { sectorOffsetSeverity: severity as "strict" };
    const { juniors_tech, sante, or, cuivre } = resolveMaturityConfig(settings).sectorOffsets;
    // Math.round takes halves upwards, so a product of -22.5 becomes -22 and not -23.
    expect([juniors_tech, sante, or, cuivre]).toEqual(expected);
  });

  it("reads sizes on a logarithmic scale", () => {
    const anchors = [
      [500e6, 25],
      [2e9, 50],
    ] as const;
    const scores = [Number.NaN, 0, 500e6, 1e9, 2e9, 9e9].map((value) =>
      interpolateLogAnchors(value, anchors),
    );
    // 1e9 is twice the lower anchor and half the upper one, so it sits midway between 25 and 50.
    // Values outside the anchors, and NaN, take the score of an end.
    expect(scores).toEqual([25, 25, 25, 37.5, 50, 50]);
  });
});
