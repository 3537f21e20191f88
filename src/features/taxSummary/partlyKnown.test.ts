/*
 * Pins the day from which an account counts as only partly known, by running taxSummary over small
 * journals beside one typed line of five shares. Each row gives the entries, the tax year and the
 * expected day, or undefined when no account should be named.
 */
import { expect, test } from "vitest";
import type { Transaction } from "../../core/journal/records";
import { account } from "../../testing/accounts";
import { buy, cash, sell } from "../../testing/entries";
import { position } from "../../testing/positions";
import { taxSummary } from "./taxSummary";

const on = (date: string) => ({ accountId: "cto", date });
const line = position({ compteId: "cto", quantite: 5, asOf: "2026-07-15" });
/**
 * Its own date, 10 June, isn't what counts: an entry with an opening is taken by opening.day, here
 * 15 July.
 */
const opening: Transaction = { ...buy(5, 50, on("2026-06-10")), opening: { day: "2026-07-15" } };
const sale = sell(2, 30, on("2026-11-05"));

test.each<[name: string, entries: Transaction[], year: number, since: string | undefined]>([
  ["figures alone", [], 2026, "2026-07-15"],
  ["figures alone, and a year before them", [], 2025, "2026-07-15"],
  ["figures alone, and a year after them", [], 2027, undefined],
  ["figures, and a file since then", [opening, sale], 2026, "2026-07-15"],
  ["figures, and a file from before", [opening, sell(1, 30, on("2026-06-10"))], 2026, "2026-06-10"],
  [
    "figures, and all that led there",
    [cash("CASH_DEPOSIT", 9, on("2026-03-01")), sale],
    2026,
    undefined,
  ],
])("%s: what isn't known of a tax year is named", (_, entries, year, since) => {
  const summary = taxSummary(entries, [account("cto")], { year, securities: [line] });
  expect(summary.partlyKnown.map((one) => one.since)).toEqual(since ? [since] : []);
});
