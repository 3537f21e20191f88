/*
 * Pairs a cancellation with its purchase across two exchange rates: 92.34 and 88.00 euros have no
 * key in common, while both lead back to 100.005 dollars, so to 10000 or 10001 cents.
 */
import { expect, test } from "vitest";
import { buy, correct } from "../../../testing/entries";
import { createTakenBack } from "./rowsTakenBack";

test("a purchase of 3 × 33.335 dollars is known by what takes it back, at the rate of another day", () => {
  const row = { source: "broker_import", deviseInstrument: "USD" } as const;
  const bought = buy(3, 100.005 * 0.9234, { ...row, fxRate: 0.9234 });
  const cancelled = correct(-3, {
    ...{ ...row, reason: "cancel", fxRate: 0.88 },
    amountEur: 100.005 * 0.88,
  });
  expect(createTakenBack([cancelled], () => true).isUntold(bought)).toBe(true);
});
