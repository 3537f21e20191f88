/*
 * Checks backups piece by piece against a fake localStorage: how they are built, read, refused,
 * summarized and restored, and what a restore would take away. Most tests store documents, pass a
 * backup through the functions concerned, and load the documents again. Unlike the storage, which
 * is new for each test, the vault holders and the portfolio store are module state that all tests
 * share and that has to be reset after each one.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { encryptBackup } from "../../core/crypto/pinContainer";
import { createVault } from "../../core/crypto/vaultKeys";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { storage } from "../../core/storage/storage";
import { setUnlockedVault, setVaultMeta } from "../../core/storage/vaultHolders";
import { type FakeLocalStorage, installLocalStorage } from "../../testing/browserStorage";
import { buy, cash } from "../../testing/entries";
import { type BackupFile, buildBackup, validateBackup } from "./backupFile";
import { countDeepAnalyses, getImportTargetImpact, summarizeBackup } from "./backupSummary";
import {
  backupFileName,
  detectBackupFileKind,
  readBackupFile,
  readEncryptedTransferFile,
} from "./backupTransport";
import { lostHere } from "./lostHere";
import { restoreBackup } from "./restoreBackup";
import { exportSnapshot } from "./transfer/qr/compactSnapshot";

let local: FakeLocalStorage;

beforeEach(() => {
  local = installLocalStorage();
  // Keeps expected failures out of the test output; `restoreAllMocks` gives the real function
  // back.
  vi.spyOn(console, "error").mockImplementation(() => {});
});

afterEach(() => {
  // A vault left open would carry over to the next test and change how its documents are written.
  setVaultMeta(null);
  setUnlockedVault(null);
  portfolioStore.setState({ isDemoMode: false });
  vi.restoreAllMocks();
});

/**
 * A string goes in as it is, so that a test can also supply text that isn't valid JSON.
 */
const fileOf = (content: unknown) =>
  new Blob([typeof content === "string" ? content : JSON.stringify(content)]);

const backupOf = (documents: Partial<BackupFile>): BackupFile => ({
  version: 3,
  exported: "2026-05-09T22:30:00.000Z",
  appVersion: "4.3.0",
  scope: "full",
  ...documents,
});

/**
 * Restores under a pass that holds other writes back. The pass is released even when the restore
 * raises, because the tests of failures go on using the storage afterwards.
 */
async function restore(backup: Parameters<typeof restoreBackup>[0]) {
  const pass = await storage.holdWrites();
  try {
    return await restoreBackup(backup, pass);
  } finally {
    pass.release();
  }
}

test("a backup brings back what was stored, on a device of its own keys", async () => {
  await storage.save("portfolio", { positions: [{ ticker: "TTE.PA" }] });
  await storage.save("settings", {
    langue: "en",
    apiKeys: { groq: "secret" },
    apiKeyAnthropic: "k",
  });
  const backup = await buildBackup("full");
  // Searches the whole text, so a key is found at any depth, by its value or by its name.
  expect(JSON.stringify(backup)).not.toMatch(/secret|apiKey/);
  expect(backup).toMatchObject({ history: null, transactions: null }); // never stored

  // From here on the storage plays another device, with a key and a journal of its own.
  local.clear();
  await storage.save("settings", { langue: "fr", apiKeys: { groq: "own" } });
  await storage.save("transactions", ["own"]);
  const read = await readBackupFile(fileOf(backup));
  // The portfolio and the settings count as restored. The journal, which is null in the backup, is
  // emptied below without being counted.
  expect(await restore(read)).toEqual({ sectionsRestored: 2 });
  expect(await storage.load("portfolio")).toEqual({ positions: [{ ticker: "TTE.PA" }] });
  // The language comes from the backup, while the key remains the one that this device had.
  expect(await storage.load("settings")).toEqual({ langue: "en", apiKeys: { groq: "own" } });
  expect(await storage.load("transactions")).toBeNull();
});

