/*
 * Checks that two documents survive interrupted saves, full disks, a refusing note and several
 * windows at work. Documents lie in two places: a save goes to the note, and local storage follows
 * on timers. The tests save, put one or both stores back to an earlier snapshot, as the death of a
 * page or browser would, and load again. Fake timers hold the second step back until a test runs
 * them, which opens the moment between the two places to testing.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { installLocalStorage } from "../../testing/browserStorage";
import { clearNote, note, rememberNote } from "../../testing/note";
import type { StorageKey } from "./keys";
import { type NewDocuments, storage } from "./storage";

// One for all windows, each of which has modules of its own.
const noteOfAll = vi.hoisted(() => import("../../testing/note"));
vi.mock("./note", () => noteOfAll);

let local = installLocalStorage();

beforeEach(() => {
  local = installLocalStorage();
  clearNote();
  vi.useFakeTimers();
  for (const level of ["info", "warn", "error"] as const) {
    vi.spyOn(console, level).mockReturnValue();
  }
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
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

/**
 * In turn: both documents, one alone, both with a longer text, the other alone, a removal, and a
 * removal together with a save. Null stands for removal.
 */
const SAVES: Parameters<typeof save>[0][] = [
  { transactions: ["old"], portfolio: { lines: 0 } },
  { transactions: ["old", "new"] },
  { transactions: ["first"], portfolio: { lines: 1, name: "longer than before" } },
  { portfolio: { lines: 2 } },
  { transactions: null },
  { transactions: ["again"], portfolio: null },
];

/** Gives back the moments at which the page could have died during the job: each starts again from there. */
async function deathsDuring(job: () => Promise<unknown>): Promise<(() => void)[]> {
  const deaths: (() => void)[] = [];
  // Both stores are caught together, since a dying page leaves them as they are at one and the
  // same moment.
  local.onWrite = () => {
    const stores = [local.remember(), rememberNote()];
    deaths.push(() => stores.forEach((startAgain) => void startAgain()));
  };
  await job();
  await vi.runAllTimersAsync(); // local storage follows
  // Called by hand to add the finished state, so the list is never empty and its last entry is the
  // completed save.
  local.onWrite();
  local.onWrite = () => {};
  return deaths;
}

test("whenever the page dies, once or twice, all documents have their last save or the one before", async () => {
  for (const documents of SAVES) {
    const before = await stored();
    const deaths = await deathsDuring(() => save(documents));
    const after = await stored();
    // A removed document is expected as null, one that the save doesn't name as it was before.
    expect(after).toEqual(
      KEYS.map((key, at) => documents[key] ?? (key in documents ? null : before[at])),
    );
    for (const startAgain of deaths) {
      startAgain();
      // The recovery at loading can be cut off as well. Whatever it left, the pair must match one
      // side as a whole: during the third save, ["first"] beside { lines: 0 } would fail.
      for (const startOnceMore of await deathsDuring(stored)) {
        startOnceMore();
        expect([before, after]).toContainEqual(await stored());
      }
    }
    // Back to the completed save, from which the next one starts.
    deaths.at(-1)?.();
  }
});

test("when the browser dies, whose local storage reached the disk long ago, nothing is lost", async () => {
  const onDisk = [local.remember()];
  for (const documents of SAVES) {
    await save(documents);
    onDisk.push(local.remember());
    const after = await stored();
    // The note keeps its latest state while local storage goes back to each earlier one, the empty
    // one included. Fresh modules make sure that nothing comes from memory.
    for (const startAgain of onDisk) {
      startAgain();
      vi.resetModules();
      const page = await import("./storage");
      expect(await Promise.all(KEYS.map(page.storage.load))).toEqual(after);
      expect(KEYS.map((key) => local.document(key))).toEqual(after);
    }
  }
});

test("a device that has become too full for them since reads them from the note", async () => {
  await save({ transactions: ["old"] });
  await vi.runAllTimersAsync();
  const onDisk = local.remember();
  await save({ transactions: ["old", "new"], portfolio: { lines: 1 } });
  onDisk();
  // No free room at all: the newer documents stay readable from the note but can't be copied until
  // room returns.
  local.room = local.used;
  expect(await stored()).toEqual([["old", "new"], { lines: 1 }]);
  await expect(save({ transactions: ["old", "new", "newer"] })).rejects.toThrow("Quota");
  expect(await stored()).toEqual([["old", "new"], { lines: 1 }]);
  local.room = Number.POSITIVE_INFINITY;
  await vi.runAllTimersAsync();
  expect(local.document("transactions")).toEqual(["old", "new"]);
});

