import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { isAtRestEncrypted } from "../../core/storage/atRest";
import { damageStore } from "../../core/storage/damage";
import type { DataKey, StorageKey } from "../../core/storage/keys";
import { storage } from "../../core/storage/storage";
import { setUnlockedVault, setVaultMeta } from "../../core/storage/vaultHolders";
import {
  type FakeLocalStorage,
  installLocalStorage,
  tellForeignChange,
} from "../../testing/browserStorage";
import { createVaultStore, type VaultStore } from "./vaultStore";

// The real derivation, without the many rounds that make each guess cost a tenth of a second.
vi.mock("../../core/crypto/platformCrypto", async (importOriginal) => {
  const real = await importOriginal<typeof import("../../core/crypto/platformCrypto")>();
  return {
    ...real,
    deriveKey: (password: string, salt: Uint8Array<ArrayBuffer>) =>
      real.deriveKey(password, salt, 1),
  };
});

const DOCUMENTS: Partial<Record<DataKey, unknown>> = {
  portfolio: { positions: [{ ticker: "TTE.PA" }] },
  settings: { langue: "fr" },
  transactions: [{ id: "t1" }],
  reconciliation: { templates: [], months: [] },
};
const KEYS = Object.keys(DOCUMENTS) as DataKey[];

let local: FakeLocalStorage;

beforeEach(async () => {
  for (const level of ["info", "warn", "error"] as const) {
    vi.spyOn(console, level).mockImplementation(() => {});
  }
  local = installLocalStorage();
  for (const key of KEYS) await storage.save(key, DOCUMENTS[key]);
});

