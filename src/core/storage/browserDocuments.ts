import { messageOf } from "../format/messageOf";
import { forgetEarlierSaves, hasEarlierSaves, readEarlierSaves } from "./earlierSaves";
import type { StorageKey } from "./keys";
import { type NoteHead, note } from "./note";
import {
  localStorageKey,
  ownSaves,
  putSaves,
  readSaves,
  SAVES_ITEM,
  type SaveNumbers,
} from "./saves";
import { type StoredText, type StoredTexts, wholeText } from "./storedTexts";

/*
 * The documents lie in local storage. A browser takes long to write a large one there and longer
 * to write it to the disk, and a page may die between two documents. So a save is noted whole in
 * IndexedDB, which reaches the disk at once, and follows in local storage when nobody waits. Both
 * tell the number of each document's last save, and one rule covers all accidents: a document in
 * local storage that is behind its note is read from the note, and brought up to date.
 *
 * A window that knows nothing of the note, or a browser without it, writes local storage alone.
 * Its saves are numbered as well: then the note is behind, and follows.
 */

const LOCK = "kvn:documents";
/** A window that was put to sleep with the lock must not stop the others for good. */
const LOCK_LIMIT_MS = 20_000;
const ROOM_TEST = "kvn:room";
const FOLLOWS_AFTER_MS = 1_000;
/** By then a window that lives has done so itself. */
const OTHERS_FOLLOW_AFTER_MS = 3_000;
/** How many saves the note may be ahead when it can't be asked. */
const UNKNOWN_SAVES = 1_000_000;

/** Another window has saved since this one took the lock, and slept. */
class SavedMeanwhile extends Error {}

/** As the running job knows it; nothing while the browser doesn't offer the note. */
let head: NoteHead | undefined;

let lastJob: Promise<unknown> = Promise.resolve();
/**
 * Runs a job while no other window writes, on documents that are up to date. It is run again
 * when another window has saved meanwhile after all.
 */
export async function exclusively<Result>(job: () => Promise<Result>): Promise<Result> {
  const run = async (): Promise<Result> => {
    try {
      await bringUpToDate();
      return await job();
    } catch (error) {
      if (error instanceof SavedMeanwhile) return run();
      throw error;
    }
  };
  const turn = lastJob.then(() => withLock(run));
  lastJob = turn.catch(() => {});
  return turn;
}

async function withLock<Result>(run: () => Promise<Result>): Promise<Result> {
  const locks = globalThis.navigator?.locks;
  if (!locks) return run();
  let running: Promise<Result> | undefined;
  const start = () => {
    running = run();
    return running;
  };
  const signal = AbortSignal.timeout(LOCK_LIMIT_MS);
  // One that has begun goes on, even if the lock was taken from it while it slept.
  return locks
    .request(LOCK, { signal }, start)
    .catch(() => running ?? locks.request(LOCK, { steal: true }, start));
}

let start: Promise<void> | undefined;
/** Before a document is read outside of `exclusively`: a page begins with all of them up to date. */
export async function settle(): Promise<void> {
  start ??= note.readHead().then(async (found) => {
    if (found && findBehind(found).length > 0) await follow();
  });
  await start;
  if (hasEarlierSaves()) await follow();
}

/** Lets local storage have what was noted, by this window or by one that has died since. */
export async function follow(): Promise<void> {
  await exclusively(async () => putOwn()).catch((error) =>
    console.warn("[storage]", messageOf(error)),
  );
}

/** The stored form of a document as it was saved last. */
export async function readDocument(key: StorageKey): Promise<string | null> {
  const noted = (await note.readHead())?.last ?? {};
  const isBehind = isNewer(noted, readSaves().last, key);
  const text = isBehind ? await note.readText(key) : undefined;
  return text === undefined ? localStorage.getItem(localStorageKey(key)) : text;
}

const isNewer = (numbers: SaveNumbers, than: SaveNumbers, key: StorageKey) =>
  (numbers[key] ?? 0) > (than[key] ?? 0);

function newerIn(numbers: SaveNumbers, than: SaveNumbers): StorageKey[] {
  return (Object.keys(numbers) as StorageKey[]).filter((key) => isNewer(numbers, than, key));
}

/** Documents in local storage that are behind the note. This window's own saves follow by themselves. */
function findBehind({ last }: NoteHead): StorageKey[] {
  const isFollowing = (key: StorageKey) => ownTexts.has(key) && last[key] === ownSaves[key];
  return newerIn(last, readSaves().last).filter((key) => !isFollowing(key));
}

async function bringUpToDate(): Promise<void> {
  head = await note.readHead();
  if (hasEarlierSaves()) {
    // Not over what this version has saved since.
    const left = new Map(
      [...(await readEarlierSaves())].filter(
        ([key]) => !isNewer(head?.last ?? {}, readSaves().last, key),
      ),
    );
    const numbers = numbersFor(left);
    if (!(await writeNote(left, numbers))) {
      putItems(left);
      putSaves(numbers);
    }
    forgetEarlierSaves();
  }
  if (!head) return;
  const { last } = readSaves();
  const newer = newerIn(last, head.last);
  if (newer.length > 0) await writeNote(readItems(newer), last);

  const texts = new Map<StorageKey, string | null>();
  for (const key of findBehind(head)) {
    const text = await note.readText(key);
    if (text !== undefined) texts.set(key, text);
  }
  putNoted(texts, head.last);
  // This window hears of them as if the others had written them here themselves.
  for (const key of texts.keys()) {
    const event = Object.assign(new Event("storage"), { key: localStorageKey(key) });
    globalThis.window?.dispatchEvent(event);
  }
}

