import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { Account } from "../../core/accounts/records";
import { computeAccountCash } from "../../core/journal/engine";
import type { TradeEntry } from "../../core/journal/records";
import { transactionStore } from "../../core/journal/transactionStore";
import { enteringInJournal, leavingJournal } from "../../core/portfolio/entering/enteringInJournal";
import { currentEntries } from "../../core/portfolio/journal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { changeTogether } from "../../core/storage/changeTogether";
import { deriveEffectivePositions } from "../../core/valuation/effectivePositions";
import { account } from "../../testing/accounts";
import { installLocalStorage } from "../../testing/browserStorage";
import { buy, cash, sell } from "../../testing/entries";
import { currentHoldings } from "../../testing/holdings";
import { position } from "../../testing/positions";
import { addBoughtLine } from "./enterPurchase";

vi.mock(import("../../core/market/marketData"), async (importOriginal) => ({
  ...(await importOriginal()),
  fetchQuotes: async () => ({ quotes: {}, fxRates: { EUR: 1, timestamp: "" }, timestamp: "" }),
}));

beforeEach(() => {
  vi.useFakeTimers({ toFake: ["Date"] });
  installLocalStorage();
  portfolioStore.setState({
    hydrated: true,
    positions: [],
    accounts: ["pea-default", "cto"].map((id) => account(id)),
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

const held = () => deriveEffectivePositions(currentHoldings()).map(({ quantite }) => quantite);

/** Ten shares, bought now. */
async function buyLine() {
  const line = position({ compteId: "pea-default", createdAt: new Date().toISOString() });
  const { addPosition } = portfolioStore.getState();
  await addBoughtLine(line, addPosition, { isPaidIn: true });
}

const typed = (day: string) => ({ date: `${day}T23:59:39.000Z` });

// The universal day is another one than the user's: late in the evening of Tahiti, early in Paris.
test.each([
  ["Europe/Paris", "2026-06-10T22:20:00.000Z", "2026-06-11"],
  ["Pacific/Tahiti", "2026-06-11T06:00:00.000Z", "2026-06-10"],
])("a purchase counts on the day that it is in %s", async (zone, now, today) => {
  vi.stubEnv("TZ", zone);
  vi.setSystemTime(now);
  await transactionStore.getState().clearAll();
  await buyLine(); // typed before the journal begins
  await changeTogether(await enteringInJournal([cash("CASH_DEPOSIT", 100, typed(today))]));
  await buyLine();
  expect(held()).toEqual([20]);
  await changeTogether(await enteringInJournal([sell(20, 1200, typed(today))]));
  expect(held()).toEqual([]);
  await changeTogether(await enteringInJournal([buy(1, 60, typed(today))]));
  expect(held()).toEqual([1]);
});

test("a line is one with what a broker's file has brought under its ISIN", async () => {
  const isin = "FR0000120271";
  await transactionStore.getState().clearAll();
  portfolioStore.setState({ marketSymbols: { [isin]: "TTE.PA" } });
  await changeTogether(await enteringInJournal([buy(5, 250, { ticker: isin })]));
  await buyLine();
  expect(held()).toEqual([15]);
});

describe("a purchase that was added by mistake takes its line and its deposit along", () => {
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
    await changeTogether(await enteringInJournal([cash("CASH_DEPOSIT", 100)]));
    await buyLine();
    expect(held()).toEqual([10]);
    await correct();
    const entries = currentEntries();
    const cashEur = computeAccountCash(entries, "pea-default");
    expect({ shares: held(), cashEur }).toEqual(expected);
    expect(computeAccountCash(entries, "cto")).toBe(0);
  });
});
