import type { StorageKey } from "../core/storage/keys";
import type { NoteHead } from "../core/storage/note";
import { type StoredTexts, wholeText } from "../core/storage/storedTexts";

/**
 * IndexedDB, which this platform lacks, with what the application notes in it:
 *
 *     vi.mock("../core/storage/note", () => import("../testing/note"));
 */
interface Noted {
  head: NoteHead;
  texts: ReadonlyMap<StorageKey, string | null>;
}

const EMPTY: Noted = { head: { writes: 0, last: {} }, texts: new Map() };
let noted = EMPTY;

/** Called before each write, which it can refuse by raising. */
export const onNote = { call: () => {} };

export const note = {
  readHead: async () => noted.head,
  readText: async (key: StorageKey) => noted.texts.get(key),
  write: async (texts: StoredTexts, head: NoteHead) => {
    onNote.call();
    if (head.writes !== noted.head.writes + 1) return false;
    const whole = Array.from(texts, ([key, text]) => [key, text && wholeText(text)] as const);
    noted = { head, texts: new Map([...noted.texts, ...whole]) };
    return true;
  },
};

export function clearNote(): void {
  noted = EMPTY;
}

/** Gives back what is noted now when the answer is called. */
export function rememberNote(): () => void {
  const remembered = noted;
  return () => {
    noted = remembered;
  };
}
