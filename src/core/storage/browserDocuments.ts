import { messageOf } from "../format/messageOf";
import { newId } from "../format/newId";
import type { StorageKey } from "./keys";
import {
  countSave,
  type Edits,
  localStorageKey,
  noteCount,
  noteOwnSave,
  putEdits,
  putSaves,
  readEdits,
  readSaves,
} from "./saves";
import { type StoredTexts, sideStore } from "./sideStore";
import { editBetween, withEdit } from "./textEdit";

/*
 * The documents in local storage, shared with other windows and written by a page that may die
 * at any moment. Its writes reach the disk in their order, each for itself. So a change of
 * several documents is noted as a whole in the other store first; local storage then says from
 * the first write to the last that it has begun, and whoever finds it begun makes it again.
 *
 * A browser takes more than a tenth of a second to write a journal of many years. So what a save
 * changes in a long document is kept beside it, and goes into it when no other save has followed.
 */

const LOCK = "kvn:documents";
/** A window that was put to sleep with the lock must not stop the others for good. */
const LOCK_LIMIT_MS = 20_000;
/** By then what another window wrote has arrived, or its browser was closed before that. */
const ARRIVAL_LIMIT_MS = 15_000;
/** How long a finished change stays noted: the browser writes local storage to the disk later. */
const NOTE_LIFE_MS = 60_000;
/** In characters. Shorter documents are written in no time. */
const LONG_DOCUMENT = 500_000;
const LONGEST_EDIT = 20_000;
const EDIT_LIFE_MS = 2_000;

let lastJob: Promise<unknown> = Promise.resolve();
/**
 * Runs a job while no other window writes, on documents that hold all that others wrote. A
 * browser without locks offers this to the one window alone.
 */
export async function exclusively<Result>(job: () => Promise<Result>): Promise<Result> {
  const run = async () => {
    await takeUpOtherWindows();
    const { count } = readSaves();
    try {
      await finishBegunChange();
      return await job();
    } finally {
      if (readSaves().count !== count) await tellOtherWindows();
    }
  };
  const turn = lastJob.then(() => withLock(run));
  lastJob = turn.catch(() => {});
  return turn;
}

async function withLock<Result>(run: () => Promise<Result>): Promise<Result> {
  const locks = globalThis.navigator?.locks;
  if (!locks) return run();
  const signal = AbortSignal.timeout(LOCK_LIMIT_MS);
  let running: Promise<Result> | undefined;
  try {
    return await locks.request(LOCK, { signal }, () => {
      running = run();
      return running;
    });
  } catch (error) {
    if (running) throw error;
    console.warn("[storage] verrou refusé, écriture sans lui :", messageOf(error));
    return run();
  }
}

async function takeUpOtherWindows(): Promise<void> {
  if (!sideStore.isAvailable()) return;
  const told = await sideStore.read("lastSave").catch(() => undefined);
  if (!told) return;
  noteCount(told.count);
  const age = Math.abs(Date.now() - told.at);
  const waitsUntil = performance.now() + ARRIVAL_LIMIT_MS - age;
  while (readSaves().count < told.count && performance.now() < waitsUntil) {
    await new Promise((resolve) => setTimeout(resolve, 5));
  }
}

async function tellOtherWindows(): Promise<void> {
  if (!sideStore.isAvailable()) return;
  const { count } = readSaves();
  await sideStore
    .write("lastSave", { count, at: Date.now() })
    .catch((error) => console.warn("[storage] autres fenêtres :", messageOf(error)));
}

export function isChangeBegun(): boolean {
  return readSaves().begun !== undefined;
}

/** A page died between two documents: what it meant to write is written now. */
async function finishBegunChange(): Promise<void> {
  const { begun } = readSaves();
  if (begun === undefined) return;
  const noted = await sideStore.read("change");
  if (noted?.id !== begun) return countSave([]);
  const keys = [...noted.texts.keys()].join();
  console.info("[storage] changement interrompu, repris :", keys);
  forgetNotedChangeLater();
  try {
    // Under the same note: this page may die as well.
    putNoted(noted.texts, noted.earlier, begun);
  } catch (error) {
    // It had no room, and the page died while it took back what it had written.
    console.warn("[storage] changement abandonné :", keys, messageOf(error));
  }
}

/** The stored form of a document as it was saved last. */
export function readDocument(key: StorageKey): string | null {
  const edits = readEdits();
  if (edits[key]) takeInEditsLater();
  return withItsEdit(key, edits);
}

function withItsEdit(key: StorageKey, edits: Edits): string | null {
  const text = localStorage.getItem(localStorageKey(key));
  const edit = edits[key];
  return text === null || !edit ? text : withEdit(text, edit);
}

