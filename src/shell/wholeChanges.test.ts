import { cpSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";

// The stores follow other windows from their first day on: the page must be there before them.
vi.hoisted(() => {
  globalThis.window = new EventTarget() as never;
});

import { createVault } from "../core/crypto/vaultKeys";
import { messageOf } from "../core/format/messageOf";
import { transactionStore } from "../core/journal/transactionStore";
import { enteringInJournal } from "../core/portfolio/entering/enteringInJournal";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { dialogStore } from "../core/requests/dialogs";
import { isAtRestEncrypted } from "../core/storage/atRest";
import { backend } from "../core/storage/backends";
import { changeTogether } from "../core/storage/changeTogether";
import type { StorageKey } from "../core/storage/keys";
import { VAULT_DATA_KEYS } from "../core/storage/register";
import { storage } from "../core/storage/storage";
import { isVaultUnlocked, setUnlockedVault, setVaultMeta } from "../core/storage/vaultHolders";
import { liabilitiesStore } from "../core/wealth/liabilitiesStore";
import { wealthStore } from "../core/wealth/wealthStore";
import { analysisStore } from "../features/ai/analysis/analysisStore";
import { restoreBackup } from "../features/backup/restoreBackup";
import { recordVersements } from "../features/contributions/recordVersements";
import type { AccountImport } from "../features/import/dialog/accountImport";
import { commitImport } from "../features/import/dialog/commitImport";
import { purgeWholeJournal } from "../features/journal/page/purge";
import { moveMoney } from "../features/networth/moveMoney";
import { addBoughtLine } from "../features/positions/enterPurchase";
import { deleteItem } from "../features/reconciliation/items";
import { reconciliationStore } from "../features/reconciliation/reconciliationStore";
import { switchVaultOff, switchVaultOn } from "../features/vault/vaultSwitch";
import { installLocalStorage, tellForeignChange } from "../testing/browserStorage";
import { installDesktop } from "../testing/desktop";
import { buy, cash, sell } from "../testing/entries";
import { clearNote, onNote, rememberNote } from "../testing/note";
import { position } from "../testing/positions";

const createdAt = "2025-01-01T00:00:00.000Z";
const account = (id: string, type: string) => ({
  id,
  type,
  label: id,
  currency: "EUR",
  liquidites: 0,
  apportsNets: 0,
  createdAt,
  ownerId: "moi",
});
const byHand = (ticker: string) =>
  position({
    ticker,
    quantite: 1,
    prixRevient: 10,
    compte: "CTO",
    compteId: "second",
    createdAt: "2025-06-01T10:00:00.000Z",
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
    id: category,
    label: category,
    category,
    value: 500,
    devise: "EUR",
    createdAt,
    updatedAt: createdAt,
  })),
  liabilities: [
    {
      id: "loan",
      label: "Voiture",
      type: "auto",
      principal: 1200,
      annualRatePct: 0,
      termMonths: 12,
      startDate: "2026-01-05",
      dayOfMonth: 5,
      devise: "EUR",
      createdAt,
      debitedFromAccountId: "checking",
    },
  ],
};

interface Operation {
  name: string;
  /** Nothing may stand in its way on a device that is full. */
  makesRoom?: true;
  /** What must have happened before. */
  prepare?: () => Promise<unknown>;
  run: () => Promise<unknown>;
}

const portfolio = () => portfolioStore.getState();

/** What an account gets of a broker's file. */
const ofFile = (
  accountId: string,
  { entries = [], snapshot = [] }: Partial<AccountImport>,
): AccountImport => ({
  accountId,
  kind: snapshot.length > 0 ? "positions_snapshot" : "transactions",
  broker: { brokerId: "generic", brokerDisplayName: "" },
  entries,
  unread: { rows: [], read: new Set() },
  heldAlready: [],
  snapshot,
});

