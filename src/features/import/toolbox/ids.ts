import { HASHED } from "../../../core/journal/rowOrigin";
import type { ImportedTransaction } from "../records";

/** Numbers in the shortest form that reads back as the same number. */
export function contentKey(...parts: (string | number | undefined)[]): string {
  return parts.map((part) => part ?? "").join(":");
}

export function importTransactionId(
  importerId: string,
  kind: string,
  accountId: string,
  key: string,
): string {
  return `${importerId}:${kind.toLowerCase()}:${accountId}:${key}`;
}

/** 32-bit FNV-1a, as the ids of earlier imports were made. */
function hashOf(text: string): string {
  let state = 2_166_136_261;
  for (let index = 0; index < text.length; index += 1) {
    state = Math.imul(state ^ text.charCodeAt(index), 16_777_619);
  }
  return (state >>> 0).toString(16);
}

/** A key of what the row says, for an importer that hashes it: the account is part of it. */
export const hashedKey = (kind: string, accountId: string, content: string) =>
  `${HASHED}${hashOf([kind, accountId, content].join("|"))}`;

function partsOf({ id, accountId }: ImportedTransaction) {
  const [importerId = "", kind = ""] = id.split(":");
  const key = id.slice(`${importerId}:${kind}:${accountId}:`.length);
  return { importerId, kind, key, rank: /#dup\d+$/.exec(key)?.[0] ?? "" };
}

/** What its row gives as the key of its id, whatever kind of operation and account that is read for. */
export function keyOfRow(entry: ImportedTransaction): string {
  const { key, rank } = partsOf(entry);
  return entry.hashedContent === undefined ? key : entry.hashedContent + rank;
}

/** The entry as the same row gives it for another account. */
export function forAccount(entry: ImportedTransaction, accountId: string): ImportedTransaction {
  const { hashedContent, rowContent: _, ...told } = entry;
  const { importerId, kind, key: oldKey, rank } = partsOf(entry);
  const key =
    hashedContent === undefined ? oldKey : hashedKey(kind, accountId, hashedContent) + rank;
  return { ...told, id: `${importerId}:${kind}:${accountId}:${key}`, accountId };
}