test("without room for it, a save isn't made, and a smaller one still is", async () => {
  const entries = Array.from({ length: 50 }, (_, at) => `achat ${at}`);
  await save({ transactions: entries, portfolio: { lines: 1 } });
  // The larger save adds a text of 100 characters, too much for each of these rooms, and is
  // refused as a whole, its portfolio included. Dropping an entry must work even with nothing
  // free.
  for (const free of [0, 20, 60]) {
    await vi.runAllTimersAsync();
    local.room = local.used + free;
    const before = await stored();
    const larger = { transactions: [...entries, "x".repeat(100)], portfolio: {} };
    await expect(save(larger)).rejects.toThrow("Quota");
    expect(await stored()).toEqual(before);
    entries.pop();
    await save({ transactions: entries });
    expect(await stored()).toEqual([entries, { lines: 1 }]);
  }
});

test("with little room left, saves on their way count, and none is in the way of another", async () => {
  vi.stubGlobal("window", new EventTarget());
  const [first, second, third] = ["1".repeat(800), "2".repeat(800), "3".repeat(800)] as const;
  const writer = await openWindow();
  const { storage: sameWindow } = await import("./storage");
  await writer.add(first);
  await vi.runAllTimersAsync();
  // Room for one further text of 800, not for two: the second is still on its way to local
  // storage, yet it must already count against the third.
  local.room = local.used + 1_300;
  const onDisk = local.remember();
  await writer.add(second);
  await expect(sameWindow.save("portfolio", { third })).rejects.toThrow("Quota");

  onDisk();
  local.setItem("kvn:lang", "x".repeat(1_000)); // takes the room that the second one needs
  const next = await openWindow();
  // The new window finds the second entry in the note while local storage has no room for it; a
  // small save and one that shrinks the journal must still go through.
  await expect(next.add(third)).rejects.toThrow("Quota");
  await save({ portfolio: {} });
  await next.removeLast();
  expect(await stored()).toEqual([[first], {}]);
  await vi.runAllTimersAsync();
  expect(KEYS.map((key) => local.document(key))).toEqual([[first], {}]);
});

test("on a full disk nothing can be saved, and what was saved before can be read", async () => {
  await save({ transactions: ["old"] });
  await save({ transactions: ["old", "new"] });
  const full = new Error("plein");
  // First a single failing write, then a note that can't be opened: both refuse the save, and
  // loading still gives the last completed one.
  vi.spyOn(note, "write").mockRejectedValueOnce(full);
  await expect(save({ transactions: ["lost"] })).rejects.toThrow("plein");
  vi.spyOn(note, "readHead").mockRejectedValue(full); // its database doesn't even open
  await expect(save({ transactions: ["lost"] })).rejects.toThrow("plein");
  expect(await stored()).toEqual([["old", "new"], null]);
  vi.mocked(note.readHead).mockRestore();
  expect(await stored()).toEqual([["old", "new"], null]);
});

test("a browser that refuses the note saves as well as local storage does", async () => {
  await save({ transactions: ["old"] });
  await vi.runAllTimersAsync();
  const onDisk = local.remember();
  await save({ transactions: ["old", "lost"] });
  await vi.runAllTimersAsync();
  onDisk();
  // Undefined is how the note declines, unlike the raised errors of a full disk; saving then goes
  // on with local storage alone.
  const refusal = async () => undefined;
  const refused = (["readHead", "readText", "write"] as const).map((name) =>
    vi.spyOn(note, name).mockImplementation(refusal),
  );
  expect(await stored()).toEqual([["old"], null]);
  await save({ transactions: ["old", "new"] });
  expect(await stored()).toEqual([["old", "new"], null]);
  for (const spy of refused) spy.mockRestore();
  // The note is back with its older "lost" entry, which must not win over the newer save in local
  // storage.
  expect(await stored()).toEqual([["old", "new"], null]);
});

test("the note holds what local storage holds, in the same form", async () => {
  const steps = [
    () => save({ transactions: ["secret"], portfolio: { lines: 1 } }),
    () => storage.rewrite(KEYS, async () => new Map([["transactions", "kvnv1:a:b"]]), vi.fn()),
    () => storage.clear("transactions"),
  ];
  for (const step of steps) {
    await step();
    await vi.runAllTimersAsync();
    const items = KEYS.map((key) => local.getItem(`kvn:${key}`));
    expect(await Promise.all(KEYS.map(note.readText))).toEqual(items);
  }
});

