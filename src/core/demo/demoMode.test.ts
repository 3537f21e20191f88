/*
 * Plays entry into the demonstration, the way out and the recovery at start-up through the
 * application's stores, over a local storage installed anew for each test. Each test begins with
 * one position, one journal entry and one savings item that belong to the user, then checks that
 * exactly those come back. Failures are produced by making single storage calls fail or do
 * nothing. The stores outlive the tests, so the setup resets by hand whatever a test may have left
 * in them.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { switchLanguage } from "../../i18n/i18n";
import { installLocalStorage } from "../../testing/browserStorage";
import { buy } from "../../testing/entries";
import { computeAccountCash, computeFifoState } from "../journal/engine";
import { transactionStore } from "../journal/transactionStore";
import { portfolioStore } from "../portfolio/portfolioStore";
import { dialogStore } from "../requests/dialogs";
import { keeperOf } from "../storage/keepers";
import { storage } from "../storage/storage";
import { wealthStore } from "../wealth/wealthStore";
import { DEMO_CASH, DEMO_TRANSACTIONS } from "./demoSet";

/**
 * Reassigned before each test; the helpers below read the variable at call time and so see the
 * current storage.
 */
let local = installLocalStorage();
const OWN_LINE = { ticker: "MC.PA", nom: "LVMH", compte: "PEA", quantite: 1, prixRevient: 500 };

const portfolio = () => portfolioStore.getState();
const tickers = () => portfolio().positions.map((position) => position.ticker);
const entryIds = () => [...transactionStore.getState().transactions.keys()];
/**
 * A missing document reads as null instead of making the parser fail.
 */
const stored = (key: string) => JSON.parse(local.getItem(`kvn:${key}`) ?? "null");
const isCopyKept = () => local.getItem("kvn:pre_demo_backup") !== null;

