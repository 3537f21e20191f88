/*
 * Runs addBoughtLine against the real journal and portfolio stores, with only market quotes and
 * dialogs replaced. Each test empties the journal, sets the accounts or rates it needs, then
 * enters movements through enteringInJournal and changeTogether. Results are read back as derived
 * holdings and cash, so a check covers the whole path from a typed line to what the user would
 * see. The stores are shared between tests, which is why each begins with clearAll.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { Account } from "../../core/accounts/records";
import { computeAccountCash } from "../../core/journal/engine";
import { isTrade } from "../../core/journal/families";
import { manualTransactionId, paymentFor } from "../../core/journal/manualEntries";
import type { TradeEntry } from "../../core/journal/records";
import { transactionStore } from "../../core/journal/transactionStore";
import { deriveAccountsFromJournal } from "../../core/portfolio/accounts/derivedAccounts";
import { enteringInJournal, leavingJournal } from "../../core/portfolio/entering/enteringInJournal";
import { currentEntries } from "../../core/portfolio/journal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { metalPresetGrams, piecesLabel, sizeOfPiece } from "../../core/reference/metalPresets";
import { changeTogether } from "../../core/storage/changeTogether";
import { deriveEffectivePositions } from "../../core/valuation/effectivePositions";
import { account } from "../../testing/accounts";
import { installLocalStorage } from "../../testing/browserStorage";
import { buy, cash, sell } from "../../testing/entries";
import { currentHoldings } from "../../testing/holdings";
import { position } from "../../testing/positions";
import { purgeJournal } from "../accounts/dialogs/accountOperations";
import { addBoughtLine } from "./enterPurchase";

// Only fetchQuotes is replaced, and it answers without any quote. The other exports of the module
// stay real.
vi.mock(import("../../core/market/marketData"), async (importOriginal) => ({
  ...(await importOriginal()),
  fetchQuotes: async () => ({ quotes: {}, fxRates: { EUR: 1, timestamp: "" }, timestamp: "" }),
}));

vi.mock(import("../../core/requests/dialogs"), async (importOriginal) => ({
  ...(await importOriginal()),
  // Both dialogs answer true at once, so awaited code goes on as if the user had agreed.
  openAlert: async () => true,
  openConfirm: async () => true,
}));

beforeEach(() => {
  // Only Date is faked. Timers stay real, so that asynchronous work in the stores can still finish
  // while the clock stands at a chosen moment.
  vi.useFakeTimers({ toFake: ["Date"] });
  installLocalStorage();
  portfolioStore.setState({
    hydrated: true,
    positions: [],
    accounts: ["pea-default", "cto"].map((id) => account(id)),
  });
});
afterEach(() => {
  // The clock and the TZ variable are global: left in place, they would move the days of the next
  // test.
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

/**
 * Quantities alone, one per line. Shares that merge give one number, and a line that is sold out
 * gives none.
 */
const held = () => deriveEffectivePositions(currentHoldings()).map(({ quantite }) => quantite);

/** Ten shares, bought now. */
async function buyLine() {
  // The creation time comes from the faked clock, so a test must set its time before calling this.
  const line = position({ compteId: "pea-default", createdAt: new Date().toISOString() });
  const { addPosition } = portfolioStore.getState();
  await addBoughtLine(line, addPosition, { isPaidIn: true });
}

/**
 * Late on the named day in UTC. In Paris this moment already belongs to the next day, so code that
 * converts it to local time would move the entry.
 */
const typed = (day: string) => ({ date: `${day}T23:59:39.000Z` });

// The universal day is another one than the user's: late in the evening of Tahiti, early in Paris.
test.each([
  ["Europe/Paris", "2026-06-10T22:20:00.000Z", "2026-06-11"],
  ["Pacific/Tahiti", "2026-06-11T06:00:00.000Z", "2026-06-10"],
])("a purchase counts on the day that it is in %s", async (zone, now, today) => {
  // In Paris 22:20 UTC is 00:20 on the 11th, and in Tahiti 06:00 UTC on the 11th is 20:00 on the
  // 10th. In both rows the local day differs from the UTC one, so a day read in UTC would be
  // wrong.
  vi.stubEnv("TZ", zone);
  vi.setSystemTime(now);
  await transactionStore.getState().clearAll();
  await buyLine(); // typed before the journal begins
  // This deposit is the account's first entry. From here on, isForJournal can answer true and an
  // added line becomes a purchase.
  await changeTogether(await enteringInJournal([cash("CASH_DEPOSIT", 100, typed(today))]));
  await buyLine();
  // Ten shares typed before the journal and ten entered as a purchase. One figure of 20 shows that
  // the second line neither replaced the first nor stood beside it.
  expect(held()).toEqual([20]);
  await changeTogether(await enteringInJournal([sell(20, 1200, typed(today))]));
  // The sale bears the same day as the purchase. It empties the line only if the purchase counts
  // on that day or before.
  expect(held()).toEqual([]);
  await changeTogether(await enteringInJournal([buy(1, 60, typed(today))]));
  expect(held()).toEqual([1]);
});

