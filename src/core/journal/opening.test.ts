/*
 * Types an opening by hand, lets told entries join it, and checks the shares, cash and money paid
 * in that come out. `after` builds the journal without and with those entries, passes both to
 * `withRevisedOpenings` and computes the figures from the result. The cases differ in the day of
 * what is told and in who tells it.
 */
import { expect, test } from "vitest";
import { buy, cash, merge, sell, split } from "../../testing/entries";
import { roundCents } from "../format/numbers";
import { computeAccountCash, computeNetContributions, positionFromJournal } from "./engine";
import { handKeptIds } from "./manualEntries";
import { moneyEntries, withRevisedOpenings } from "./opening";
import type { Transaction } from "./records";

const ACCOUNT = "pea-default";
const TYPED_ON = "2025-06-10";
const journalOf = (entries: Transaction[]) => new Map(entries.map((entry) => [entry.id, entry]));
/**
 * A broker's row of the typed day itself counts as part of what was typed; a manual one would come
 * on top.
 */
const on = (day: string) => ({ date: `${day}T09:30:00.000Z`, source: "broker_import" as const });

/** 10 shares that cost 500 €, 200 € of cash, and 650 € paid in. */
const OPENING = [
  ...moneyEntries({ cashEur: 200, contributionsEur: 650 }, 500, {
    accountId: ACCOUNT,
    day: TYPED_ON,
    opening: { cash: TYPED_ON, contributions: TYPED_ON },
  }),
  buy(10, 500, {
    id: handKeptIds()("BUY"),
    date: `${TYPED_ON}T00:00:00.000Z`,
    opening: { shares: TYPED_ON },
  }),
];

/**
 * What is told is missing from `before`, so the revision takes it as added. `opened` counts the
 * entries beyond the told ones: what is left of the opening.
 */
function after(told: Transaction[]) {
  const before = journalOf(OPENING);
  const journal = [
    ...withRevisedOpenings(before, new Map([...before, ...journalOf(told)])).values(),
  ];
  const { quantity = 0, prixRevientEur = 0 } =
    positionFromJournal(journal, ACCOUNT, "TTE.PA") ?? {};
  return {
    shares: [quantity, roundCents(prixRevientEur)],
    cashEur: roundCents(computeAccountCash(journal, ACCOUNT)),
    contributionsEur: roundCents(computeNetContributions(journal, ACCOUNT)),
    opened: journal.length - told.length,
  };
}

/**
 * 500 € for 10 shares make 50 € each.
 */
const AS_TYPED = { shares: [10, 50], cashEur: 200, contributionsEur: 650 };

// What comes later adds up: (500 + 600) / 20 = 55 € a share, 200 - 600 + 500 = 100 € of cash, 650
// + 500 = 1150 € paid in.
test.each<[string, Transaction[], Partial<ReturnType<typeof after>>]>([
  [
    "a purchase and a sale of the time before change nothing on that day",
    [buy(4, 160, on("2025-03-03")), sell(2, 120, on("2025-04-01"))],
    AS_TYPED,
  ],
  ["nor does a split", [split(1, 5, on("2025-04-01"))], AS_TYPED],
  ["nor one of unknown size", [split(undefined, undefined, on("2025-04-01"))], AS_TYPED],
  ["nor a merger, were it of that very day", [merge(on(TYPED_ON))], AS_TYPED],
  [
    "what came afterwards comes on top",
    [buy(10, 600, on("2025-06-11")), cash("CASH_DEPOSIT", 500, on("2025-06-11"))],
    { shares: [20, 55], cashEur: 100, contributionsEur: 1150 },
  ],
  [
    "of a whole story nothing is left to open with, rounded figures included",
    [cash("CASH_DEPOSIT", 648, on("2025-01-02")), buy(10, 449, on("2025-01-03"))],
    { shares: [10, 44.9], cashEur: 199, contributionsEur: 648, opened: 0 },
  ],
  [
    "a broker knows of more shares than were typed",
    [buy(30, 900, on("2025-03-03"))],
    { shares: [30, 30], cashEur: 200, contributionsEur: 650 },
  ],
  [
    "the user's own older purchase leaves it at those that he typed since",
    [buy(30, 900, { date: "2025-03-03T23:59:39.000Z" })],
    { shares: [10, 30], cashEur: 200, contributionsEur: 650 },
  ],
])("kept by hand: %s", (_name, told, expected) => {
  expect(after(told)).toMatchObject(expected);
});
