import { expect, test } from "vitest";
import { isFundIdTicker } from "./searchRows";

test.each([
  ["0P0000XYZ1", "MUTUALFUND", true],
  [" 0p0000xyz1.F ", "mutualfund", true],
  ["0P0000XYZ1", "ETF", false],
  ["0P0000XYZ", "MUTUALFUND", false],
  ["", "MUTUALFUND", false],
])("%s of type %s is a fund's own identifier: %s", (ticker, type, expected) => {
  expect(isFundIdTicker({ ticker, type })).toBe(expected);
});
