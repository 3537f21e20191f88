import type { StorageKey } from "./keys";
import { note } from "./note";
import { localStorageKey, putSaves, readRecord, SAVES_ITEM } from "./saves";
import type { StoredTexts } from "./storedTexts";

/*
 * The version before this one kept small changes of a long document beside it, and marked a change
 * of several documents as long as it wrote them. One of its windows may have left such a thing.
 */

const EDITS = "kvn:edits";

/** What turns the document's item into its newest text. */
interface Edit {
  /** Of the text that it was made for. */
  length: number;
  start: number;
  removed: number;
  inserted: string;
}

const readEdits = () => Object.entries(readRecord(EDITS)) as [StorageKey, Edit][];
const readMark = () => readRecord(SAVES_ITEM).begun;

export const hasEarlierSaves = () => readMark() !== undefined || readEdits().length > 0;

/** The newest texts of the documents for which something was left. */
export async function readEarlierSaves(): Promise<StoredTexts> {
  const texts = new Map<StorageKey, string | null>();
  for (const [key, { length, start, removed, inserted }] of readEdits()) {
    const text = localStorage.getItem(localStorageKey(key));
    if (text?.length !== length) continue; // it has taken the edit already
    texts.set(key, text.slice(0, start) + inserted + text.slice(start + removed));
  }
  const mark = readMark();
  const change = mark === undefined ? undefined : await note.readEarlierChange();
  return change?.id === mark ? new Map([...texts, ...(change?.texts ?? [])]) : texts;
}

export function forgetEarlierSaves(): void {
  localStorage.removeItem(EDITS);
  putSaves({}); // without the mark
}