afterEach(() => {
  setVaultMeta(null);
  setUnlockedVault(null);
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

async function start() {
  const store = createVaultStore();
  await store.getState().init();
  return store;
}

/** What the next start of the page finds. */
async function restart() {
  setVaultMeta(null);
  setUnlockedVault(null);
  return start();
}

async function storedDocuments() {
  const documents: Partial<Record<DataKey, unknown>> = {};
  for (const key of KEYS) documents[key] = await storage.load(key);
  return documents;
}

const sealedKeys = () => KEYS.filter((key) => isAtRestEncrypted(local.getItem(`kvn:${key}`)));

/** Storage refuses what `isRefused` says, told the number of the write, and counts all documents. */
function refuseWrites(isRefused: (write: number) => boolean) {
  let writes = 0;
  for (const name of ["setItem", "removeItem"] as const) {
    const real = local[name].bind(local) as (...args: string[]) => void;
    local[name] = (...args: string[]) => {
      if (args[0] !== "kvn:saves") writes += 1;
      if (isRefused(writes)) throw new Error("écriture refusée");
      real(...args);
    };
  }
}

describe("whatever write is the last one before the plug is pulled, every document is found again", () => {
  test.each(["enableVault", "disableVault"] as const)("%s", async (action) => {
    let lastWrite = -1;
    for (let isDone = false; !isDone; ) {
      lastWrite += 1;
      local = installLocalStorage();
      setVaultMeta(null);
      setUnlockedVault(null);
      for (const key of KEYS) await storage.save(key, DOCUMENTS[key]);
      const store = await start();
      if (action === "disableVault") await store.getState().enableVault("1234");

      refuseWrites((write) => write > lastWrite);
      isDone = await store
        .getState()
        [action]("1234")
        .then(
          () => true,
          () => false,
        );

      const next = await restart();
      if (next.getState().status === "locked") await next.getState().unlock("1234", "pin");
      expect(await storedDocuments()).toEqual(DOCUMENTS);
    }
    expect(lastWrite).toBe(KEYS.length + 1); // each document, and the vault's header
  });
});

test("a write refused while switching on leaves all as it was, and a second try works", async () => {
  const store = await start();
  refuseWrites((write) => write === 3);
  await expect(store.getState().enableVault("1234")).rejects.toThrow("écriture refusée");
  expect(store.getState().status).toBe("no-vault");
  expect(sealedKeys()).toEqual([]);
  expect(local.getItem("kvn:vault")).toBeNull();

  const recoveryCode = await store.getState().enableVault("abcd");
  expect(sealedKeys()).toEqual(KEYS);
  const next = await restart();
  await next.getState().unlock(recoveryCode.toLowerCase(), "recovery");
  expect(await storedDocuments()).toEqual(DOCUMENTS);
});

test("a write refused while switching off leaves all sealed, and a second try works", async () => {
  const store = await start();
  await store.getState().enableVault("1234");
  refuseWrites((write) => write === 2);
  await expect(store.getState().disableVault()).rejects.toThrow("écriture refusée");
  expect(store.getState().status).toBe("unlocked");
  expect(sealedKeys()).toEqual(KEYS);

  await store.getState().disableVault();
  expect(store.getState().status).toBe("no-vault");
  expect(sealedKeys()).toEqual([]);
});

test("what other parts save during a switch is kept", async () => {
  const store = await start();
  const saves: Promise<void>[] = [];
  refuseWrites((write) => {
    if (write <= 6) saves.push(storage.save("transactions", [{ id: `late-${write}` }]));
    return false;
  });
  await store.getState().enableVault("1234");
  await Promise.all(saves);
  const next = await restart();
  await next.getState().unlock("1234", "pin");
  expect(await storage.load("transactions")).toEqual([{ id: "late-6" }]);
  expect(sealedKeys()).toEqual(KEYS);
});

test("documents that an interrupted switch left in clear are sealed after the next unlocking", async () => {
  const store = await start();
  await store.getState().enableVault("1234");
  local.setItem("kvn:transactions", JSON.stringify(DOCUMENTS.transactions));
  store.getState().lock();
  await store.getState().unlock("1234", "pin");
  expect(sealedKeys()).toEqual(KEYS);
  expect(await storedDocuments()).toEqual(DOCUMENTS);
});

test("a damaged journal is sealed too, with the copy kept of it, and comes back as it was", async () => {
  const damaged = '[{"id":"secret"';
  local.setItem("kvn:transactions", damaged);
  const store = await start();
  await store.getState().enableVault("1234");
  const texts = Array.from({ length: local.length }, (_, index) => {
    return local.getItem(local.key(index) ?? "");
  });
  expect(texts.join()).not.toContain("secret");

  await storage.load("transactions");
  const [copy = "", ...others] = damageStore.getState().copies;
  expect(others).toEqual([]); // the same accident leaves one copy, sealed or not
  expect(await storage.readCopy(copy)).toBe(damaged);
  await store.getState().disableVault();
  expect(local.getItem(copy)).toBe(damaged);
});

test("a sealed document that is damaged keeps the vault on, and the refusal names it", async () => {
  const store = await start();
  await store.getState().enableVault("1234");
  const damaged = `${local.getItem("kvn:transactions")?.slice(0, -8)}AAAAAAA=`;
  local.setItem("kvn:transactions", damaged);
  await expect(store.getState().disableVault()).rejects.toThrow("journal des transactions");
  expect(store.getState().status).toBe("unlocked");
  expect(sealedKeys()).toEqual(KEYS);
  expect(local.getItem("kvn:transactions")).toBe(damaged);
});

test("a lock during the switching off waits for its end", async () => {
  const store = await start();
  await store.getState().enableVault("1234");
  const disabling = store.getState().disableVault();
  await Promise.resolve();
  store.getState().lock();
  await disabling;
  expect(store.getState().status).toBe("no-vault");
  expect(await storedDocuments()).toEqual(DOCUMENTS);
});

test("a new code counts only once it is stored", async () => {
  const store = await start();
  const recoveryCode = await store.getState().enableVault("1234");
  await expect(store.getState().changePin("9999", "abcd")).rejects.toThrow("Code incorrect.");
  local.isFull = true;
  await expect(store.getState().changePin("1234", "abcd")).rejects.toThrow("Quota");
  await expect(store.getState().regenerateRecovery()).rejects.toThrow("Quota");
  local.isFull = false;
  await store.getState().changePin("1234", "abcd");

  const next = await restart();
  await expect(next.getState().unlock("1234", "pin")).rejects.toThrow("Code incorrect.");
  expect(next.getState().status).toBe("locked");
  await next.getState().unlock(recoveryCode, "recovery"); // the renewal that failed took nothing away
  expect(next.getState().status).toBe("unlocked");
  await next.getState().changePin(recoveryCode, "wxyz"); // all that he knows who has forgotten his code
  await (await restart()).getState().unlock("wxyz", "pin");
});

test("a vault made elsewhere is never replaced by a new one", async () => {
  const stale = await start();
  const other = createVaultStore();
  await other.getState().enableVault("1234");
  setVaultMeta(null); // this window hasn't heard of it yet
  setUnlockedVault(null);
  await expect(stale.getState().enableVault("abcd")).rejects.toThrow("a changé entre-temps");
});

test("two windows that switch it on at the same moment leave one header and one key", async () => {
  let lastJob: Promise<unknown> = Promise.resolve();
  const request = (_name: string, _options: object, run: () => Promise<unknown>) => {
    lastJob = lastJob.then(run, run);
    return lastJob;
  };
  vi.stubGlobal("navigator", { locks: { request } });
  const enabling: (() => Promise<string>)[] = [];
  for (const code of ["1234", "abcd"]) {
    vi.resetModules(); // each window holds a key of its own
    const store = (await import("./vaultStore")).createVaultStore();
    await store.getState().init();
    enabling.push(() => store.getState().enableVault(code));
  }
  const outcomes = await Promise.allSettled(enabling.map((enable) => enable()));
  const codes = outcomes.flatMap((made) => (made.status === "fulfilled" ? [made.value] : []));
  expect(codes).toHaveLength(1);
  const next = await restart();
  await next.getState().unlock(codes[0] ?? "", "recovery");
  expect(await storedDocuments()).toEqual(DOCUMENTS);
  expect(sealedKeys()).toEqual(KEYS);
});

describe("another window", () => {
  /** What the browser tells this window when another one has written. */
  async function hearOf(key: StorageKey) {
    tellForeignChange(key);
    await new Promise((resolve) => setTimeout(resolve, 20));
  }

  beforeEach(() => {
    vi.stubGlobal("window", new EventTarget());
  });

  test("switches the vault off: what this one saves before it hears of it can be opened", async () => {
    const store = await start();
    await store.getState().enableVault("1234");
    vi.resetModules(); // the other window holds the key as well
    const other = (await import("./vaultStore")).createVaultStore();
    await other.getState().init();
    await other.getState().unlock("1234", "pin");
    await other.getState().disableVault();
    await storage.save("transactions", DOCUMENTS.transactions);
    expect(sealedKeys()).toEqual([]);
    await hearOf("vault");
    await vi.waitFor(() => expect(store.getState().status).toBe("no-vault"));
  });

  test.each([
    ["the unlocking", (store: VaultStore) => store.unlock("1234", "pin")],
    [
      "the vault's end",
      () => {
        local.removeItem("kvn:vault");
        return hearOf("vault");
      },
    ],
  ])("writes while this one is locked: told after %s", async (_, open) => {
    const store = await start();
    await store.getState().enableVault("1234");
    const listener = vi.fn();
    storage.onForeignChange("transactions", listener);
    store.getState().lock();
    await hearOf("transactions");
    expect(listener).not.toHaveBeenCalled();
    await open(store.getState());
    expect(listener).toHaveBeenCalledOnce();
  });
});

test("what can't be asked again is written as soon as the vault opens", async () => {
  const store = await start();
  await store.getState().enableVault("1234");
  store.getState().lock();
  const saving = storage.whenWritable().then(() => storage.save("analyses", { or: "paid" }));
  await store.getState().unlock("1234", "pin");
  await saving;
  expect(await storage.load("analyses")).toEqual({ or: "paid" });
});

describe("the start", () => {
  test("a header that can't be read is told, and the next start finds it", async () => {
    const { enableVault } = (await start()).getState();
    await enableVault("1234");
    const load = vi.spyOn(storage, "load").mockRejectedValueOnce(new Error("relais muet"));
    const store = await restart();
    expect(store.getState()).toMatchObject({ status: "boot-error", bootError: "relais muet" });
    load.mockRestore();
    await store.getState().init();
    expect(store.getState()).toMatchObject({ status: "locked", bootError: "" });
  });

  test("biometrics that don't answer in time count as unavailable", async () => {
    vi.useFakeTimers();
    vi.stubGlobal("kvnNative", {
      isNativePlatform: () => true,
      biometrics: { isAvailable: () => new Promise(() => {}) },
    });
    const store = createVaultStore();
    const starting = store.getState().init();
    await vi.advanceTimersByTimeAsync(5_000);
    await starting;
    vi.useRealTimers();
    expect(store.getState()).toMatchObject({ status: "no-vault", bioAvailable: false });
  });
});

test("biometrics open the vault until they are switched off", async () => {
  let kept: string | undefined;
  const biometrics = {
    isAvailable: async () => ({ isAvailable: true }),
    verify: vi.fn(async () => {}),
    setCredentials: async ({ password }: { password: string }) => {
      kept = password;
    },
    getCredentials: async () => ({ username: "kvn", password: kept ?? "" }),
    deleteCredentials: async () => {
      kept = undefined;
    },
  };
  vi.stubGlobal("kvnNative", { isNativePlatform: () => true, biometrics });
  const store = await start();
  await store.getState().enableVault("1234");
  await store.getState().enableBiometric();
  expect(store.getState()).toMatchObject({ bioAvailable: true, bioEnrolled: true });

  const next = await restart();
  await next.getState().unlockWithBiometric();
  expect(biometrics.verify).toHaveBeenCalled();
  expect(next.getState().status).toBe("unlocked");
  await next.getState().disableBiometric();
  expect(next.getState().bioEnrolled).toBe(false);
  expect(kept).toBeUndefined();
});
