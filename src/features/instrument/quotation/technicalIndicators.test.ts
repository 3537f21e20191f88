/*
 * Pins down the three indicators on series simple enough to work out by hand: steady rises, flat
 * prices and closes that alternate. It covers how many closes each one needs, which values are
 * ignored, and the results where a division by zero threatens.
 */
import { expect, test } from "vitest";
import { computeBollinger, computeMacd, computeRsi } from "./technicalIndicators";

const rising = (count: number) => Array.from({ length: count }, (_, index) => 100 + index);
const flat = (count: number) => Array(count).fill(50) as number[];

test.each([
  { indicator: "RSI", compute: computeRsi, needed: 15 },
  { indicator: "MACD", compute: computeMacd, needed: 35 },
  { indicator: "bands", compute: computeBollinger, needed: 20 },
])("$indicator: $needed usable closes are needed", ({ compute, needed }) => {
  // None of these may count as a close, or the three of them would lift `needed - 1` over the
  // limit.
  const unusable = [0, -3, Number.NaN];
  expect(compute([...unusable, ...rising(needed - 1)])).toBeNull();
  expect(compute([...unusable, ...rising(needed)])).not.toBeNull();
});

// A flat series has no falls to divide by and is expected at 100, like one that only rises. The
// smoothed case comes to about 53.6.
test.each([
  { name: "only rises", closes: rising(30), value: 100, zone: "surachat" },
  { name: "no move at all", closes: flat(30), value: 100, zone: "surachat" },
  { name: "only falls", closes: rising(30).reverse(), value: 0, zone: "survente" },
  // Seven rises of 1 and seven falls of 1, then a rise of 1: (0.5 × 13 + 1) / (0.5 × 13).
  {
    name: "smoothed",
    closes: [...Array.from({ length: 15 }, (_, index) => 10 + (index % 2)), 11],
    value: 100 - 100 / (1 + 7.5 / 6.5),
    zone: "neutre",
  },
])("RSI, $name", ({ closes, value, zone }) => {
  const rsi = computeRsi(closes);
  expect(rsi?.value).toBeCloseTo(value);
  expect(rsi?.zone).toBe(zone);
});

test("the averages of a steady rise lie half a period behind it", () => {
  // 12 and 26 days: (26 - 12) / 2 steps of 1 apart.
  const macd = computeMacd(rising(400));
  // 400 closes give the starting values time to fade; the signal, an average of a MACD that stays
  // at 7, then equals it.
  expect(macd?.macd).toBeCloseTo(7);
  expect(macd?.signal).toBeCloseTo(7);
});

test("the bands lie two deviations around the mean of the last twenty closes", () => {
  // The 999 is the 21st close from the end and must not count. The others lie 1 away from their
  // mean of 10, so the bands are 8 and 12, and the last close of 11 sits at (11 - 8) / 4 = 0.75.
  const closes = [999, ...Array.from({ length: 20 }, (_, index) => (index % 2 ? 11 : 9))];
  expect(computeBollinger(closes)).toEqual({
    upper: 12,
    middle: 10,
    lower: 8,
    close: 11,
    percentB: 0.75,
    position: "dans",
  });
  // Flat closes give bands of no width, where that division would be 0 / 0; the middle is expected
  // instead.
  expect(computeBollinger(flat(20))).toMatchObject({ percentB: 0.5, position: "dans" });
});
