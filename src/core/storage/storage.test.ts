/*
 * Checks the document storage through its public calls, and looks beneath them at the raw text
 * under the `kvn:` keys, where sealing and the order of writes show. A replaced localStorage
 * stands below most tests; the desktop ones use a relay that refuses requests on demand, or a
 * temporary folder. The vault's header and key sit in module variables shared by the tests, so
 * they are set by hand and emptied after each one. Several tests start a save without awaiting it,
 * then change the lock, the header or the gate before its turn comes.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { installLocalStorage } from "../../testing/browserStorage";
import { installDesktop } from "../../testing/desktop";
import {
  createVault,
  type UnlockedVault,
  unlockWithPin,
  unlockWithRecoveryCode,
  type VaultHeader,
} from "../crypto/vaultKeys";
import { isAtRestEncrypted } from "./atRest";
import { damageStore, documentOfCopy, removeCopy } from "./damage";
import { storage } from "./storage";
import { setUnlockedVault, setVaultMeta } from "./vaultHolders";

let local = installLocalStorage();

beforeEach(() => {
  local = installLocalStorage();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
});

// The holders outlive a test. A header left there without its key would make the next save of an
// ordinary document raise as locked.
afterEach(() => {
  setVaultMeta(null);
  setUnlockedVault(null);
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * The header goes into storage as well as into the holders: a save may seal by the shared header
 * it finds there, and with none it writes in clear. Saving it needs no key, since "vault" is
 * exempt from the lock.
 */
async function openVault(): Promise<UnlockedVault> {
  const { meta, vault } = await createVault("1234");
  await storage.save("vault", meta);
  setVaultMeta(meta);
  setUnlockedVault(vault);
  return vault;
}

test("a document comes back as it was saved, and one never saved is null", async () => {
  expect(await storage.load("portfolio")).toBeNull();
  await storage.save("portfolio", { positions: [1] });
  expect(await storage.load("portfolio")).toEqual({ positions: [1] });
  await storage.clear("portfolio");
  expect(await storage.load("portfolio")).toBeNull();
});

// The first row fails in the parser. The others are valid JSON and fail only the check of the
// document's form, so both ways of being unreadable end in a copy.
test.each([
  ["half a text", "transactions", '[{"id":'],
  ["a list in place of a record", "portfolio", "[1]"],
  ["a record in place of a list", "transactions", '{"a":1}'],
  ["a lone value", "settings", '"x"'],
] as const)("%s is kept aside before anything replaces it", async (_, key, text) => {
  local.setItem(`kvn:${key}`, text);
  expect(await storage.load(key)).toBeNull();
  // Null is a value here and not a removal: it is stored as the text `null` over the unreadable
  // one, which then survives only in the copy.
  await storage.save(key, null);
  const { copies } = damageStore.getState();
  expect(copies.map(documentOfCopy)).toEqual([key]);
  expect(await storage.readCopy(copies[0] ?? "")).toBe(text);
  removeCopy(copies[0] ?? "");
  expect(damageStore.getState().copies).toEqual([]);
});

test("without room for that copy the document doesn't pass for an empty one", async () => {
  local.setItem("kvn:transactions", '[{"id":');
  // The copy is made during the load, so its failure rejects the load. Null would tell the caller
  // that there is nothing to lose by saving.
  local.isFull = true;
  await expect(storage.load("transactions")).rejects.toThrow();
});

