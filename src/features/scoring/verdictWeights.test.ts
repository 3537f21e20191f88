/*
 * Pins the numbers behind the weights: the steps of the coverage, the curve of the analysts'
 * opinion and the split for a fund. It also checks the text that aiSectorCriterion makes of a
 * justification.
 */
import { expect, it } from "vitest";
import { aiSectorCriterion } from "./aiSectorCriterion";
import { confidenceFromCoverage, consensusWeight, etfCriterionWeights } from "./verdictWeights";

it.each([
  [0.8, 1],
  [0.79, 0.97],
  [0.4, 0.9],
  [0.39, 0.8],
])("a coverage of %s multiplies a verdict by %s", (coverage, multiplier) => {
  expect(confidenceFromCoverage(coverage).multiplier).toBe(multiplier);
});

// One analyst gives log2(2) / 5 = 0.2, so 8 + 0.2 × 22 = 12.4; three for a junior give 0.4, so 5 +
// 0.4 × 15 = 11. From 31 on the curve is flat, as log2(32) is 5. A maximum of 4 lies under the
// floor of 8 and counts as it is.
it.each([
  { analysts: null, isJunior: false, weight: 0 },
  { analysts: 1, isJunior: false, weight: 12.4 },
  { analysts: 31, isJunior: false, weight: 30 },
  { analysts: 100, isJunior: false, weight: 30 },
  { analysts: 3, isJunior: true, weight: 11 },
  { analysts: 3, isJunior: false, max: 4, weight: 4 },
  { analysts: 3, isJunior: false, max: -2, weight: 0 },
])("the opinion of $analysts analysts weighs $weight", ({ analysts, isJunior, max, weight }) => {
  expect(consensusWeight(analysts, isJunior, max)).toBeCloseTo(weight, 10);
});

it("weighs a fund by what a fund has", () => {
  const weights = etfCriterionWeights();
  expect(weights).toMatchObject({ factual: 20, cost: 30, exposure: 20, ai_etf: 30, risk: 0 });
  expect(Object.values(weights).reduce((sum, weight) => sum + weight)).toBe(100);
});

// The ellipsis counts within the limit: 250 characters become 99 and the sign, 100 in all.
it("cuts a long justification and says when no analysis was run", () => {
  const rationale = (length: number) =>
    aiSectorCriterion({ signal: "alleger", justification: "x".repeat(length) }).rationale;
  expect(rationale(100)).toBe("x".repeat(100));
  expect(rationale(250)).toBe(`${"x".repeat(99)}…`);
  expect(aiSectorCriterion(undefined)).toMatchObject({
    signal: "unknown",
    rationale: expect.stringMatching(/Pas encore lancée/),
  });
});
