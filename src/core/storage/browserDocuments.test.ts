import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installLocalStorage } from "../../testing/browserStorage";
import { clearSideStore, rememberSideStore } from "../../testing/sideStore";
import { createDocumentStore } from "./documentStore";
import type { StorageKey } from "./keys";
import { type NewDocuments, storage } from "./storage";

vi.mock("./sideStore", () => import("../../testing/sideStore"));

let local = installLocalStorage();

beforeEach(() => {
  local = installLocalStorage();
  clearSideStore();
  vi.useFakeTimers();
  offerLocks();
  for (const level of ["info", "warn", "error"] as const) {
    vi.spyOn(console, level).mockReturnValue();
  }
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/** For the one window that there is. */
function offerLocks(): void {
  const request = (_name: string, _options: object, run: () => unknown) => run();
  vi.stubGlobal("navigator", { locks: { request } });
}

/** Gives back the moments at which the page could have died during the job: each starts again from there. */
async function deathsDuring(job: () => Promise<unknown>): Promise<(() => void)[]> {
  const deaths: (() => void)[] = [];
  local.onWrite = () => {
    const stores = [local.remember(), rememberSideStore()];
    deaths.push(() => stores.forEach((startAgain) => void startAgain()));
  };
  await job();
  local.onWrite();
  local.onWrite = () => {};
  return deaths;
}

const KEYS: StorageKey[] = ["transactions", "portfolio"];
const stored = () => Promise.all(KEYS.map(storage.load));
const save = (documents: Partial<Record<StorageKey, unknown>>) =>
  storage.change(
    KEYS,
    () => new Map(Object.entries(documents)) as NewDocuments,
    () => {},
  );

/** The journal of many years, in which one entry more is little. */
const journal = (mark: string) =>
  Array.from({ length: 1_000 }, (_, index) => `${mark.repeat(40)} ${index}`);
const old = journal("achat d'actions");
/** As long as the old one, to the letter. */
const other = journal("vente d'actions");

test("whenever the page dies, a long document has its last save or the one before", async () => {
  const saves: Parameters<typeof save>[0][] = [
    { transactions: old, portfolio: { lines: 0 } },
    { transactions: [...old, "new"] },
    { transactions: [...old, "new", "newer"] },
    { transactions: other },
    { transactions: ["first", ...other.slice(1)] },
    { transactions: ["first", ...other.slice(1), "new"], portfolio: { lines: 1 } },
    { portfolio: { lines: 2 } },
    { transactions: [...other, "new"] },
    { transactions: null },
  ];
  for (const isSettled of [false, true]) {
    local.clear();
    clearSideStore();
    for (const documents of saves) {
      const before = await stored();
      let after: unknown;
      const deaths = await deathsDuring(async () => {
        await save(documents);
        after = await stored();
        if (isSettled) await vi.runAllTimersAsync();
      });
      expect(after).toEqual(
        KEYS.map((key, at) => documents[key] ?? (key in documents ? null : before[at])),
      );
      for (const startAgain of deaths) {
        startAgain();
        const found = await stored();
        expect([before, after]).toContainEqual(found);
        await vi.runAllTimersAsync();
        expect(await stored()).toEqual(found);
      }
      deaths.at(-1)?.();
    }
  }
});

test("a page may die again while it finishes what another has begun", async () => {
  await save({ transactions: old, portfolio: { lines: 0 } });
  await save({ transactions: [...old, "new"] });
  const before = await stored();
  const after = [other, { lines: 1 }];
  for (const startAgain of await deathsDuring(() =>
    save({ transactions: other, portfolio: { lines: 1 } }),
  )) {
    startAgain();
    for (const startOnceMore of await deathsDuring(stored)) {
      startOnceMore();
      expect([before, after]).toContainEqual(await stored());
    }
  }
});

test("a window that finishes the change of another one goes on from there", async () => {
  await save({ transactions: ["first"], portfolio: { lines: 0 } });
  const before = local.remember();
  const theirs = () => save({ transactions: ["first", "theirs"], portfolio: { lines: 1 } });
  for (const otherDies of await deathsDuring(theirs)) {
    before();
    const journal = createDocumentStore({
      key: "transactions",
      name: "journal",
      empty: () => ({ entries: [] as unknown[] }),
      read: (entries) => ({ data: { entries: entries as unknown[] } }),
      write: ({ entries }) => entries,
      actions: ({ change }) => ({
        add: (entry: string) => change(({ entries }) => ({ entries: [...entries, entry] })),
      }),
    });
    await journal.getState().init();
    otherDies();
    await journal.getState().add("ours");
    expect([
      [["first", "ours"], { lines: 0 }],
      [["first", "theirs", "ours"], { lines: 1 }],
    ]).toContainEqual(await stored());
  }
});

test("one entry more is written without the journal, which takes it in afterwards", async () => {
  await save({ transactions: old });
  const item = local.getItem("kvn:transactions");
  await save({ transactions: [...old, "new"] });
  expect(local.getItem("kvn:transactions")).toBe(item);
  await vi.runAllTimersAsync();
  expect(local.document("transactions")).toEqual([...old, "new"]);
  expect(local.getItem("kvn:edits")).toBeNull();
});

test("a browser without locks, in which two windows may write at once, writes the journal", async () => {
  vi.stubGlobal("navigator", {});
  await save({ transactions: old });
  await save({ transactions: [...old, "new"] });
  expect(local.document("transactions")).toEqual([...old, "new"]);
});

test("without room for it, the entry isn't said to be saved", async () => {
  await save({ transactions: old });
  local.isFull = true;
  await expect(save({ transactions: [...old, "new"] })).rejects.toThrow("Quota");
  expect((await stored())[0]).toEqual(old);
});

test("a window of an earlier version, which doesn't know of such entries, leaves them alone", async () => {
  await save({ transactions: old });
  await save({ transactions: [...old, "new"] });
  const { count, last } = JSON.parse(local.getItem("kvn:saves") ?? "");
  local.putDocument("history", { quotes: {} });
  const saves = { count: count + 1, last: { ...last, history: count + 1 } };
  local.setItem("kvn:saves", JSON.stringify(saves));
  expect((await stored())[0]).toEqual([...old, "new"]);
});

test("a window waits for what another one has taken in", async () => {
  await save({ transactions: old });
  await save({ transactions: [...old, "new"] });
  const seeAsBefore = local.remember();
  await vi.runAllTimersAsync();
  const arrive = local.remember();
  seeAsBefore();
  const saving = save({ transactions: [...old, "new", "newer"] });
  await vi.advanceTimersByTimeAsync(100);
  arrive();
  await vi.advanceTimersByTimeAsync(100);
  await saving;
  expect((await stored())[0]).toEqual([...old, "new", "newer"]);
});

test("a full device lets go of any entry, old or new", async () => {
  await save({ transactions: old });
  for (const free of [0, 20, 60, 200, 1000]) {
    for (const added of [[], Array.from({ length: 700 }, (_, at) => `new ${at} "quoted"`)]) {
      await save({ transactions: old, portfolio: {} });
      await vi.runAllTimersAsync();
      await save({ transactions: [...old, ...added] });
      local.room = local.used + free;
      for (const left of [[...old.slice(1), ...added], old.slice(2)]) {
        await save({ transactions: left });
        expect((await stored())[0]).toEqual(left);
      }
      await save({ transactions: ["one"], portfolio: null });
      local.room = Number.POSITIVE_INFINITY;
    }
  }
});

test("a damaged count of saves is begun anew", async () => {
  local.setItem("kvn:saves", '{"last":{}}');
  await save({ portfolio: {} });
  expect(JSON.parse(local.getItem("kvn:saves") ?? "")).toEqual({
    count: expect.any(Number),
    last: { portfolio: expect.any(Number) },
    spare: expect.any(String),
  });
});
