import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installLocalStorage } from "../../testing/browserStorage";
import { clearSideStore, rememberSideStore } from "../../testing/sideStore";
import type { StorageKey } from "./keys";
import { type NewDocuments, storage } from "./storage";

vi.mock("./sideStore", () => import("../../testing/sideStore"));

let local = installLocalStorage();

beforeEach(() => {
  local = installLocalStorage();
  clearSideStore();
  vi.useFakeTimers();
  for (const level of ["info", "warn", "error"] as const) {
    vi.spyOn(console, level).mockReturnValue();
  }
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const KEYS: StorageKey[] = ["transactions", "portfolio"];
const stored = () => Promise.all(KEYS.map(storage.load));
const save = (documents: Partial<Record<StorageKey, unknown>>) =>
  storage.change(
    KEYS,
    () => new Map(Object.entries(documents)) as NewDocuments,
    () => {},
  );

/** The journal of many years, in which one entry more is little. */
const journal = (mark: string) => Array.from({ length: 30_000 }, (_, index) => `${mark} ${index}`);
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
      const deaths: (() => void)[] = [];
      const remember = () => {
        const stores = [local.remember(), rememberSideStore()];
        deaths.push(() => stores.forEach((startAgain) => void startAgain()));
      };
      local.onWrite = remember;
      await save(documents);
      const after = await stored();
      expect(after).toEqual(
        KEYS.map((key, at) => documents[key] ?? (key in documents ? null : before[at])),
      );
      if (isSettled) await vi.runAllTimersAsync();
      remember();
      local.onWrite = () => {};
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

test("one entry more is written without the journal, which takes it in afterwards", async () => {
  await save({ transactions: old });
  const item = local.getItem("kvn:transactions");
  await save({ transactions: [...old, "new"] });
  expect(local.getItem("kvn:transactions")).toBe(item);
  await vi.runAllTimersAsync();
  expect(local.document("transactions")).toEqual([...old, "new"]);
  expect(local.getItem("kvn:saves")?.length).toBeLessThan(200);
});

test("without room for it, the entry isn't said to be saved", async () => {
  await save({ transactions: old });
  local.isFull = true;
  await expect(save({ transactions: [...old, "new"] })).rejects.toThrow("Quota");
  expect((await stored())[0]).toEqual(old);
});