/** Every operation that changes several documents; a new one is one more line. */
const OPERATIONS: Operation[] = [
  {
    makesRoom: true,
    name: "deleting an account",
    run: () => portfolio().deleteAccount("second", true),
  },
  { makesRoom: true, name: "purging an account", run: () => portfolio().purgeAccount("second") },
  {
    name: "purging the whole journal",
    makesRoom: true,
    run: () => {
      const answer = dialogStore.subscribe(({ current, _resolveConfirm }) => {
        if (current) _resolveConfirm(current.id, true);
      });
      return purgeWholeJournal().finally(answer);
    },
  },
  { name: "a reset of everything", run: () => portfolio().resetPortfolio({ toutEffacer: true }) },
  { name: "clearing the analyses", run: () => analysisStore.getState().clearAnalyses() },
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
    run: () =>
      addBoughtLine({ ...byHand("OR.PA"), quantite: 4 }, portfolio().addPosition, {
        isPaidIn: true,
      }),
  },
  {
    name: "a first entry on typed shares",
    run: async () => {
      const sold = { id: "sale", accountId: "second", ticker: "OR.PA", date: createdAt };
      const sale = sell(1, 20, sold);
      await changeTogether(await enteringInJournal([sale]));
    },
  },
  {
    name: "an instalment paid into a line beside the journal and one of it",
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
    run: () => deleteItem("checking"),
  },
  {
    name: "a file of two accounts",
    run: () => {
      const parts = ["second", "pea-default"].map((accountId) => {
        const row = buy(2, 90, { accountId, id: accountId, date: createdAt });
        return ofFile(accountId, { entries: [{ ...row, source: "broker_import" }] });
      });
      return commitImport(parts, () => ({ typed: "typed", figures: "included" }));
    },
  },
  {
    name: "a list of positions with the money that paid for them",
    run: () => {
      const listed = { ...byHand("AIR.PA"), quantite: 5 };
      const list = ofFile("second", { snapshot: [{ given: listed, line: listed }] });
      const choices = { typed: "typed", figures: "included", cash: "20", paidIn: "80" } as const;
      return commitImport([list], () => choices);
    },
  },
  {
    name: "restoring a backup",
    run: async () => {
      const pass = await storage.holdWrites();
      const portfolio = { ...(HOUSEHOLD.portfolio as object), positions: [] };
      const documents = { portfolio, transactions: [], wealth_items: [] };
      const backup = { version: 3, exported: createdAt, scope: "portfolio", ...documents } as const;
      await restoreBackup(backup, pass).finally(pass.release);
      onWrite = () => {};
      await restart(); // as the page then does
    },
  },
];

/** Where the documents lie: every write there can be the last one, or be refused. */
interface Place {
  name: string;
  /** Prepares it, without any document. */
  open: () => void;
  /** With the vault on from the beginning. */
  hasVault?: true;
  /** How many more characters there is room for; no end of it when left out. */
  room?: number;
  /** What it raises when it is full. */
  refusal: () => Error;
  /** What is stored now, for a start that comes later. */
  remember: () => () => void;
  /** Whether a refusal that began with one write still holds for another one. */
  isRefused: (write: number, first: number) => boolean;
}

let onWrite: () => unknown = () => {};
let local = installLocalStorage();
let folder = "";
const folders: string[] = [];

function makeFolder(): string {
  const made = mkdtempSync(join(tmpdir(), "documents-"));
  folders.push(made);
  return made;
}

vi.mock(import("node:fs/promises"), async (importOriginal) => {
  const files = await importOriginal();
  const watched =
    <Args extends unknown[], Result>(write: (...args: Args) => Promise<Result>) =>
    async (...args: Args) => {
      await onWrite();
      return write(...args);
    };
  const open = async (...args: Parameters<typeof files.open>) => {
    const handle = await files.open(...args);
    return Object.assign(handle, { sync: async () => {} }); // no power cut here
  };
  const { rename, rm } = files;
  return { ...files, open: watched(open), rename: watched(rename), rm: watched(rm) } as never;
});

vi.mock("../core/storage/note", () => import("../testing/note"));

// The real derivation, without the many rounds that make each guess cost a tenth of a second.
vi.mock("../core/crypto/platformCrypto", async (importOriginal) => {
  const real = await importOriginal<typeof import("../core/crypto/platformCrypto")>();
  return {
    ...real,
    deriveKey: (password: string, salt: Uint8Array<ArrayBuffer>) =>
      real.deriveKey(password, salt, 1),
  };
});

const { meta, vault } = await createVault("1234");

const BROWSER: Place = {
  name: "in the browser",
  open: () => {
    local.onWrite = () => onWrite();
  },
  refusal: () => new DOMException("", "QuotaExceededError"),
  remember: () => {
    const stores = [local.remember(), rememberNote()];
    return () => stores.forEach((startAgain) => void startAgain());
  },
  // There is always room for what was there before.
  isRefused: (write, first) => write === first,
};

const PLACES: Place[] = [
  BROWSER,
  { ...BROWSER, name: "in a browser that is nearly full", room: 300 },
  {
    ...BROWSER,
    name: "in a browser whose disk is full",
    open: () => {
      onNote.call = () => onWrite();
    },
    refusal: () => new Error("Le disque est plein"),
    isRefused: (write, first) => write >= first,
  },
  {
    ...BROWSER,
    name: "in the browser's vault",
    hasVault: true,
    open: () => {
      local.putDocument("vault", meta);
      setVaultMeta(meta);
      setUnlockedVault(vault);
      BROWSER.open();
    },
  },
  {
    name: "on the desktop",
    open: () => {
      folder = makeFolder();
      installDesktop(folder);
    },
    refusal: () => Object.assign(new Error("ENOSPC: no space left on device"), { code: "ENOSPC" }),
    remember: () => {
      const copy = makeFolder();
      cpSync(folder, copy, { recursive: true });
      return () => installDesktop(copy);
    },
    // The page asks again when the relay refuses.
    isRefused: (write, first) => write >= first,
  },
];

const stored = () =>
  Promise.all(VAULT_DATA_KEYS.map(async (key) => [key, await storage.load(key)]));
const inMemory = () => [
  portfolio().positions,
  portfolio().accounts,
  [...transactionStore.getState().transactions],
  wealthStore.getState().items,
];

