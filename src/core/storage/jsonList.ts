import { isRecord } from "./storedValues";

/** A stored form that is a text already. */
export class JsonText {
  constructor(readonly text: string) {}
}

const texts = new WeakMap<object, string>();

function textOf(record: unknown): string {
  if (!isRecord(record)) return JSON.stringify(record);
  let text = texts.get(record);
  if (text === undefined) {
    text = JSON.stringify(record);
    texts.set(record, text);
  }
  return text;
}

/**
 * The JSON of a long list of records that are replaced, never changed: only those that are new
 * since the last time are put into words, so that one more entry doesn't cost a whole journal.
 */
export function jsonOfList(records: Iterable<unknown>): JsonText {
  const list = Array.from(records, textOf);
  // Put around the finished text, the brackets would make the browser copy it once more.
  list[0] = `[${list[0] ?? ""}`;
  list.push(`${list.pop()}]`);
  return new JsonText(list.join());
}

const RECORDS_AT_A_TIME = 500;

/** Does the work of the first `jsonOfList` in moments in which nobody waits. */
export function prepareJsonOfList(records: readonly unknown[], from = 0): void {
  if (typeof requestIdleCallback === "undefined" || from >= records.length) return;
  requestIdleCallback(() => {
    const next = from + RECORDS_AT_A_TIME;
    for (const record of records.slice(from, next)) textOf(record);
    prepareJsonOfList(records, next);
  });
}