test("a line is one with what a broker's file has brought under its ISIN", async () => {
  const isin = "FR0000120271";
  await transactionStore.getState().clearAll();
  // Ties the ISIN, under which the first five shares are entered, to a market symbol. Five and ten
  // must then give one line of 15, where two lines would give two figures.
  portfolioStore.setState({ marketSymbols: { [isin]: "TTE.PA" } });
  await changeTogether(await enteringInJournal([buy(5, 250, { ticker: isin })]));
  await buyLine();
  expect(held()).toEqual([15]);
});

test("shares whose rate nobody knows don't take the place of those that the journal counts", async () => {
  await transactionStore.getState().clearAll();
  portfolioStore.setState({ fxRates: { EUR: 1, USD: 0.9, timestamp: "2026-06-10T10:00:00.000Z" } });
  await changeTogether(await enteringInJournal([buy(10, 500, { deviseInstrument: "USD" })]));
  const line = position({ compteId: "pea-default", devise: "USD", quantite: 5 });
  const adding = addBoughtLine(line, portfolioStore.getState().addPosition, { isPaidIn: true });
  // The journal already counts this share, so addBoughtLine passes the failure on instead of
  // keeping the line without its purchase. Kept alone, the five typed shares would be read as all
  // that the account holds, in place of the ten.
  await expect(adding).rejects.toThrow(/USD/);
  expect(held()).toEqual([10]);
});

describe("a purchase that was added by mistake takes its line and its deposit along", () => {
  // Enters the purchase again under its own id with some fields changed, which corrects it instead
  // of adding a second one. It returns the entry as it was before, so that a caller can still
  // delete it by id.
  const change = async (changes: Partial<TradeEntry>) => {
    const purchase = [...transactionStore.getState().transactions.values()].find(
      ({ type }) => type === "BUY",
    ) as TradeEntry;
    await changeTogether(await enteringInJournal([{ ...purchase, ...changes }]));
    return purchase;
  };

  test.each<[string, () => Promise<unknown>, object]>([
    [
      "when it is deleted",
      async () => changeTogether(leavingJournal((await change({})).id)),
      { shares: [], cashEur: 100 },
    ],
    ["into its true account", () => change({ accountId: "cto" }), { shares: [10], cashEur: 100 }],
    [
      "when it was of another share, and dearer",
      () => change({ ticker: "MC.PA", amountEur: -700 }),
      { shares: [10], cashEur: 100 },
    ],
    [
      "when all was sold since, long ago",
      async () => {
        // The purchase must move back before the sale is entered, or in June 2024 there would be
        // no shares to sell. The cash then ends at 100 + 600 = 700, since the purchase and its
        // deposit cancel out.
        await change(typed("2024-02-01"));
        await changeTogether(await enteringInJournal([sell(10, 600, typed("2024-06-01"))]));
      },
      { shares: [], cashEur: 700 },
    ],
  ])("%s", async (_name, correct, expected) => {
    const cto: Account = {
      id: "cto",
      type: "cto",
      label: "CTO",
      currency: "EUR",
      liquidites: 0,
      apportsNets: 0,
      createdAt: "2020-01-01T00:00:00.000Z",
    };
    portfolioStore.setState({ accounts: [cto, account("pea-default")] });
    await transactionStore.getState().clearAll();
    // This deposit has nothing to do with the purchase. If the purchase left its own deposit
    // behind, the account would show more than these 100 euros.
    await changeTogether(await enteringInJournal([cash("CASH_DEPOSIT", 100)]));
    await buyLine();
    expect(held()).toEqual([10]);
    await correct();
    const entries = currentEntries();
    const cashEur = computeAccountCash(entries, "pea-default");
    expect({ shares: held(), cashEur }).toEqual(expected);
    // In the true account the deposit pays for the purchase exactly. Had only the purchase moved,
    // this cash would be negative.
    expect(computeAccountCash(entries, "cto")).toBe(0);
  });
});

