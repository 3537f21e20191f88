/*
 * Pins the last weekday of December on which a sale still counts for its own year. A table checks
 * the computed rule on both sides of that limit for several markets, then the last test gives a
 * value date, which bypasses the computation.
 */
import { expect, test } from "vitest";
import { isSettledNextYear } from "./settlement";

const TOTAL = { ticker: "TTE.PA", devise: "EUR" };
const APPLE = { ticker: "AAPL", isin: "US0378331005", devise: "USD" };

/** The last sale that is still settled in December, and the first one that isn't. */
test.each([
  ["two days later", TOTAL, "2025-12-29", "2025-12-30"],
  ["over a weekend", TOTAL, "2024-12-27", "2024-12-30"],
  ["in a year that ends on a weekend", TOTAL, "2023-12-27", "2023-12-28"],
  ["after Christmas on a weekend", TOTAL, "2022-12-28", "2022-12-29"],
  ["in the United States", APPLE, "2025-12-30", "2025-12-31"],
  ["there before 2024", APPLE, "2023-12-27", "2023-12-28"],
  ["there, known by its ISIN alone", { ...APPLE, ticker: APPLE.isin }, "2025-12-30", "2025-12-31"],
  ["an American share in Germany", { ...APPLE, devise: "EUR" }, "2025-12-29", "2025-12-30"],
  ["a fund in dollars in London", { ticker: "CSPX.L", devise: "USD" }, "2025-12-29", "2025-12-30"],
  ["in Toronto", { ticker: "NXE.TO", devise: "CAD" }, "2025-12-30", "2025-12-31"],
  [
    "in Tokyo, closed on 31 December",
    { ticker: "7203.T", devise: "JPY" },
    "2025-12-26",
    "2025-12-29",
  ],
])("shares change hands %s", (_name, security, last, first) => {
  // Of the first row, two open days after 29 December end on the 31st, while from the 30th they
  // end on 1 January, a weekday that counts as open.
  expect([last, first].map((date) => isSettledNextYear({ date, security }))).toEqual([false, true]);
});

// Both value dates contradict the computed answer: the sale of the 29th would settle on the 31st,
// that of the 31st in January.
test("the broker's own value date comes first", () => {
  const sale = { date: "2025-12-29T15:00:00.000Z", security: TOTAL };
  expect(isSettledNextYear({ ...sale, valueDate: "2026-01-02" })).toBe(true);
  expect(isSettledNextYear({ ...sale, date: "2025-12-31", valueDate: "2025-12-31" })).toBe(false);
});
