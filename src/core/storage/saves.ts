import { newId } from "../format/newId";
import { isRecord } from "../settings/storedValues";
import type { StorageKey } from "./keys";
import type { TextEdit } from "./textEdit";

const PREFIX = "kvn:";
const SAVES = "kvn:saves";
const EDITS = "kvn:edits";

/** What the windows tell each other of their saves, beside the documents in local storage. */
interface Saves {
  /** Of all windows together. */
  count: number;
  /** The count at the last save of each document. */
  last: Partial<Record<StorageKey, number>>;
  /** The noted change of several documents that is being written. */
  begun?: string;
}

/** What the items of long documents lack of their last saves. */
export type Edits = Partial<Record<StorageKey, TextEdit>>;

export function localStorageKey(key: StorageKey): string {
  return PREFIX + key;
}

function parseRecord(text: string | null): Record<string, unknown> {
  try {
    const record: unknown = JSON.parse(text ?? "null");
    if (isRecord(record)) return record;
  } catch {
    // Written by hand.
  }
  return {};
}

export function readSaves(): Saves {
  let saves: Record<string, unknown> = {};
  try {
    saves = parseRecord(localStorage.getItem(SAVES));
  } catch {
    // No local storage at all.
  }
  const isWhole = Number.isFinite(saves.count) && isRecord(saves.last);
  return isWhole ? (saves as unknown as Saves) : { count: 0, last: {} };
}

/** As long as what a change needs to begin: on a full device it can still make room. */
const SPARE = " ".repeat(newId("change").length);

export function putSaves(saves: Saves): void {
  const spare = saves.begun === undefined ? SPARE : undefined;
  localStorage.setItem(SAVES, JSON.stringify({ ...saves, spare }));
}

/** In an item of its own: windows of earlier versions write the saves anew, and would lose them. */
export function readEdits(): Edits {
  return parseRecord(localStorage.getItem(EDITS)) as Edits;
}

/** Those of other documents stay; undefined takes one away. */
export function putEdits(edits: Edits): void {
  const text = JSON.stringify({ ...readEdits(), ...edits });
  if (text === "{}") localStorage.removeItem(EDITS);
  else localStorage.setItem(EDITS, text);
}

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

export function countSave(keys: readonly StorageKey[]): void {
  const { count, last } = readSaves();
  const next = Math.max(count, highestCount) + 1;
  putSaves({
    count: next,
    last: { ...last, ...Object.fromEntries(keys.map((key) => [key, next])) },
  });
  highestCount = next;
}

/**
 * This window's memory has what it has just saved; what it finished for another one it lacks.
 * In one step with the save: else it would pass for another window's.
 */
export function noteOwnSave(keys: readonly StorageKey[]): void {
  for (const key of keys) ownSaves.set(key, lastSaveOf(key));
}

/** Whether another window has saved the document: its item has changed, or what it lacks. */
export function tellsOfSave({ key: name, newValue, oldValue }: StorageEvent, key: StorageKey) {
  if (name !== EDITS) return name === localStorageKey(key);
  const [edit, earlier] = [newValue, oldValue].map((text) =>
    JSON.stringify(parseRecord(text)[key]),
  );
  return edit !== undefined && edit !== earlier;
}