describe("with a vault", () => {
  test("one made years ago still opens, with its own count of iterations", async () => {
    const header: VaultHeader = {
      format: "kvn-vault",
      version: 1,
      pin: {
        salt: "s6SNLC/CZyRUx8y5e82p3w==",
        iterations: 1000,
        iv: "YehFwE1glOj5Gm3J",
        wrapped: "8VoBeb+RUCPm8SJHFZlolO1phe/wQo83u94Z4Fp/rLNQKqK5iJn+jQVjSszYeLZA",
      },
      recovery: {
        salt: "A95yqRcXfXaXoo3apdJ7lQ==",
        iterations: 1000,
        iv: "BZMLnyGySC9EwTC6",
        wrapped: "/4MSz9GLP8Q6+N8KzKcLXZCNABNCF/nv4TEfAG8p4b3XQuFeIhhzVUUFXDYa4sQQ",
      },
      createdAt: "2026-12-03T10:15:30.123Z",
    };
    // Put there directly, so that the load has to open a text that no save of this run has sealed.
    // Reading needs only the unlocked key; the stored header counts for writes.
    local.setItem("kvn:usage", "kvnv1:E51US4IbE+vqFPGw:PCtlh3/tXRj3xDBQubCvsmRTBw8FWM7N1VZ6Wq7A");
    setVaultMeta(header);
    setUnlockedVault(await unlockWithPin(header, "12 é4"));
    expect(await storage.load("usage")).toEqual({ épargne: 1 });
    // Both ways in must yield the same key: the text opened with the PIN is opened again with the
    // code.
    setUnlockedVault(await unlockWithRecoveryCode(header, "ol234 56789 abcde fghjk mnpqr"));
    expect(await storage.load("usage")).toEqual({ épargne: 1 });
  });

  test("documents are sealed anew at each write; the header stays in clear", async () => {
    await openVault();
    await storage.save("settings", { langue: "en" });
    const first = local.getItem("kvn:settings");
    await storage.save("settings", { langue: "en" });
    expect(isAtRestEncrypted(first)).toBe(true);
    // Equal values give different sealed texts, so comparing stored texts can't tell whether a
    // document has changed.
    expect(local.getItem("kvn:settings")).not.toBe(first);
    expect(await storage.load("settings")).toEqual({ langue: "en" });
    await storage.save("vault", { format: "kvn-vault" });
    expect(local.getItem("kvn:vault")).toBe('{"format":"kvn-vault"}');
  });

  test("while locked nothing is written, and only clear documents are read", async () => {
    local.setItem("kvn:usage", '{"records":[]}');
    await openVault();
    await storage.save("settings", {});
    setUnlockedVault(null);
    // Raised at the call itself, before the save takes a turn, because no key is held by then.
    await expect(storage.save("usage", {})).rejects.toThrow("écriture impossible");
    await expect(storage.load("settings")).rejects.toThrow("impossible de lire");
    expect(await storage.load("usage")).toEqual({ records: [] });
  });

  test("a damaged one is named, never taken for an empty one, and left until it is put aside", async () => {
    await openVault();
    await storage.save("transactions", ["secret"]);
    // Eight characters take the place of the last eight. The length and the beginning stay the
    // same, so the text still counts as sealed and fails only when it is opened.
    const damaged = `${local.getItem("kvn:transactions")?.slice(0, -8)}AAAAAAA=`;
    local.setItem("kvn:transactions", damaged);
    await expect(storage.load("transactions")).rejects.toThrow("journal des transactions");
    await storage.tryUnopened();
    expect(damageStore.getState().unopened).toEqual({ transactions: "damaged" });
    expect(local.getItem("kvn:transactions")).toBe(damaged);

    // The copy is made before the document is removed, and the removal also clears its entry among
    // the unopened ones.
    await storage.putAside("transactions");
    expect(damageStore.getState().unopened).toEqual({});
    expect(await storage.load("transactions")).toBeNull();
    const [copy = ""] = damageStore.getState().copies;
    expect(local.getItem(copy)).toBe(damaged);
  });

  test("a slow sealing never lets an older save win, and a lock doesn't stop one under way", async () => {
    await openVault();
    const saves = [
      storage.save("transactions", ["x".repeat(2_000_000)]),
      storage.save("transactions", ["newest"]),
    ];
    // Each save took hold of the key when it was called, so both can still seal. The second waits
    // until the first has settled, however long two million characters take.
    setUnlockedVault(null);
    await Promise.all(saves);
    await expect(storage.save("transactions", [])).rejects.toThrow();
    // Tells which save came last: the long text would be far over 200 characters.
    expect(local.getItem("kvn:transactions")?.length).toBeLessThan(200);
  });

  test("once another window has switched it off, what this one saves can be opened", async () => {
    await openVault();
    const saving = storage.save("portfolio", { rank: 1 });
    // The save has been called but has not had its turn. It looks for the header only then, finds
    // none and writes in clear, though this window still holds a key.
    local.removeItem("kvn:vault");
    await saving;
    expect(local.getItem("kvn:portfolio")).toBe('{"rank":1}');
  });

  test("once another window has made another one, this one saves nothing", async () => {
    await openVault();
    const { meta } = await createVault("abcd");
    // Vaults are told apart by `createdAt` alone, and two made within the same millisecond would
    // pass for one. The fixed date rules that out.
    local.putDocument("vault", { ...meta, createdAt: "2027-01-01T00:00:00.000Z" });
    await expect(storage.save("portfolio", {})).rejects.toThrow("Coffre verrouillé");
    expect(local.getItem("kvn:portfolio")).toBeNull();
  });
});

