/*
 * Checks that journals of earlier versions, which held typed figures as entries, still give the
 * shares, cash and contributions that the user knew. The first table passes stored rows through
 * readStoredJournal and fromOlderJournal and looks at the lines and accounts that come out. The
 * later tests hand the stored data straight to readHoldings and compare the totals derived from
 * it. The constants and small builders below are shared, so changing an amount or a day shifts the
 * sums of several cases.
 */
import { expect, test } from "vitest";
import { buy, cash, correct } from "../../../testing/entries";
import { holdings } from "../../../testing/holdings";
import { position } from "../../../testing/positions";
import type { Account } from "../../accounts/records";
import { computeAccountCash, positionFromJournal } from "../../journal/engine";
import type { JournalEntry, ToldEntry } from "../../journal/records";
import { readStoredJournal } from "../../journal/storedJournal";
import { deriveAccountsFromJournal } from "../accounts/derivedAccounts";
import type { Position } from "../records";
import { fromOlderJournal } from "./olderJournal";
import { readHoldings } from "./readJournal";

const TYPED_ON = "2025-06-10";
/**
 * The 999 and the day in January occur in no expected result, so an amount that is left
 * unconverted shows up.
 */
const ACCOUNT: Account = {
  id: "pea-default",
  type: "pea",
  label: "PEA",
  currency: "EUR",
  liquidites: 999,
  apportsNets: 999,
  liquiditesAsOf: "2025-01-01",
  createdAt: "2020-01-01T00:00:00.000Z",
};

/**
 * The type keeps the ids of one case apart, since the journal is keyed by id; the common ending
 * lets the first test look for leftovers.
 */
const openingId = (type: string) => ({ id: `manual:${type}:hand-kept-tx` });
const on = (day: string) => ({ date: `${day}T00:00:00.000Z` });
const row = (entry: ToldEntry): ToldEntry => ({ ...entry, source: "broker_import" });
/**
 * The opening is loosely typed so that a case can store details of a wrong kind, such as a number
 * for a day.
 */
const older = (entry: JournalEntry, opening?: Record<string, unknown>) => ({ ...entry, opening });

/**
 * Lies before TYPED_ON, so it counts as part of the typed figures and not as an addition to them.
 */
const BOUGHT_IN_MARCH = row(buy(4, 160, on("2025-03-03")));
const typedLine = { quantite: 10, prixRevient: 50, asOf: TYPED_ON };

// In the first case 6 shares for 340 and 4 for 160 make 10 at 50; cash is 650 + 50 - 340 - 160 =
// 200, while contributions take the 650 alone. In the second the July purchase follows the typed
// day, so 10 shares and 500 - 500 = 0 remain; with no correction among the undated entries,
// contributions get no day and stay 0.
test.each<{
  name: string;
  stored: readonly unknown[];
  line?: object;
  amounts?: Partial<Account>;
}>([
  {
    name: "what was told of the time before was part of the figures",
    stored: [
      older(buy(6, 340, { ...openingId("buy"), ...on("2025-03-03") }), { shares: TYPED_ON }),
      older(cash("CASH_DEPOSIT", 650, { ...openingId("cash"), ...on("2025-03-03") }), {
        cash: TYPED_ON,
        contributions: TYPED_ON,
      }),
      older(
        {
          ...cash("INTEREST", 50, on("2025-03-03")),
          ...openingId("correction"),
          type: "CORRECTION",
          reason: "other",
        },
        { cash: TYPED_ON, contributions: TYPED_ON },
      ),
      BOUGHT_IN_MARCH,
    ],
    line: typedLine,
    amounts: {
      liquidites: 200,
      apportsNets: 650,
      liquiditesAsOf: TYPED_ON,
      apportsNetsAsOf: TYPED_ON,
    },
  },
  {
    name: "the first ones had no day but their own, and a deposit for each purchase",
    stored: [
      buy(10, 500, { ...openingId("buy"), ...on(TYPED_ON) }),
      cash("CASH_DEPOSIT", 500, { ...openingId("cash"), ...on(TYPED_ON) }),
      row(buy(4, 160, on("2025-07-01"))),
    ],
    line: typedLine,
    amounts: { liquidites: 0, liquiditesAsOf: TYPED_ON, apportsNets: 0 },
  },
  {
    name: "a wrong detail counts as missing",
    stored: [
      older(buy(10, 500, { ...openingId("buy"), ...on("2025-01-01") }), {
        shares: TYPED_ON,
        cash: 5,
        typed: { quantity: "x" },
      }),
    ],
    line: typedLine,
  },
  {
    name: "a line that the journal counted kept figures without a meaning",
    stored: [BOUGHT_IN_MARCH],
    line: { quantite: 0, nom: "Mon titre" },
    amounts: { liquidites: 0, apportsNets: 0 },
  },
])("an earlier version's journal: $name", ({ stored, line, amounts = {} }) => {
  const { transactions, olderForm } = readStoredJournal(stored).data;
  // Created before the March purchase, which makes its 77 shares outdated in the last case, where
  // no opening entry restores them.
  const kept = position({
    ticker: "TTE.PA",
    nom: "Mon titre",
    quantite: 77,
    prixRevient: 7,
    compteId: "pea-default",
    createdAt: "2025-01-01T00:00:00.000Z",
  });
  const facts = {
    transactions,
    positions: [kept],
    accounts: [ACCOUNT],
    marketSymbols: {},
    fxRates: null,
  };
  const converted = fromOlderJournal(facts, olderForm);
  // The array must match in length too, so an opening that failed to find its line and made a
  // second one would fail here.
  expect(converted.positions).toMatchObject([line ?? {}]);
  expect(converted.accounts).toMatchObject([amounts]);
  // Converted openings must leave the transactions, or their shares and cash would count twice
  // beside the typed figures.
  expect([...converted.transactions.values()].filter(({ id }) => id.includes("hand"))).toEqual([]);
});

