import { describe, expect, test } from "vitest";
import type { Transaction } from "../journal/records";
import { peaEligibility, summarizePeaEligibility } from "./peaEligibility";

describe("a PEA", () => {
  test.each([
    [{ bourse: "EURONEXT", devise: "EUR", type: "ACTION" }, true],
    [{ bourse: "EURONEXT", devise: "USD", type: "ACTION" }, false],
    [{ bourse: "LSE", devise: "EUR", type: "ETF" }, false],
    [{ bourse: "NASDAQ", devise: "EUR", type: "ACTION" }, false],
    [{ devise: "EUR", type: "ETF" }, true],
    [{ devise: "NOK", type: "ACTION" }, "unsure"],
    [{ type: "ACTION" }, "unsure"],
  ])("accepts %j: %s", (candidate, answer) => {
    expect(peaEligibility(candidate)).toBe(answer);
  });

  test("judges a journal by its trades and dividends", () => {
    const entry = (type: string, ticker: string, deviseInstrument: string) =>
      ({ type, ticker, deviseInstrument }) as Transaction;
    const entries = [
      entry("BUY", "AAPL", "USD"),
      entry("BUY", "MC.PA", "EUR"),
      entry("DIVIDEND", "AAPL", "USD"),
      entry("SPLIT", "NVDA", "USD"),
    ];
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
});
