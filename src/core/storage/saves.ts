import { isRecord } from "../settings/storedValues";
import type { StorageKey } from "./keys";
import type { TextEdit } from "./textEdit";

const PREFIX = "kvn:";
const SAVES = "kvn:saves";

/** What the windows tell each other of their saves, beside the documents in local storage. */
export interface Saves {
  /** Of all windows together. */
  count: number;
  /** The count at the last save of each document. */
  last: Partial<Record<StorageKey, number>>;
  /** The noted change of several documents that is being written. */
  begun?: string;
  /** What the items of long documents lack of their last saves. */
  edits?: Partial<Record<StorageKey, TextEdit>>;
}

export function localStorageKey(key: StorageKey): string {
  return PREFIX + key;
}

function parseSaves(text: string | null): Saves {
  try {
    const saves: unknown = JSON.parse(text ?? "null");
    if (isRecord(saves) && isRecord(saves.last)) return saves as unknown as Saves;
  } catch {
    // Written by hand.
  }
  return { count: 0, last: {} };
}

export function readSaves(): Saves {
  try {
    return parseSaves(localStorage.getItem(SAVES));
  } catch {
    return parseSaves(null); // no local storage at all
  }
}

export const putSaves = (saves: Saves) => localStorage.setItem(SAVES, JSON.stringify(saves));

/** Grows with each save of the document, whichever window made it. */
export function lastSaveOf(key: StorageKey): number {
  return readSaves().last[key] ?? 0;
}

/** The last save of each document by this window. */
const ownSaves = new Map<StorageKey, number>();

/** Another window has saved the document since, as far as local storage tells. */
export function wasSavedElsewhere(key: StorageKey, since: number): boolean {
  const last = lastSaveOf(key);
  return last > since && last !== ownSaves.get(key);
}

/** Known from this window or another, whatever local storage says: it may lag behind or be emptied. */
let highestCount = 0;

export function noteCount(count: number): void {
  highestCount = Math.max(highestCount, count);
}

/** Without edits the documents are whole. */
export function countSave(keys: readonly StorageKey[], edits: Saves["edits"] = {}): void {
  const saves = readSaves();
  const next = Math.max(saves.count, highestCount) + 1;
  const forKeys = <Value>(valueFor: (key: StorageKey) => Value) =>
    Object.fromEntries(keys.map((key) => [key, valueFor(key)]));
  putSaves({
    count: next,
    last: { ...saves.last, ...forKeys(() => next) },
    edits: { ...saves.edits, ...forKeys((key) => edits[key]) },
  });
  highestCount = next;
  for (const key of keys) ownSaves.set(key, next);
}

/** Whether another window has saved the document: its item has changed, or what it lacks. */
export function tellsOfSave({ key: name, newValue, oldValue }: StorageEvent, key: StorageKey) {
  if (name !== SAVES) return name === localStorageKey(key);
  const [edit, earlier] = [newValue, oldValue].map((text) =>
    JSON.stringify(parseSaves(text).edits?.[key]),
  );
  return edit !== undefined && edit !== earlier;
}
