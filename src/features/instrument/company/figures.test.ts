/*
 * Pins the thresholds of the badges, the figures that can't be computed and the unit of a
 * statement. The expected texts are French, so the cases hold only while the tests run in that
 * language.
 */
import { expect, test } from "vitest";
import { scaleOf } from "./amountScale";
import { coverageText, debtPaybackBadge, profitMarginBadge, yearlyGrowth } from "./figures";

test.each([
  { years: 0, debt: 0, text: "Aucune dette" },
  { years: 1.99, debt: 5, text: "< 2 ans" },
  { years: 2, debt: 5, text: "2–8 ans" },
  { years: 8, debt: 5, text: "2–8 ans" },
  { years: 8.1, debt: 5, text: "> 8 ans" },
  { years: null, debt: 5, text: "EBITDA négatif" },
  { years: null, debt: null, text: undefined },
])("a debt of $debt paid back in $years years: $text", ({ years, debt, text }) => {
  // The optional chaining lets the last case expect that no badge exists at all.
  expect(debtPaybackBadge(years, debt)?.text).toBe(text);
});

test.each([
  [0.11, "> 10 %"],
  [0.1, "5–10 %"],
  [0.05, "0–5 %"],
  [0, "perte"],
])("a margin of %s is filed under %s", (margin, text) => {
  expect(profitMarginBadge(margin).text).toBe(text);
});

// Growth divides by the absolute value of the year before: (100 + 200) / 200 is 150 %, where
// dividing by -200 would turn a recovery into a fall.
test("a figure without its counterpart isn't made up", () => {
  expect([coverageText(5, 0), coverageText(5, 2), coverageText(5, null)]).toEqual([
    "∞",
    "2,50 ×",
    undefined,
  ]);
  // From a loss of 200 to a gain of 100.
  expect([yearlyGrowth(100, -200), yearlyGrowth(100, 0), yearlyGrowth(100, undefined)]).toEqual([
    150,
    null,
    null,
  ]);
});

// A loss of 45 million counts by its size, and the date beside it counts as 0. 2.8e12 stays in the
// unit of 1e9, the largest there is, and 999 is below the first one.
test.each([
  { rows: [{ date: "2025-12-31", netIncome: -45e6, revenue: null }], unit: "M EUR" },
  { rows: [{ totalAssets: 2.8e12 }, { totalAssets: 1e9 }], unit: "Md EUR" },
  { rows: [{ equity: 999 }], unit: "EUR" },
])("a statement has the unit of its largest amount: $unit", ({ rows, unit }) => {
  expect(scaleOf(rows, "EUR").unit).toBe(unit);
});
