/*
 * Checks what happens to figures typed by hand once operations enter the journal: shares, costs,
 * cash and contributions have to stay right through entering, importing, correcting and deleting.
 * `enteringInJournal` and `leavingJournal` prepare changes, and `changeTogether` applies them. The
 * results are then read back through the derived positions and accounts. Tests that call `enter`
 * put their entries on top of the typed figures; those that call `enteringInJournal` directly
 * leave it to the dates whether the figures hold them already.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { account } from "../../../testing/accounts";
import { installLocalStorage } from "../../../testing/browserStorage";
import { buy, cash, dividend, sell, split } from "../../../testing/entries";
import { currentHoldings } from "../../../testing/holdings";
import { importIntoJournal } from "../../../testing/importRows";
import { position } from "../../../testing/positions";
import { EMPTY_CASH } from "../../accounts/records";
import { buildDefaultAccounts } from "../../accounts/rules";
import { computeAccountCash } from "../../journal/engine";
import type { TradeEntry, Transaction } from "../../journal/records";
import { transactionStore } from "../../journal/transactionStore";
import { changeTogether } from "../../storage/changeTogether";
import { deriveEffectivePositions } from "../../valuation/effectivePositions";
import { deriveAccountsFromJournal } from "../accounts/derivedAccounts";
import { currentEntries } from "../journal";
import { mergeSnapshot } from "../lines/snapshotImport";
import { portfolioStore } from "../portfolioStore";
import type { Position } from "../records";
import { enteringInJournal, leavingJournal } from "./enteringInJournal";

vi.mock(import("../../market/marketData"), async (importOriginal) => ({
  ...(await importOriginal()),
  // A single price of 0.5, dated before the typed lines, serves as the exchange rate in the tests
  // of foreign shares. The module's other exports stay real.
  fetchHistory: async (ticker) => ({
    ticker,
    history: [{ date: "2025-03-07", prix: 0.5 }],
    lastUpdate: "",
  }),
}));

/**
 * 20 shares at the helper's cost of 50, so 1000 in all, typed on 10 March 2025. Most sums below
 * start from these numbers.
 */
const TYPED = position({
  quantite: 20,
  compteId: "pea-default",
  createdAt: "2025-03-10T09:00:00.000Z",
});

// Sets just the fields named here. Another field that a test changes, as the last one does with
// `marketSymbols`, stays changed for tests added after it.
beforeEach(async () => {
  installLocalStorage();
  await transactionStore.getState().clearAll();
  portfolioStore.setState({
    hydrated: true,
    positions: [TYPED],
    accounts: [account("pea-default")],
    fxRates: null,
  });
});

const journal = currentEntries;

/** Entries that come on top of what was typed, even older ones. */
async function enter(...entries: Transaction[]) {
  // This day is later than those of the entries used here, so even an operation of January adds to
  // the typed figures instead of being held in them.
  const added = entries.map((entry) => ({ ...entry, onTopOf: "2025-12-31" }));
  await changeTogether(await enteringInJournal(added));
}

/**
 * Pairs of quantity and unit cost. A line that was sold entirely is absent, so selling everything
 * gives an empty list.
 */
function held() {
  const lines = deriveEffectivePositions(currentHoldings());
  return lines.map(({ quantite, prixRevient }) => [quantite, prixRevient]);
}

/**
 * After and before 10 March 2025, the day on which the shares were typed.
 */
const LATER = { date: "2025-06-02T23:59:39.000Z" };
const EARLIER = { date: "2025-01-15T23:59:39.000Z" };

// Purchases average the cost: (1000 + 500) / 25 = 60, and for the reinvested dividend (1000 + 100)
// / 25 = 44. A sale leaves the unit cost at 50, and a split of 1 into 2 halves it to 25.
test.each<[string, Transaction[], number[][]]>([
  ["a purchase adds to them", [buy(5, 500, LATER)], [[25, 60]]],
  ["a sale leaves the rest", [sell(5, 500, LATER)], [[15, 50]]],
  ["all can be sold", [sell(20, 500, LATER)], []],
  ["a split multiplies them", [split(1, 2, LATER)], [[40, 25]]],
  ["a dividend leaves them alone", [dividend(9, LATER)], [[20, 50]]],
  [
    "a dividend in shares adds some",
    [dividend(100, { ...LATER, type: "DIVIDEND_DRIP", drippedQuantity: 5 })],
    [[25, 44]],
  ],
  ["an entry of the time before the line counts too", [sell(20, 500, EARLIER)], []],
  [
    "a purchase of another company is none of theirs",
    [buy(1, 5, { ticker: "TTE.TO" })],
    [
      [20, 50],
      [1, 5],
    ],
  ],
])("typed shares: %s", async (_name, entries, expected) => {
  await enter(...entries);
  expect(held()).toEqual(expected);
});

