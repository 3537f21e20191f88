/*
 * Replays small journals and checks what comes out: shares held, average cost, realized gain, why
 * a holding closed, cash and contributions. Builders make the entries, filling in account and
 * ticker unless a test overrides them, and the engine groups them by security, puts them in order
 * and books each one in a tranche book and in an average book. Quantity and realized gain come
 * from the tranches, the cost price from the average, so one row can check both at once. The
 * journal test also relies on results that the engine keeps between calls.
 */
import { describe, expect, test } from "vitest";
import { buy, cash, correct, dividend, merge, sell, split } from "../../testing/entries";
import {
  accountHasTicker,
  computeAccountCash,
  computeFifoState,
  computeNetContributions,
  derivePositionsFromJournal,
  entriesOf,
  positionFromJournal,
  replayJournal,
} from "./engine";
import { sortTransactions } from "./order";
import { computeRealizedGains } from "./realizedGains";

/**
 * Must equal the account that the builders fill in, or the replay selects no entries and each
 * holding looks empty.
 */
const PEA = "pea-default";

// With purchases at 100 and 200, a sale of 15 for 3000 takes 10 × 100 + 5 × 200 = 2000 from the
// tranches, a gain of 1000, while the average stays 3000 / 20 = 150. Capital paid back: 1000 - 400
// leaves 600, half of it goes with the sale for a gain of 200, and 300 - 400 over 5 shares gives
// -20. Without a rate: 960 EUR over 12 shares is 80, and 1000 dollars × 960 / 800 over 12 is 100.
test.each([
  {
    name: "a partial sale keeps the average cost",
    entries: [buy(10, 1000), sell(4, 480)],
    expected: { totalQuantity: 6, cmpAvgCostEur: 100, realizedGainEur: 80 },
  },
  {
    name: "the oldest shares leave first, the average stays",
    entries: [buy(10, 1000), buy(10, 2000), sell(15, 3000)],
    expected: { totalQuantity: 5, cmpAvgCostEur: 150, realizedGainEur: 1000 },
  },
  {
    name: "a purchase in dollars has its cost in both currencies",
    entries: [buy(10, 920, { deviseInstrument: "USD", fxRate: 0.92 })],
    expected: { cmpAvgCostEur: 92, cmpAvgCostLocal: 100 },
  },
  {
    name: "shares that came without a rate cost as many dollars as the others",
    entries: [
      correct(1, { amountEur: -80 }),
      buy(10, 800, { deviseInstrument: "USD", fxRate: 0.8 }),
      dividend(80, { type: "DIVIDEND_DRIP", drippedQuantity: 1 }),
    ],
    expected: { cmpAvgCostEur: 80, cmpAvgCostLocal: 100 },
  },
  {
    name: "purchases booked in two currencies have their cost in the first",
    entries: [buy(10, 800), buy(10, 900, { deviseInstrument: "USD", fxRate: 0.9 })],
    expected: { cmpAvgCostEur: 85, cmpAvgCostLocal: 85 },
  },
  {
    name: "a two-for-one split halves the cost",
    entries: [buy(10, 1000), split(1, 2)],
    expected: { totalQuantity: 20, cmpAvgCostEur: 50 },
  },
  {
    name: "capital that is paid back lowers it, also where more comes back than was paid",
    entries: [
      buy(10, 1000),
      correct(0, { amountEur: 400, isCapitalPaidBack: true }),
      sell(5, 500),
      correct(0, { amountEur: 400, isCapitalPaidBack: true }),
    ],
    expected: { totalQuantity: 5, cmpAvgCostEur: -20, realizedGainEur: 200 },
  },
  {
    name: "a reverse split multiplies it",
    entries: [buy(20, 1000), split(10, 1, { type: "REVERSE_SPLIT" })],
    expected: { totalQuantity: 2, cmpAvgCostEur: 500 },
  },
  {
    name: "bonus shares of unknown number leave those that were held",
    entries: [buy(10, 1000), split(undefined, undefined, { isBonusIssue: true })],
    expected: { totalQuantity: 10, cmpAvgCostEur: 100 },
  },
  {
    name: "a cancellation and its rebooking leave no trace",
    entries: [
      buy(10, 1000),
      correct(-10, { reason: "cancel", brokerReference: "r" }),
      correct(10, { reason: "rebook", brokerReference: "r", amountEur: -1200 }),
    ],
    expected: { totalQuantity: 10, cmpAvgCostEur: 100 },
  },
  {
    name: "a lone cancellation takes the shares back without gain",
    entries: [
      buy(10, 1000),
      buy(10, 1000),
      correct(-10, { reason: "cancel", brokerReference: "r" }),
    ],
    expected: { totalQuantity: 10, cmpAvgCostEur: 100, realizedGainEur: 0 },
  },
  {
    name: "a reinvested dividend buys at its own price",
    entries: [dividend(30, { type: "DIVIDEND_DRIP", drippedQuantity: 0.5 })],
    expected: { totalQuantity: 0.5, cmpAvgCostEur: 60 },
  },
  {
    name: "shares that aren't there can't be sold",
    entries: [buy(10, 1000), sell(12, 1440)],
    expected: { totalQuantity: 0, realizedGainEur: 200 },
  },
])("$name", ({ entries, expected }) => {
  // Whatever the order in which the file lists them.
  expect(computeFifoState(entries.toReversed(), PEA, "TTE.PA")).toMatchObject(expected);
});

