import { messageOf } from "../format/messageOf";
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
 * A window that the browser refuses the note writes local storage alone. Its saves are numbered as
 * well: then the note is behind, and follows.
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
  start ??= readHeadToShow().then(async (found) => {
    if (found && findNews(found).length > 0) await tryToFollow();
  });
  await start;
}

/** Lets local storage have what was noted, by this window or by one that has died since. */
export function follow(): Promise<void> {
  return exclusively(async () => {
    putNoted();
    if (onTheirWay.size > 0) throw new DOMException("", "QuotaExceededError");
  });
}

/** The note has it all the same. */
const tryToFollow = () => follow().catch((error) => console.warn("[storage]", messageOf(error)));

/**
 * To show the documents, without saving them. A full disk keeps nobody from seeing his data: what
 * local storage has of them is shown, and nothing replaces them until the note can be read.
 */
const readHeadToShow = () => note.readHead().catch(() => undefined);

/** The stored form of a document as it was saved last. */
export async function readDocument(key: StorageKey): Promise<string | null> {
  const found = await readHeadToShow();
  const isBehind = found && isNewer(found.last, readSaves().last, key);
  const text = isBehind ? await note.readText(key) : undefined;
  return text === undefined ? readUpToDate(key) : text;
}

/** The same within `exclusively`, where this window knows what local storage lacks. */
export function readUpToDate(key: StorageKey): string | null {
  const known = onTheirWay.get(key);
  if (known && known.save > (readSaves().last[key] ?? 0)) {
    return known.text && wholeText(known.text);
  }
  try {
    return localStorage.getItem(localStorageKey(key));
  } catch (error) {
    console.warn("[storage.load]", key, error);
    return null; // a browser that refuses its storage has kept nothing there
  }
}

const isNewer = (numbers: SaveNumbers, than: SaveNumbers, key: StorageKey) =>
  (numbers[key] ?? 0) > (than[key] ?? 0);

function newerIn(numbers: SaveNumbers, than: SaveNumbers): StorageKey[] {
  return (Object.keys(numbers) as StorageKey[]).filter((key) => isNewer(numbers, than, key));
}

/** Noted texts that local storage lacks, of this window or another one, and the numbers of their saves. */
const onTheirWay = new Map<StorageKey, { text: StoredText | null; save: number }>();

/** Documents of which neither local storage nor this window knows the last save. */
function findNews({ last }: NoteHead): StorageKey[] {
  return newerIn(last, readSaves().last).filter((key) => onTheirWay.get(key)?.save !== last[key]);
}

async function bringUpToDate(): Promise<void> {
  head = await note.readHead();
  if (!head) return;
  const { last } = readSaves();
  const newer = newerIn(last, head.last);
  if (newer.length > 0) await writeNote(readItems(newer), last);

  for (const [key, { save }] of onTheirWay) {
    if (save !== head.last[key]) onTheirWay.delete(key); // another window has saved it since
  }
  const news: StorageKey[] = [];
  for (const key of findNews(head)) {
    const text = await note.readText(key);
    if (text === undefined) continue;
    onTheirWay.set(key, { text, save: head.last[key] ?? 0 });
    news.push(key);
  }
  putNoted(news);
  // This window hears of them as if the others had written them here themselves.
  for (const key of news) {
    const event = Object.assign(new Event("storage"), { key: localStorageKey(key) });
    globalThis.window?.dispatchEvent(event);
  }
}

/** What finds no room in local storage is still in the note. */
function attempt(put: () => void): void {
  try {
    put();
  } catch (error) {
    console.warn("[storage.save]", messageOf(error));
  }
}