describe("on the desktop", () => {
  /** The relay, refusing the first requests. */
  function startRelay({ refusals }: { refusals: number }) {
    vi.useFakeTimers();
    vi.stubGlobal("kvnDesktop", {});
    const documents = new Map<string, string>();
    let left = refusals;
    // Refusals are counted over all requests, not for each document, and a refused one leaves the
    // map untouched.
    vi.stubGlobal("fetch", async (url: string, { method, body }: RequestInit) => {
      if (left > 0) {
        left -= 1;
        return new Response('{"error":"indisponible"}', { status: 503 });
      }
      if (method === "POST") documents.set(url, String(body));
      if (method === "DELETE") documents.delete(url);
      return new Response(documents.get(url) ?? "null");
    });
    return documents;
  }

  // Restoring stubs and mocks doesn't bring the real timers back.
  afterEach(() => vi.useRealTimers());

  test("the relay takes several documents at once from the shell's own page", async () => {
    const folder = mkdtempSync(join(tmpdir(), "documents-"));
    installDesktop(folder);
    const documents = new Map([
      ["portfolio", { positions: [] }],
      ["usage", null],
    ] as const);
    // Null in the map removes "usage", so one change both writes a document and deletes another.
    await storage.change([...documents.keys()], () => documents, vi.fn());
    expect(await storage.load("portfolio")).toEqual({ positions: [] });
    rmSync(folder, { recursive: true });
  });

  test("a retried save doesn't replace the one that came after it", async () => {
    const documents = startRelay({ refusals: 2 });
    const saves = Promise.all([storage.save("portfolio", 1), storage.save("portfolio", 2)]);
    // The clock is faked: awaiting the saves before running the timers would wait forever for the
    // pauses between attempts.
    await vi.runAllTimersAsync();
    await saves;
    expect(documents.get("/api/storage/portfolio")).toBe("2");
  });

  test("an unreachable relay raises after three attempts and is never an empty document", async () => {
    startRelay({ refusals: 3 });
    // The expectation is attached before the timers run, or the rejection would come while nobody
    // handles it.
    const load = expect(storage.load("portfolio")).rejects.toThrow("indisponible");
    await vi.runAllTimersAsync();
    await load;
  });

  test("the failure of a save doesn't tell what was being saved", async () => {
    startRelay({ refusals: 9 });
    const failure = storage
      .save("settings", { apiKeys: { groq: "my-secret-key" } })
      .catch((e) => e);
    await vi.runAllTimersAsync();
    const error = await failure;
    expect(error).toMatchObject({ status: 503, path: "/storage/settings" });
    // An error's message and stack aren't enumerable, and plain `JSON.stringify` would skip them.
    // Naming its own properties brings them into the text.
    const shown = JSON.stringify(error, Object.getOwnPropertyNames(error));
    expect(shown).not.toContain("my-secret-key");
  });
});

test("while a backup is restored all other writes wait", async () => {
  // Not awaited: `holdWrites` has to wait for it, as the load below shows by finding "before".
  void storage.save("transactions", ["before"]);
  const pass = await storage.holdWrites();
  expect(await storage.load("transactions")).toEqual(["before"]);
  // This and the next save stop at the gate, while loads pass it. Once released they run in the
  // order of their calls, so "late" is what remains.
  void storage.clear("transactions");
  const late = storage.save("transactions", ["late"]);
  // The pass doesn't go through the gate. If it did, it would wait for a release that comes only
  // after it.
  await pass.save(new Map([["transactions", ["restored"]]]));
  expect(local.getItem("kvn:transactions")).toBe('["restored"]');
  pass.release();
  await late;
  expect(await storage.load("transactions")).toEqual(["late"]);
});