test("they enter the journal once, before the new entry, and leave the cash alone", async () => {
  await enter(buy(5, 500, LATER));
  // The opening purchase of 1000 is paid by a deposit of the same amount and day, so together they
  // leave the cash at 0.
  expect(journal()).toMatchObject([
    { type: "CASH_DEPOSIT", amountEur: 1000, date: "2025-03-10T00:00:00.000Z" },
    { type: "BUY", quantity: 20, amountEur: -1000, date: "2025-03-10T00:00:00.000Z" },
    { type: "BUY", quantity: 5 },
  ]);
  // The second entry finds the opening in the journal and mustn't add it again: 25 - 3 = 22
  // shares, still at 60.
  await enter(sell(3, 300, { date: "2025-07-01T10:00:00.000Z" }));
  expect(held()).toEqual([[22, 60]]);
  // 0 from the opening, less 500 for the purchase, plus 300 from the sale.
  expect(computeAccountCash(journal(), "pea-default")).toBe(-200);
});

test("a second line of the security that is valued by hand enters with them", async () => {
  const valuedByHand = { valorisationManuelle: true, coursManuel: 70 };
  const fund = position({ ...valuedByHand, ticker: "FUND", compteId: "pea-default" });
  // Same security as `TYPED` but a line of its own, so 20 + 3 = 23 shares are expected, while the
  // fund keeps its separate 10.
  const twin = { ...TYPED, ...valuedByHand, id: "line-2", quantite: 3 };
  portfolioStore.setState({ positions: [twin, TYPED, fund] });
  await enter(cash("CASH_DEPOSIT", 100, LATER));
  expect(held()).toEqual([
    [23, 50],
    [10, 50],
  ]);
});

test("a new list of positions counts on its day, though it says the same as the last one", async () => {
  const listed = { ...TYPED, quantite: 28 };
  const snapshot = [{ given: listed, line: listed }];
  // The same 28 shares are listed on 10 March and again on 1 May. The second list has to move the
  // day of the figure although no number changes.
  const positions = ["2025-03-10", "2025-05-01"].reduce<Position[]>(
    (lines, day) => mergeSnapshot(lines, snapshot, day),
    [],
  );
  const accounts = buildDefaultAccounts(EMPTY_CASH, EMPTY_CASH, [], true, false);
  portfolioStore.setState({ positions, accounts });
  // Lies between the two lists, so the 28 of 1 May include these 7. Had the figure kept its day of
  // March, they would come on top and make 35.
  const purchase = buy(7, 350, { date: "2025-04-15T10:00:00.000Z", source: "broker_import" });
  await importIntoJournal([purchase], "pea-default", { typed: "both", figures: "included" });
  expect(held()).toEqual([[28, 50]]);
});

test("two windows that begin the journal at the same time bring them in once", async () => {
  // Both changes are prepared before either is applied, so neither can see in the journal the
  // opening that the other brings.
  const changes = [await enteringInJournal([buy(5, 500, LATER)])];
  changes.push(await enteringInJournal([buy(1, 100, LATER)]));
  for (const change of changes) await changeTogether(change);
  // 20 + 5 + 1 = 26 shares for 1000 + 500 + 100 = 1600. An opening counted twice would give 46.
  expect(held()).toMatchObject([[26, expect.closeTo(1600 / 26)]]);
  expect(computeAccountCash(journal(), "pea-default")).toBe(-600);
});

