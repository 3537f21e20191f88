/*
 * Plays short stories with fixed figures in which the same purchase, split, cash or move of shares
 * reaches the account more than once, and checks that it counts once. Each test starts with an
 * empty account, feeds it files made from true operations and entries as a user would type them,
 * and compares shares with their cost, cash, contributions and gains. The operations declared
 * between the tests are shared, so changing a quantity or price there changes the expected figures
 * of several tests.
 */
import { afterEach, expect, test, vi } from "vitest";
import { buildBuyWithDeposit } from "../core/journal/manualEntries";
import { transactionStore } from "../core/journal/transactionStore";
import { editedEntry } from "../features/journal/form/editedEntry";
import { transactionToFormState } from "../features/journal/form/manualTxForm";
import { taxSummary } from "../features/taxSummary/taxSummary";
import { brokerFile } from "../testing/brokerFiles";
import { currentHoldings } from "../testing/holdings";
import { setKnownSplits } from "../testing/knownMarket";
import { enterAgain, enterCosts, typedSplit } from "../testing/secondThoughts";
import {
  bareSymbol,
  enter,
  expectShown,
  readFile,
  remove,
  startWithEmptyAccount,
  turnTo,
  typedEntry,
  typeFigures,
} from "../testing/tellApplication";
import { buy, move, pay, SECURITIES, sell, split, truthOf } from "../testing/trueHistory";

/*
 * What two brokers tell, or a broker and the user, and has happened once.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

const { total } = SECURITIES;
const read = (...about: Parameters<typeof brokerFile>) => readFile(brokerFile(...about) ?? "");

const deposit = pay("2025-07-02", 9000);
const purchase = buy("2025-07-10", total, [10, 50]);

test("a row that was deleted and entered again stays as it was entered", async () => {
  await startWithEmptyAccount();
  await read("tradeRepublic", [deposit, purchase]);
  const row = currentHoldings().journal.find(({ type }) => type === "BUY");
  if (row) await enterAgain(row, []);
  // The purchase is told again beside a new payment, so cash shows that the file was read and the
  // purchase counted once: 9000 - 500 + 100 = 8600.
  await read("tradeRepublic", [purchase, pay("2025-08-04", 100)]);
  const once = { shares: [[10, 500]], cashEur: 8600, contributionsEur: 9100, gains: [] } as const;
  expectShown(once, "the next file of the same broker");
  // Nor does it stand for an equal purchase at another broker.
  await read("trading212", [buy("2025-07-10", total, [10, 50])]);
  expectShown({ ...once, shares: [[20, 1000]], cashEur: 8100 }, "a file of another one");
});

test("a price that the user has corrected stays, whichever file tells the purchase again", async () => {
  await startWithEmptyAccount();
  await read("saxo", [deposit, purchase]);
  const row = currentHoldings().journal.find(({ type }) => type === "BUY");
  const stored = transactionStore.getState().getById(row?.id ?? "");
  if (!row || !stored) throw new Error("not told");
  // Price and amount are corrected together, 10 shares at 55 being 550, which leaves 9000 - 550 =
  // 8450 in cash.
  const corrected = { ...transactionToFormState(row), priceLocal: "55", amountEur: "550" };
  await enter(editedEntry(stored, corrected, row));
  for (const file of ["ownTable", "saxo", "ownTable"] as const) await read(file, [purchase]);
  expectShown({ shares: [[10, 550]], cashEur: 8450, contributionsEur: 9000, gains: [] }, "");
});

test("typed cash stays when a row of the time before is deleted, and when it is entered again", async () => {
  await startWithEmptyAccount();
  const later = buy("2025-07-14", total, [8, 50]);
  const paid = [pay("2025-07-02", 1200), purchase, later];
  // The typed figures are 18 shares that cost 900 and 1200 - 500 - 400 = 300 in cash. They already
  // contain both purchases, so afterwards only the payment of September may change anything, to
  // 400.
  await typeFigures(truthOf(paid), "2025-08-01", bareSymbol);
  await read("tradeRepublic", [...paid, pay("2025-09-01", 100)]);
  const figures = { shares: [[18, 900]], cashEur: 400, contributionsEur: 1300, gains: [] } as const;
  expectShown(figures, "both");
  // Entries marked as opening are passed over, so that the deleted row is an ordinary purchase.
  const row = currentHoldings().journal.find((entry) => entry.type === "BUY" && !entry.opening);
  if (!row) throw new Error("not told");
  await remove(row);
  expectShown(figures, "without the row");
  await enter(typedEntry(purchase));
  expectShown(figures, "with it again");
});

const inTen = split("2025-09-10", total, [1, 10], { tradeRepublic: 10, saxo: 20 });
const atSecond = buy("2025-07-11", total, [20, 50]);
/**
 * Functions, so that nothing is read or typed before the account has been emptied. The user gives
 * the split its own day, the day after, or, as the market's, two days before.
 */
const TELLERS = {
  first: () => read("tradeRepublic", [deposit, purchase, inTen]),
  second: () => read("saxo", [atSecond, inTen]),
  user: () => enter(typedSplit(inTen)),
  lateUser: () => enter(typedSplit(inTen, { typedOn: "2025-09-11" })),
  userOfMarket: () => enter(typedSplit(inTen, { typedOn: "2025-09-08", isMarkets: true })),
};