test.each([
  { name: "version 2", file: { version: 2, positions: [] } },
  { name: "version 3", file: { version: 3, exported: "x", scope: "full", portfolio: {} } },
])(
  "an older file of $name had no journal, assets, loans or months that it doesn't name",
  async ({ file }) => {
    // These go even though the file doesn't name them. If they stayed, this device's journal would
    // be joined to the portfolio of another.
    const household = ["transactions", "wealth_items", "liabilities"] as const;
    // Nothing in the file speaks of these and the portfolio doesn't depend on them, so they stay.
    const others = ["pepites", "projection_scenarios"] as const;
    for (const key of [...household, ...others]) await storage.save(key, ["own"]);
    await storage.save("reconciliation", { months: ["own"] });
    await restore(validateBackup(file));
    for (const key of [...household, "reconciliation"] as const) {
      // Compared together with its key, so that a failure says which document it was.
      expect([key, await storage.load(key)]).toEqual([key, null]);
    }
    for (const key of others) expect([key, await storage.load(key)]).toEqual([key, ["own"]]);
  },
);

test("what a file says of keys, the local model server and the tax notice never counts", async () => {
  const settings = {
    langue: "en",
    apiKeys: { groq: "theirs" },
    ollamaUrl: "http://elsewhere.example",
    fiscalDisclaimerAck: true,
  };
  await restore(backupOf({ settings }));
  // Of the four settings only the language gets through; the address, the keys and the
  // acknowledgement are dropped.
  expect(await storage.load("settings")).toEqual({ langue: "en" });
  // Settings that aren't an object are passed over, and those already stored remain.
  await restore(backupOf({ settings: "abc" }));
  expect(await storage.load("settings")).toEqual({ langue: "en" });
});

test("a file of version 2 replaces the portfolio and fills in missing settings alone", async () => {
  await storage.save("settings", { themeMode: "white" });
  const settings = { themeMode: "dark", langue: "en" };
  const backup = validateBackup({ version: 2, positions: [1], liquidites: { PEA: 10 }, settings });
  expect(await restore(backup)).toEqual({ sectionsRestored: 2 });
  expect(await storage.load("portfolio")).toEqual({ positions: [1], liquidites: { PEA: 10 } });
  // `themeMode` was already set here and stays white; `langue` was missing and is taken from the
  // file.
  expect(await storage.load("settings")).toEqual({ themeMode: "white", langue: "en" });
});

test("made-up data of the demonstration never replace real ones", async () => {
  portfolioStore.setState({ isDemoMode: true });
  const backup = await buildBackup("portfolio");
  // The mark is set when the backup is built, so leaving the demonstration before the restore
  // doesn't remove it.
  portfolioStore.setState({ isDemoMode: false });
  await expect(restore(backup)).rejects.toThrow("MODE DÉMO");
});

test("a restore that can't be finished leaves every document as it was", async () => {
  await storage.save("portfolio", { rank: 1 });
  // Kept before the spy is put in place; calling `local.setItem` from inside the replacement would
  // call the replacement again.
  const { setItem } = local;
  vi.spyOn(local, "setItem").mockImplementation((name, value) => {
    // One document of three can't be written, so whatever went in before it has to be undone.
    if (name === "kvn:liabilities") throw new Error("plein");
    setItem.call(local, name, value);
  });
  const backup = backupOf({ portfolio: { rank: 2 }, transactions: ["new"], liabilities: ["new"] });
  await expect(restore(backup)).rejects.toThrow("plein");
  expect(await storage.load("portfolio")).toEqual({ rank: 1 });
  // There was no journal before, so undoing means removing the new one, not putting an old one
  // back.
  expect(await storage.load("transactions")).toBeNull();
});

test("a lock in the middle doesn't stop a restore half-way", async () => {
  const { meta, vault } = await createVault("1234");
  local.putDocument("vault", meta);
  setVaultMeta(meta);
  setUnlockedVault(vault);
  const pass = await storage.holdWrites();
  // Locks before every single write, the first included. The restore therefore can't rely on the
  // vault holder for its key once it has begun to save.
  const save = (...args: Parameters<typeof pass.save>) => {
    setUnlockedVault(null);
    return pass.save(...args);
  };
  await restoreBackup(backupOf({ portfolio: { rank: 2 }, transactions: ["new"] }), {
    ...pass,
    save,
  });
  pass.release();
  // Unlocked again only so that the test can read what was written.
  setUnlockedVault(vault);
  expect(await storage.load("transactions")).toEqual(["new"]);
  // Looks at the raw text: the portfolio must have been written encrypted, not in clear because
  // the vault was locked.
  expect(local.getItem("kvn:portfolio")).toMatch(/^kvnv1:/);
});

