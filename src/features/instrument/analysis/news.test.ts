/*
 * Pins down which articles count as recent, and which count as new to an analysis, around the
 * limits of age, missing dates and strictness.
 */
import { expect, test } from "vitest";
import { countFresh } from "../../ai/newsAge";
import { newSourcesSince } from "./news";

const now = Date.now();
const daysAgo = (days: number) => new Date(now - days * 86_400_000).toISOString();
const article = (url: string, date: string) => ({
  url,
  date,
  titre: url,
  extrait: "",
  source: "",
});

test("an article counts as recent for a week, without a date never", () => {
  // Tomorrow's article and the one of 7.9 days count, which makes 2. The one of 8.1 days, the
  // empty date and the unreadable one don't.
  const dates = [daysAgo(-1), daysAgo(7.9), daysAgo(8.1), "", "soon"];
  expect(
    countFresh(
      dates.map((date) => article("u", date)),
      now,
    ),
  ).toBe(2);
});

test.each([
  { name: "unknown and undated articles count", madeDaysAgo: 2, isStrict: false, count: 2 },
  { name: "undated ones don't for a sector", madeDaysAgo: 2, isStrict: true, count: 1 },
  { name: "an analysis of this hour knows enough", madeDaysAgo: 0.01, isStrict: false, count: 0 },
])("$name", ({ madeDaysAgo, isStrict, count }) => {
  const articles = [
    article("known", daysAgo(1)),
    article("new", daysAgo(0)),
    article("undated", ""),
  ];
  const news = { articles, fetchedAt: daysAgo(0) };
  // Only "known" was analysed, so "new" and "undated" remain: 2, or 1 when strict. An age of 0.01
  // days is about 14 minutes, within the hour, and gives 0.
  const analysis = { date: daysAgo(madeDaysAgo) };
  expect(newSourcesSince(analysis, articles.slice(0, 1), news, isStrict)).toBe(count);
});