test("a damaged count of saves is begun anew", async () => {
  await save({ portfolio: {} });
  local.setItem("kvn:saves", '{"last":{}}');
  await save({ portfolio: { lines: 1 } });
  expect(await stored()).toEqual([null, { lines: 1 }]);
});

/** A window with modules and memory of its own, on the same browser. */
async function openWindow() {
  // Modules imported after this are new instances, so each window keeps its own memory, while
  // local storage and the note remain shared.
  vi.resetModules();
  const { createDocumentStore } = await import("./documentStore");
  const journal = createDocumentStore({
    key: "transactions",
    name: "journal",
    empty: () => ({ entries: [] as unknown[] }),
    read: (entries) => ({ data: { entries: (entries ?? []) as unknown[] } }),
    write: ({ entries }) => entries,
    actions: ({ change }) => ({
      add: (entry: string) => change(({ entries }) => ({ entries: [...entries, entry] })),
      removeLast: () => change(({ entries }) => ({ entries: entries.slice(0, -1) })),
    }),
  });
  await journal.getState().init();
  return journal.getState();
}

describe("several windows", () => {
  test("one that finishes the change of another one goes on from there", async () => {
    await save({ transactions: ["first"], portfolio: { lines: 0 } });
    const before = [local.remember(), rememberNote()];
    const theirs = () => save({ transactions: ["first", "theirs"], portfolio: { lines: 1 } });
    for (const otherDies of await deathsDuring(theirs)) {
      for (const goBack of before) goBack();
      // Opened before the other window's change appears, so it knows only the first entry when it
      // meets the half-finished change; either all of theirs is kept or none.
      const ours = await openWindow();
      otherDies();
      await ours.add("ours");
      expect([
        [["first", "ours"], { lines: 0 }],
        [["first", "theirs", "ours"], { lines: 1 }],
      ]).toContainEqual(await stored());
    }
  });

  test("one that sees late what others have saved builds on it", async () => {
    const [late, other] = [await openWindow(), await openWindow()];
    await late.add("first");
    const seen = local.remember();
    await other.add("second");
    seen();
    await late.add("third");
    expect((await stored())[0]).toEqual(["first", "second", "third"]);
  });

  test.each([
    ["before", "the same document"],
    ["after", "the same document"],
    ["before", "another one"],
  ])("one that slept %s its note was written, while others saved %s", async (moment, saved) => {
    const [sleeping, other] = [await openWindow(), await openWindow()];
    const { write } = note;
    let wakeUp = () => {};
    const slept = new Promise<void>((resolve) => {
      wakeUp = resolve;
    });
    // Only the first write is held up, before or after the real one takes effect, so that the
    // others save in between.
    vi.spyOn(note, "write").mockImplementationOnce(async (...args) => {
      if (moment === "before") await slept;
      const isWritten = await write(...args);
      await slept;
      return isWritten;
    });
    const saving = sleeping.add("slept");
    await vi.waitFor(() => expect(note.write).toHaveBeenCalled());
    if (saved === "another one") await save({ portfolio: {} });
    else await other.add("awake");
    wakeUp();
    await saving;
    await other.add("later");
    const entries = (await stored())[0] as string[];
    // Sorted, since the order depends on which save lands first; what counts is that no entry is
    // missing.
    expect(entries.toSorted()).toEqual([
      ...(saved === "another one" ? [] : ["awake"]),
      "later",
      "slept",
    ]);
  });
});

test("a window that can't write the note isn't behind it", async () => {
  await save({ transactions: ["ours"] });
  const { count } = JSON.parse(local.getItem("kvn:saves") ?? "");
  const next = count + 1;
  local.putDocument("transactions", ["ours", "theirs"]);
  // Imitates a window that saved to local storage only: the count is one higher and stands beside
  // transactions as its last save, so the note's copy is the older one.
  local.setItem("kvn:saves", JSON.stringify({ count: next, last: { transactions: next } }));
  expect((await stored())[0]).toEqual(["ours", "theirs"]);
  // This save of another document must also bring the note up to date with theirs, as the cleared
  // local storage shows.
  await save({ portfolio: {} });
  local.clear(); // as after the browser's death: the note has it as well by now
  expect((await stored())[0]).toEqual(["ours", "theirs"]);
});
