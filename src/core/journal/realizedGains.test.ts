/*
 * Plays small journals, built with the entry helpers, through the gain computation and the search
 * for splits of unknown size. The table runs each journal under both cost methods; the later tests
 * fix how a period limits what is returned without limiting what is played.
 */
import { expect, test } from "vitest";
import { buy, correct, sell, split } from "../../testing/entries";
import { computeRealizedGains, findSplitsWithoutRatio } from "./realizedGains";

// In the first case the average is 3000 / 20 = 150 a share, so 15 cost 2250; oldest first they
// cost 1000 + 5 × 200 = 2000. The fee is added back only to the gross proceeds: 3000 + 10.
test.each([
  {
    name: "the average cost is the default, the oldest shares the alternative",
    entries: [buy(10, 1000), buy(10, 2000), sell(15, 3000, { feeEur: 10 })],
    cmp: { costBasisEur: 2250, gainEur: 750, proceedsGrossEur: 3010 },
    fifo: { costBasisEur: 2000, gainEur: 1000, proceedsGrossEur: 3010 },
  },
  {
    name: "shares that the journal doesn't know are told apart",
    entries: [buy(10, 1000), sell(12, 1440)],
    cmp: { gainEur: 440, oversoldQty: 2 },
    fifo: { gainEur: 440, oversoldQty: 2 },
  },
  {
    name: "after a split of unknown size nothing is left to sell",
    entries: [buy(10, 1000), split(), sell(3, 600)],
    cmp: { costBasisEur: 0, oversoldQty: 3 },
    fifo: { costBasisEur: 0, oversoldQty: 3 },
  },
  {
    name: "a correction and its reversal leave no trace, whatever their reason",
    entries: [
      buy(10, 1000),
      correct(5, { brokerReference: "r", amountEur: -900 }),
      correct(-5, { brokerReference: "r" }),
      sell(10, 1100),
    ],
    cmp: { gainEur: 100 },
    fifo: { gainEur: 100 },
  },
])("$name", ({ entries, cmp, fifo }) => {
  // The array must hold exactly one gain, but fields that a case doesn't name go unchecked.
  expect(computeRealizedGains(entries)).toEqual([expect.objectContaining(cmp)]);
  expect(computeRealizedGains(entries, { method: "fifo" })).toEqual([
    expect.objectContaining(fifo),
  ]);
});

test("a period includes its bounds, and costs what was bought before it", () => {
  const entries = [
    buy(10, 1000, { date: "2024-05-02T10:00:00.000Z" }),
    sell(5, 600, { date: "2024-12-31T23:59:59.999Z" }),
    sell(5, 700, { date: "2025-01-01T00:00:00.000Z" }),
  ];
  const gains = computeRealizedGains(entries, { fromDate: "2025-01-01T00:00:00.000Z" });
  // The sale of 2024 is still played and takes 500 of the cost with it, which leaves 700 - 500 =
  // 200.
  expect(gains.map((gain) => gain.gainEur)).toEqual([200]);
  expect(computeRealizedGains(entries, { toDate: "2024-12-31T23:59:59.999Z" })).toHaveLength(1);
});

test("a sale without readable date is shown rather than lost", () => {
  const entries = [buy(10, 1000), sell(10, 1100, { date: "someday" })];
  const year = { fromDate: "2025-01-01T00:00:00.000Z", toDate: "2025-12-31T23:59:59.999Z" };
  // A sale is dropped only if its instant compares as before or after the bounds, and NaN does
  // neither.
  expect(computeRealizedGains(entries, year)).toHaveLength(1);
});

test("a split of unknown size is reported for the year of the sales that follow it", () => {
  const entries = [
    buy(10, 1000, { date: "2024-01-10T10:00:00.000Z" }),
    sell(1, 90, { date: "2024-11-10T10:00:00.000Z" }),
    split(undefined, undefined, { date: "2024-12-10T10:00:00.000Z" }),
    split(undefined, undefined, { date: "2024-12-11T10:00:00.000Z", addedShares: 9 }),
    sell(3, 600, { date: "2025-01-10T10:00:00.000Z" }),
  ];
  // The only sale of 2024 came before both splits, so its gain doesn't depend on them.
  expect(findSplitsWithoutRatio(entries, { year: 2024 })).toEqual([]);
  // One report, not two: the second split tells its 9 added shares, so its size is known.
  expect(findSplitsWithoutRatio(entries, { year: 2025 })).toEqual([
    expect.objectContaining({ ticker: "TTE.PA", sellsAfterCount: 1, proceedsAtRiskEur: 600 }),
  ]);
});