/** One that finds no room stays in the note, where it is read, and keeps no other from its place. */
function putNoted(keys: readonly StorageKey[] = [...onTheirWay.keys()]): void {
  const { last } = readSaves();
  const placed: SaveNumbers = {};
  const texts = new Map(keys.map((key) => [key, onTheirWay.get(key)?.text ?? null]));
  for (const [key, text] of inOrder(texts)) {
    const save = onTheirWay.get(key)?.save ?? 0;
    attempt(() => {
      if (save > (last[key] ?? 0)) putItem(key, text);
      placed[key] = Math.max(save, last[key] ?? 0);
    });
  }
  attempt(() => {
    if (keys.length > 0) putSaves(placed);
    for (const key of Object.keys(placed) as StorageKey[]) onTheirWay.delete(key);
  });
}

globalThis.window?.addEventListener("pagehide", () => putNoted());
globalThis.window?.addEventListener("storage", ({ key }) => {
  // Another window has noted a save, and may die before it follows.
  if (key === SAVES_ITEM) setTimeout(tryToFollow, OTHERS_FOLLOW_AFTER_MS);
});

/** Writes all of them or, when it raises, none. Called within `exclusively`. */
export async function writeDocuments(texts: StoredTexts): Promise<void> {
  try {
    if (head) requireRoom(texts);
    const numbers = numbersFor(texts);
    const isNoted = await writeNote(texts, numbers);
    if (isNoted) {
      for (const [key, text] of texts) onTheirWay.set(key, { text, save: numbers[key] ?? 0 });
      setTimeout(tryToFollow, FOLLOWS_AFTER_MS);
    } else {
      putItems(texts);
    }
    Object.assign(ownSaves, numbers);
    attempt(() => (isNoted ? putSaves({}, numbers) : putSaves(numbers))); // for the other windows
  } catch (error) {
    if (!(error instanceof SavedMeanwhile)) {
      console.error("[storage.save]", [...texts.keys()].join(), error);
    }
    throw error;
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
    for (const [key, text] of inOrder(texts)) putItem(key, text);
  } catch (error) {
    for (const [key, text] of inOrder(earlier)) putItem(key, text);
    throw error;
  }
}

function putItem(key: StorageKey, text: StoredText | null): void {
  if (text === null) localStorage.removeItem(localStorageKey(key));
  else localStorage.setItem(localStorageKey(key), wholeText(text));
}

/**
 * What becomes smaller goes first: a full device then has room for the rest. The vault's header is
 * there before the first sealed document, and until the last one is in clear.
 */
function inOrder(texts: StoredTexts): [StorageKey, StoredText | null][] {
  const rank = ([key, text]: [StorageKey, StoredText | null]) => {
    if (key !== "vault") return growthOf([key, text]);
    return text === null ? Number.MAX_VALUE : -Number.MAX_VALUE;
  };
  return [...texts].sort((a, b) => rank(a) - rank(b));
}

/** Raises when local storage is too full for them: nothing may be noted that can't follow. */
function requireRoom(texts: StoredTexts): void {
  const need = sumOf([...texts].map(needOf));
  if (need <= 0) return;
  const others = [...onTheirWay].filter(([key]) => !texts.has(key));
  try {
    takeRoom(need + sumOf(others.map(([key, { text }]) => growthOf([key, text]))));
  } catch {
    putNoted(); // those that find no place here now take none either
    takeRoom(sumOf([...texts].map(needOf)));
  }
}

function takeRoom(length: number): void {
  localStorage.setItem(ROOM_TEST, " ".repeat(Math.max(0, length)));
  localStorage.removeItem(ROOM_TEST);
}

const sumOf = (lengths: readonly number[]) => lengths.reduce((sum, length) => sum + length, 0);

/** The room that a save takes. One that is smaller than the last gives some back, wherever that lies. */
function needOf([key, text]: [StorageKey, StoredText | null]): number {
  const noted = onTheirWay.get(key);
  const change = (text?.length ?? 0) - (noted?.text?.length ?? 0);
  return noted && change <= 0 ? change : growthOf([key, text]);
}

function growthOf([key, text]: [StorageKey, StoredText | null]): number {
  const item = localStorage.getItem(localStorageKey(key));
  return (text?.length ?? 0) - (item?.length ?? 0);
}
