import { compareText } from "../format/text";
import { readRecords } from "../settings/storedRecords";
import { isRecord } from "../settings/storedValues";
import { createDocumentStore } from "../storage/documentStore";
import { jsonOfList } from "../storage/jsonList";
import { dedupeImportedTransactions } from "./dedupeImports";
import { mergeImportedTransactions } from "./importMerge";
import { compareInstants } from "./order";
import { isEntry, usableEntry } from "./readEntries";
import type { Transaction } from "./records";
import type { TypedDecision } from "./typedDecision";

interface JournalData {
  /** By id, in the order in which the entries came. */
  transactions: ReadonlyMap<string, Transaction>;
  /** Stored entries that this version can't read. */
  unreadable: readonly unknown[];
}

interface JournalActions {
  addTransaction: (entry: Transaction) => Promise<void>;
  bulkAdd: (entries: readonly Transaction[]) => Promise<void>;
  /** Answers with the number of entries in which what the user had typed or edited stays. */
  bulkAddFromImport: (entries: readonly Transaction[], decision?: TypedDecision) => Promise<number>;
  editTransaction: (entry: Transaction) => Promise<void>;
  removeTransaction: (id: string) => Promise<void>;
  /** Answers with the number of entries removed. */
  clearAllForAccount: (accountId: string) => Promise<number>;
  /** Newest first. */
  getAll: () => Transaction[];
  getById: (id: string) => Transaction | undefined;
}

const byId = (entries: Iterable<Transaction>) =>
  new Map([...entries].map((entry) => [entry.id, entry]));

/** An entry that the journal has already is replaced in its place. */
export function withEntries(
  { transactions }: Pick<JournalData, "transactions">,
  entries: readonly Transaction[],
): Pick<JournalData, "transactions"> {
  const changed = new Map(transactions);
  for (const entry of entries) changed.set(entry.id, entry);
  return { transactions: changed };
}

/** Raises when the entry isn't there any more: another window may have deleted it. */
export function requireEntry({ transactions }: JournalData, id: string): void {
  if (!transactions.has(id)) {
    throw new Error(`Transaction id "${id}" introuvable. Utiliser addTransaction.`);
  }
}

/** Null when the journal knows nothing of the account. */
export function withoutAccountEntries(
  { transactions, unreadable }: JournalData,
  accountId: string,
): JournalData | null {
  const isOfAnother = (entry: unknown) => !isRecord(entry) || entry.accountId !== accountId;
  const left = [...transactions.values()].filter(isOfAnother);
  if (left.length === transactions.size) return null;
  return { transactions: byId(left), unreadable: unreadable.filter(isOfAnother) };
}

export function compareNewestFirst(a: Transaction, b: Transaction): number {
  return compareInstants(b.date, a.date) || compareText(b.id, a.id);
}

/** The user's record of what happened in each account. Holdings, cash and gains are computed from it. */
export const transactionStore = createDocumentStore<JournalData, JournalActions>({
  key: "transactions",
  name: "transactionStore",
  preserved: "les transactions sur disque",
  empty: () => ({ transactions: new Map(), unreadable: [] }),
  read: (stored) => {
    const { records, unreadable } = readRecords(stored, isEntry, "transactionStore");
    const { kept, removedIds } = dedupeImportedTransactions(records.map(usableEntry));
    if (removedIds.length > 0) {
      console.info(`[transactionStore.init] ${removedIds.length} doublon(s) d'import retiré(s).`);
    }
    return { data: { transactions: byId(kept), unreadable }, rewrite: removedIds.length > 0 };
  },
  write: ({ transactions, unreadable }) => [...transactions.values(), ...unreadable],
  writeJson: ({ transactions, unreadable }) =>
    jsonOfList([...transactions.values(), ...unreadable]),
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
    bulkAddFromImport: async (entries, decision) => {
      let preserved = 0;
      if (entries.length === 0) return preserved;
      await change(({ transactions }) => {
        const { merged, preservedIds } = mergeImportedTransactions(transactions, entries, decision);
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
    removeTransaction: (id) =>
      change((data) => {
        const transactions = new Map(data.transactions);
        return transactions.delete(id) ? { transactions } : null;
      }),
    clearAllForAccount: async (accountId) => {
      let removed = 0;
      await change((data) => {
        const left = withoutAccountEntries(data, accountId);
        removed = data.transactions.size - (left?.transactions.size ?? data.transactions.size);
        return left;
      });
      return removed;
    },
    getAll: () => [...get().transactions.values()].sort(compareNewestFirst),
    getById: (id) => get().transactions.get(id),
  }),
});
