import { isSameList } from "../format/sameList";
import { JsonText } from "./storedTexts";
import { isRecord } from "./storedValues";

/** A browser's database takes longer for many small pieces than for a few large ones. */
const RECORDS_IN_PIECE = 1_000;

interface Piece {
  records: readonly unknown[];
  text: string;
}

/** By the first record of their list: they go when it goes. */
const piecesOf = new WeakMap<object, Piece[]>();

function knownPieces([first]: readonly unknown[]): Piece[] {
  if (!isRecord(first)) return [];
  const known = piecesOf.get(first) ?? [];
  piecesOf.set(first, known);
  return known;
}

/** With what stands before it in the list: the bracket, or a comma. */
function textOfPiece(list: readonly unknown[], index: number): string {
  const start = index * RECORDS_IN_PIECE;
  const records = list.slice(start, start + RECORDS_IN_PIECE);
  const pieces = knownPieces(list);
  const known = pieces[index];
  if (known && isSameList(known.records, records)) return known.text;

  const json = JSON.stringify(records);
  const text = index === 0 ? json.slice(0, -1) : `,${json.slice(1, -1)}`;
  pieces[index] = { records, text };
  return text;
}

const countPieces = (list: readonly unknown[]) =>
  Math.max(1, Math.ceil(list.length / RECORDS_IN_PIECE));

/**
 * The JSON of a long list of records that are replaced, never changed: only pieces with something
 * new are put into words, and written, so that one more entry doesn't cost a whole journal.
 */
export function jsonOfList(list: readonly unknown[]): JsonText {
  const texts = Array.from({ length: countPieces(list) }, (_, index) => textOfPiece(list, index));
  return new JsonText([...texts, "]"]);
}

/** Does the work of the first `jsonOfList` in moments in which nobody waits. */
export function prepareJsonOfList(list: readonly unknown[], index = 0): void {
  if (typeof requestIdleCallback === "undefined" || index >= countPieces(list)) return;
  requestIdleCallback(() => {
    textOfPiece(list, index);
    prepareJsonOfList(list, index + 1);
  });
}
