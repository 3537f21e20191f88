/*
 * Converts journals stored in an older form, where figures typed by hand were entries with ids
 * such as manual:buy:hand-kept-tx. readStoredJournal yields the transactions and what is
 * particular to the old form; fromOlderJournal needs both, and moves the typed figures to the
 * lines and accounts. The table compares these figures, while the last test replays the converted
 * journal to see that shares and cash still add up.
 */
import { expect, test } from "vitest";
import { buy, cash, correct } from "../../testing/entries";
import { readTold } from "../../testing/journals";
import { position } from "../../testing/positions";
import type { Account } from "../accounts/records";
import { computeAccountCash, positionFromJournal } from "../journal/engine";
import type { JournalEntry, ToldEntry } from "../journal/records";
import { readStoredJournal } from "../journal/storedJournal";
import { fromOlderJournal } from "./olderJournal";
import { typedFigures } from "./typedFigures";

const TYPED_ON = "2025-06-10";
/**
 * No case expects 999, so an old amount that outlives the conversion shows up wherever amounts are
 * compared.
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

const openingId = (type: string) => ({ id: `manual:${type}:hand-kept-tx` });
const on = (day: string) => ({ date: `${day}T00:00:00.000Z` });
const row = (entry: ToldEntry): ToldEntry => ({ ...entry, source: "broker_import" });
/**
 * opening holds the days on which the typed figures were true, which can be later than the date of
 * the entry itself.
 */
const older = (entry: JournalEntry, opening?: Record<string, unknown>) => ({ ...entry, opening });

const BOUGHT_IN_MARCH = row(buy(4, 160, on("2025-03-03")));
const typedLine = { quantite: 10, prixRevient: 50, asOf: TYPED_ON };

// In the first case 6 units for 340 and 4 for 160 make 10 for 500, hence a cost of 50. Cash is 650
// + 50 - 340 - 160 = 200, and only the 650 is a contribution. In the second, cash is 500 - 500 = 0
// on the typed day; the July purchase comes later and leaves the figures alone, and the deposit
// made for the purchase doesn't count as contributed.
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
  // 77 units at 7 are stale figures that must give way, to the typed ones or, where the journal
  // did the counting, to a quantity of 0. The name stays.
  const kept = position({
    ticker: "TTE.PA",
    nom: "Mon titre",
    quantite: 77,
    prixRevient: 7,
    compteId: "pea-default",
    createdAt: "2025-01-01T00:00:00.000Z",
  });
  const facts = { transactions, positions: [kept], accounts: [ACCOUNT], marketSymbols: {} };
  const converted = fromOlderJournal(facts, olderForm);
  expect(converted.positions).toMatchObject([line ?? {}]);
  // A case without amounts checks no more here than that one account comes back.
  expect(converted.accounts).toMatchObject([amounts]);
  // The entries kept by hand must be gone, or their figures would count twice: in the journal and
  // on the line.
  expect([...converted.transactions.values()].filter(({ id }) => id.includes("hand"))).toEqual([]);
});

test("what a file hadn't overruled in an earlier version stays", () => {
  // The purchase of 100 units less the correction of 90 leaves 10. Cash is 2505 - 500 for the
  // purchase - 500 for the correction without ticker, which makes 1505.
  const stored = [
    older({ ...correct(-90, on(TYPED_ON)), ...openingId("correction") }, { shares: TYPED_ON }),
    row(buy(100, 500, on("2025-05-20"))),
    row(cash("CASH_DEPOSIT", 2505, on("2025-05-19"))),
    older(
      { ...correct(0, on(TYPED_ON)), ...openingId("rest"), amountEur: -500, ticker: "" },
      { cash: TYPED_ON },
    ),
  ];
  const { transactions, olderForm } = readStoredJournal(stored).data;
  const facts = { transactions, positions: [], accounts: [ACCOUNT], marketSymbols: {} };
  const { positions, accounts, ...converted } = fromOlderJournal(facts, olderForm);
  const typed = typedFigures(positions, accounts, null)(ACCOUNT.id);
  // The replay gets the entries together with the typed figures, so the totals must hold whichever
  // of the two carries an amount after the conversion.
  const journal = readTold(converted.transactions.values(), typed);
  expect(positionFromJournal(journal, ACCOUNT.id, "TTE.PA")?.quantity).toBe(10);
  expect(computeAccountCash(journal, ACCOUNT.id)).toBeCloseTo(1505);
});
