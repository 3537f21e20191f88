/*
 * Checks which rate an entry gets: for earlier days one from a mocked history, for today one from
 * mocked live rates.
 */
import { expect, test, vi } from "vitest";
import { FX_SNAPSHOT } from "../reference/currencies";
import { fetchFxRates, fetchHistory } from "./marketData";
import { fetchRateOfDay, ratesOfToday } from "./rateOfDay";

// Vitest hoists this above the imports, so `rateOfDay` receives the mocked functions too.
vi.mock("./marketData", () => ({ fetchFxRates: vi.fn(), fetchHistory: vi.fn() }));

/**
 * Months count from 0: this is 30 December 2026.
 */
const now = new Date(2026, 11, 30, 12);

test.each([
  { name: "the day itself", day: "2020-03-12", rate: 0.89 },
  { name: "a Sunday: that of Friday", day: "2020-03-15", rate: 0.9 },
  { name: "a day without a rate: that of the day before", day: "2020-03-17", rate: 0.91 },
  { name: "after a gap nobody knows", day: "2020-03-18", rate: null },
  {
    name: "the Sunday after a Christmas on Friday: that of Thursday",
    day: "2020-12-27",
    rate: 0.82,
  },
  { name: "before the first one", day: "2020-03-11", rate: null },
])("the rate of an earlier day: $name", async ({ day, rate }) => {
  // All cases lie more than 1820 days back, so they share the "max" history cached by the first; a
  // different history for one case would go unseen.
  vi.mocked(fetchHistory).mockResolvedValue({
    ticker: "USDEUR=X",
    history: [
      { date: "2020-03-12", prix: 0.89 },
      { date: "2020-03-13", prix: 0.9 },
      { date: "2020-03-16", prix: 0.91 },
      { date: "2020-12-24", prix: 0.82 },
    ],
    lastUpdate: "",
  });
  expect(await fetchRateOfDay("USD", day, now)).toBe(rate);
});

test("a purchase of today takes a rate of the market of today, never a built-in one", async () => {
  const timestamp = now.toISOString();
  const rates = { ...FX_SNAPSHOT, USD: 0.9, timestamp, builtIn: "GBP" };
  vi.mocked(fetchFxRates).mockResolvedValue(rates);
  expect(await fetchRateOfDay("USD", "2026-12-30", now)).toBe(0.9);
  // `builtIn` names GBP, so its rate is withheld although the table has one.
  expect(await fetchRateOfDay("GBP", "2026-12-30", now)).toBeNull();
  expect(ratesOfToday(rates, now)).toMatchObject({ USD: 0.9 });
  expect(ratesOfToday(rates, now)).not.toHaveProperty("GBP");
  // A day later the same rates are too old.
  expect(ratesOfToday(rates, new Date(2026, 11, 31, 12))).toBeNull();
});