test.each<(keyof typeof TELLERS)[]>([
  ["first", "second"],
  ...(["user", "lateUser", "userOfMarket"] as const).flatMap((user): (keyof typeof TELLERS)[][] => [
    [user, "first", "second"],
    ["second", user, "first"],
    ["first", "second", user],
  ]),
])("30 shares are 300 after a split, whoever tells it: %s, %s, %s", async (...tellers) => {
  setKnownSplits([inTen]);
  await startWithEmptyAccount();
  for (const teller of tellers.filter(Boolean)) await TELLERS[teller]();
  // 10 shares for 500 and 20 for 1000 become 300 for 1500. A split counted twice would give 3000,
  // and one applied to a single broker's shares too few.
  expectShown({ shares: [[300, 1500]], cashEur: 7500, contributionsEur: 9000, gains: [] }, "");
});

const oneForFour = split("2025-09-10", total, [4, 1], { saxo: 10 });
/**
 * The row names a merger of shares and the cash booked for it, but no ratio: that has to come from
 * the market or the user.
 */
const booked = (day: string, cash: string) =>
  readFile(
    [
      "ID client;Date d'opération;Type;Événement;Montant comptabilisé;Ordre ID;Symbole;Instrument",
      `1;${day};Opération sur titres;Regroupement de titres;${cash};;TTE:xpar;TotalEnergies SE`,
    ].join("\n"),
  );
const BOOKINGS = {
  shares: () => booked("2025-09-10", "0,00"),
  cash: () => booked("2025-09-12", "12,50"),
  both: () => booked("2025-09-10", "12,50"),
  user: () => enter(typedSplit(oneForFour)),
};

test.each<(keyof typeof BOOKINGS)[]>([
  ["shares", "cash"],
  ["cash", "shares"],
  ["user", "both"],
  ["both", "user"],
  ["user", "shares", "cash"],
  ["shares", "cash", "user"],
])("the cash for fractions of shares counts: %s, %s, %s", async (...bookings) => {
  // Cases with the user run twice, with a market that knows the split and with one that doesn't.
  // The account is emptied each time, so the 12.50 of the first round can't count in the second.
  for (const known of [[oneForFour], []]) {
    // Where the market doesn't know the ratio the user has to.
    if (known.length === 0 && !bookings.includes("user")) continue;
    setKnownSplits(known);
    await startWithEmptyAccount();
    await read("saxo", [deposit, purchase]);
    for (const booking of bookings.filter(Boolean)) await BOOKINGS[booking]();
    expectShown({ shares: [[2.5, 500]], cashEur: 8512.5, contributionsEur: 9000, gains: [] }, "");
  }
});

const bought = buy("2025-07-10", total, [200, 42.53]);
const [leaving, arrival] = move("2025-09-10", total, [200, 8506]);

test.each([
  ["the old broker's file comes first", ["saxo", "tradeRepublic"]],
  ["the new broker's file comes first", ["tradeRepublic", "saxo"]],
] as const)("shares stay the same ones after a change of broker: %s", async (_name, files) => {
  await startWithEmptyAccount();
  // One file tells the purchase, the other only the arrival, and neither tells that the shares
  // left. Counted as new, the arrival would make 400 shares of the 200.
  for (const file of files) await read(file, file === "saxo" ? [deposit, bought] : [arrival]);
  expectShown({ shares: [[200, 8506]], cashEur: 494, contributionsEur: 9000, gains: [] }, "");
});

test("a purchase that the user typed for shares that arrive is their cost", async () => {
  // The pair pays in just what the purchase costs, 200 times 42.53 = 8506, so cash stays at 0. The
  // arrival, read twice, must add neither shares nor contributions.
  const pair = buildBuyWithDeposit({
    accountId: "cto",
    date: arrival.day,
    ticker: total.symbol,
    deviseInstrument: "EUR",
    quantity: 200,
    priceLocal: 42.53,
    fxRate: 1,
  });
  await startWithEmptyAccount();
  await enter(pair.deposit);
  await enter(pair.buy);
  for (let time = 0; time < 2; time += 1) await read("tradeRepublic", [arrival]);
  expectShown({ shares: [[200, 8506]], cashEur: 0, contributionsEur: 8506, gains: [] }, "");
});

test("shares that come from another account have a cost that only the user knows", async () => {
  const sale = sell("2025-11-10", total, [10, 79.9]);
  const [, received] = move("2025-09-10", total, [10, 663]);
  await startWithEmptyAccount("old");
  await read("tradeRepublic", [received, sale]);
  // A function, because the journal has to be read anew after the cost is entered.
  const summary = () => {
    const { journal, accounts } = currentHoldings();
    return taxSummary(journal, accounts, { year: 2025, accountId: "cto" });
  };
  expect(summary().salesWithoutCost).toMatchObject([{ quantitySold: 10 }]);
  await enterCosts([received]);
  // Reading the same file again must not take the entered cost away: the gain stays 799 - 663 =
  // 136.
  await read("tradeRepublic", [received, sale]);
  expect(summary().salesWithoutCost).toEqual([]);
  expect(summary().totalRealizedGainEur).toBe(136);
  expectShown({ shares: [], cashEur: 799, contributionsEur: 663, gains: [136] }, "the new account");

  turnTo("old");
  await read("saxo", [deposit, bought]);
  await enter(typedEntry(leaving));
  // The shares take their cost along when they leave: contributions fall from 9000 by 8506 to 494,
  // the same as the cash, and no gain arises because nothing was sold.
  expectShown({ shares: [], cashEur: 494, contributionsEur: 494, gains: [] }, "the old one");
});
