/*
 * Runs a table of entries through `lacksExchangeRate`: only a foreign currency at a rate of 1,
 * with an amount other than zero, lacks its rate.
 */
import { expect, test } from "vitest";
import { lacksExchangeRate } from "./lacksExchangeRate";
import type { Transaction } from "./records";

test.each([
  ["dollars taken for euros", { deviseInstrument: "USD", fxRate: 1 }, true],
  ["dollars with their rate", { deviseInstrument: "USD", fxRate: 0.86 }, false],
  ["euros", { deviseInstrument: "EUR", fxRate: 1 }, false],
  ["cash without a currency", {}, false],
  ["shares received for nothing", { deviseInstrument: "USD", fxRate: 1, amountEur: 0 }, false],
])("%s", (_name, fields, expected) => {
  // The amount is 10 unless a case overrides it.
  const entry = { type: "INTEREST", amountEur: 10, ...fields } as Transaction;
  expect(lacksExchangeRate(entry)).toBe(expected);
});
