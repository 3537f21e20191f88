import type { StorageKey } from "./keys";
import { isRecord } from "./storedValues";

const PREFIX = "kvn:";
export const SAVES_ITEM = "kvn:saves";

/** The last save of each document. A later one has a higher number, whichever window made it. */
export type SaveNumbers = Partial<Record<StorageKey, number>>;

/** What the windows tell each other of their saves, beside the documents in local storage. */
interface Saves {
  /** The highest number, also of a save that is still on its way here. */
  count: number;
  /** What local storage holds. */
  last: SaveNumbers;
}

export function localStorageKey(key: StorageKey): string {
  return PREFIX + key;
}

export function readSaves(): Saves {
  try {
    const saves: unknown = JSON.parse(localStorage.getItem(SAVES_ITEM) ?? "null");
    const isWhole = isRecord(saves) && Number.isFinite(saves.count) && isRecord(saves.last);
    if (isWhole) return saves as unknown as Saves;
  } catch {
    // Written by hand, or no local storage at all.
  }
  return { count: 0, last: {} };
}

/** Tells which saves local storage holds now, and which are still on their way. */
export function putSaves(numbers: SaveNumbers, onTheirWay: SaveNumbers = {}): void {
  const saves = readSaves();
  const known = [saves.count, ...Object.values(numbers), ...Object.values(onTheirWay)];
  const last = { ...saves.last, ...numbers };
  localStorage.setItem(SAVES_ITEM, JSON.stringify({ count: Math.max(...known), last }));
}

/** This window's own: its memory has them. To be told in one step with the save. */
export const ownSaves: SaveNumbers = {};

/** The last save that this window knows of. */
export function lastSaveOf(key: StorageKey): number {
  return Math.max(readSaves().last[key] ?? 0, ownSaves[key] ?? 0);
}

export function wasSavedElsewhere(key: StorageKey, since: number): boolean {
  const last = lastSaveOf(key);
  return last > since && last !== ownSaves[key];
}
