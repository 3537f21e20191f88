/*
 * Covers filtering, sorting and summing on one small set of entries whose ids are single letters,
 * so that an expected result reads as a word such as "bc".
 */
import { expect, test } from "vitest";
import { buy, cash, dividend, sell, split } from "../../../testing/entries";
import { nextSort, sortEntries } from "../sortEntries";
import { filterEntries, NO_FILTERS, summarize } from "./journalRows";

/**
 * The dates sit close to midnight to test the day limits: b falls in the last minute of the 6th, c
 * on the first instant of the 7th. d and e share one instant, which shows how ties are ordered.
 */
const ENTRIES = [
  buy(3, 300, { id: "a", date: "2026-01-05T08:00:00.000Z", ticker: "MC.PA", notes: "Prime" }),
  sell(1, 120, {
    instrumentName: "TotalÉnergies",
    id: "b",
    date: "2026-01-06T23:59:39.000Z",
    brokerReference: "REF-9",
    feeEur: 2,
  }),
  dividend(4, { id: "c", date: "2026-01-07T00:00:00.000Z" }),
  cash("CASH_DEPOSIT", 500, { id: "d", date: "2026-01-08T10:00:00.000Z", accountId: "cto" }),
  cash("CASH_WITHDRAWAL", -100, { id: "e", date: "2026-01-08T10:00:00.000Z" }),
];
const ids = (entries: { id: string }[]) => entries.map((entry) => entry.id).join("");

// Each case changes one filter and leaves the rest at NO_FILTERS. c has no name of its own here
// but is found by "totale" through b, an entry of the same security; the accent in b's name
// doesn't matter.
test.each([
  ["days, both included", { from: "2026-01-06", to: "2026-01-07" }, "bc"],
  ["types", { types: new Set(["BUY", "SELL"] as const) }, "ab"],
  ["an account", { accountId: "cto" }, "d"],
  ["a note, whatever the case", { search: " prime " }, "a"],
  ["the broker's reference", { search: "ref-9" }, "b"],
  ["a name, also where only another entry has it", { search: "totale" }, "bc"],
  ["the market's symbol", { search: "lvmh.x" }, "a"],
  ["blanks", { search: "  " }, "abcde"],
])("filters by %s", (_name, filters, expected) => {
  expect(ids(filterEntries(ENTRIES, { ...NO_FILTERS, ...filters }, { "MC.PA": "LVMH.X" }))).toBe(
    expected,
  );
});

// Going down is the exact reverse of going up, ties included: c, d and e have no price and come
// out as "cde" one way and "edc" the other.
test("rows without a value come first going up and last going down", () => {
  const sorted = (dir: "asc" | "desc") => ids(sortEntries(ENTRIES, { key: "price", dir }, []));
  expect(sorted("asc")).toBe("cdeab");
  expect(sorted("desc")).toBe("baedc");
  expect(ids(sortEntries(ENTRIES, { key: "date", dir: "desc" }, []))).toBe("edcba");
});

test("a column begins with its most useful end and turns round", () => {
  expect(nextSort({ key: "date", dir: "desc" }, "amount")).toEqual({ key: "amount", dir: "desc" });
  expect(nextSort({ key: "date", dir: "desc" }, "type")).toEqual({ key: "type", dir: "asc" });
  expect(nextSort({ key: "type", dir: "asc" }, "type")).toEqual({ key: "type", dir: "desc" });
});

test("the summary adds up what was bought, sold and paid in, but not the shares that were typed", () => {
  // The 900 of this entry must stay out of boughtEur because it has an opening. It still counts as
  // a row: five entries, the split and this one make 7. Net deposits are 500 - 100 = 400.
  const typed = buy(10, 900, { opening: { day: "2026-01-09" } });
  expect(summarize([...ENTRIES, split(1, 2), typed])).toEqual({
    count: 7,
    boughtEur: 300,
    soldEur: 120,
    netDepositsEur: 400,
  });
});
