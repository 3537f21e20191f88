/*
 * Checks the averages, the trend against an average and the count of days on one side of it, with
 * closes chosen to sit on or just beyond a tolerance. It also covers how an analyst mean and a
 * recommendation key become one rating.
 */
import { describe, expect, it } from "vitest";
import { mapAnalystRecommendation } from "./analystRating";
import {
  daysVersusMovingAverage,
  latestAverages,
  maTrend,
  simpleMovingAverage,
  withMovingAverages,
} from "./movingAverages";

/**
 * All points share one date, so only their order can matter to the averages.
 */
const history = (closes: number[]) => closes.map((prix) => ({ date: "2026-03-05", prix }));

describe("moving averages", () => {
  it("start once the window is full", () => {
    expect(simpleMovingAverage([1, 2, 3, 7], 2)).toEqual([null, 1.5, 2.5, 5]);
    expect(simpleMovingAverage([1, 2], 0)).toEqual([null, null]);
  });

  it("of a young share lack the long one", () => {
    const closes = Array.from({ length: 199 }, (_, day) => 100 + day);
    const { ma50, ma200 } = latestAverages(withMovingAverages(history(closes)));
    // The closes run from 100 to 298. The last 50 average (249 + 298) / 2 = 273.5, and the average
    // exists from the 50th close on, which leaves 199 - 49 = 150 days above it.
    expect(ma50).toEqual({ average: 273.5, days: 150 });
    expect(ma200).toBeNull();
    expect(latestAverages([])).toEqual({ ma50: null, ma200: null });
  });

  it.each([
    [100.5, "neutre"],
    [100.51, "haussier"],
    [99.5, "neutre"],
    [99.49, "baissier"],
  ])("a price of %s against 100 is %s", (price, trend) => expect(maTrend(price, 100)).toBe(trend));

  it.each([null, 0, Number.NaN])("an average of %s shows no trend", (average) => {
    expect(maTrend(100, average)).toBe("neutre");
  });

  it.each([
    ["days above, a touch of the average included", [90, 99.95, 101, 102], 3],
    ["days below", [110, 100.05, 99, 98], -3],
    ["on the average, whatever came before", [120, 120, 100.05], 0],
    ["nothing without closes", [], null],
  ])("counts %s", (_name, closes, days) => {
    // 99.95 is under the average but within 0.1 % of it, so it doesn't end the run.
    expect(
      daysVersusMovingAverage(
        closes,
        closes.map(() => 100),
      ),
    ).toBe(days);
  });

  it("stops counting where the average begins", () => {
    expect(daysVersusMovingAverage([110, 110, 110], [null, 100, 100])).toBe(2);
    expect(daysVersusMovingAverage([110], [null])).toBeNull();
  });
});

// A readable key wins over the mean: 1 with "underperform" is a sell. Without one the mean
// decides, and values outside 1 to 5 give null.
it.each([
  [null, "strong_buy", "strongBuy"],
  [1, "underperform", "sell"],
  [2.5, "outperform", "buy"],
  [2.51, null, "hold"],
  [0.9, null, null],
  [5.1, "", null],
])("analysts at %s who say %s mean %s", (mean, key, rating) => {
  expect(mapAnalystRecommendation(mean, key)).toBe(rating);
});
