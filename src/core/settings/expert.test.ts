/*
 * Checks how resolveExpertSettings turns missing, partial, renamed or out-of-range records into
 * complete settings. The tax rates and limits are written out as numbers here, so changing them in
 * the code means changing these expectations too.
 */
import { expect, test } from "vitest";
import {
  DEFAULT_ETF_WEIGHTS,
  DEFAULT_FACTUAL_THRESHOLDS,
  DEFAULT_WEIGHTS_MATURE,
  resolveExpertSettings,
} from "./expert";
import type { StoredExpertSettings } from "./records";

/**
 * The cast lets a test pass shapes that the stored type may forbid, such as text in place of a
 * number or an unknown group.
 */
function resolve(stored: unknown) {
  return resolveExpertSettings(stored as StoredExpertSettings);
}

test("a missing record and one that was stored whole resolve alike", () => {
  const defaults = resolveExpertSettings(undefined);
  expect(defaults.fiscalSettings).toEqual({ prelevementsSociauxPct: 17.2, irPfuPct: 12.8 });
  // Resolving must be repeatable: feeding a resolved result back in may not shift a value.
  expect(resolveExpertSettings(defaults)).toEqual(defaults);
});

test("a partial group changes only its own fields", () => {
  const { factualThresholds } = resolve({
    factualThresholds: { debt: { yearsForNote1: 6, yearsForNote3: null }, unknown: {} },
  });
  // The null leaves yearsForNote3 at its default of 2, and the unknown group is dropped.
  expect(factualThresholds).toEqual({
    ...DEFAULT_FACTUAL_THRESHOLDS,
    debt: { yearsForNote3: 2, yearsForNote1: 6 },
  });
});

test("the former name of the mature weights counts until the new one is set", () => {
  const former = { globalWeightsStandard: { risk: 40, factual: 1 } };
  expect(resolve(former).globalWeightsMature).toEqual({
    ...DEFAULT_WEIGHTS_MATURE,
    risk: 40,
    factual: 1,
  });
  // The groups merge field by field: risk comes from the new name, while factual still falls
  // through to the former one.
  const both = { ...former, globalWeightsMature: { risk: 15 } };
  expect(resolve(both).globalWeightsMature).toMatchObject({ risk: 15, factual: 1 });
});

// The third row adds up to 100.05, close enough to 100 to stay unrounded; the last one ends at 99
// because each weight is rounded separately.
test.each([
  [
    [10, 10, 10, 10],
    [25, 25, 25, 25],
  ],
  [[0, 0, 0, 0], Object.values(DEFAULT_ETF_WEIGHTS)],
  [
    [20.05, 30, 20, 30],
    [20.05, 30, 20, 30],
  ],
  [
    [1, 1, 1, 0],
    [33, 33, 33, 0],
  ],
])("ETF weights %j become %j", ([factual, cost, exposure, ai_etf], expected) => {
  const { etfWeights } = resolve({ etfWeights: { factual, cost, exposure, ai_etf } });
  // Object.values compares by position, so the order of the keys in the result matters here.
  expect(Object.values(etfWeights)).toEqual(expected);
});

// 18.6 is replaced as a former default, 75 is clamped, zero is kept as a real rate, and unreadable
// text falls back to the default.
test.each([
  [18.6, 17.2],
  [18.7, 18.7],
  [75, 60],
  [0, 0],
  ["9,2", 17.2],
  ["", 17.2],
])("social levies stored as %j are read as %j %%", (stored, expected) => {
  const { fiscalSettings } = resolve({ fiscalSettings: { prelevementsSociauxPct: stored } });
  expect(fiscalSettings).toEqual({ prelevementsSociauxPct: expected, irPfuPct: 12.8 });
});

test("limits hold whatever was stored", () => {
  const low = resolve({
    globalWeightsJunior: { consensusMax: -5 },
    stressTestSettings: { drawdownPct: 5 },
  });
  expect(low.globalWeightsJunior.consensusMax).toBe(0);
  expect(low.stressTestSettings.drawdownPct).toBe(10);
  const high = resolve({
    globalWeightsMature: { consensusMax: 75 },
    stressTestSettings: { drawdownPct: 150 },
  });
  expect(high.globalWeightsMature.consensusMax).toBe(60);
  expect(high.stressTestSettings.drawdownPct).toBe(100);
});