describe("the amounts typed for an account without a journal", () => {
  // The amounts carry no day of their own, unlike those of the accounts with `liquiditesAsOf`
  // further down.
  const type = (liquidites: number, apportsNets: number) =>
    portfolioStore.setState({
      accounts: [
        {
          id: "pea-default",
          type: "pea",
          label: "PEA",
          currency: "EUR",
          liquidites,
          apportsNets,
          createdAt: "2020-01-01T00:00:00.000Z",
        },
      ],
    });
  const amounts = () => {
    const [account] = deriveAccountsFromJournal(currentHoldings());
    return [account?.liquidites, account?.apportsNets];
  };

  // Trades move the cash alone: 2000 - 500 = 1500, or 2000 + 1100 = 3100. A deposit raises both
  // amounts. Contributions of 0 count as unknown and are worked out from what is there: 300 of
  // cash and 1000 of shares make 1300.
  test.each<[string, [number, number], Transaction, [number, number]]>([
    ["a purchase of others", [2000, 2700], buy(5, 500, { ticker: "OR.PA" }), [1500, 2700]],
    ["a purchase of the same shares", [2000, 2700], buy(5, 500, LATER), [1500, 2700]],
    ["the sale of all", [2000, 2700], sell(20, 1100, EARLIER), [3100, 2700]],
    ["a deposit", [0, 800], cash("CASH_DEPOSIT", 100), [100, 900]],
    ["a dividend, no contributions being known", [300, 0], dividend(9, LATER), [309, 1300]],
  ])("hold before %s", async (_name, typed, entry, expected) => {
    type(...typed);
    await enter(entry);
    expect(amounts()).toEqual(expected);
    // Another 50 raises both amounts by just that, which shows that the typed amounts were brought
    // in once.
    await enter(cash("CASH_DEPOSIT", 50));
    expect(amounts()).toEqual(expected.map((amount) => amount + 50));
  });

  test("give way to a file, and then to what the user corrects in it", async () => {
    type(50, 800);
    const broker = { source: "broker_import" } as const;
    const interest = cash("INTEREST", 113, { ...EARLIER, ...broker });
    const rows = [cash("CASH_DEPOSIT", 500, { ...LATER, ...broker }), interest];
    const read = () =>
      importIntoJournal(rows, "pea-default", { typed: "both", figures: "included" });
    await read();
    // The cash is what the file tells, 500 + 113, without the typed 50. The contributions are the
    // typed 800 plus the deposit of 500.
    expect(amounts()).toEqual([613, 1300]);
    // Keeps the id of the interest, so it replaces that entry: 613 - 113 + 77 = 577.
    const corrected = { ...interest, amountEur: 77, userEdited: true };
    await changeTogether(await enteringInJournal([corrected]));
    expect(amounts()).toEqual([577, 1300]);
    // Reading the same file again mustn't bring back the 113 over the user's correction.
    await read();
    expect(amounts()).toEqual([577, 1300]);
  });

  test("end where the file alone counts, but for shares that it never names", async () => {
    type(2000, 2700);
    const others = { ...TYPED, ticker: "AIR.PA", nom: "Airbus", quantite: 4 };
    portfolioStore.setState({ positions: [TYPED, others] });
    const broker = { ...LATER, source: "broker_import" } as const;
    // The purchase is of the same security as `TYPED`, so the file's 5 shares at 80 replace the
    // typed 20. The file never names AIR.PA, which stays.
    const rows = [cash("CASH_DEPOSIT", 500, broker), buy(5, 400, broker)];
    await importIntoJournal(rows, "pea-default", { typed: "both", figures: "fileAlone" });
    const ofOthers = [4, 50];
    // Cash: 500 - 400 = 100. Contributions: the deposit of 500 and the 4 × 50 that the other
    // shares cost.
    expect(amounts()).toEqual([100, 700]);
    expect(held()).toEqual([ofOthers, [5, 80]]);
    // Emptying the account's journal doesn't bring back the 20 shares that the file replaced.
    await transactionStore.getState().clearAllForAccount("pea-default");
    expect(held()).toEqual([ofOthers]);
  });

  test("hold an operation of the time before, until it is deleted too", async () => {
    type(2000, 2700);
    const purchase = buy(5, 200, EARLIER);
    const asTyped = [[2000, 2700], [[20, 50]]];
    // Entered without `onTopOf`: the purchase is older than the typed figures, which are taken to
    // hold it already, so neither amounts nor shares move.
    await changeTogether(await enteringInJournal([purchase]));
    expect([amounts(), held()]).toEqual(asTyped);
    await changeTogether(leavingJournal(purchase.id));
    expect([amounts(), held()]).toEqual(asTyped);
    // The deleted purchase leaves no trace in the sums: 2000 + 1500 = 3500, and the 20 shares can
    // be sold to the last.
    await enter(sell(20, 1500, LATER));
    expect([amounts(), held()]).toEqual([[3500, 2700], []]);
  });
});