describe("a file is refused with its reason", () => {
  // "toString" exists on every object, so a scope looked up without regard to inheritance would
  // let it through. The version "3" is refused because it is a string, and 12 because it is valid
  // JSON but no object.
  test.each([
    ["{", "n'est pas du JSON valide"],
    ["12", "doit être un objet JSON"],
    [{ version: 2 }, '"positions" manquant'],
    [{ version: 3, scope: "full" }, '"exported" manquant'],
    [{ version: 3, exported: "x", scope: "toString" }, '"scope" invalide : "toString"'],
    [{ version: "3" }, 'non supportée : "3"'],
    [{ version: 4 }, 'non supportée : "4"'],
  ])("%j", async (content, reason) => {
    await expect(readBackupFile(fileOf(content))).rejects.toThrow(reason);
    // The same content that raises on reading is only reported as no backup here, so the kind of a
    // file can be asked without catching errors.
    expect(await detectBackupFileKind(fileOf(content))).toEqual({ kind: "not-backup" });
  });

  test("an encrypted one as a clear one", async () => {
    const sealed = fileOf(await encryptBackup(JSON.stringify(backupOf({})), "012345"));
    expect(await detectBackupFileKind(sealed)).toEqual({ kind: "encrypted" });
    expect(await readEncryptedTransferFile(sealed, "012345")).toEqual(backupOf({}));
    await expect(readEncryptedTransferFile(sealed, "012346")).rejects.toThrow("PIN incorrect");
    await expect(readEncryptedTransferFile(fileOf(backupOf({})), "1")).rejects.toThrow("en clair");
    // The right PIN isn't enough: the content goes through the version check after it is
    // decrypted.
    const newer = fileOf(await encryptBackup('{"version":4}', "012345"));
    await expect(readEncryptedTransferFile(newer, "012345")).rejects.toThrow('supportée : "4"');
  });
});

test("files are named by the user's own day and hour", () => {
  // Months count from 0, so 4 is May, and the time is local. Two hours ahead of UTC it is still
  // 22:30 on the 9th there, and a name made from the UTC date would show the wrong day.
  const justAfterMidnight = new Date(2026, 4, 10, 0, 30);
  expect(backupFileName("kvn-full", justAfterMidnight)).toBe("kvn-full-2026-05-10_00h30.kvnbackup");
});

const account = (id: string) => ({ id, type: "cto", label: id, liquidites: 40 });
const line = (ticker: string) => ({ ticker, quantite: 1, prixRevient: 10, devise: "EUR" });

test("the summary counts what the user knows", () => {
  // Only PEA and CTO are added up, 100 and 50; the 9 under another name is left out of the 150.
  const liquidites = { PEA: 100, CTO: 50, autre: 9 };
  const legacy = summarizeBackup({ version: 2, positions: [line("A")], liquidites });
  expect(legacy).toMatchObject({ scope: "legacy-v2", positions: 1, liquidites: 150 });
  const backup = backupOf({
    portfolio: {
      positions: [line("A")],
      accounts: [account("a"), account("b"), { ...account("old"), archivedAt: "2025-01-01" }],
    },
    transactions: [cash("CASH_DEPOSIT", 700, { accountId: "b" }), buy(2, 20), "damaged"],
    wealth_items: ["house", "savings"],
    liabilities: ["loan"],
    usage: [],
  });
  // Account `a` keeps its typed 40. For `b` the journal's 700 takes the place of the typed 40, and
  // the archived account isn't counted, which gives 740 in two accounts. The damaged entry still
  // counts as a transaction, and an empty `usage` list is enough for `has_usage`.
  expect(summarizeBackup(backup)).toMatchObject({
    scope: "full",
    positions: 2, // one of them stands in the journal alone
    transactions: 3,
    comptes: 2,
    liquidites: 740,
    biens: 2,
    credits: 1,
    has_usage: true,
    has_history: false,
    pepites: 0,
  });
  // The first analysis has one verdict from each of three providers, the second is a single
  // verdict without a provider: four in all.
  expect(
    countDeepAnalyses({
      "PEA:TTE": { gemini: {}, groq: {}, openai: {} },
      "CTO:AAPL": { verdict: "x" },
    }),
  ).toBe(4);
});

test("only entries are counted as transactions", () => {
  const transactions = [cash("CASH_DEPOSIT", 700), { id: "form", type: "FORM", version: 2 }];
  expect(summarizeBackup(backupOf({ transactions }))).toMatchObject({ transactions: 1 });
});

