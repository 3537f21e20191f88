import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";

// The stores follow other windows from their first day on: the page must be there before them.
vi.hoisted(() => {
  globalThis.window = new EventTarget() as never;
});

import { transactionStore } from "../core/journal/transactionStore";
import { enteringInJournal } from "../core/portfolio/enteringInJournal";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import type { Position } from "../core/portfolio/records";
import { changeTogether } from "../core/storage/changeTogether";
import type { StorageKey } from "../core/storage/keys";
import { DATA_KEYS } from "../core/storage/register";
import { storage } from "../core/storage/storage";
import { liabilitiesStore } from "../core/wealth/liabilitiesStore";
import { wealthStore } from "../core/wealth/wealthStore";
import { restoreBackup } from "../features/backup/restoreBackup";
import { recordVersements } from "../features/contributions/recordVersements";
import { moveMoney } from "../features/networth/moveMoney";
import { addBoughtLine } from "../features/positions/enterPurchase";
import { deleteBankAccount } from "../features/reconciliation/deleteBankAccount";
import { reconciliationStore } from "../features/reconciliation/reconciliationStore";
import { type FakeLocalStorage, installLocalStorage } from "../testing/browserStorage";
import { buy, cash, sell } from "../testing/entries";

const createdAt = "2025-01-01T00:00:00.000Z";
const account = (id: string, type: string) => ({
  ...{ id, type, label: id, currency: "EUR", liquidites: 0, apportsNets: 0, createdAt },
  ownerId: "moi",
});
const byHand = (ticker: string): Position => ({
  ...{ ticker, nom: "x", quantite: 1, prixRevient: 10, stopLoss: null, devise: "EUR" },
  ...{ type: "ACTION", compte: "CTO", compteId: "second", createdAt: "2025-06-01T10:00:00.000Z" },
});

/** A small household with something in every document that the operations touch. */
const HOUSEHOLD: Partial<Record<StorageKey, unknown>> = {
  settings: { autoUpdateAuLancement: false },
  portfolio: {
    positions: [byHand("OR.PA")],
    accounts: [account("pea-default", "pea"), account("second", "cto")],
    titulaires: ["moi", "lea"].map((id) => ({ id, nom: id, createdAt })),
    liquidites: { PEA: 0, CTO: 0 },
    apportsNets: { PEA: 0, CTO: 0 },
  },
  transactions: [
    cash("CASH_DEPOSIT", 100, { accountId: "second" }),
    buy(1, 50, { accountId: "second", id: "own" }),
  ],
  wealth_items: ["checking", "savings"].map((category) => ({
    ...{ id: category, label: category, category, value: 500, devise: "EUR" },
    ...{ createdAt, updatedAt: createdAt },
  })),
  liabilities: [
    {
      ...{ id: "loan", label: "Voiture", type: "auto", principal: 1200, annualRatePct: 0 },
      ...{ termMonths: 12, startDate: "2026-01-05", dayOfMonth: 5, devise: "EUR", createdAt },
      debitedFromAccountId: "checking",
    },
  ],
};

interface Operation {
  name: string;
  /** What must have happened before. */
  prepare?: () => Promise<unknown>;
  run: () => Promise<unknown>;
}

const portfolio = () => portfolioStore.getState();

