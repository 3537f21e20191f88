import { i18n } from "../../i18n/i18n";
import { compareText } from "../format/text";
import { createDocumentStore } from "../storage/documentStore";
import { jsonOfList } from "../storage/jsonList";
import { isRecord } from "../storage/storedValues";
import { isTrade } from "./families";
import { mergeImportedTransactions } from "./importing/importMerge";
import { paymentFor, paymentOf } from "./manualEntries";
import { compareInstants } from "./order";
import type { Dismissal, JournalEntry, MergerEntry, ToldEntry } from "./records";
import {
  byId,
  emptyJournal,
  type JournalData,
  readStoredJournal,
  storedJournal,
  type ToldJournal,
} from "./storedJournal";

export type { JournalData } from "./storedJournal";

interface JournalActions {
  addTransaction: (entry: ToldEntry) => Promise<void>;
  bulkAdd: (entries: readonly ToldEntry[]) => Promise<void>;
  /**
   * Answers with the number of entries in which what the user had typed or edited stays. What he
   * says of a file, and the market of its securities, counts in `importingIntoJournal`.
   */
  bulkAddFromImport: (entries: readonly ToldEntry[]) => Promise<number>;
  editTransaction: (entry: ToldEntry) => Promise<void>;
  /** Of those that are still there. */
  changeEach: (ids: readonly string[], change: (entry: ToldEntry) => ToldEntry) => Promise<void>;
  removeTransaction: (id: string) => Promise<void>;
  /** The user has nothing to enter for a question. */
  dismissQuestion: (question: Pick<Dismissal, "id" | "accountId">) => Promise<void>;
  askAgain: (questionId: string) => Promise<void>;
  /** Answers with the number of entries removed. */
  clearAllForAccount: (accountId: string) => Promise<number>;
  /** Newest first. */
  getAll: () => ToldEntry[];
  getById: (id: string) => ToldEntry | undefined;
}

const listOf = <One>(one: One | undefined) => (one === undefined ? [] : [one]);

/**
 * An entry that the journal has already is replaced in its place, and the payment that was entered with
 * a trade follows it.
 */
export function withEntries(
  { transactions }: Pick<JournalData, "transactions">,
  entries: readonly ToldEntry[],
): Pick<JournalData, "transactions"> {
  const along = entries.flatMap((entry) => [
    ...listOf(changedPayment(transactions, entry)),
    ...movedSides(transactions, entry),
  ]);
  const changed = new Map(transactions);
  for (const entry of [...entries, ...along]) changed.set(entry.id, entry);
  return { transactions: changed };
}

/** What was paid for a trade is paid for the corrected one: the cash stays as it was. */
function changedPayment(
  before: ReadonlyMap<string, ToldEntry>,
  entry: ToldEntry,
): ToldEntry | undefined {
  const known = before.get(entry.id);
  const payment = known && paymentOf(before, known);
  if (!payment || !isTrade(entry)) return undefined;
  const { onTopOf: _, ...kept } = payment;
  const date = entry.date.slice(0, 10) + payment.date.slice(10);
  return { ...kept, ...paymentFor(entry, payment.type), date };
}

/** What came for shares that went, and the other way round: the one makes no sense without the other. */
export function otherSides(
  journal: ReadonlyMap<string, ToldEntry>,
  entry: ToldEntry,
): MergerEntry[] {
  if (entry.type !== "MERGER" || !entry.brokerCorporateActionId) return [];
  return [...journal.values()].filter(
    (other): other is MergerEntry =>
      other.type === "MERGER" &&
      other.id !== entry.id &&
      other.accountId === entry.accountId &&
      other.brokerCorporateActionId === entry.brokerCorporateActionId,
  );
}

/** The user has put one of them into another account, or on another day. */
function movedSides(before: ReadonlyMap<string, ToldEntry>, entry: ToldEntry): ToldEntry[] {
  const known = before.get(entry.id);
  const { accountId, date } = entry;
  if (!known || (known.accountId === accountId && known.date === date)) return [];
  return otherSides(before, known).map((side) =>
    side.source === "manual"
      ? { ...side, accountId, date }
      : {
          ...side,
          accountId,
          userEdited: true,
          asRead: { accountId: side.accountId, ...side.asRead },
        },
  );
}

/**
 * A trade takes the payment along that was entered with it. A broker's row is remembered: the next file
 * that tells it must not bring it back as news.
 */
export function withoutEntry(
  { transactions, deleted }: ToldJournal,
  id: string,
): ToldJournal | null {
  const entry = transactions.get(id);
  if (!entry) return null;
  const gone: ToldEntry[] = [
    entry,
    ...listOf(paymentOf(transactions, entry)),
    ...otherSides(transactions, entry),
  ];
  const rows = gone.filter(({ source }) => source === "broker_import");
  return {
    transactions: byId([...transactions.values()].filter((entry) => !gone.includes(entry))),
    deleted: rows.length > 0 ? byId([...deleted.values(), ...rows]) : deleted,
  };
}

/** Raises when the entry isn't there any more: another window may have deleted it. */
export function requireEntry<Entry extends JournalEntry>(
  { transactions }: { transactions: ReadonlyMap<string, Entry> },
  id: string,
): Entry {
  const entry = transactions.get(id);
  if (entry) return entry;
  throw new Error(i18n.t("manualTx.gone"));
}

/** Null when the journal knows nothing of the account. */
export function withoutAccountEntries(
  data: JournalData,
  accountId: string,
): Partial<JournalData> | null {
  const { transactions, deleted, unread, dismissed, unreadable } = data;
  const isOfAnother = (entry: unknown) => !isRecord(entry) || entry.accountId !== accountId;
  const isKnown = [transactions, deleted, unread, dismissed].some(
    (records) => ![...records.values()].every(isOfAnother),
  );
  if (!isKnown) return null;
  const left = <Item extends { id: string }>(records: ReadonlyMap<string, Item>) =>
    byId([...records.values()].filter(isOfAnother));
  return {
    transactions: left(transactions),
    deleted: left(deleted),
    unread: left(unread),
    dismissed: left(dismissed),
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
        if (!data.transactions.has(entry.id)) {
          throw new Error(`Transaction id "${entry.id}" introuvable. Utiliser addTransaction.`);
        }
        return withEntries(data, [entry]);
      }),
    changeEach: (ids, changed) =>
      change((data) => {
        const known = ids.flatMap((id) => data.transactions.get(id) ?? []);
        return withEntries(data, known.map(changed));
      }),
    removeTransaction: (id) => change((data) => withoutEntry(data, id)),
    dismissQuestion: ({ id, accountId }) =>
      change(({ dismissed }) => ({
        dismissed: new Map(dismissed).set(id, { type: "DISMISSED", id, accountId }),
      })),
    askAgain: (questionId) =>
      change(({ dismissed }) => ({
        dismissed: byId([...dismissed.values()].filter(({ id }) => id !== questionId)),
      })),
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
