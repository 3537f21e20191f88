import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { entriesOf } from "../../core/journal/engine";
import { transactionStore } from "../../core/journal/transactionStore";
import { enteringInJournal } from "../../core/portfolio/enteringInJournal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { changeTogether } from "../../core/storage/changeTogether";
import { deriveEffectivePositions } from "../../core/valuation/effectivePositions";
import { installLocalStorage } from "../../testing/browserStorage";
import { buy, cash, sell } from "../../testing/entries";
import { position } from "../../testing/positions";
import { addBoughtLine } from "./enterPurchase";

vi.mock(import("../../core/market/marketData"), async (importOriginal) => ({
  ...(await importOriginal()),
  fetchQuotes: async () => ({ quotes: {}, fxRates: { EUR: 1, timestamp: "" }, timestamp: "" }),
}));

beforeEach(() => {
  vi.useFakeTimers({ toFake: ["Date"] });
  installLocalStorage();
  portfolioStore.setState({ hydrated: true, positions: [], accounts: [] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

const held = () =>
  deriveEffectivePositions(
    portfolioStore.getState().positions,
    entriesOf(transactionStore.getState().transactions),
    [],
  ).map(({ quantite }) => quantite);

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
  await buyLine(); // kept by hand until the journal begins
  await changeTogether(await enteringInJournal([cash("CASH_DEPOSIT", 100, typed(today))]));
  await buyLine();
  expect(held()).toEqual([20]);
  await changeTogether(await enteringInJournal([sell(20, 1200, typed(today))]));
  expect(held()).toEqual([]);
  await changeTogether(await enteringInJournal([buy(1, 60, typed(today))]));
  expect(held()).toEqual([1]);
});

test("a line takes the name by which a broker's file has brought its security", async () => {
  const isin = "FR0000120271";
  await transactionStore.getState().clearAll();
  portfolioStore.setState({ marketSymbols: { [isin]: "TTE.PA" } });
  await changeTogether(await enteringInJournal([buy(5, 250, { ticker: isin })]));
  await buyLine();
  expect(held()).toEqual([15]);
  expect(portfolioStore.getState().positions).toMatchObject([{ ticker: isin }]);
});
