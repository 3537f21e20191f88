/*
 * Runs peaEligibility on candidates that lack one field or another, to fix which of the known ones
 * decides.
 */
import { describe, expect, test } from "vitest";
import { peaEligibility } from "./peaEligibility";

describe("a PEA", () => {
  // A refused exchange outweighs currency and type, so an ETF in euros on the LSE is false. AIR.PA
  // tells its exchange by the suffix; AIR alone stays unsure.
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
});