describe("coins that are added to an account of metals", () => {
  const NAPOLEON = "or-napoleon-20";
  const KRUGERRAND = "or-krugerrand-1oz";

  /** As the form of a new position makes its line: the cost of a gram is rounded. */
  async function add(count: number, priceEur: number, presetId = NAPOLEON) {
    // Rounding the cost of a gram to four decimals is off by at most 0.00005, which is under 0.002
    // euros for a piece of 31.1 grams. Rounding the piece's price to the cent therefore finds the
    // typed price again.
    const line = position({
      id: `metal-${count}-${presetId}`,
      ticker: "XAU.GRAM",
      nom: "Or",
      type: "METAL",
      quantite: metalPresetGrams(presetId, count),
      prixRevient: Number((priceEur / sizeOfPiece(presetId)).toFixed(4)),
      libelle: piecesLabel(presetId, count),
      metalUnit: { presetId, count },
      compte: "CTO",
      compteId: "metaux",
      createdAt: new Date().toISOString(),
    });
    await addBoughtLine(line, portfolioStore.getState().addPosition, { isPaidIn: true });
  }

  // Enters a trade together with its payment, so cash stays at zero and contributions move: up by
  // a purchase, down by what a sale brings.
  async function trade(type: "BUY" | "SELL", count: number, priceEur: number) {
    const size = sizeOfPiece(NAPOLEON);
    const make = type === "BUY" ? buy : sell;
    const entry = make(count * size, count * priceEur, {
      id: manualTransactionId(type),
      accountId: "metaux",
      ticker: "XAU.GRAM",
      instrumentName: "Or",
      metalPreset: NAPOLEON,
      ...typed(new Date().toISOString().slice(0, 10)),
    });
    await changeTogether(await enteringInJournal([entry, paymentFor(entry)]));
  }

  const removeLast = async () => {
    // The last trade in the order of the map, since payments aren't trades. Removing it must take
    // its payment along, as the expected contributions show.
    const added = [...transactionStore.getState().transactions.values()].findLast(isTrade);
    await changeTogether(leavingJournal(added?.id ?? ""));
  };
  const purge = () => purgeJournal(portfolioStore.getState().accounts[0] as Account);

  // The lines as label, grams and count of pieces, then the account's cash and its net
  // contributions. A line of mixed coins has no single count, hence undefined.
  const shown = () => {
    const holdings = currentHoldings();
    const [metals] = deriveAccountsFromJournal(holdings);
    const lines = deriveEffectivePositions(holdings).map(({ quantite, libelle, metalUnit }) => [
      libelle,
      Number(quantite.toFixed(2)),
      metalUnit?.count,
    ]);
    return [...lines, metals?.liquidites, metals?.apportsNets];
  };

  // The contributions can be checked by hand: ten coins at 480, two sold at 500 and five more at
  // 490 give 4800 - 1000 + 2450 = 6250. Coins that were added before any trade in the metal count
  // there too, once a trade has brought them in.
  test.each<[string, (() => Promise<unknown>)[], unknown[]]>([
    [
      "after a purchase in the journal",
      [() => trade("BUY", 10, 480), () => add(5, 490)],
      [["15 × Napoléon 20 F", 87.1, 15], 0, 7250],
    ],
    [
      "of another kind",
      [() => trade("BUY", 12, 480), () => add(1, 2500, KRUGERRAND)],
      [["12 × Napoléon 20 F + 1 × Krugerrand 1 oz", 100.78, undefined], 0, 8260],
    ],
    [
      "of another kind, and deleted",
      [() => trade("BUY", 12, 480), () => add(1, 2500, KRUGERRAND), removeLast],
      [["12 × Napoléon 20 F", 69.68, 12], 0, 5760],
    ],
    [
      "after others that were added, and traded since",
      [() => add(10, 480), () => trade("SELL", 2, 500), () => add(5, 490)],
      [["13 × Napoléon 20 F", 75.48, 13], 0, 6250],
    ],
    [
      "of two kinds, after others that were added, and traded since",
      [
        () => add(10, 480),
        () => add(2, 2400, KRUGERRAND),
        () => trade("SELL", 2, 500),
        () => add(1, 2500, KRUGERRAND),
        () => add(5, 490),
      ],
      [["13 × Napoléon 20 F + 3 × Krugerrand 1 oz", 168.79, undefined], 0, 13_550],
    ],
    [
      "and deleted, as the trade before them",
      [() => add(10, 480), () => trade("SELL", 2, 500), () => add(5, 490), removeLast, removeLast],
      [["10 × Napoléon 20 F", 58.06, 10], 0, 0],
    ],
    [
      "and kept when the journal is emptied",
      [() => add(10, 480), () => trade("SELL", 2, 500), () => add(1, 2500, KRUGERRAND), purge],
      [["10 × Napoléon 20 F", 58.06, 10], ["1 × Krugerrand 1 oz", 31.1, 1], 0, 0],
    ],
  ])("%s", async (_name, acts, expected) => {
    await transactionStore.getState().clearAll();
    portfolioStore.setState({ accounts: [account("metaux", { type: "metaux" })] });
    for (const [index, act] of acts.entries()) {
      // Each act happens one day after the one before, from 10 June on, so that the order of the
      // entries doesn't depend on their hour.
      vi.setSystemTime(`2026-06-${10 + index}T10:00:00.000Z`);
      await act();
    }
    expect(shown()).toEqual(expected);
  });
});