/** What the items lack of a change that is small beside its documents; else nothing. */
function smallEdits(texts: StoredTexts): Edits | undefined {
  // Only where each window sees what the others have written: an edit fits one text alone.
  if (!globalThis.navigator?.locks || !sideStore.isAvailable()) return;
  if (!Array.from(texts.values()).some((text) => text && text.length >= LONG_DOCUMENT)) return;
  const edits: Edits = {};
  let length = 0;
  for (const [key, text] of texts) {
    const item = localStorage.getItem(localStorageKey(key));
    if (text === null || item === null) return;
    const edit = editBetween(item, text);
    length += edit.inserted.length;
    if (length > LONGEST_EDIT) return;
    edits[key] = edit;
  }
  return edits;
}

let takingIn: ReturnType<typeof setTimeout> | undefined;

function takeInEditsLater(): void {
  clearTimeout(takingIn);
  takingIn = setTimeout(() => {
    exclusively(takeInEdits).catch((error) =>
      console.warn("[storage.save] modifications gardées à part :", messageOf(error)),
    );
  }, EDIT_LIFE_MS);
}

async function takeInEdits(): Promise<void> {
  const edits = readEdits();
  const keys = Object.keys(edits) as StorageKey[];
  if (keys.length === 0) return;
  for (const key of keys) put(key, withItsEdit(key, edits));
  // A page that dies before this leaves edits that their documents have: they change nothing then.
  putEdits(without(keys));
  countSave([]); // the next edit must be made for the new items, whichever window makes it
}

const without = (keys: readonly StorageKey[]): Edits =>
  Object.fromEntries(keys.map((key) => [key, undefined]));

/** Writes all of them or, when it raises, none. Called within `exclusively`. */
export async function writeDocuments(texts: StoredTexts): Promise<void> {
  const keys = [...texts.keys()];
  const edits = smallEdits(texts);
  if (!edits || !putIfRoom(edits)) {
    const earlierEdits = readEdits();
    if (keys.length > 1 || keys.some((key) => earlierEdits[key])) {
      const earlier = new Map(keys.map((key) => [key, withItsEdit(key, earlierEdits)]));
      putNoted(texts, earlier, await noteChange(texts, earlier));
      return noteOwnSave(keys);
    }
    try {
      for (const [key, text] of texts) put(key, text);
    } catch (error) {
      console.error("[storage.save]", keys.join(), error);
      throw error;
    }
  }
  try {
    countSave(keys);
  } catch (error) {
    console.warn("[storage.save]", messageOf(error)); // other windows still hear of it
  }
  noteOwnSave(keys);
}

/** On a full device the whole document may still find room: it can have become smaller. */
function putIfRoom(edits: Edits): boolean {
  try {
    putEdits(edits);
  } catch {
    return false;
  }
  takeInEditsLater();
  return true;
}

/** All in one step: no other window's write comes between two documents. */
function putNoted(texts: StoredTexts, earlier: StoredTexts, begun: string | undefined): void {
  const { begun: _, ...saves } = readSaves();
  const keys = [...texts.keys()];
  if (begun) putSaves({ ...saves, begun });
  try {
    putEdits(without(keys));
    putAll(texts, earlier);
    countSave(keys);
  } catch (error) {
    console.error("[storage.save]", keys.join(), error);
    putAll(earlier, readItems(keys));
    putSaves(saves);
    throw error;
  }
}

/** Nothing when the browser doesn't offer its other store: the change then is as safe as its page. */
async function noteChange(texts: StoredTexts, earlier: StoredTexts): Promise<string | undefined> {
  if (!sideStore.isAvailable()) return undefined;
  const id = newId("change");
  try {
    await sideStore.write("change", { id, texts, earlier });
  } catch (error) {
    console.warn("[storage] changement non noté :", messageOf(error));
    return undefined;
  }
  forgetNotedChangeLater();
  return id;
}

export function forgetNotedChangeLater(): void {
  if (sideStore.isAvailable()) setTimeout(() => void forgetNotedChange(), NOTE_LIFE_MS);
}

/** What a finished change has noted is a second copy of the documents, in the form they had then. */
export async function forgetNotedChange(): Promise<void> {
  if (!sideStore.isAvailable()) return;
  await exclusively(() => sideStore.remove("change")).catch((error) =>
    console.warn("[storage] note :", messageOf(error)),
  );
}

function readItems(keys: readonly StorageKey[]): Map<StorageKey, string | null> {
  return new Map(keys.map((key) => [key, localStorage.getItem(localStorageKey(key))]));
}

function put(key: StorageKey, text: string | null): void {
  if (text === null) localStorage.removeItem(localStorageKey(key));
  else localStorage.setItem(localStorageKey(key), text);
}

/** What becomes smaller goes first: a full device then has room for the rest. */
function putAll(texts: StoredTexts, earlier: StoredTexts): void {
  const growth = ([key, text]: [StorageKey, string | null]) =>
    (text?.length ?? 0) - (earlier.get(key)?.length ?? 0);
  for (const [key, text] of [...texts].sort((a, b) => growth(a) - growth(b))) put(key, text);
}
