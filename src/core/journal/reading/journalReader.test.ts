/*
 * Checks how figures typed by the user for a day (shares, cash, money paid in) combine with rows
 * that brokers or the user told. Most tests hand both to `readTold` and reduce the resulting
 * journal through `after` to share count, cost per share, cash and contributions. A few look at
 * the journal itself, where the buy that opens the position carries an `opening` mark. Nothing is
 * shared between tests but constants, so their order doesn't matter.
 */
import { expect, test } from "vitest";
import { buy, cash, correct, dividend, merge, sell, split } from "../../../testing/entries";
import { readTold } from "../../../testing/journals";
import { addDays } from "../../format/calendar";
import { roundCents } from "../../format/numbers";
import { isMarketSymbol } from "../../reference/securities";
import { computeAccountCash, computeNetContributions, positionFromJournal } from "../engine";
import { isTrade, securityOf } from "../families";
import type { ToldEntry } from "../records";
import type { TypedAccount } from "./typedAccount";

const ACCOUNT = "pea-default";
const TYPED_ON = "2025-06-10";
/**
 * Mid-morning, so that a row falls neither at the start nor at the end of its day: an opening
 * dated at midnight of the same day sorts before it.
 */
const on = (day: string) => ({ date: `${day}T09:30:00.000Z`, source: "broker_import" as const });

/** 10 shares that cost 500 €, 200 € of cash, and 650 € paid in. */
const TYPED: TypedAccount = {
  shares: [
    {
      line: "TTE.PA",
      ticker: "TTE.PA",
      day: TYPED_ON,
      quantity: 10,
      costEur: 500,
      firstCostEur: 500,
      added: [],
      devise: "EUR",
      fxRate: 1,
      isRateKnown: true,
      isApart: false,
    },
  ],
  cash: { eur: 200, day: TYPED_ON },
  contributions: { eur: 650, day: TYPED_ON },
};

/**
 * Looks at TTE.PA alone for the shares, but at the whole account for cash and contributions.
 */
function after(told: ToldEntry[], typed = TYPED) {
  const journal = readTold(told, typed);
  const { quantity = 0, prixRevientEur = 0 } =
    positionFromJournal(journal, ACCOUNT, "TTE.PA") ?? {};
  // `opened` counts what the journal has beyond the told rows, so it only says something where
  // each of those stays one entry.
  return {
    shares: [quantity, roundCents(prixRevientEur)],
    cashEur: roundCents(computeAccountCash(journal, ACCOUNT)),
    contributionsEur: roundCents(computeNetContributions(journal, ACCOUNT)),
    opened: journal.length - told.length,
  };
}

/**
 * 500 € over 10 shares make 50 € each.
 */
const AS_TYPED = { shares: [10, 50], cashEur: 200, contributionsEur: 650 };

const paidBack = (day: string) =>
  correct(0, { ...on(day), amountEur: 100, isCapitalPaidBack: true });

// Rows after the typed day add to it: 10 shares for 500 € and 10 more for 600 € give 20 at 55 €,
// and 200 + 500 - 600 leaves 100 € of cash. Earlier rows are already within the typed figures.
// Where a purchase of 30 for 900 € is cut to the 10 typed, its own 30 € per share stays, not the
// typed 50 €.
test.each<[string, ToldEntry[], Partial<ReturnType<typeof after>>]>([
  [
    "a purchase and a sale of the time before change nothing on that day",
    [buy(4, 160, on("2025-03-03")), sell(2, 120, on("2025-04-01"))],
    AS_TYPED,
  ],
  ["nor does a split", [split(1, 5, on("2025-04-01"))], AS_TYPED],
  ["nor one of unknown size", [split(undefined, undefined, on("2025-04-01"))], AS_TYPED],
  ["nor a merger, were it of that very day", [merge(on(TYPED_ON))], AS_TYPED],
  ["nor capital that was paid back", [paidBack("2025-04-01")], AS_TYPED],
  [
    "which lowers the cost when it comes afterwards",
    [paidBack("2025-06-12")],
    { shares: [10, 40], cashEur: 300 },
  ],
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
    "a broker that tells all until that day knows of more shares than were typed",
    [buy(30, 900, on("2025-05-12"))],
    { shares: [30, 30], cashEur: 200, contributionsEur: 650 },
  ],
  [
    "not one whose split or sale couldn't be read",
    [buy(100, 450, { ...on("2025-05-12"), isOfPartialFile: true })],
    AS_TYPED,
  ],
  [
    "one whose file ends long before doesn't know of those sold since",
    [buy(30, 900, on("2025-03-03"))],
    { shares: [10, 30], cashEur: 200, contributionsEur: 650 },
  ],
  [
    "the user's own older purchase leaves it at those that he typed since",
    [buy(30, 900, { date: "2025-03-03T23:59:39.000Z" })],
    { shares: [10, 30], cashEur: 200, contributionsEur: 650 },
  ],
])("typed figures: %s", (_name, told, expected) => {
  // Only the fields that a case names are compared.
  expect(after(told)).toMatchObject(expected);
});

