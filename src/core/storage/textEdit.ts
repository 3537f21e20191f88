/** What turns a text into a newer one: some of its characters are replaced by others. */
export interface TextEdit {
  /** Of the text that it was made for. */
  length: number;
  start: number;
  removed: number;
  inserted: string;
}

const STEP = 4096;

function sharedStart(a: string, b: string): number {
  const limit = Math.min(a.length, b.length);
  let shared = 0;
  while (
    shared + STEP <= limit &&
    a.slice(shared, shared + STEP) === b.slice(shared, shared + STEP)
  ) {
    shared += STEP;
  }
  while (shared < limit && a[shared] === b[shared]) shared += 1;
  return shared;
}

function sharedEnd(a: string, b: string, limit: number): number {
  const endOf = (text: string, shared: number) =>
    text.slice(text.length - shared - STEP, text.length - shared);
  let shared = 0;
  while (shared + STEP <= limit && endOf(a, shared) === endOf(b, shared)) shared += STEP;
  while (shared < limit && a.at(-1 - shared) === b.at(-1 - shared)) shared += 1;
  return shared;
}

export function editBetween(text: string, newer: string): TextEdit {
  const start = sharedStart(text, newer);
  const end = sharedEnd(text, newer, Math.min(text.length, newer.length) - start);
  const inserted = newer.slice(start, newer.length - end);
  return { length: text.length, start, removed: text.length - end - start, inserted };
}

/** A text that has taken the edit already stays as it is. */
export function withEdit(text: string, { length, start, removed, inserted }: TextEdit): string {
  if (text.length !== length) return text;
  return text.slice(0, start) + inserted + text.slice(start + removed);
}
