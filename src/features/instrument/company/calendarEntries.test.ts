/*
 * Checks which coming events `calendarEntries` lists, in what order and how many days away,
 * against a fixed moment instead of the real clock.
 */
import { expect, test } from "vitest";
import { calendarEntries } from "./calendarEntries";

/**
 * Ten in the morning, so an event dated midnight of the same day is already behind by the hour but
 * must still count as 0 days away.
 */
const now = new Date("2026-03-05T10:00:00");
const events = (
  exDividendDate: string | null,
  dividendDate: string | null,
  earnings: string[],
) => ({
  exDividendDate,
  dividendDate,
  earningsDates: earnings,
});

test.each([
  {
    name: "the nearest first, from today on",
    given: events("2026-03-05T00:00:00.000Z", "2026-03-20", ["2026-04-01", "2026-03-12"]),
    entries: ["nextExDividend 0", "nextEarnings 7", "nextPayment 15"],
  },
  {
    name: "what is past is left out, a window that has begun isn't",
    given: events("2026-03-04", null, ["2026-03-02", "2026-03-06"]),
    entries: ["nextEarnings 1"],
  },
  { name: "nothing known", given: null, entries: [] },
])("$name", ({ given, entries }) => {
  expect(calendarEntries(given, now).map(({ key, days }) => `${key} ${days}`)).toEqual(entries);
});