function putNoted(texts: StoredTexts, noted: SaveNumbers): void {
  const behind = newerIn(noted, readSaves().last).filter((key) => texts.has(key));
  if (behind.length === 0) return;
  try {
    putItems(new Map(behind.map((key) => [key, texts.get(key) ?? null])));
    putSaves(numbersOf(behind, noted));
  } catch (error) {
    // Something has taken the room that was there: until there is some, the note is read.
    console.warn("[storage] documents gardés dans la note :", messageOf(error));
  }
}

/** What this window has noted, on its way to local storage. */
let ownTexts: StoredTexts = new Map();

function putOwn(): void {
  putNoted(ownTexts, ownSaves);
  ownTexts = new Map();
}

globalThis.window?.addEventListener("pagehide", putOwn);
globalThis.window?.addEventListener("storage", ({ key }) => {
  // Another window has noted a save, and may die before it follows.
  if (key === SAVES_ITEM) setTimeout(follow, OTHERS_FOLLOW_AFTER_MS);
});

/** Writes all of them or, when it raises, none. Called within `exclusively`. */
export async function writeDocuments(texts: StoredTexts): Promise<void> {
  try {
    if (head) requireRoom(texts);
    const numbers = numbersFor(texts);
    const isNoted = await writeNote(texts, numbers);
    if (isNoted) {
      ownTexts = new Map([...ownTexts, ...texts]);
      setTimeout(follow, FOLLOWS_AFTER_MS);
    } else {
      putItems(texts);
      ownTexts = new Map([...ownTexts].filter(([key]) => !texts.has(key))); // older than these
    }
    Object.assign(ownSaves, numbers);
    tellSave(isNoted ? [{}, numbers] : [numbers]);
  } catch (error) {
    if (!(error instanceof SavedMeanwhile)) {
      console.error("[storage.save]", [...texts.keys()].join(), error);
    }
    throw error;
  }
}

function tellSave(numbers: Parameters<typeof putSaves>): void {
  try {
    putSaves(...numbers);
  } catch (error) {
    console.warn("[storage.save]", messageOf(error)); // other windows hear of it later
  }
}

/** A new save's number, for each of its documents. */
function numbersFor(texts: StoredTexts): SaveNumbers {
  const highest = Math.max(readSaves().count, ...Object.values(head?.last ?? {}));
  const save = highest + (head ? 1 : UNKNOWN_SAVES);
  return Object.fromEntries([...texts.keys()].map((key) => [key, save]));
}

/** False when the browser refuses. Raises when another window has written it meanwhile. */
async function writeNote(texts: StoredTexts, numbers: SaveNumbers): Promise<boolean> {
  if (!head) return false;
  const last = { ...head.last, ...numbersOf([...texts.keys()], numbers) };
  const next = { writes: head.writes + 1, last };
  const isWritten = await note.write(texts, next);
  if (isWritten === false) throw new SavedMeanwhile();
  if (isWritten) head = next;
  return isWritten === true;
}

const numbersOf = (keys: readonly StorageKey[], numbers: SaveNumbers): SaveNumbers =>
  Object.fromEntries(keys.map((key) => [key, numbers[key] ?? 0]));

function readItems(keys: readonly StorageKey[]): StoredTexts {
  return new Map(keys.map((key) => [key, localStorage.getItem(localStorageKey(key))]));
}

/** All of them or, when it raises, none. */
function putItems(texts: StoredTexts): void {
  const earlier = readItems([...texts.keys()]);
  try {
    putInOrder(texts);
  } catch (error) {
    putInOrder(earlier);
    throw error;
  }
}

/** What becomes smaller goes first: a full device then has room for the rest. */
function putInOrder(texts: StoredTexts): void {
  for (const [key, text] of [...texts].sort((a, b) => growthOf(a) - growthOf(b))) {
    if (text === null) localStorage.removeItem(localStorageKey(key));
    else localStorage.setItem(localStorageKey(key), wholeText(text));
  }
}

/** Raises when local storage is too full for them: nothing may be noted that can't follow. */
function requireRoom(texts: StoredTexts): void {
  const growth = [...texts].reduce((sum, entry) => sum + growthOf(entry), 0);
  if (growth <= 0) return;
  localStorage.setItem(ROOM_TEST, " ".repeat(growth));
  localStorage.removeItem(ROOM_TEST);
}

function growthOf([key, text]: [StorageKey, StoredText | null]): number {
  const item = localStorage.getItem(localStorageKey(key));
  return (text?.length ?? 0) - (item?.length ?? 0);
}