/** As a reload does it: every store reads its document again. */
async function restart(): Promise<void> {
  for (const key of VAULT_DATA_KEYS) tellForeignChange(key);
  const stores = [transactionStore, wealthStore, liabilitiesStore, reconciliationStore];
  for (const store of [portfolioStore, ...stores]) await store.getState().init();
  await stored(); // behind the loads that the events began
}

beforeEach(() => {
  local = installLocalStorage();
  vi.useFakeTimers({ now: new Date("2026-03-05T10:00:00.000Z"), toFake: ["Date"] });
  vi.stubGlobal("setTimeout", setImmediate); // nobody waits before asking again
  for (const level of ["info", "warn", "error"] as const) {
    vi.spyOn(console, level).mockReturnValue();
  }
});

afterEach(() => {
  onWrite = () => {};
  onNote.call = () => {};
  setVaultMeta(null);
  setUnlockedVault(null);
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  for (const made of folders.splice(0)) rmSync(made, { recursive: true });
});

// Each test starts again dozens of times.
describe.each(PLACES)("$name", { timeout: 30_000 }, (place) => {
  const { open, hasVault = false, room, refusal, remember, isRefused } = place;

  async function begin({ prepare }: Pick<Operation, "prepare">) {
    let lastId = 0;
    vi.spyOn(crypto, "randomUUID").mockImplementation(() => {
      lastId += 1;
      return `0-0-0-0-${lastId}`;
    });
    onWrite = () => {};
    setVaultMeta(null);
    setUnlockedVault(null);
    local.clear();
    local.room = Number.POSITIVE_INFINITY;
    clearNote();
    open();
    await storage.change(
      VAULT_DATA_KEYS,
      () => new Map(Object.entries(HOUSEHOLD)) as never,
      () => {},
    );
    await restart();
    await prepare?.();
    await storage.follow();
    if (room !== undefined) local.room = local.used + room;
    return stored();
  }

  test.each(OPERATIONS)("$name is done or not when a restart ends it", async (operation) => {
    const before = await begin(operation);
    const starts: (() => void)[] = [];
    onWrite = () => starts.push(remember());
    const told = await operation.run().then(() => "", messageOf);
    onWrite = () => {};
    const after = await stored();
    if (room === undefined || operation.makesRoom) expect(after).not.toEqual(before);
    else expect(told).toMatch(/^$|plein/);
    for (const start of starts) {
      start();
      expect([before, after]).toContainEqual(await stored());
    }
  });

  test.each(OPERATIONS)("$name is done or not when a write is refused", async (operation) => {
    await begin(operation);
    await operation.run().catch(() => {}); // without room for it
    const after = await stored();
    for (let first = 1; ; first += 1) {
      const before = await begin(operation);
      let writes = 0;
      onWrite = () => {
        writes += 1;
        if (isRefused(writes, first)) throw refusal();
      };
      const told = await operation.run().then(() => "", messageOf);
      onWrite = () => {};
      expect(told).toMatch(/^$|plein/);
      expect([before, after]).toContainEqual(await stored());
      const remembered = inMemory();
      await restart();
      expect(remembered).toEqual(inMemory());
      if (writes < first) break; // every write has had its refusal
    }
  });

  test.each(hasVault ? ["off"] : ["on", "off"])(
    "switching the vault %s seals all documents or none, whenever it ends or is refused",
    async (direction) => {
      const turn = { on: () => switchVaultOn("1234"), off: switchVaultOff }[direction as "on"];
      const beginsOff = direction === "off" && !hasVault;
      const before = beginsOff ? { prepare: () => switchVaultOn("1234") } : {};
      await begin(before);
      const starts: (() => void)[] = [];
      onWrite = () => starts.push(remember());
      const told = await turn().then(() => "", messageOf);
      onWrite = () => {};
      expect(told).toMatch(direction === "on" && room !== undefined ? /plein/ : /^$/);
      const isOn = direction === "on" && !told;
      expect(await isAllSealed()).toBe(isOn);
      const items = VAULT_DATA_KEYS.map((key) => local.getItem(`kvn:${key}`));
      if (isOn) expect(items.filter((item) => item && !isAtRestEncrypted(item))).toEqual([]);
      for (const start of starts) {
        start();
        await isAllSealed();
      }
      for (let [first, writes] = [1, 1]; writes >= first; first += 1) {
        writes = 0;
        await begin(before);
        onWrite = () => {
          writes += 1;
          if (isRefused(writes, first)) throw refusal();
        };
        const isDone = await turn().then(
          () => true,
          () => false,
        );
        onWrite = () => {};
        expect(await isAllSealed()).toBe((direction === "on") === isDone);
        expect(isVaultUnlocked()).toBe((direction === "on") === isDone);
      }
    },
  );
});

/** Raises when only some documents are sealed, or without the header that opens them. */
async function isAllSealed(): Promise<boolean> {
  const header = await storage.load("vault");
  const texts = await Promise.all(VAULT_DATA_KEYS.map(backend().read));
  const forms = new Set(texts.filter((text) => text !== null).map(isAtRestEncrypted));
  expect([...forms]).toEqual([header !== null]);
  return header !== null;
}