const FUND = position({
  ticker: "manual:fund",
  quantite: 1,
  prixRevient: 5000,
  valorisationManuelle: true,
  compteId: "pea-default",
  asOf: TYPED_ON,
});
/**
 * Comes after TYPED_ON, so it adds to what was typed.
 */
const deposit = (eur: number) => cash("CASH_DEPOSIT", eur, on("2025-07-01"));
/** All that the first entry found was typed: 0 € are left beside the lines that it didn't count. */
const nothingLeft = older(
  {
    ...deposit(0),
    ...openingId("correction"),
    type: "CORRECTION",
    reason: "other",
  } as JournalEntry,
  { cash: TYPED_ON, contributions: TYPED_ON },
);

// The amounts are cash, then contributions. What a line cost counts as paid in: 5000 + 300 = 5300,
// or in dollars 5000 × 0.9 + 300 = 4800. Without a line both are 2505 - 1000 = 1505.
test.each<{ name: string; line?: Position; stored: readonly unknown[]; amounts: number[] }>([
  {
    name: "a fund, and a deposit since",
    line: FUND,
    stored: [nothingLeft, deposit(300)],
    amounts: [300, 5300],
  },
  {
    name: "gold",
    line: { ...FUND, ticker: "XAU", type: "METAL", valorisationManuelle: false, id: "metal-1" },
    stored: [nothingLeft, deposit(300)],
    amounts: [300, 5300],
  },
  {
    name: "a fund in dollars",
    line: { ...FUND, devise: "USD" },
    stored: [nothingLeft, deposit(300)],
    amounts: [300, 4800],
  },
  {
    name: "typed cash beside a file that lacks what was spent",
    stored: [
      older(
        { ...cash("CASH_WITHDRAWAL", -1000, on("2025-06-02")), ...openingId("cash") },
        { cash: TYPED_ON },
      ),
      row(cash("CASH_DEPOSIT", 2505, on("2025-06-02"))),
    ],
    amounts: [1505, 1505],
  },
])("cash and contributions that an earlier version showed: $name", ({ line, stored, amounts }) => {
  const { data } = readStoredJournal(stored);
  const typed = holdings({
    positions: line ? [line] : [],
    accounts: [ACCOUNT],
    fxRates: { USD: 0.9 },
  });
  const [account] = deriveAccountsFromJournal(readHoldings(data, typed));
  expect([account?.liquidites, account?.apportsNets]).toEqual(amounts);
});

// The corrections still apply to the file's rows: 100 - 90 leaves 10 shares, and 2505 - 500 - 500
// leaves 1505 in cash.
test("what a file hadn't overruled in an earlier version stays", () => {
  const stored = [
    older({ ...correct(-90, on(TYPED_ON)), ...openingId("correction") }, { shares: TYPED_ON }),
    row(buy(100, 500, on("2025-05-20"))),
    row(cash("CASH_DEPOSIT", 2505, on("2025-05-19"))),
    older(
      { ...correct(0, on(TYPED_ON)), ...openingId("rest"), amountEur: -500, ticker: "" },
      { cash: TYPED_ON },
    ),
  ];
  const { data } = readStoredJournal(stored);
  const typed = holdings({ accounts: [ACCOUNT] });
  const { journal } = readHoldings(data, typed);
  expect(positionFromJournal(journal, ACCOUNT.id, "TTE.PA")?.quantity).toBe(10);
  expect(computeAccountCash(journal, ACCOUNT.id)).toBeCloseTo(1505);
});