test("nobody has told the cost of older shares that were all sold before today's were bought", () => {
  // The later purchase explains all 10 typed shares and their 500 €, so the 10 sold before need an
  // opening for which no cost is left.
  const told = [sell(10, 400, on("2025-02-03")), buy(10, 500, on("2025-03-03"))];
  const opening = readTold(told, TYPED).find(({ type, opening: typed }) => type === "BUY" && typed);
  expect(opening).toMatchObject({ quantity: 10, isCostUnknown: true });
  expect(after(told)).toMatchObject(AS_TYPED);
});

test("shares that were there before lie before their dividends, too", () => {
  const told = [dividend(9, on("2025-02-03")), buy(4, 160, on("2025-03-03"))];
  const opening = readTold(told, TYPED).find(({ type, opening: typed }) => type === "BUY" && typed);
  // 10 typed less 4 bought leaves 6, dated at midnight to precede the dividend of 09:30.
  expect(opening).toMatchObject({ quantity: 6, date: "2025-02-03T00:00:00.000Z" });
});

test("a bonus issue that the user has told too counts once, with the broker's cash", () => {
  const bonus = { ...on("2025-04-01"), isBonusIssue: true, amountEur: 3 };
  const told = [
    buy(10, 500, on("2025-03-03")),
    split(1, 2, { date: "2025-04-01T23:59:39.000Z" }),
    split(undefined, undefined, bonus),
  ];
  // Doubled once, 10 shares become 20 at 25 €; counted twice they would be 40. Cash is 3 - 500.
  expect(after(told, { shares: [] })).toMatchObject({ shares: [20, 25], cashEur: -497 });
});

test("shares that are typed beside a journal come on top of its cash and contributions", () => {
  const told = [cash("CASH_DEPOSIT", 1500, on("2025-01-02")), buy(4, 300, { ticker: "AIR.PA" })];
  const paidIn = [{ day: TYPED_ON, eur: 500, line: "TTE.PA" }];
  // Cash is 1500 - 300: the typed shares bring the 500 € that paid for them, which raises
  // contributions only.
  expect(after(told, { shares: TYPED.shares, paidIn })).toMatchObject({
    shares: [10, 50],
    cashEur: 1200,
    contributionsEur: 2000,
  });
});

test("where nobody typed any cash, a file that tells too few payments for its purchases lacks what was there", () => {
  const { cash: _, ...typed } = TYPED;
  const told = [cash("CASH_DEPOSIT", 100, on("2025-03-03")), buy(10, 500, on("2025-03-04"))];
  // The told rows alone would leave 100 - 500 = -400 €.
  expect(after(told, typed)).toMatchObject({ cashEur: 0, contributionsEur: 650 });
});

test("one cancellation more makes thousands of others move on to an older row of the same amount", () => {
  const days = Array.from({ length: 2_000 }, (_, index) => addDays("2010-01-01", index));
  const cancel = (day: string) =>
    correct(-1, { ...on(day), reason: "cancel", amountEur: 50, id: `cancel-${day}` });
  // The extra cancellation falls on the last of the 2,000 days, so each match has to shift until
  // one reaches the purchase of 2009: 2,001 purchases against 2,001 cancellations leave nothing.
  const told = [
    buy(1, 50, on("2009-12-31")),
    ...days.flatMap((day) => [buy(1, 50, on(day)), cancel(day)]),
    { ...cancel("2015-06-23"), id: "one-more" },
  ];
  expect(readTold(told)).toEqual([]);
});

test("a file of orders alone tells no payment, with shares that left for money either", () => {
  const order = { isWithoutPayments: true };
  const told = [
    buy(5, 300, { ...on("2025-07-01"), ...order }),
    merge({ ...on("2025-07-20"), ...order, quantity: -5, amountEur: 400 }),
  ];
  const paidIn = [{ day: "2025-07-10", eur: 100, line: "a line that is gone" }];
  // 650 € typed and 100 € paid in for a line no longer among the shares; neither the 300 € order
  // nor the 400 € for the shares that left counts.
  expect(after(told, { ...TYPED, paidIn }).contributionsEur).toBe(750);
});

test("a typed share of New York stays one in the journal, though it was paid in euros", () => {
  const shares = TYPED.shares.map((line) => ({ ...line, ticker: "ML", isListed: true }));
  // Interest is no trade, so the first trade found is the opening.
  const [opening] = readTold([cash("INTEREST", 1, on("2025-07-01"))], { shares }).filter(isTrade);
  expect(opening && isMarketSymbol(securityOf(opening))).toBe(true);
});
