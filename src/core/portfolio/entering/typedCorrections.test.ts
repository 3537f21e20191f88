/*
 * Checks what becomes of typed shares, cash and contributions when the journal entries that show
 * them are corrected, moved or deleted. Two accounts are set up afresh before each test. A test
 * then takes an entry from the journal, changes it through `changeTogether`, and compares the
 * entry shown anew or the holdings that follow from it. Several tests first import sales,
 * purchases or splits, so that the entry shown differs from the figure typed. Positions have to be
 * replaced before an entry is read, since the entry is worked out from them.
 */
import { beforeEach, describe, expect, test } from "vitest";
import { account } from "../../../testing/accounts";
import { installLocalStorage } from "../../../testing/browserStorage";
import { buy, cash, sell, split } from "../../../testing/entries";
import { currentHoldings } from "../../../testing/holdings";
import { position } from "../../../testing/positions";
import type { Account } from "../../accounts/records";
import type { ImportedRow } from "../../journal/importing/earlierReadings";
import type { JournalEntry, Transaction } from "../../journal/records";
import { transactionStore } from "../../journal/transactionStore";
import { changeTogether } from "../../storage/changeTogether";
import { deriveEffectivePositions } from "../../valuation/effectivePositions";
import { deriveAccountsFromJournal } from "../accounts/derivedAccounts";
import { currentEntries } from "../journal";
import { withSaid } from "../lines/saidOfLine";
import { portfolioStore } from "../portfolioStore";
import type { Position } from "../records";
import { enteringInJournal, leavingJournal } from "./enteringInJournal";

const TYPED_ON = "2025-01-10";
const typed = (id: string, amounts: Partial<Account>) =>
  account(id, { liquiditesAsOf: TYPED_ON, apportsNetsAsOf: TYPED_ON, ...amounts });

/** Ten shares at 50 € with 100 € of cash in one account, three of the same in another. */
beforeEach(async () => {
  installLocalStorage();
  // The store outlives a test: without this, what one test imports would count in the next.
  await transactionStore.getState().clearAll();
  const line = position({ compte: "CTO", compteId: "a", asOf: TYPED_ON, notes: "fidèle" });
  portfolioStore.setState({
    hydrated: true,
    fxRates: null,
    positions: [line, { ...line, compteId: "b", quantite: 3, notes: "" }],
    accounts: [typed("a", { liquidites: 100, apportsNets: 600 }), typed("b", { apportsNets: 150 })],
  });
  // One euro of interest, dated after the typed day, comes on top of the typed cash: 100 + 1 = 101
  // in the first account and 1 in the second. Interest is no contribution, so 600 and 150 stay.
  const interest = (accountId: string) =>
    cash("INTEREST", 1, { accountId, date: "2025-06-01T10:00:00.000Z" });
  await changeTogether(await enteringInJournal([interest("a"), interest("b")]));
});

/**
 * Searches the journal anew at each call, because an entry kept from before a change still has the
 * old figures. It takes the first opening of that type in the account.
 */
const shown = (accountId: string, type: Transaction["type"]) => {
  const entry = currentEntries().find(
    (one) => one.opening && one.accountId === accountId && one.type === type,
  );
  if (!entry) throw new Error(`no ${type}`);
  return entry;
};
const ADDED_ON = "2025-02-03";
/**
 * Shares added later can be a second opening purchase in the same account, where `shown` would
 * stop at the first. Their day tells them apart.
 */
const addedLater = () => {
  const entry = currentEntries().find(
    ({ type, opening }) => type === "BUY" && opening?.day === ADDED_ON,
  );
  if (!entry) throw new Error("nothing added");
  return entry;
};
/**
 * The id stays that of the entry shown, which makes this a correction and not one more entry.
 * Spreading partial changes over a union loses its type, hence the cast.
 */
const change = async (entry: Transaction, changes: Partial<JournalEntry>) =>
  changeTogether(await enteringInJournal([{ ...entry, ...changes } as JournalEntry]));

/** Of both accounts: shares, cash and contributions. */
function figures() {
  const holdings = currentHoldings();
  const held = deriveEffectivePositions(holdings);
  // The shares of each line come before the two amounts, so an account without shares gives two
  // numbers, such as [101, 600], and not a zero in front.
  return deriveAccountsFromJournal(holdings).map(({ id, liquidites, apportsNets }) => [
    ...held.filter(({ compteId }) => compteId === id).map(({ quantite }) => quantite),
    liquidites,
    apportsNets,
  ]);
}