/** Every operation that changes several documents; a new one is one more line. */
const OPERATIONS: Operation[] = [
  { name: "deleting an account", run: () => portfolio().deleteAccount("second", true) },
  { name: "purging an account", run: () => portfolio().purgeAccount("second") },
  { name: "a reset of everything", run: () => portfolio().resetPortfolio({ toutEffacer: true }) },
  { name: "entering the demonstration", run: () => portfolio().enterDemoMode() },
  {
    name: "leaving the demonstration",
    prepare: () => portfolio().enterDemoMode(),
    run: () => portfolio().exitDemoMode(),
  },
  {
    name: "a transfer from a reconciled account",
    prepare: () => reconciliationStore.getState().ensureMonth("checking", "2026-03"),
    run: () => {
      const [checking, savings] = ["checking", "savings"].map((id) =>
        wealthStore.getState().getWealthItem(id),
      );
      if (!checking || !savings) throw new Error("no accounts");
      return moveMoney(checking, savings, 50);
    },
  },
  {
    name: "an entry of a reconciled month",
    prepare: () => reconciliationStore.getState().ensureMonth("checking", "2026-03"),
    run: () => {
      const entry = { label: "Loyer", amount: -80 };
      return reconciliationStore.getState().addManualEntry("checking", "2026-03", entry);
    },
  },
  {
    name: "a position with its deposit and purchase",
    run: () => addBoughtLine({ ...byHand("OR.PA"), quantite: 4 }, portfolio().addPosition),
  },
  {
    name: "a first entry on shares that were kept by hand",
    run: async () => {
      const sale = sell(1, 20, { accountId: "second", ticker: "OR.PA", date: createdAt });
      await changeTogether(await enteringInJournal([sale]));
    },
  },
  {
    name: "an instalment paid into a line kept by hand and one of the journal",
    run: () => {
      const form = { montant: "100", prixPart: "10", date: "2026-03-05" };
      const lines = [byHand("OR.PA"), byHand("TTE.PA")];
      return recordVersements(
        lines.map((paid) => ({ line: paid, form })),
        { accountId: "second", instalment: { programmeId: "monthly", date: form.date } },
      );
    },
  },
  {
    name: "the form of an account",
    run: () =>
      portfolio().editAccount("second", { type: "av", ownerId: "lea", label: "x", taxRatePct: 9 }),
  },
  {
    name: "deleting a bank account, from which a loan is debited",
    prepare: () => reconciliationStore.getState().ensureMonth("checking", "2026-03"),
    run: () => deleteBankAccount("checking"),
  },
  {
    name: "restoring a backup",
    run: async () => {
      const pass = await storage.holdWrites();
      const documents = { portfolio: { positions: [] }, transactions: [], wealth_items: [] };
      const backup = { version: 3, exported: createdAt, scope: "portfolio", ...documents } as const;
      await restoreBackup(backup, pass).finally(pass.release);
    },
  },
];

let local: FakeLocalStorage;

const stored = () => DATA_KEYS.map((key) => [key, local.getItem(`kvn:${key}`)] as const);

/** As a reload does it: every store reads its document again. */
async function restart(): Promise<void> {
  for (const key of DATA_KEYS) {
    window.dispatchEvent(Object.assign(new Event("storage"), { key: `kvn:${key}` }));
  }
  const stores = [transactionStore, wealthStore, liabilitiesStore, reconciliationStore];
  for (const store of [portfolioStore, ...stores]) await store.getState().init();
}

async function startWith(documents: typeof HOUSEHOLD): Promise<void> {
  let lastId = 0;
  vi.spyOn(crypto, "randomUUID").mockImplementation(() => {
    lastId += 1;
    return `0-0-0-0-${lastId}`;
  });
  local.clear();
  for (const [key, document] of Object.entries(documents)) {
    local.setItem(`kvn:${key}`, JSON.stringify(document));
  }
  await restart();
}

beforeEach(() => {
  local = installLocalStorage();
  vi.useFakeTimers({ now: new Date("2026-03-05T10:00:00.000Z"), toFake: ["Date"] });
  for (const level of ["info", "warn", "error"] as const) {
    vi.spyOn(console, level).mockReturnValue();
  }
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe.each(OPERATIONS)("$name", ({ prepare, run }) => {
  async function begin() {
    await startWith(HOUSEHOLD);
    await prepare?.();
    return stored();
  }

  test("leaves no half at any moment at which the page could end", async () => {
    const before = await begin();
    const seen: ReturnType<typeof stored>[] = [];
    const { setItem, removeItem } = local;
    const look = () => queueMicrotask(() => seen.push(stored()));
    vi.spyOn(local, "setItem").mockImplementation((...args) => {
      setItem.apply(local, args);
      look();
    });
    vi.spyOn(local, "removeItem").mockImplementation((...args) => {
      removeItem.apply(local, args);
      look();
    });
    await run();
    const after = stored();
    expect(after).not.toEqual(before);
    for (const moment of seen) expect([before, after]).toContainEqual(moment);
  });

  test("changes nothing when any of its writes is refused", async () => {
    for (let refused = 1; ; refused += 1) {
      const before = await begin();
      const { setItem } = local;
      let writes = 0;
      const spy = vi.spyOn(local, "setItem").mockImplementation((...args) => {
        writes += 1;
        if (writes === refused) throw new Error("QuotaExceededError");
        setItem.apply(local, args);
      });
      await run().catch(() => {});
      spy.mockRestore();
      if (writes < refused) break; // every write has had its refusal
      expect(stored()).toEqual(before);
      const inMemory = [portfolio().positions, [...transactionStore.getState().transactions]];
      await restart();
      expect(inMemory).toEqual([
        portfolio().positions,
        [...transactionStore.getState().transactions],
      ]);
    }
  });
});