test("odd values that the pages put up with keep no backup from being read", async () => {
  // Names such as "__proto__" and "constructor" are found on every plain object, so a table looked
  // up with them can return something that isn't one of its entries. The numeric ticker would
  // break code that expects text.
  const odd = {
    portfolio: {
      positions: [{ ...line("A"), compteId: "a", type: "__proto__", secteur: "constructor" }],
      accounts: [{ ...account("a"), type: "__proto__" }],
    },
    transactions: [
      cash("CASH_DEPOSIT", 700, { accountId: "a" }),
      { ...cash("CASH_DEPOSIT", 5, { accountId: "a" }), id: "c", type: "CORRECTION", ticker: 12 },
    ],
  };
  expect(summarizeBackup(backupOf(odd))).toMatchObject({
    positions: 1,
    comptes: 1,
    transactions: 2,
    unusable: 0,
  });
  for (const key of ["portfolio", "transactions"] as const) await storage.save(key, odd[key]);
  const { portfolio } = await exportSnapshot();
  // The unknown types fall back to ACTION and cto. The cash is 700 plus 5 from the journal, and
  // the typed 40 isn't added.
  expect(portfolio).toMatchObject({
    positions: [{ ticker: "A", type: "ACTION" }],
    accounts: [{ id: "a", type: "cto", liquidites: 705 }],
  });
});

test("the impact counts what the device holds now", async () => {
  expect(await getImportTargetImpact()).toMatchObject({ accountsCount: 0, hasAnyData: false });
  // A damaged document would be replaced too, so the user is asked before.
  setUnlockedVault((await createVault("1234")).vault);
  // Carries the mark of an encrypted document, but the open vault can't decrypt what follows.
  local.setItem("kvn:transactions", "kvnv1:AAAA:AAAA");
  expect(await getImportTargetImpact()).toMatchObject({ accountsCount: 0, hasAnyData: true });
  // Removed so that the next check depends on the wealth item alone.
  await storage.clear("transactions");
  await storage.save("wealth_items", [{ id: "house" }]);
  expect(await getImportTargetImpact()).toMatchObject({ accountsCount: 0, hasAnyData: true });
  await storage.save("portfolio", {
    accounts: [account("a"), { ...account("b"), archivedAt: "2026-01-01" }],
  });
  // Two accounts are stored, but the archived one isn't counted.
  expect(await getImportTargetImpact()).toMatchObject({ accountsCount: 1, hasAnyData: true });
  // In the demonstration, what was kept aside would be replaced.
  await storage.save("pre_demo_backup", { version: 2, positions: [line("A"), line("B")] });
  // The two positions can only come from `pre_demo_backup`, as the stored portfolio has none. The
  // account is still the one from the portfolio.
  expect(await getImportTargetImpact()).toMatchObject({ positionsCount: 2, accountsCount: 1 });
});

test("what this device has and the transfer lacks is named before it is replaced", async () => {
  // The transfer knows line A and cto-default, so neither of them is reported below.
  const old = { portfolio: { positions: [line("A")], accounts: [account("cto-default")] } };
  const joint = {
    id: "joint",
    label: "Compte joint",
    category: "checking",
    value: 5,
    devise: "EUR",
  };
  await storage.save("portfolio", {
    positions: [line("A"), line("B")],
    accounts: [
      account("cto-default"),
      { ...account("new"), label: "PEA de Léa" },
      { ...account("old"), label: "Ancien", archivedAt: "2026-01-01" },
    ],
  });
  await storage.save("transactions", [cash("CASH_DEPOSIT", 7, { accountId: "new" })]);
  await storage.save("wealth_items", [joint]);
  // Stored here and absent from the transfer as well, but it isn't among the losses listed.
  await storage.save("stock_analyses", { A: { verdict: "x" } });
  // Accounts and goods are given by their labels, positions and transactions by their number. An
  // archived account is named too, since it would be replaced like the others.
  expect(await lostHere(backupOf(old))).toEqual([
    { label: "Comptes", value: "PEA de Léa · Ancien" },
    { label: "Positions", value: "1" },
    { label: "Transactions", value: "1" },
    { label: "Biens et épargne", value: "Compte joint" },
  ]);
  // Its own backup takes nothing away.
  expect(await lostHere(await buildBackup("full"))).toEqual([]);
});
