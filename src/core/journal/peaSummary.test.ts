/*
 * Checks with one small journal that trades and dividends are counted entry by entry, while a
 * split is left out.
 */
import { expect, test } from "vitest";
import { buy, dividend, split } from "../../testing/entries";
import { summarizePeaEligibility } from "./peaSummary";

test("judges a journal by its trades and dividends", () => {
  const entries = [
    buy(1, 90, { ticker: "AAPL", deviseInstrument: "USD" }),
    buy(1, 600, { ticker: "MC.PA" }),
    dividend(2, { ticker: "AAPL", deviseInstrument: "USD" }),
    split(1, 10, { ticker: "NVDA" }),
  ];
  // The two AAPL entries count twice but name their ticker once.
  expect(summarizePeaEligibility(entries)).toEqual({
    totalTrades: 3,
    eligibleCount: 1,
    ineligibleCount: 2,
    unsureCount: 0,
    ineligibleTickers: ["AAPL"],
    anyIneligible: true,
    allIneligible: false,
  });
});
