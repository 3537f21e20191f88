import { describe, expect, test } from "vitest";
import { buy, dividend, split } from "../../testing/entries";
import { peaEligibility, summarizePeaEligibility } from "./peaEligibility";

describe("a PEA", () => {
  test.each([
    [{ bourse: "EURONEXT", devise: "EUR", type: "ACTION" }, true],
    [{ bourse: "EURONEXT", devise: "USD", type: "ACTION" }, false],
    [{ bourse: "LSE", devise: "EUR", type: "ETF" }, false],
    [{ bourse: "NASDAQ", devise: "EUR", type: "ACTION" }, false],
    [{ devise: "EUR", type: "ETF" }, true],
    [{ devise: "NOK", type: "ACTION" }, "unsure"],
    [{ bourse: "EURONEXT", devise: "SEK", type: "ACTION" }, "unsure"],
    [{ bourse: "EURONEXT", devise: "CHF", type: "ACTION" }, false],
    [{ type: "ACTION" }, "unsure"],
    [{ ticker: "AIR.PA", devise: "EUR" }, true],
    [{ ticker: "SHEL.L", devise: "EUR" }, false],
    [{ ticker: "AIR", devise: "EUR" }, "unsure"],
  ])("accepts %j: %s", (candidate, answer) => {
    expect(peaEligibility(candidate)).toBe(answer);
  });

  test("judges a journal by its trades and dividends", () => {
    const entries = [
      buy(1, 90, { ticker: "AAPL", deviseInstrument: "USD" }),
      buy(1, 600, { ticker: "MC.PA" }),
      dividend(2, { ticker: "AAPL", deviseInstrument: "USD" }),
      split(1, 10, { ticker: "NVDA" }),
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