beforeEach(async () => {
  local = installLocalStorage();
  for (const method of ["info", "warn", "error"] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  // Several tests read the title of the current dialog, which must not be one left by an earlier
  // test.
  dialogStore.setState({ current: null, waiting: [] });
  await portfolio().init();
  portfolioStore.setState({ isDemoMode: false, error: null });
  await portfolio().importPortfolio([
    { ...OWN_LINE, stopLoss: null, devise: "EUR", type: "ACTION", compte: "PEA" },
  ]);
  // The id "own" is how the tests tell the user's entry from those of the demonstration.
  await transactionStore.getState().replaceAll([buy(1, 500, { id: "own", ticker: "MC.PA" })]);
  await wealthStore.getState().clearAll();
  const savings = { label: "Livret", category: "savings", value: 7, devise: "EUR" } as const;
  await wealthStore.getState().addWealthItem(savings);
  await keeperOf("liabilities")?.clearAll();
});

afterEach(() => vi.restoreAllMocks());

test("the demonstration's figures fit each other", () => {
  // The cash shown has to follow from the journal to within half a cent, since both are written
  // out separately in the set.
  expect(computeAccountCash(DEMO_TRANSACTIONS, "pea-default")).toBeCloseTo(DEMO_CASH.PEA, 2);
  expect(computeAccountCash(DEMO_TRANSACTIONS, "cto-default")).toBeCloseTo(DEMO_CASH.CTO, 2);
  const cameco = computeFifoState(DEMO_TRANSACTIONS, "cto-default", "CCJ");
  expect(cameco.totalQuantity).toBe(25);
  expect(cameco.cmpAvgCostLocal).toBeCloseTo(44.25, 2);
});

test("everything of the user's comes back, and what he did in the demonstration goes", async () => {
  // Written straight to storage, so the entry has to load this document itself before it can copy
  // and empty it.
  local.setItem("kvn:projection_scenarios", '[{"id":"mine"}]');
  const marketSymbols = { FR0000120271: "TTE.PA" };
  portfolioStore.setState({ marketSymbols });
  await portfolio().enterDemoMode();
  expect(tickers()).toHaveLength(8);
  expect(portfolio().accounts.map((account) => account.label)).toEqual([
    "PEA (démo)",
    "Compte-Titres (démo)",
  ]);
  expect(stored("projection_scenarios")).toEqual([]);
  await switchLanguage("en");
  // Labels are computed when the accounts are put in place, so a change of language doesn't reach
  // them without this call.
  portfolio().relocalizeDemoAccounts();
  expect(portfolio().accounts[1]?.label).toBe("Securities account (demo)");
  // The other tests compare French titles.
  await switchLanguage("fr");

  await portfolio().exitDemoMode();
  expect(tickers()).toEqual(["MC.PA"]);
  expect(entryIds()).toEqual(["own"]);
  expect(wealthStore.getState().items.map((item) => item.label)).toEqual(["Livret"]);
  expect(stored("projection_scenarios")).toEqual([{ id: "mine" }]);
  // Checks the written document too: a return made in memory alone would be lost at the next
  // start.
  expect(stored("portfolio")).toMatchObject({
    isDemoMode: false,
    positions: [{ ticker: "MC.PA" }],
    marketSymbols,
  });
  expect(isCopyKept()).toBe(false);
});

test("without room for the copy nothing is touched", async () => {
  // Taken before the spy goes in, so that the other keys still reach the real function without
  // calling the spy again.
  const save = storage.save;
  vi.spyOn(storage, "save").mockImplementation((key, value) =>
    key === "pre_demo_backup" ? Promise.reject(new Error("full")) : save(key, value),
  );
  await portfolio().enterDemoMode();
  expect([portfolio().isDemoMode, tickers(), entryIds()]).toEqual([false, ["MC.PA"], ["own"]]);
  expect(dialogStore.getState().current?.title).toBe("Mode démo annulé");
  expect(isCopyKept()).toBe(false);
});

describe("after a return that failed in part", () => {
  // Runs after the outer setup, so the demonstration is entered from the user's data.
  beforeEach(async () => {
    await portfolio().enterDemoMode();
    const save = storage.save;
    const spy = vi
      .spyOn(storage, "save")
      .mockImplementation((key, value) =>
        key === "transactions" ? Promise.reject(new Error("busy")) : save(key, value),
      );
    await portfolio().exitDemoMode();
    // Only the first return is meant to fail; the tests below need the journal to be writable
    // again.
    spy.mockRestore();
  });

  test("the copy stays and says what remains", () => {
    expect(portfolio().isDemoMode).toBe(false);
    expect(dialogStore.getState().current?.title).toBe("Restauration incomplète");
    expect(stored("pre_demo_backup").remainingSteps).toEqual(["transactions"]);
  });

  test("the next start brings back that part alone", async () => {
    // Stands for work done after the failed return: the portfolio was already given back, so
    // finishing must not bring MC.PA back over it.
    await portfolio().importPortfolio([]);
    await portfolio().bootExitDemoIfPersisted();
    expect(tickers()).toEqual([]);
    expect(entryIds()).toEqual(["own"]);
    expect(isCopyKept()).toBe(false);
  });

  test("a new demonstration first finishes the return, then keeps that state aside", async () => {
    await portfolio().enterDemoMode();
    // Had the copy been taken before the return was finished, it would hold the demonstration's
    // entries and the user's own would be lost.
    expect(stored("pre_demo_backup").transactions).toMatchObject([{ id: "own" }]);
    await portfolio().exitDemoMode();
    expect(entryIds()).toEqual(["own"]);
  });
});

test("a start in the middle of an entry gives everything back", async () => {
  await portfolio().enterDemoMode();
  // The state of a run that stopped halfway: the copy exists and the documents are replaced, but
  // the flag says there is no demonstration.
  portfolioStore.setState({ isDemoMode: false }); // the document was not written yet
  await portfolio().bootExitDemoIfPersisted();
  expect([tickers(), entryIds()]).toEqual([["MC.PA"], ["own"]]);
});

test("a copy that can't be deleted is never restored over later work", async () => {
  await portfolio().enterDemoMode();
  // The deletion claims to succeed and removes nothing, so the used copy is still there at the
  // next start.
  vi.spyOn(storage, "clear").mockResolvedValue();
  await portfolio().exitDemoMode();
  expect(isCopyKept()).toBe(true);
  await portfolio().importPortfolio([]);
  await portfolio().bootExitDemoIfPersisted();
  // Replaying the copy would bring back MC.PA, although the portfolio was emptied since.
  expect(tickers()).toEqual([]);
});