// Selling everything empties the average book, its currency included. If the dollars survived, the
// purchase in euros would not set the currency and would be left out of the local cost.
test("shares bought again have the currency and the cost of the new purchase", () => {
  const entries = [
    buy(10, 800, { deviseInstrument: "USD", fxRate: 0.8 }),
    sell(10, 900),
    buy(5, 450),
  ];
  expect(positionFromJournal(entries, PEA, "TTE.PA")).toMatchObject({
    devise: "EUR",
    prixRevientLocal: 90,
  });
});

const DAY = "2025-06-10";
const BY_HAND = { source: "manual", date: `${DAY}T23:59:39.000Z` } as const;
const BY_FILE = { source: "broker_import", date: `${DAY}T00:00:00.000Z` } as const;

// By instant and id alone the split would come last in each of these rows. The sale would then
// find only 30 shares, and none would be left to divide.
test.each([
  ["by hand", BY_HAND, BY_HAND],
  ["by a file that tells no time", BY_FILE, BY_FILE],
  ["by a file that tells the day alone, and the split by hand", { ...BY_FILE, date: DAY }, BY_HAND],
])("shares traded on the day of a split are already split: entered %s", (_by, traded, divided) => {
  const entries = [
    buy(10, 1000, { id: "x:buy:1", date: "2025-06-02T23:59:39.000Z" }),
    buy(20, 220, { id: "x:buy:2", ...traded }),
    sell(60, 660, { id: "x:sell:3", ...traded }),
    split(1, 10, { id: "x:split:4", ...divided }),
  ];
  // The 10 old shares become 100 and keep their cost of 1000; the 20 bought that day are not
  // divided again and add 220.
  const average = 1220 / 120;
  expect(computeFifoState(entries, PEA, "TTE.PA")).toMatchObject({ totalQuantity: 60 });
  expect(computeFifoState(entries, PEA, "TTE.PA").cmpAvgCostEur).toBeCloseTo(average);
  // Realized gains go by the average here, about 50. The tranches would give 660 - 60 × 10 = 60.
  expect(computeRealizedGains(entries)[0]?.gainEur).toBeCloseTo(660 - 60 * average);
});

test("entries stand by execution, and those of one instant by id", () => {
  const date = "2025-03-03T10:00:00.000Z";
  // The recorded dates of "late" and "early" contradict their execution dates, which win. The
  // other two share an instant, and their ids compare as text, so "buy:2" precedes "sell:1".
  const entries = [
    sell(1, 10, { id: "manual:sell:1", date }),
    buy(1, 10, { id: "manual:buy:2", date }),
    buy(1, 10, { id: "late", date: "2025-03-01T10:00:00.000Z", executionDate: "2025-03-04" }),
    buy(1, 10, { id: "early", date: "2025-03-05T10:00:00.000Z", executionDate: "2025-03-02" }),
  ];
  expect(sortTransactions(entries).map(({ id }) => id)).toEqual([
    "early",
    "manual:buy:2",
    "manual:sell:1",
    "late",
  ]);
});

