/*
 * Tells short stories of one security and checks two readings of each: the day since which shares
 * must have been there untold, and the gain of each sale. A sale whose shares have an unknown cost
 * must show no gain, whichever method computes it.
 */
import { expect, test } from "vitest";
import { buy, correct, dividend, sell, split } from "../../testing/entries";
import { positionFromJournal } from "./engine";
import { computeRealizedGains } from "./realizedGains";
import type { Transaction } from "./records";

const on = (day: string) => ({ date: `${day}T10:00:00.000Z` });

interface Story {
  name: string;
  entries: Transaction[];
  /** Since when shares were there of which nobody has told. */
  since?: string;
  /** Of each sale: its gain, where that is known. */
  gains?: (number | null)[];
}

/**
 * With 5 bought, then 3 and 9 sold, the count ends at -7, so everything since the purchase is of
 * unknown cost, the first sale included. A lone sale of 4 ends at -4 and the count starts anew: of
 * 5 then bought for 500, 2 sold for 300 gain 100. Selling 0.12346 of 0.123456 is rounding.
 */
const STORIES: Story[] = [
  {
    name: "all of it is told",
    entries: [buy(10, 1000), dividend(5), sell(10, 1100), dividend(5)],
    gains: [100],
  },
  {
    name: "shares sold that never came",
    entries: [sell(4, 400, on("2024-12-20"))],
    since: "2024-12-20",
    gains: [null],
  },
  {
    name: "more sold than had come: what was sold before had another cost, too",
    entries: [buy(5, 500, on("2024-12-20")), sell(3, 400), sell(9, 900)],
    since: "2024-12-20",
    gains: [null, null],
  },
  {
    name: "more sold than had come, after some were bought again",
    entries: [buy(5, 500, on("2024-12-20")), sell(3, 400), buy(1, 100), sell(9, 900), buy(2, 200)],
    since: "2024-12-20",
    gains: [null, null],
  },
  {
    name: "once all are gone the next ones have their own cost",
    entries: [sell(4, 400, on("2024-12-20")), buy(5, 500), sell(2, 300)],
    since: "2024-12-20",
    gains: [null, 100],
  },
  {
    name: "a dividend before any share had come may be of shares sold before",
    entries: [
      dividend(5, on("2024-12-20")),
      buy(5, 500, on("2024-12-21")),
      sell(2, 300, on("2024-12-22")),
    ],
    since: "2024-12-20",
    gains: [100],
  },
  {
    name: "shares that left for another broker",
    entries: [correct(-4, { ...on("2024-12-20"), isSent: true })],
    since: "2024-12-20",
  },
  {
    name: "what is sold at noon may have been bought that day",
    entries: [
      sell(5, 600, { ...on("2024-12-20"), id: "a" }),
      buy(5, 500, { date: "2024-12-20T23:59:39.000Z", id: "b" }),
    ],
  },
  {
    name: "a broker rounds parts of a share",
    entries: [buy(0.123456, 10), sell(0.12346, 12)],
  },
  {
    name: "of a split without its size the split is asked",
    entries: [buy(10, 1000), split(), sell(3, 600)],
  },
];

test.each(STORIES)("$name", ({ entries, since, gains }) => {
  // Several stories end with no shares left, and their position is wanted all the same.
  const position = positionFromJournal(entries, "pea-default", "TTE.PA", { includeClosed: true });
  // A story without `since` expects undefined here, so it also proves that nothing is reported by
  // mistake.
  expect(position?.untoldSince).toBe(since);
  // Known gains here rest on a single purchase, so both methods must agree.
  for (const method of ["cmp", "fifo"] as const) {
    const shown = computeRealizedGains(entries, { method }).map(({ gainEur, isCostUnknown }) =>
      isCostUnknown ? null : gainEur,
    );
    if (gains) expect(shown).toEqual(gains);
  }
});
