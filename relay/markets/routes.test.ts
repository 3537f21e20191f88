/*
 * Checks how the history route cuts and thins a series, with made-up sources and a fixed clock. In
 * the daily series a close equals its age in days, so the first and last closes show directly
 * where the answer begins and ends.
 */
import { expect, test } from "vitest";
import type { RelayRequest } from "../router";
import { marketRoutes } from "./routes";

const NOW = Date.parse("2026-12-21T10:00:00Z");
/**
 * Counts in UTC, as the clock does, so the computer's time zone doesn't shift the dates.
 */
const dayBefore = (days: number) => new Date(NOW - days * 86_400_000).toISOString().slice(0, 10);

/** One close a day, which counts the days until today. */
const daily = (days: number) =>
  Array.from({ length: days }, (_, index) => ({
    date: dayBefore(days - 1 - index),
    prix: days - 1 - index,
  }));

/**
 * Prices come already cut to the period, with 31, 366 or 1827 days. Rates come as 3000 days
 * whatever the period, so the route has to cut them itself.
 */
async function historyOf(type: string, symbol: string, period: string) {
  const routes = marketRoutes({
    readQuotes: () => Promise.reject(new Error("unused")),
    readRates: async (series) =>
      series === "bund_10y"
        ? ["2026-08-01", "2026-09-01", "2026-10-01"].map((date) => ({ date, close: 2.7 }))
        : daily(3000).map(({ date, prix }) => ({ date, close: prix })),
    readPrices: async () => daily({ "1mo": 31, "1y": 366 }[period] ?? 1827),
    clock: () => NOW,
  });
  const answer = await routes["GET /marches/history/:type/:symbol"]?.({
    params: { type, symbol },
    query: new URLSearchParams({ period }),
  } as unknown as RelayRequest);
  return (answer as { series: { date: string; close: number }[] }).series;
}

// `first` and `last` are ages in days. The 366 closes of a year shrink to 54 points and the 1827
// of five years to 62, yet the oldest and the newest remain.
test.each([
  ["index", "^FCHI", "1mo", { points: 31, first: 30, last: 0 }],
  ["index", "^FCHI", "1y", { points: 54, first: 365, last: 0 }],
  ["index", "^FCHI", "5y", { points: 62, first: 1826, last: 0 }],
  ["centralbank", "ecb_deposit", "1mo", { points: 32, first: 31, last: 0 }],
  ["centralbank", "ecb_deposit", "5y", { points: 263, first: 1827, last: 0 }],
])("the %s %s over %s begins and ends on its own days", async (type, symbol, period, expected) => {
  const series = await historyOf(type, symbol, period);
  expect({
    points: series.length,
    first: series[0]?.close,
    last: series.at(-1)?.close,
  }).toEqual(expected);
});

test("a monthly series has a line over one month too, and an unknown one is refused", async () => {
  // On 21 December the newest value, of 1 October, is already older than a month. A plain cut
  // would leave nothing to draw, so the last two values are expected.
  const series = await historyOf("centralbank", "bund_10y", "1mo");
  expect(series.map(({ date }) => date)).toEqual(["2026-09-01", "2026-10-01"]);
  // The made-up source answers to any name, so the refusal has to come from the route.
  await expect(historyOf("centralbank", "../secret", "1mo")).rejects.toThrow("inconnue");
});