describe("a holding is closed", () => {
  // One for ten turns 4 shares into 0.4, which counts as closed, but 14 into 1.4, which doesn't. A
  // later purchase clears the mark that the split left, so 0.4 + 0.3 stays open. With no shares
  // left, any sale in the history makes the reason "sold".
  test.each([
    ["when all is sold", [buy(1, 10), sell(1, 12)], "sold"],
    ["by a merger", [buy(1, 10), merge()], "corporate_action"],
    ["by a split of unknown size after a sale", [buy(2, 10), sell(1, 6), split()], "sold"],
    ["when a split leaves a fraction", [buy(4, 40), split(10, 1)], "corporate_action"],
    ["not when more than one share is left", [buy(14, 40), split(10, 1)], undefined],
    ["not when it was a fraction before the split", [buy(0.3, 9), split(1, 2)], undefined],
    [
      "not when a fraction was bought after the split",
      [buy(4, 40), split(10, 1), buy(0.3, 9)],
      undefined,
    ],
  ])("%s", (_name, entries, closedReason) => {
    const position = positionFromJournal(entries, PEA, "TTE.PA", { includeClosed: true });
    expect(position?.closedReason).toBe(closedReason);
    // Without the option, a closed holding is not returned at all.
    expect(positionFromJournal(entries, PEA, "TTE.PA") === undefined).toBe(
      closedReason !== undefined,
    );
  });
});

test("every security of every account has its own holding", () => {
  const entries = [buy(1, 10), buy(2, 20, { accountId: "cto" }), buy(3, 30, { ticker: "MC.PA" })];
  const holdings = derivePositionsFromJournal(entries);
  // Holdings come in the order in which their first entries appear.
  expect(holdings.map(({ accountId, ticker, quantity }) => [accountId, ticker, quantity])).toEqual([
    [PEA, "TTE.PA", 1],
    ["cto", "TTE.PA", 2],
    [PEA, "MC.PA", 3],
  ]);
});

test("a journal is replayed once, a list that may change each time", () => {
  const journal = new Map([buy(1, 10), buy(2, 20)].map((entry) => [entry.id, entry]));
  // Compares identity, not content: one map yields one frozen list, and the replay of a frozen
  // list is kept.
  expect(replayJournal(entriesOf(journal))).toBe(replayJournal(entriesOf(journal)));

  // A plain copy isn't frozen, so nothing is kept for it; otherwise the sale pushed below would go
  // unseen and the quantity would stay 3.
  const entries = [...journal.values()];
  expect(replayJournal(entries)[0]?.quantity).toBe(3);
  entries.push(sell(1, 12));
  expect(replayJournal(entries)[0]?.quantity).toBe(2);
});

test("cash and contributions add up what came in and went out", () => {
  const entries = [
    cash("CASH_DEPOSIT", 1000),
    cash("CASH_WITHDRAWAL", -200),
    cash("FEE", -5),
    buy(1, 300),
    dividend(30, { type: "DIVIDEND_DRIP" }),
    dividend(18, { type: "DIVIDEND_DRIP", drippedQuantity: 1 }), // its shares are its value
    split(1, 2, { amountEur: 4 }),
    cash("CASH_DEPOSIT", 50, { accountId: "cto" }),
  ];
  // 1000 - 200 - 5 - 300 + 30 + 4. The dividend of 18 was paid in shares of known number and adds
  // no cash, while the one of 30 has no number yet and still counts. The deposit of 50 belongs to
  // another account.
  expect(computeAccountCash(entries, PEA)).toBe(529);
  // Only the deposit and the withdrawal count: 1000 - 200. Fees, dividends and purchases leave
  // contributions alone.
  expect(computeNetContributions(entries, PEA)).toBe(800);
});

test("a ticker is found in any case, but not with another suffix", () => {
  const entries = [buy(1, 10, { ticker: "NVDA" }), buy(1, 10, { ticker: "MC.PA" })];
  expect(accountHasTicker(entries, PEA, { ticker: "nvda" })).toBe(true);
  // The whole ticker is compared, so "mc" doesn't stand for "MC.PA".
  expect(accountHasTicker(entries, PEA, { ticker: "mc" })).toBe(false);
});
