import type { StorageKey } from "./keys";

/** A long JSON text in pieces. Where nothing is new, they are the same as those of the last save. */
export class JsonText {
  constructor(readonly pieces: readonly string[]) {}

  get length(): number {
    return this.pieces.reduce((sum, { length }) => sum + length, 0);
  }
}

/** The stored form of a document: its JSON, or the sealed text. */
export type StoredText = string | JsonText;

/** By document. Null removes it. */
export type StoredTexts = ReadonlyMap<StorageKey, StoredText | null>;

/** Of a long text in pieces this takes time. */
export function wholeText(text: StoredText): string {
  return text instanceof JsonText ? text.pieces.join("") : text;
}