// The corrections are functions because the table is built before `beforeEach` has filled the
// stores. Moving ten shares takes their cost of 10 × 50 = 500 € along as contributions: 600
// becomes 100 and 150 becomes 650, while neither cash amount moves. Deleting the same shares
// leaves the 600 € as they were.
test.each<[string, () => Promise<unknown>, [number[], number[]]]>([
  [
    "nothing",
    async () => {},
    [
      [10, 101, 600],
      [3, 1, 150],
    ],
  ],
  [
    "fewer shares leave the cash as it was typed",
    () => change(shown("a", "BUY"), { quantity: 4, amountEur: -200 }),
    [
      [4, 101, 600],
      [3, 1, 150],
    ],
  ],
  [
    "shares of another account come on top of those there, and what was paid for them too",
    () => change(shown("a", "BUY"), { accountId: "b" }),
    [
      [101, 100],
      [13, 1, 650],
    ],
  ],
  [
    "a corrected deposit",
    () => change(shown("a", "CASH_DEPOSIT"), { amountEur: 550 }),
    [
      [10, 101, 550],
      [3, 1, 150],
    ],
  ],
  [
    "deleted shares leave cash and contributions",
    () => changeTogether(leavingJournal(shown("a", "BUY").id)),
    [
      [101, 600],
      [3, 1, 150],
    ],
  ],
  [
    "a deleted deposit was none",
    () => changeTogether(leavingJournal(shown("a", "CASH_DEPOSIT").id)),
    [
      [10, 101, 0],
      [3, 1, 150],
    ],
  ],
])("%s", async (_name, correct, expected) => {
  await correct();
  expect(figures()).toEqual(expected);
});

/**
 * Before the typed day, so what is told here has already happened when the shares are counted, and
 * the opening has to lie before it.
 */
const OLDER = { accountId: "a", date: "2024-06-03T10:00:00.000Z" };
// Each row has the told entries, the typed quantity, the corrected opening, and what is then held,
// both as quantity and unit price. With 15 sold, 40 at 110 leave 25 at 110; a split of 1 into 3
// turns 40 at 99 into 120 at 33. In the last row the 7 are all sold, so their price of 110 leaves
// no trace in the 10 bought at 50.
test.each<[string, JournalEntry[], number, [number, number], [number, number]]>([
  ["after a sale", [sell(15, 1600, OLDER)], 25, [40, 110], [25, 110]],
  ["before a split", [split(1, 3, OLDER)], 90, [40, 99], [120, 33]],
  [
    "beside a file that lacks a split",
    [buy(100, 500, { ...OLDER, isOfPartialFile: true })],
    10,
    [12, 45],
    [12, 45],
  ],
  [
    "before all were sold and others bought",
    [sell(7, 900, OLDER), buy(10, 500, { ...OLDER, date: "2024-07-01T10:00:00.000Z" })],
    10,
    [7, 110],
    [10, 50],
  ],
])("a corrected opening is saved as entered: %s", async (_name, told, typed, opening, held) => {
  const [line, ...others] = portfolioStore.getState().positions;
  if (!line) throw new Error("no line");
  portfolioStore.setState({ positions: [{ ...line, quantite: typed }, ...others] });
  // Cash and contributions of the first account. They are noted before the import, so the
  // comparison at the end covers both the import and the correction.
  const amounts = () => figures()[0]?.slice(1);
  const before = amounts();
  await transactionStore.getState().bulkAddFromImport(told as ImportedRow[]);
  const [quantity, priceLocal] = opening;
  // Money that leaves the account is negative, so a purchase has a negative amount.
  const amountEur = -quantity * priceLocal;
  await change(shown("a", "BUY"), { quantity, priceLocal, amountEur, isCostUnknown: false });
  expect(shown("a", "BUY")).toMatchObject({ quantity, amountEur: expect.closeTo(amountEur) });
  const [shares] = deriveEffectivePositions(currentHoldings()).filter(
    ({ compteId }) => compteId === "a",
  );
  expect([shares?.quantite, shares?.prixRevient]).toEqual(held.map((one) => expect.closeTo(one)));
  expect(amounts()).toEqual(before);
});

test("shares in dollars that were there before a file take the rate of their purchase", async () => {
  const [line, ...others] = portfolioStore.getState().positions;
  if (!line) throw new Error("no line");
  const inDollars = { devise: "USD", eurRate: 0.9 };
  portfolioStore.setState({ positions: [{ ...line, ...inDollars }, ...others] });
  const row = { ...OLDER, source: "broker_import", deviseInstrument: "USD", fxRate: 0.9 } as const;
  // The typed 10 shares are what was left after this sale of 5, so the opening has 15, worth 15 ×
  // 50 × 0.9 = 675 €.
  await transactionStore.getState().bulkAddFromImport([sell(5, 300, row)]);
  const opening = shown("a", "BUY");
  expect(opening).toMatchObject({ quantity: 15, amountEur: -675, opening: { isRateOfDay: true } });
  const date = "2021-05-28T23:59:39.000Z";
  // The quantity stays and the cost changes: 15 × 50 × 0.8 = 600 €. A rate that the user has
  // entered no longer counts as the rate of the day.
  await change(opening, { date, fxRate: 0.8, amountEur: -600 });
  const corrected = shown("a", "BUY");
  expect(corrected).toMatchObject({ quantity: 15, fxRate: 0.8, amountEur: expect.closeTo(-600) });
  expect(corrected.date.slice(0, 10)).toBe("2021-05-28");
  expect(corrected.opening).not.toHaveProperty("isRateOfDay");
  // 4 × 400 × 0.80293 is 1284.688, rounded to 1284.69. Dividing the rounded amount back would give
  // about 400.0006, so the exact 400 expected below holds only if the entered price itself is
  // kept.
  const price = { quantity: 4, priceLocal: 400, fxRate: 0.80293, amountEur: -1284.69 };
  await change(corrected, price);
  expect(shown("a", "BUY")).toMatchObject({ quantity: 4, priceLocal: 400 });
});

