import { hasFields, readRecords } from "../storage/storedRecords";
import { isRecord } from "../storage/storedValues";
import { dedupeImportedTransactions } from "./importing/dedupeImports";
import { isEntry, usableEntry } from "./readEntries";
import type { Dismissal, ToldEntry, UnreadRow } from "./records";

export interface ToldJournal {
  /** As they were said, by id, in the order in which they came. */
  transactions: ReadonlyMap<string, ToldEntry>;
  /** Rows of brokers' files that the user has deleted: the next file must not bring them back. */
  deleted: ReadonlyMap<string, ToldEntry>;
}

/** What the user is asked about, beside what the entries themselves leave open. */
export interface Unsettled {
  /** Rows of brokers' files that nobody could read, by id. */
  unread: ReadonlyMap<string, UnreadRow>;
  /** What he has said to be nothing, by the id of the question. */
  dismissed: ReadonlyMap<string, Dismissal>;
}

export interface JournalData extends ToldJournal, Unsettled {
  /** Stored entries that this version can't read. */
  unreadable: readonly unknown[];
  /** Stored when typed figures had no day: see `ruledByJournal` of the portfolio. */
  rulesTyped: boolean;
}

export const emptyJournal = (): JournalData => ({
  transactions: new Map(),
  deleted: new Map(),
  unread: new Map(),
  dismissed: new Map(),
  unreadable: [],
  rulesTyped: false,
});

export function byId<Item extends { id: string } = ToldEntry>(
  items: Iterable<Item>,
): Map<string, Item> {
  const found = new Map<string, Item>();
  for (const item of items) found.set(item.id, item);
  return found;
}

/*
 * The document is a list of entries. What else belongs to it stands among them as records of kinds
 * of their own: versions that don't know them keep them, and count nothing.
 */

/** Of a journal whose typed figures have a day. */
const FORM = { id: "form", type: "FORM", version: 2 };
/** Before the type of a row that was deleted. */
const DELETED = "deleted:";

const isUnreadRow = hasFields<UnreadRow>({
  type: ["UNREAD"],
  id: "text",
  accountId: "text",
  date: "text",
  reason: "text",
});
const isDismissal = hasFields<Dismissal>({ type: ["DISMISSED"], id: "text", accountId: "text" });

/** Shorter than the row was, or a browser without any room left would refuse to delete it. */
const deletedRecord = ({ source: _, type, ...row }: ToldEntry) => ({
  ...row,
  type: DELETED + type,
});

function rowOfDeleted(record: unknown): unknown {
  if (!isRecord(record)) return undefined;
  const { type } = record;
  return typeof type === "string" && type.startsWith(DELETED)
    ? { ...record, type: type.slice(DELETED.length), source: "broker_import" }
    : undefined;
}

export function readStoredJournal(stored: unknown) {
  let isFormTold = false;
  const deleted: ToldEntry[] = [];
  const unread: UnreadRow[] = [];
  const dismissed: Dismissal[] = [];
  const others: unknown[] = [];
  for (const record of Array.isArray(stored) ? stored : []) {
    const row = rowOfDeleted(record);
    if (isRecord(record) && record.type === FORM.type) isFormTold = true;
    else if (isEntry(row)) deleted.push(usableEntry(row));
    else if (isUnreadRow(record)) unread.push(record);
    else if (isDismissal(record)) dismissed.push(record);
    else others.push(record);
  }
  const { records, unreadable } = readRecords(others, isEntry, "transactionStore");
  const { kept, removedIds } = dedupeImportedTransactions(records.map(usableEntry));
  if (removedIds.length > 0) {
    console.info(`[transactionStore.init] ${removedIds.length} doublon(s) d'import retiré(s).`);
  }
  const data: JournalData = {
    transactions: byId(kept),
    deleted: byId(deleted),
    unread: byId(unread),
    dismissed: byId(dismissed),
    unreadable,
    rulesTyped: kept.length > 0 && !isFormTold,
  };
  return { data, rewrite: removedIds.length > 0 };
}

const deletedRecords = new WeakMap<ToldEntry, object>();

/** The same record for the same entry: only what is new is put into words. */
function recordOfDeleted(entry: ToldEntry): object {
  const record = deletedRecords.get(entry) ?? deletedRecord(entry);
  deletedRecords.set(entry, record);
  return record;
}

export function storedJournal(data: JournalData): unknown[] {
  const { transactions, deleted, unread, dismissed, unreadable, rulesTyped } = data;
  return [
    ...transactions.values(),
    ...Array.from(deleted.values(), recordOfDeleted),
    ...unread.values(),
    ...dismissed.values(),
    ...unreadable,
    ...(transactions.size > 0 && !rulesTyped ? [FORM] : []),
  ];
}
