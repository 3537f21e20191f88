/*
 * Checks that steps over two list stores build on each other's results, and are kept together or
 * not at all. Small stores made by `listStore` run against a local storage that is installed anew
 * before each test. The outcome is read from that storage or from the stores' memory.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { installLocalStorage } from "../../testing/browserStorage";
import { changeTogether, changeWithAnswer, changingAll } from "./changeTogether";
import { createDocumentStore } from "./documentStore";
import type { DataKey } from "./keys";

let local = installLocalStorage();

beforeEach(() => {
  local = installLocalStorage();
});

function listStore(key: DataKey) {
  return createDocumentStore({
    key,
    name: key,
    empty: () => ({ list: [] as string[] }),
    // Anything but an array, such as null for a missing document, reads as an empty list.
    read: (stored) => ({ data: { list: Array.isArray(stored) ? stored : [] } }),
    write: ({ list }) => list,
    actions: ({ change }) => ({
      add: (text: string) => change(({ list }) => ({ list: [...list, text] })),
    }),
  });
}

test("a document that is only read counts as it is, loaded and with the changes before", async () => {
  local.putDocument("liabilities", ["stored"]);
  const [items, loans] = [listStore("wealth_items"), listStore("liabilities")];
  // Not awaited yet, so the copy below is asked for while this change is still running.
  const adding = loans.getState().add("on its way");
  await changeTogether([
    changingAll([items.document, loans.document], (_, { list }) => [{ list }]),
  ]);
  expect(local.document("wealth_items")).toEqual(["stored", "on its way"]);
  await adding;
});

test("a step sees what those before it have changed, and one that raises stops them all", async () => {
  const [items, loans] = [listStore("wealth_items"), listStore("liabilities")];
  const adding = items.changing(({ list }) => ({ list: [...list, "a"] }));
  const copying = changingAll([items.document, loans.document], (from, to) => [
    { list: [] },
    { list: [...to.list, ...from.list] },
  ]);
  const refusing = loans.changing(({ list }) => {
    throw new Error(`refused after ${list}`);
  });
  await expect(changeTogether([adding, copying, refusing])).rejects.toThrow("refused after a");
  // The drafts held [] and ["a"] when the last step raised, but memory takes over only after the
  // write.
  expect([items, loans].map((store) => store.getState().list)).toEqual([[], []]);
  await changeTogether([adding, copying]);
  // One "a", not two: the refused run left nothing behind to build on.
  expect([items, loans].map((store) => store.getState().list)).toEqual([[], ["a"]]);
});

test("an answer without changes writes nothing", async () => {
  const [items, loans] = [listStore("wealth_items"), listStore("liabilities")];
  await items.getState().add("a");
  // Set after the first `add`, whose own write would count otherwise.
  local.onWrite = vi.fn();
  const answer: string = await changeWithAnswer([items.document, loans.document], ({ list }) => ({
    answer: `kept ${list}`,
  }));
  expect(answer).toBe("kept a");
  expect(local.onWrite).not.toHaveBeenCalled();
});