describe("an old operation that the user had counted already changes nothing, nor does deleting it", () => {
  // Later than `EARLIER` and one day before `LATER`, so the old operations fall within the typed
  // figures and the new deposit doesn't.
  const TYPED_ON = "2025-06-01";
  const fund = position({
    ticker: "FONDS",
    quantite: 1,
    prixRevient: 9500,
    valorisationManuelle: true,
    compteId: "av",
    asOf: TYPED_ON,
  });
  const shares = position({ compteId: "av", asOf: TYPED_ON });

  // The last two columns are the contributions and the cash. The fund cost 9500 and the shares
  // 500, so the second case has less paid in than was spent, and the last has cash of 70 beside
  // both.
  test.each([
    ["a fund valued by hand", [fund], 9500, 0],
    ["one that has cost more than was paid in", [fund], 9000, 0],
    ["shares without cash", [shares], 500, 0],
    ["shares, a fund and cash", [shares, fund], 10_000, 70],
  ])("%s", async (_name, positions, apportsNets, liquidites) => {
    const account = { id: "av", type: "av", label: "", currency: "EUR", createdAt: "" } as const;
    // Cash of 0 gets no day, so in the first three cases it counts as never typed.
    const days = { apportsNetsAsOf: TYPED_ON, ...(liquidites && { liquiditesAsOf: TYPED_ON }) };
    const accounts = [{ ...account, liquidites, apportsNets, ...days }];
    for (const old of [
      cash("CASH_DEPOSIT", 300, EARLIER),
      cash("CASH_WITHDRAWAL", -300, EARLIER),
      cash("FEE", -3, EARLIER),
    ]) {
      // `beforeEach` runs once per case, not once per old operation, so the loop clears the
      // journal and restores the figures itself.
      await transactionStore.getState().clearAll();
      portfolioStore.setState({ positions, accounts });
      const amounts = () => {
        const [shown] = deriveAccountsFromJournal(currentHoldings());
        return [shown?.liquidites, shown?.apportsNets];
      };
      await changeTogether(await enteringInJournal([{ ...old, accountId: "av" }]));
      expect(amounts()).toEqual([liquidites, apportsNets]);
      // Dated after the typed figures, so it adds its 40 to both the cash and the contributions.
      const row = cash("CASH_DEPOSIT", 40, { ...LATER, accountId: "av", source: "broker_import" });
      await changeTogether(await enteringInJournal([row]));
      expect(amounts()).toEqual([liquidites + 40, apportsNets + 40]);
      // The old operation changed nothing on entering, so taking it out must leave the 40 as the
      // sole difference.
      await changeTogether(leavingJournal(old.id));
      expect(amounts()).toEqual([liquidites + 40, apportsNets + 40]);
    }
  });
});

