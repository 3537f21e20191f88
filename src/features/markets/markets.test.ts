import { describe, expect, test } from "vitest";
import type { CurrencyRow } from "../../core/market/marketSnapshot";
import { formatHistoryTick, historyFigures } from "./history/historyFigures";
import { convert, currencyDisplayName, withRate } from "./widgets/converter";
import { upcomingCentralBankMeetings } from "./widgets/meetings";
import { classifyVix } from "./widgets/vix";

const currency = (code: string, price: number | null): CurrencyRow => ({
  code,
  price,
  label: code,
  ticker: `${code}EUR=X`,
  changePercent: null,
});
const RATES = [
  currency("USD", 0.8),
  currency("GBP", 1.2),
  currency("RUB", 0),
  currency("JPY", null),
];

test.each([
  ["1000", "USD", "EUR", 800],
  ["12,5", "USD", "EUR", 10],
  ["12.5", "USD", "EUR", 10],
  // People write thousands apart: the first group alone would be a plausible, wrong amount.
  ["1 234,50", "EUR", "EUR", 1234.5],
  ["100", "GBP", "USD", 150],
  ["", "USD", "EUR", null],
  ["mille", "USD", "EUR", null],
  ["100", "RUB", "EUR", null],
  ["100", "EUR", "JPY", null],
  ["100", "CHF", "EUR", null],
])("%s %s to %s", (amount, from, to, expected) => {
  const result = convert({ amount, from, to }, RATES);
  expect(result).toEqual(expected === null ? null : expect.closeTo(expected));
});

test("only currencies with a rate are offered, under a name that says something", () => {
  expect(withRate(RATES).map(({ code }) => code)).toEqual(["USD", "GBP"]);
  expect(currencyDisplayName("USD", "?")).toBe("dollar des États-Unis");
  expect(currencyDisplayName("XQZ", "Yuan offshore")).toBe("Yuan offshore");
  expect(currencyDisplayName("not a code", "Yuan offshore")).toBe("Yuan offshore");
});

test.each([
  [14.99, "calm"],
  [15, "normal"],
  [19.99, "normal"],
  [20, "stress"],
  [30, "stress"],
  [30.01, "panic"],
  [null, undefined],
  [Number.NaN, undefined],
])("a volatility of %s reads %s", (level, zone) => {
  expect(classifyVix(level)).toBe(zone);
});

describe("central banks' meetings", () => {
  const meetingsFrom = (instant: string, limit?: number | null) =>
    upcomingCentralBankMeetings(instant, limit).map(({ bank, date, daysUntil }) => {
      return `${bank} ${date} ${daysUntil}`;
    });

  test("today's are still to come, yesterday's are not, and the table orders those of one day", () => {
    expect(meetingsFrom("2026-12-09T23:59:00.000Z", 4)).toEqual([
      "fed 2026-12-09 0",
      "ecb 2026-12-17 8",
      "boe 2026-12-17 8",
      "boj 2026-12-18 9",
    ]);
    expect(meetingsFrom("2026-12-10T00:00:00.000Z", 1)).toEqual(["ecb 2026-12-17 7"]);
  });

  test("no limit gives all that are left", () => {
    expect(meetingsFrom("2027-10-01T00:00:00.000Z", null)).toHaveLength(2);
    expect(meetingsFrom("2027-12-09T00:00:00.000Z")).toEqual([]);
  });
});

test.each([
  { closes: [100, 80, 125], low: 80, high: 125, changePercent: 25 },
  { closes: [-0.5, 2], low: -0.5, high: 2, changePercent: 500 },
  { closes: [-0.5, -1], low: -1, high: -0.5, changePercent: -100 },
  { closes: [0, 2], low: 0, high: 2, changePercent: 0 },
])("a series of $closes changed by $changePercent %", ({ closes, ...figures }) => {
  const series = closes.map((close) => ({ date: "2026-01-01", close }));
  expect(historyFigures(series)).toEqual(figures);
  expect(historyFigures([])).toBeUndefined();
});

test.each([
  ["2026-03-01", "1mo", "01/03"],
  ["2026-03-01", "1y", "mars 26"],
  ["2026-03-01", "5y", "mars 2026"],
  ["T4", "5y", "T4"],
] as const)("%s over %s is labelled %s", (date, period, label) => {
  expect(formatHistoryTick(date, period)).toBe(label);
});
