/*
 * Checks the way into the demonstration and back on the real stores, over a browser storage made
 * anew for each test. Before each test the user owns one line, one journal entry and one savings
 * item, and the tests look for these again after the return. Failures are brought about by
 * refusing writes to a single key, and interruptions by putting the copy back by hand. The made-up
 * set holds 8 lines, which is how the tests tell it from the user's single one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { switchLanguage } from "../../../i18n/i18n";
import { installLocalStorage } from "../../../testing/browserStorage";
import { buy } from "../../../testing/entries";
import type { Account } from "../../accounts/records";
import { computeAccountCash, computeFifoState } from "../../journal/engine";
import { transactionStore } from "../../journal/transactionStore";
import { dialogStore } from "../../requests/dialogs";
import { storage } from "../../storage/storage";
import { liabilitiesStore } from "../../wealth/liabilitiesStore";
import { wealthStore } from "../../wealth/wealthStore";
import { portfolioStore } from "../portfolioStore";
import { DEMO_CASH, DEMO_TRANSACTIONS } from "./demoSet";

/**
 * Replaced before each test. The helpers below read the variable when they are called, so they see
 * the current storage.
 */
let local = installLocalStorage();
const OWN_LINE = { ticker: "MC.PA", nom: "LVMH", compte: "PEA", quantite: 1, prixRevient: 500 };

const portfolio = () => portfolioStore.getState();
const tickers = () => portfolio().positions.map((position) => position.ticker);
const entryIds = () => [...transactionStore.getState().transactions.keys()];
/**
 * A missing key and a stored null both give null here; isCopyKept looks at the raw text to tell
 * whether the key exists.
 */
const stored = (key: string) => JSON.parse(local.getItem(`kvn:${key}`) ?? "null");
const isCopyKept = () => local.getItem("kvn:pre_demo_backup") !== null;