describe("foreign shares", () => {
  const abroad = { ...TYPED, devise: "USD" };
  // The entry's rate differs from the mocked 0.5, so a result with 0.5 proves that the opening
  // doesn't borrow the rate of the new entry.
  const inDollars = { deviseInstrument: "USD", fxRate: 0.8 };

  // Without a purchase date the rate is that of the day of typing, and the opening says so. With
  // one, the rate comes from the purchase, while the opening still keeps the day of the figure.
  test.each([
    ["the day on which they were typed", abroad, { day: "2025-03-10", isRateOfDay: true }],
    [
      "their purchase",
      { ...abroad, asOf: "2025-06-01", dateAchat: "2025-03-08" },
      { day: "2025-06-01" },
    ],
  ])("cost what their currency was worth on %s", async (_name, line, opening) => {
    portfolioStore.setState({ positions: [line] });
    await enter(buy(5, 500, { ...LATER, ...inDollars }));
    // The first entry is the deposit, the second the opening purchase: 20 × 50 × 0.5 = 500 euros.
    expect(journal()[1]).toMatchObject({ priceLocal: 50, fxRate: 0.5, amountEur: -500, opening });
  });

  test("whose cost is corrected, or that are deleted, leave the cash as it was typed", async () => {
    portfolioStore.setState({ positions: [abroad] });
    await enter(sell(5, 300, { ...LATER, ...inDollars }));
    const [, kept] = journal() as [Transaction, TradeEntry];
    expect(computeAccountCash(journal(), "pea-default")).toBe(300);
    // An earlier date and a cost of 400 instead of 500. The deposit that pays for the shares has
    // to follow, or the cash would rise by 100.
    const corrected = { ...kept, date: "2021-05-28T23:59:39.000Z", fxRate: 0.4, amountEur: -400 };
    await changeTogether(await enteringInJournal([corrected]));
    expect(computeAccountCash(journal(), "pea-default")).toBe(300);
    // The first two entries are the opening pair, which still cancels out after the correction.
    expect(computeAccountCash(journal().slice(0, 2), "pea-default")).toBe(0);
    // Deleting the purchase must take its deposit along; otherwise the cash would show 700 instead
    // of the 300 from the sale.
    await changeTogether(leavingJournal(kept.id));
    expect(computeAccountCash(journal(), "pea-default")).toBe(300);
  });
});

describe("shares whose purchase the user has dated", () => {
  const boughtOn = "2021-05-28";
  // Bought in 2021 but typed in March 2025, so a purchase of January 2025 lies between the two
  // days and is held in the typed figures.
  const abroad = { ...TYPED, devise: "USD", dateAchat: boughtOn, asOf: "2025-03-10" };
  const inDollars = { deviseInstrument: "USD", fxRate: 0.5 };

  // The typed line has 20 shares that cost 500 euros at the rate of 0.5. Both mistakes exceed
  // this, so the line can't hold such a purchase.
  test.each([
    ["of more shares than there were", { quantity: 200 }],
    ["of a higher cost than that of all shares", { amountEur: -5000 }],
  ])("are as they were once a mistyped purchase %s is corrected", async (_name, mistyped) => {
    portfolioStore.setState({ positions: [abroad] });
    await enter(sell(4, 300, { ...LATER, ...inDollars }));
    const shown = () => {
      const [line] = deriveEffectivePositions(currentHoldings());
      return [line?.quantite, line?.prixRevient, line?.devise, line?.firstBuyDate?.slice(0, 10)];
    };
    // 20 - 4 = 16 shares, with the unit cost, currency and purchase date of the typed line.
    const asTyped = [16, 50, "USD", boughtOn];
    expect(shown()).toEqual(asTyped);
    const old = buy(2, 50, { ...EARLIER, ...inDollars });
    await changeTogether(await enteringInJournal([{ ...old, ...mistyped }]));
    // Has the same id as the mistyped purchase and replaces it. What the mistake did to the
    // opening has to be undone completely.
    await changeTogether(await enteringInJournal([old]));
    expect(shown()).toEqual(asTyped);
    await changeTogether(leavingJournal(old.id));
    expect(shown()).toEqual(asTyped);
  });
});

test("what a broker's file knows by its ISIN stays one security", async () => {
  const ticker = "FR0000120271";
  portfolioStore.setState({ positions: [], marketSymbols: { [ticker]: "TTE.PA" } });
  await transactionStore.getState().bulkAddFromImport([buy(10, 500, { ticker })]);
  await enter(sell(4, 300), buy(1, 20, { ticker: "AIR.PA" }));
  const tickers = () => journal().map((entry) => "ticker" in entry && entry.ticker);
  // The imported purchase was stored under its ISIN. Once an entry names TTE.PA, which
  // `marketSymbols` ties to that ISIN, both show under the one ticker.
  expect(tickers()).toEqual(["TTE.PA", "TTE.PA", "AIR.PA"]);
  const sale = journal()[1] as TradeEntry;
  // Moves the sale to another security by its id. No entry names TTE.PA any longer, so the
  // imported purchase shows its ISIN again.
  await enter({ ...sale, ticker: "MC.PA" });
  expect(tickers()).toEqual([ticker, "MC.PA", "AIR.PA"]);
});
