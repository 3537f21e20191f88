/*
 * Runs untoldSplits over a table of small journals and compares the splits it returns with those
 * expected. A case gives the entries of one security and may add the market's splits and prices.
 * Without them, TEN is the one split and no price is known. The dates matter most: an entry's
 * distance from the split day, and whether it lies before or after, decide whether the split
 * counts as told.
 */
import { expect, test } from "vitest";
import { buy, correct, merge, sell, split } from "../../testing/entries";
import type { SecurityEntry } from "./families";
import type { Opening } from "./records";
import { type MarketSplit, untoldSplits } from "./untoldSplits";

/**
 * Entries of 2024-06-07 and 2024-06-21 lie 3 and 11 days away, within the 14 that count as near.
 * 2024-07-21 is 41 days away, so a split told then counts only because its ratio is the same.
 */
const TEN: MarketSplit = { day: "2024-06-10", from: 1, to: 10 };
/**
 * Goes before TEN in a list, since untoldSplits walks the splits oldest first and never turns
 * back.
 */
const FOUR: MarketSplit = { day: "2021-07-20", from: 1, to: 4 };

const on = (date: string) => ({ date: `${date}T10:00:00.000Z` });
/**
 * The day of typing can be years after the entry's own date, and it is this day that is compared
 * with the split.
 */
const typedOn = (day: string): { opening: Opening } => ({ opening: { day } });

const bought = buy(10, 7000, on("2024-02-01"));
/**
 * Eight is fewer than the ten bought, so the quantities alone give no hint that a split is
 * missing.
 */
const sold = sell(8, 800, on("2024-09-02"));
/**
 * After TEN, so nothing is held on the day of the split.
 */
const later = (type: "buy" | "sell") => (type === "buy" ? buy : sell)(1, 100, on("2025-01-06"));

interface Case {
  name: string;
  entries: SecurityEntry[];
  splits?: MarketSplit[];
  /** In today's shares, as the market has them. */
  prices?: Record<string, number>;
  untold: MarketSplit[];
}

/**
 * 25 shares at 11 for 10 should bring 2.5, and 2 is less than one share off. Ten shares under TEN
 * should bring 90, so the same 2 tells nothing.
 */
const free = (quantity: number) => correct(quantity, on("2024-06-12")) as SecurityEntry;
const merger = (date: string, quantity: number) =>
  merge({ ...on(date), quantity }) as SecurityEntry;

test.each<Case>([
  { name: "between a purchase and a sale", entries: [bought, sold], untold: [TEN] },
  { name: "between a purchase and today", entries: [bought], untold: [TEN] },
  {
    name: "two of them, and all the shares of the first count sold between",
    entries: [buy(10, 5000, on("2020-03-02")), sell(10, 2000, on("2022-03-01")), sold],
    splits: [FOUR, TEN],
    untold: [FOUR, TEN],
  },
  { name: "all sold before", entries: [bought, sell(10, 1, on("2024-06-07"))], untold: [] },
  { name: "bought on its day", entries: [buy(10, 1200, on("2024-06-10")), sold], untold: [] },
  { name: "bought after it", entries: [later("buy"), later("sell")], untold: [] },
  {
    name: "told under another day",
    entries: [bought, split(1, 10, on("2024-06-21")), sold],
    untold: [],
  },
  {
    name: "told weeks later, in the same size",
    entries: [bought, split(1, 10, on("2024-07-21")), sold],
    untold: [],
  },
  { name: "told without its size", entries: [bought, split(0, 0, on("2024-06-07"))], untold: [] },
  {
    name: "another one is told",
    entries: [buy(1, 700, on("2020-03-02")), split(1, 4, on("2021-07-20")), sold],
    splits: [FOUR, TEN],
    untold: [TEN],
  },
  {
    name: "told as an exchange for shares with another ISIN",
    entries: [merger("2024-06-07", 100)],
    untold: [],
  },
  {
    name: "exchanged long before",
    entries: [merger("2022-06-12", 100)],
    untold: [TEN],
  },
  {
    name: "told as free shares, less a fraction that was paid out",
    entries: [buy(25, 4000, on("2024-02-01")), free(2)],
    splits: [{ ...TEN, from: 10, to: 11 }],
    untold: [],
  },
  {
    name: "other shares that came for nothing",
    entries: [bought, free(2)],
    untold: [TEN],
  },
  {
    name: "a part of the company that went is no split",
    entries: [bought],
    splits: [{ ...TEN, from: 1000, to: 1051 }],
    untold: [],
  },
  {
    name: "ten shares become one",
    entries: [bought],
    splits: [{ ...TEN, from: 10, to: 1 }],
    untold: [{ ...TEN, from: 10, to: 1 }],
  },
  {
    name: "a price of old shares",
    entries: [bought, sold],
    prices: { "2024-02-01": 68 },
    untold: [TEN],
  },
  {
    name: "a price of shares that were counted anew",
    entries: [buy(100, 7000, on("2024-02-01")), sold],
    prices: { "2024-02-01": 68 },
    untold: [],
  },
  {
    name: "a price that fits neither, as of another listing",
    entries: [buy(100, 700_000, on("2024-02-01")), sold],
    prices: { "2024-02-01": 68 },
    untold: [TEN],
  },
  {
    name: "a price for which only the first of two was counted",
    entries: [buy(4, 500, on("2020-03-02")), sold],
    splits: [FOUR, TEN],
    prices: { "2020-03-02": 12 },
    untold: [TEN],
  },
  {
    name: "one more share for ten, by the price",
    entries: [buy(10, 1500, on("2024-02-01"))],
    splits: [{ ...TEN, from: 10, to: 11 }],
    prices: { "2024-02-01": 137 },
    untold: [{ ...TEN, from: 10, to: 11 }],
  },
  {
    name: "shares typed since: true on their day, whenever they were bought",
    entries: [buy(100, 7000, { ...on("2024-02-01"), ...typedOn("2026-01-05") }), sold],
    untold: [],
  },
  {
    name: "shares typed before it",
    entries: [buy(10, 7000, { ...on("2024-02-01"), ...typedOn("2024-02-01") }), sold],
    untold: [TEN],
  },
  {
    name: "shares typed since, and a sale before it that is told",
    entries: [
      buy(103, 7000, { ...on("2024-01-01"), ...typedOn("2026-01-05") }),
      sell(3, 2100, on("2024-02-01")),
    ],
    untold: [TEN],
  },
])("$name", ({ entries, splits = [TEN], prices = {}, untold }) => {
  // Counted in today's shares: 68 stands for 680 before TEN, near a purchase at 700, while a
  // purchase at 70 was already counted anew.
  const pricesEur = new Map(Object.entries(prices));
  expect(untoldSplits(entries, { splits, pricesEur })).toEqual(untold);
});
