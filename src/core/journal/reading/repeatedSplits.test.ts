/*
 * Checks how many shares are held when several rows may tell the same split. Each case adds its
 * rows to a purchase of 10 shares and reads the journal in both orders. A split counted twice, or
 * a real one dropped, shows in the quantity at the end.
 */
import { expect, test } from "vitest";
import { buy, correct, split } from "../../../testing/entries";
import { readTold } from "../../../testing/journals";
import { positionFromJournal } from "../engine";
import type { SplitEntry, ToldEntry } from "../records";

/**
 * The importer opens the id, so that rows of a and b for one day stay apart. The fields come last
 * and may replace what stands before them.
 */
const by = (importer: string, day: string, fields: Partial<SplitEntry> = {}) => ({
  id: `${importer}:split:pea-default:${day}`,
  date: `${day}T09:30:00.000Z`,
  source: "broker_import" as const,
  ...fields,
});
/**
 * All three lie within a fortnight, so distance alone never parts two splits here.
 */
const [MON, TUE, NEXT_WEEK] = ["2025-03-03", "2025-03-04", "2025-03-10"];

// The number is what the 10 shares have become. Where both brokers tell two splits of 1 to 2, the
// four rows pair up into two: 10, 20, 40. The ratio found for 15 January is more than a fortnight
// from its row of 3 March and is dropped, so the user's 1 to 4 gives 40.
test.each<[string, ToldEntry[], number]>([
  [
    "two equal splits of one broker are real",
    [by("a", MON), by("a", NEXT_WEEK)].map((row) => split(1, 2, row)),
    40,
  ],
  [
    "so are those that both brokers tell",
    [by("a", MON), by("b", TUE), by("a", NEXT_WEEK), by("b", NEXT_WEEK)].map((row) =>
      split(1, 2, row),
    ),
    40,
  ],
  ["two ratios are two splits", [split(1, 2, by("a", MON)), split(1, 3, by("b", TUE))], 60],
  [
    "the market knows two days",
    [split(1, 2, by("a", MON, { splitDay: MON })), split(1, 2, by("b", TUE, { splitDay: TUE }))],
    40,
  ],
  [
    "the market's ratio of another month gives way to what the user knows",
    [
      split(2, 1, by("a", MON, { splitDay: "2025-01-15" })),
      split(1, 4, { date: `${TUE}T23:59:39.000Z` }),
    ],
    40,
  ],
  [
    "a spin-off isn't a split that another broker tells",
    [split(1, 1, by("a", MON)), split(undefined, undefined, by("b", TUE, { addedShares: 10 }))],
    20,
  ],
  [
    "the new ones entered as a purchase at no cost come once",
    [split(1, 2, by("a", MON)), buy(10, 0, { date: `${TUE}T23:59:39.000Z` })],
    20,
  ],
  [
    "the broker has counted those of a bonus issue",
    [split(10, 13, { date: `${TUE}T23:59:39.000Z` }), correct(3, by("a", MON) as object)],
    13,
  ],
  [
    "fewer than the split brings are another gift",
    [split(1, 2, by("a", MON)), buy(1, 0, { date: `${TUE}T23:59:39.000Z` })],
    21,
  ],
  [
    "those that went to another broker aren't the split's",
    [split(2, 1, by("a", MON)), correct(-3, { date: `${TUE}T23:59:39.000Z` })],
    2,
  ],
])("10 shares: %s", (_name, splits, shares) => {
  const told = [buy(10, 500, { date: "2025-01-02T09:30:00.000Z" }), ...splits];
  for (const order of [told, told.toReversed()]) {
    // Without a position the quantity is undefined, and the comparison fails instead of the
    // destructuring.
    const { quantity } = positionFromJournal(readTold(order), "pea-default", "TTE.PA") ?? {};
    expect(quantity).toBe(shares);
  }
});
