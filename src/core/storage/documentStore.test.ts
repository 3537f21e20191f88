/*
 * Runs a small list document through the store's life: loading, changing, replacing, failing to
 * read or write, and meeting another window's writes. Each test builds its own store over a fresh
 * local storage, calls the store's actions, then compares the notes in memory with the JSON under
 * the document's key. Failures are made by mocking the load, filling the storage or throwing from
 * a write. The tests change the shared `local`, so it is replaced before each one.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { installLocalStorage, tellForeignChange } from "../../testing/browserStorage";
import { damageStore } from "./damage";
import { DOCUMENT_NOT_LOADED } from "./documentLife";
import { createDocumentStore } from "./documentStore";
import { storage } from "./storage";

let local = installLocalStorage();

beforeEach(() => {
  local = installLocalStorage();
  vi.spyOn(console, "error").mockImplementation(() => {});
});

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * Each call registers a keeper under the same key, so the newest store takes the place of the one
 * before.
 */
function notesStore() {
  return createDocumentStore({
    key: "wealth_items",
    name: "notesStore",
    empty: () => ({ notes: [] as string[] }),
    read: (stored) => ({ data: { notes: Array.isArray(stored) ? stored : [] } }),
    write: ({ notes }) => notes,
    actions: ({ change }) => ({
      add: (note: string) => change(({ notes }) => ({ notes: [...notes, note] })),
    }),
  });
}

/**
 * Reads `local` when called, so it follows the storage of the running test. A missing item gives
 * null, which differs from an emptied document's [].
 */
const stored = () => JSON.parse(local.getItem("kvn:wealth_items") ?? "null");

test("changes made while the document loads come on top of it", async () => {
  local.setItem("kvn:wealth_items", '["old"]');
  const store = notesStore();
  // Not awaited, so that both additions are asked for while the load is still under way.
  void store.getState().init();
  await Promise.all([store.getState().add("a"), store.getState().add("b")]);
  expect(stored()).toEqual(["old", "a", "b"]);
});

test("a document that can't be read is neither changed nor replaced, and is tried again", async () => {
  local.setItem("kvn:wealth_items", '["old"]');
  const load = vi.spyOn(storage, "load").mockRejectedValue(new Error("unreachable"));
  const store = notesStore();
  await expect(store.getState().add("lost")).rejects.toThrow(DOCUMENT_NOT_LOADED);
  expect(store.getState()).toMatchObject({ notes: [], hydrated: false });
  expect(stored()).toEqual(["old"]);
  load.mockRestore();
  await store.getState().add("kept");
  expect(stored()).toEqual(["old", "kept"]);
});

test("a document that couldn't be read is read as soon as it can be", async () => {
  local.setItem("kvn:wealth_items", '["old"]');
  const load = vi.spyOn(storage, "load").mockRejectedValue(new Error("unreachable"));
  const store = notesStore();
  // Resolves although the load fails, unlike `add`, which raises.
  await store.getState().init();
  expect(damageStore.getState().unopened).toEqual({ wealth_items: "out of reach" });
  load.mockRestore();
  await storage.tryUnopened();
  await vi.waitFor(() => expect(store.getState()).toMatchObject({ notes: ["old"] }));
  expect(damageStore.getState().unopened).toEqual({});
});

test("a change that couldn't be written isn't made, so that a second try doesn't double it", async () => {
  const store = notesStore();
  await store.getState().init();
  local.isFull = true;
  await expect(store.getState().add("a")).rejects.toThrow();
  // Memory follows the write. Had "a" stayed here, the second try would have stored it twice.
  expect(store.getState().notes).toEqual([]);
  local.isFull = false;
  await store.getState().add("a");
  expect(stored()).toEqual(["a"]);
});

test("a load that answers late never wins over a replacement", async () => {
  local.setItem("kvn:wealth_items", '["old"]');
  const store = notesStore();
  const loading = store.getState().init();
  await store.getState().replaceAll(["new"]);
  // Gives the overtaken load its chance to put "old" back before the checks.
  await loading;
  expect(store.getState().notes).toEqual(["new"]);
  expect(stored()).toEqual(["new"]);
  await store.getState().clearAll();
  // Emptying writes the empty form; it doesn't remove the item.
  expect(stored()).toEqual([]);
});

test("of two changes at once each fails or holds by itself", async () => {
  const store = notesStore();
  await store.getState().add("kept");
  // Only the next write throws. That one belongs to "a", so "b" builds on ["kept"] and gives
  // ["kept", "b"].
  vi.spyOn(local, "setItem").mockImplementationOnce(() => {
    throw new Error("unreachable");
  });
  const outcomes = await Promise.allSettled(["a", "b"].map(store.getState().add));
  expect(outcomes.map(({ status }) => status)).toEqual(["rejected", "fulfilled"]);
  expect(store.getState().notes).toEqual(["kept", "b"]);
  expect(stored()).toEqual(["kept", "b"]);
});

describe("another window", () => {
  // The document is put in place before the news of it, so that whoever reads on hearing it finds
  // the new notes.
  function writeElsewhere(notes: string[]) {
    local.putDocument("wealth_items", notes);
    tellForeignChange("wealth_items");
  }

  beforeEach(() => vi.stubGlobal("window", new EventTarget()));

  test("what it enters is taken over, and a change made here comes on top of it", async () => {
    const store = notesStore();
    await store.getState().add("ours");
    writeElsewhere(["ours", "theirs"]);
    await store.getState().add("later");
    expect(stored()).toEqual(["ours", "theirs", "later"]);
  });

  test("nor is it lost when it writes while this one is still opening the document", async () => {
    local.setItem("kvn:wealth_items", '["old"]');
    const store = notesStore();
    const { load } = storage;
    // The real load answers first, then the other window writes: the store is handed ["old"] when
    // ["old", "theirs"] already lies in storage.
    vi.spyOn(storage, "load").mockImplementationOnce(async (key) => {
      const document = await load(key);
      writeElsewhere(["old", "theirs"]);
      return document;
    });
    await store.getState().add("ours");
    expect(stored()).toEqual(["old", "theirs", "ours"]);
  });

  test("a version that can't be opened is never written over", async () => {
    const store = notesStore();
    await store.getState().add("ours");
    const load = vi.spyOn(storage, "load").mockRejectedValue(new Error("sealed with another key"));
    writeElsewhere(["theirs"]);
    await expect(store.getState().add("later")).rejects.toThrow(DOCUMENT_NOT_LOADED);
    expect(stored()).toEqual(["theirs"]);
    expect(store.getState().notes).toEqual(["ours"]);
    load.mockRestore();
    await store.getState().add("later");
    // The other window's document replaces the one in memory and isn't merged with it, so "ours"
    // is gone.
    expect(stored()).toEqual(["theirs", "later"]);
  });
});
