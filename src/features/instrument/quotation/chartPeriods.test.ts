/*
 * Checks that a period is cut by calendar date and not by a number of points, on a series with
 * weekends and one without.
 */
import { expect, test } from "vitest";
import { type ChartPeriod, pointsOfPeriod } from "./chartPeriods";

/** Until 31 March 2026, with or without the weekends. */
function days(everyDay: boolean) {
  // `Date.UTC` rolls days below 1 back into earlier months, so 1200 ages reach over three years
  // back, past the longest period tested.
  const dates = Array.from({ length: 1200 }, (_, age) => new Date(Date.UTC(2026, 2, 31 - age)));
  const isOpen = (day: Date) => everyDay || (day.getUTCDay() !== 0 && day.getUTCDay() !== 6);
  return dates
    .filter(isOpen)
    .map((day) => ({ date: day.toISOString().slice(0, 10) }))
    .reverse();
}

// One month before 31 March is cut to 28 February, a Saturday in 2026, so the share begins on
// Monday 2 March.
test.each<{ period: ChartPeriod; crypto: string; share: string }>([
  { period: "5d", crypto: "2026-03-27", share: "2026-03-25" },
  { period: "1mo", crypto: "2026-02-28", share: "2026-03-02" },
  { period: "1y", crypto: "2025-03-31", share: "2025-03-31" },
  { period: "2y", crypto: "2024-03-31", share: "2024-04-01" },
])("$period begins on the same day whatever is traded at weekends", ({ period, crypto, share }) => {
  expect(pointsOfPeriod(days(true), period)[0]?.date).toBe(crypto);
  expect(pointsOfPeriod(days(false), period)[0]?.date).toBe(share);
  expect(pointsOfPeriod([], period)).toEqual([]);
});