beforeEach(async () => {
  local = installLocalStorage();
  for (const method of ["info", "warn", "error"] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  dialogStore.setState({ current: null, waiting: [] });
  await portfolio().init();
  // The stores outlive a single test, so a flag or error left by the previous one is cleared
  // before the user's data is set up.
  portfolioStore.setState({ isDemoMode: false, error: null });
  await portfolio().importPortfolio([
    { ...OWN_LINE, stopLoss: null, devise: "EUR", type: "ACTION", compte: "PEA" },
  ]);
  await transactionStore.getState().replaceAll([buy(1, 500, { id: "own", ticker: "MC.PA" })]);
  await wealthStore.getState().clearAll();
  const savings = { label: "Livret", category: "savings", value: 7, devise: "EUR" } as const;
  await wealthStore.getState().addWealthItem(savings);
  await liabilitiesStore.getState().clearAll();
});

afterEach(() => vi.restoreAllMocks());

test("the demonstration's figures fit each other", () => {
  expect(computeAccountCash(DEMO_TRANSACTIONS, "pea-default")).toBeCloseTo(DEMO_CASH.PEA, 2);
  expect(computeAccountCash(DEMO_TRANSACTIONS, "cto-default")).toBeCloseTo(DEMO_CASH.CTO, 2);
  const cameco = computeFifoState(DEMO_TRANSACTIONS, "cto-default", "CCJ");
  expect(cameco.totalQuantity).toBe(25);
  // The precision of 2 accepts a difference below 0.005.
  expect(cameco.cmpAvgCostLocal).toBeCloseTo(44.25, 2);
});

test("what is saved while the copy is made comes back too", async () => {
  // Held before the spy takes its place; otherwise the replacement would call itself.
  const load = storage.load;
  const late = buy(1, 20, { id: "late" });
  vi.spyOn(storage, "load").mockImplementation(async (key) => {
    const document = await load(key);
    const isCopied = key === "external_analyses"; // the last to be looked at
    // The first round gets a new entry after the journal was read, so its copy would lack it and
    // the round is given up. The second finds "late" in the journal, adds nothing and can go
    // through.
    if (isCopied && !entryIds().includes("late")) {
      await transactionStore.getState().addTransaction(late);
    }
    return document;
  });
  await portfolio().enterDemoMode();
  vi.mocked(storage.load).mockRestore();
  expect(tickers()).toHaveLength(8);
  await portfolio().exitDemoMode();
  expect(entryIds()).toEqual(["own", "late"]);
});

test("everything of the user's comes back, and what he did in the demonstration goes", async () => {
  // Written straight into storage. It has to be null during the demonstration and come back
  // unchanged afterwards.
  local.setItem("kvn:projection_scenarios", '[{"id":"mine"}]');
  const marketSymbols = { FR0000120271: "TTE.PA" };
  // Set in memory alone. It is still found in the stored portfolio at the end, because the copy is
  // taken from the state and not from the stored document.
  portfolioStore.setState({ marketSymbols });
  await portfolio().enterDemoMode();
  expect(tickers()).toHaveLength(8);
  expect(portfolio().accounts.map((account) => account.label)).toEqual([
    "PEA (démo)",
    "Compte-Titres (démo)",
  ]);
  expect(stored("projection_scenarios")).toBeNull();
  // The labels are texts made on entering, so a new language shows only once they are made again.
  await switchLanguage("en");
  portfolio().relocalizeDemoAccounts();
  expect(portfolio().accounts[1]?.label).toBe("Securities account (demo)");
  await switchLanguage("fr");

  await portfolio().exitDemoMode();
  expect(tickers()).toEqual(["MC.PA"]);
  expect(entryIds()).toEqual(["own"]);
  expect(wealthStore.getState().items.map((item) => item.label)).toEqual(["Livret"]);
  expect(stored("projection_scenarios")).toEqual([{ id: "mine" }]);
  expect(stored("portfolio")).toMatchObject({
    isDemoMode: false,
    positions: [{ ticker: "MC.PA" }],
    marketSymbols,
  });
  expect(isCopyKept()).toBe(false);
});

test("amounts that nobody had typed aren't taken for none afterwards", async () => {
  await portfolio().importPortfolio([]);
  const own = { label: "PEA", currency: "EUR", createdAt: "2020-01-01T00:00:00.000Z" };
  const accounts: Account[] = [
    { ...own, id: "pea-default", type: "pea", liquidites: 0, apportsNets: 0, ownerId: "moi" },
  ];
  // Zeros with no day beside them, as in an account where nothing was typed. The comparison takes
  // in the whole account, so a day or another value added on the way back would fail the test.
  portfolioStore.setState({ accounts, liquidites: { PEA: 0, CTO: 0 } });
  await portfolio().enterDemoMode();
  await portfolio().exitDemoMode();
  expect(portfolio().accounts).toEqual(accounts);
});

function refuseWriting(name: string) {
  // The real method is kept for the other keys, and called with the storage as its owner. Just the
  // named key fails, as if there were no room left.
  const { setItem } = local;
  return vi.spyOn(local, "setItem").mockImplementation((key, value) => {
    if (key === `kvn:${name}`) throw new Error("full");
    setItem.call(local, key, value);
  });
}

// Each row breaks the same change at a different document. What was written before the failure
// must be taken back too, the copy included.
test.each(["pre_demo_backup", "transactions", "portfolio"])(
  "without room for %s nothing is touched",
  async (name) => {
    refuseWriting(name);
    await portfolio().enterDemoMode();
    expect([portfolio().isDemoMode, tickers(), entryIds()]).toEqual([false, ["MC.PA"], ["own"]]);
    expect(dialogStore.getState().current?.title).toBe("Mode démo annulé");
    expect(isCopyKept()).toBe(false);
  },
);

test("a return that fails leaves the demonstration in place, says so, and can be tried again", async () => {
  await portfolio().enterDemoMode();
  // Refused after entering has succeeded, so that only the way back fails. The copy must survive
  // this, as the second attempt reads it.
  const refusal = refuseWriting("transactions");
  await portfolio().exitDemoMode();
  expect([portfolio().isDemoMode, tickers().length, isCopyKept()]).toEqual([true, 8, true]);
  expect(dialogStore.getState().current?.title).toBe("Restauration incomplète");
  refusal.mockRestore();
  // The demonstration is still on here, so the start takes the ordinary way out.
  await portfolio().bootExitDemoIfPersisted();
  expect([tickers(), entryIds(), isCopyKept()]).toEqual([["MC.PA"], ["own"], false]);
});

test("a return that was interrupted is finished at the next start", async () => {
  await portfolio().enterDemoMode();
  const copy = stored("pre_demo_backup");
  await portfolio().exitDemoMode();
  // With the journal emptied and the copy back in place while the demonstration is off, storage
  // looks like a return that stopped halfway. The start must then act on the copy alone.
  await transactionStore.getState().clearAll();
  await storage.save("pre_demo_backup", copy);
  await portfolio().bootExitDemoIfPersisted();
  expect([tickers(), entryIds(), isCopyKept()]).toEqual([["MC.PA"], ["own"], false]);
});

test("a damaged copy from before never replaces the portfolio, and isn't lost", async () => {
  // The transactions are an object where a list belongs, which makes the copy unreadable as a
  // whole.
  const damaged = '{"version":2,"positions":[],"transactions":{"a":1}}';
  local.setItem("kvn:pre_demo_backup", damaged);
  await portfolio().bootExitDemoIfPersisted();
  expect(tickers()).toEqual(["MC.PA"]);
  expect(entryIds()).toEqual(["own"]);
  expect(isCopyKept()).toBe(false);
  // The exact text is kept under another key, and the copy's own key is free again.
  expect(local.getItem("kvn:illisible:pre_demo_backup")).toBe(damaged);
});