test("a purchase that was added to typed shares is a part of their opening until a file tells it", async () => {
  const [line, ...others] = portfolioStore.getState().positions;
  if (!line) throw new Error("no line");
  const purchase = { date: "2025-02-03", montant: 120, parts: 2 };
  portfolioStore.setState({ positions: [withSaid(line, purchase), ...others] });
  const row = { accountId: "a", source: "broker_import" } as const;
  // The sale lies before the typed day, so the opening takes in everything: 10 typed, 2 added and
  // 5 sold make 17.
  const sale = sell(5, 300, { ...row, date: "2024-06-03T10:00:00.000Z" });
  await transactionStore.getState().bulkAddFromImport([sale]);
  expect(shown("a", "BUY")).toMatchObject({ quantity: 17 });
  await change(shown("a", "BUY"), { quantity: 20, priceLocal: 40, amountEur: -800 });
  expect(shown("a", "BUY")).toMatchObject({ quantity: 20, amountEur: expect.closeTo(-800) });
  // Once the file tells the 2 shares for 120 €, they leave the corrected opening: 20 − 2 = 18
  // shares and 800 − 120 = 680 €.
  const told = buy(2, 120, { ...row, date: "2025-02-03T10:00:00.000Z" });
  await transactionStore.getState().bulkAddFromImport([told]);
  expect(shown("a", "BUY")).toMatchObject({ quantity: 18, amountEur: expect.closeTo(-680) });
});

/**
 * Quantity and unit cost per account. The sale of 5 falls between the typed day and the addition,
 * so 5 at 50 and 7 at 140 make 12 at 1230 / 12 = 102.5. With the first ten moved away, that sale
 * must not eat into the 7 bought after it.
 */
const AFTER_SALE: [string, () => Promise<unknown>, [number[], number[]]][] = [
  [
    "nothing",
    async () => {},
    [
      [12, 102.5],
      [3, 50],
    ],
  ],
  [
    "more",
    () => change(addedLater(), { quantity: 9, amountEur: -1260 }),
    [
      [14, 107.8571],
      [3, 50],
    ],
  ],
  [
    "deleted",
    () => changeTogether(leavingJournal(addedLater().id)),
    [
      [5, 50],
      [3, 50],
    ],
  ],
  [
    "moved",
    () => change(addedLater(), { accountId: "b" }),
    [
      [5, 50],
      [10, 113],
    ],
  ],
  [
    "the others moved",
    () => change(shown("a", "BUY"), { accountId: "b" }),
    [
      [7, 140],
      [13, 50],
    ],
  ],
];

/** As more of the line's shares, or under a line of their own. */
const addSeven: [string, (line: Position) => Position[]][] = [
  [
    "to the line",
    (line) => [withSaid(line, { date: ADDED_ON, montant: 980, parts: 7, prixPart: 140 })],
  ],
  [
    "beside it",
    (line) => [line, { ...line, id: "later", quantite: 7, prixRevient: 140, asOf: ADDED_ON }],
  ],
];

// Both ways of storing the seven shares have to give the same results, so one table serves for the
// two.
describe.each(addSeven)(
  "shares added %s after a sale have an entry of their own",
  (_place, add) => {
    test.each(AFTER_SALE)("%s", async (_name, correct, expected) => {
      const [line, ...others] = portfolioStore.getState().positions;
      if (!line) throw new Error("no line");
      portfolioStore.setState({ positions: [...add(line), ...others] });
      const sale = sell(5, 300, {
        accountId: "a",
        source: "broker_import",
        date: "2025-01-20T10:00:00.000Z",
      });
      await transactionStore.getState().bulkAddFromImport([sale]);
      await correct();
      const held = deriveEffectivePositions(currentHoldings());
      expect(held.map(({ quantite, prixRevient }) => [quantite, prixRevient])).toEqual(
        expected.map((figures) => figures.map((figure) => expect.closeTo(figure))),
      );
    });
  },
);

test("several lines of one security are corrected as the one entry that they show", async () => {
  const [line] = portfolioStore.getState().positions;
  if (!line) throw new Error("no line");
  portfolioStore.setState({
    positions: [
      { ...line, quantite: 2 },
      { ...line, id: "line-2" },
    ],
  });
  // Two lines of 2 and 10 shares at 50 show as one purchase of 12 for 600 €. The first line takes
  // the corrected 5 and the other gives up its shares; otherwise 15 would be shown.
  const entry = shown("a", "BUY");
  expect(entry).toMatchObject({ quantity: 12, amountEur: -600 });
  await change(entry, { quantity: 5, amountEur: -250 });
  expect(shown("a", "BUY")).toMatchObject({ quantity: 5, amountEur: -250 });
});
