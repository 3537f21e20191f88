import { compareText } from "../format/text";
import { createDocumentStore } from "../storage/documentStore";
import { jsonOfList } from "../storage/jsonList";
import { isRecord } from "../storage/storedValues";
import { mergeImportedTransactions } from "./importMerge";
import { compareInstants } from "./order";
import type { JournalEntry, ToldEntry } from "./records";
import {
  byId,
  emptyJournal,
  type JournalData,
  readStoredJournal,
  storedJournal,
} from "./storedJournal";

export type { JournalData } from "./storedJournal";

interface JournalActions {
  addTransaction: (entry: ToldEntry) => Promise<void>;
  bulkAdd: (entries: readonly ToldEntry[]) => Promise<void>;
  /** Answers with the number of entries in which what the user had typed or edited stays. */
  bulkAddFromImport: (entries: readonly ToldEntry[]) => Promise<number>;
  editTransaction: (entry: ToldEntry) => Promise<void>;
  removeTransaction: (id: string) => Promise<void>;
  /** Answers with the number of entries removed. */
  clearAllForAccount: (accountId: string) => Promise<number>;
  /** Newest first. */
  getAll: () => ToldEntry[];
  getById: (id: string) => ToldEntry | undefined;
}

/** An entry that the journal has already is replaced in its place. */
export function withEntries(
  { transactions }: Pick<JournalData, "transactions">,
  entries: readonly ToldEntry[],
): Pick<JournalData, "transactions"> {
  const changed = new Map(transactions);
  for (const entry of entries) changed.set(entry.id, entry);
  return { transactions: changed };
}

/** A broker's row is remembered: the next file that tells it must not bring it back as news. */
export function withoutEntries(
  { transactions, deleted }: Pick<JournalData, "transactions" | "deleted">,
  ids: readonly (string | undefined)[],
): Pick<JournalData, "transactions" | "deleted"> | null {
  const gone = [...transactions.values()].filter(({ id }) => ids.includes(id));
  if (gone.length === 0) return null;
  const rows = gone.filter(({ source }) => source === "broker_import");
  return {
    transactions: byId([...transactions.values()].filter((entry) => !gone.includes(entry))),
    deleted: rows.length > 0 ? byId([...deleted.values(), ...rows]) : deleted,
  };
}

/** Raises when the entry isn't there any more: another window may have deleted it. */
export function requireEntry(
  { transactions }: Pick<JournalData, "transactions">,
  id: string,
): ToldEntry {
  const entry = transactions.get(id);
  if (entry) return entry;
  throw new Error(`Transaction id "${id}" introuvable. Utiliser addTransaction.`);
}

/** Null when the journal knows nothing of the account. */
export function withoutAccountEntries(
  data: JournalData,
  accountId: string,
): Partial<JournalData> | null {
  const { transactions, deleted, unreadable } = data;
  const isOfAnother = (entry: unknown) => !isRecord(entry) || entry.accountId !== accountId;
  const left = [...transactions.values()].filter(isOfAnother);
  if (left.length === transactions.size) return null;
  return {
    transactions: byId(left),
    deleted: byId([...deleted.values()].filter(isOfAnother)),
    unreadable: unreadable.filter(isOfAnother),
  };
}

export function compareNewestFirst(a: JournalEntry, b: JournalEntry): number {
  return compareInstants(b.date, a.date) || compareText(b.id, a.id);
}

/** What was said of each account, word for word. What it means is read from it: `portfolio/journal`. */
export const transactionStore = createDocumentStore<JournalData, JournalActions>({
  key: "transactions",
  name: "transactionStore",
  preserved: "les transactions sur disque",
  empty: emptyJournal,
  read: readStoredJournal,
  write: storedJournal,
  writeJson: (data) => jsonOfList(storedJournal(data)),
  actions: ({ get, change }) => ({
    addTransaction: (entry) =>
      change(({ transactions }) => {
        if (transactions.has(entry.id)) {
          throw new Error(`Transaction id "${entry.id}" existe déjà. Utiliser editTransaction.`);
        }
        return { transactions: new Map(transactions).set(entry.id, entry) };
      }),
    bulkAdd: async (entries) => {
      if (entries.length === 0) return;
      await change((data) => withEntries(data, entries));
    },
    bulkAddFromImport: async (entries) => {
      let preserved = 0;
      if (entries.length === 0) return preserved;
      await change(({ transactions, deleted }) => {
        const { merged, preservedIds } = mergeImportedTransactions(transactions, entries, {
          deleted,
        });
        preserved = preservedIds.length;
        return { transactions: merged };
      });
      return preserved;
    },
    editTransaction: (entry) =>
      change((data) => {
        requireEntry(data, entry.id);
        return withEntries(data, [entry]);
      }),
    removeTransaction: (id) => change((data) => withoutEntries(data, [id])),
    clearAllForAccount: async (accountId) => {
      let removed = 0;
      await change((data) => {
        const left = withoutAccountEntries(data, accountId);
        removed = data.transactions.size - (left?.transactions?.size ?? data.transactions.size);
        return left;
      });
      return removed;
    },
    getAll: () => [...get().transactions.values()].sort(compareNewestFirst),
    getById: (id) => get().transactions.get(id),
  }),
});
