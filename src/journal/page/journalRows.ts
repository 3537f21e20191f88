/*
 * Filters, sorts and totals journal entries without changing the arrays it is given. The filters
 * and the sort are plain values that the caller holds, and nextSort derives the following sort
 * from the current one. filterEntries and sortEntries each return a new array, so they can be
 * chained, and summarize adds up whichever entries it receives. Sorting by type compares
 * translated names, so that order depends on the translator's language.
 */
import type { Account } from "../../core/accounts/records";
import { compareText } from "../../core/format/text";
import { isTrade } from "../../core/journal/families";
import type { Transaction, TransactionType } from "../../core/journal/records";
import { i18n } from "../../i18n/i18n";
import { compareCells, txAmount, txFee, txSignedQuantity, txTicker } from "../entryCells";

export interface JournalFilters {
  /** Empty: every type. */
  types: ReadonlySet<TransactionType>;
  /** "all", or an account's id. */
  accountId: string;
  search: string;
  /** "YYYY-MM-DD", or empty. */
  from: string;
  to: string;
}

export const ALL_ACCOUNTS = "all";

export const NO_FILTERS: JournalFilters = {
  types: new Set(),
  accountId: ALL_ACCOUNTS,
  search: "",
  from: "",
  to: "",
};

export function isFiltering({ types, accountId, search, from, to }: JournalFilters): boolean {
  // Spaces alone don't count as a search, in step with filterEntries, which trims them as well.
  return types.size > 0 || accountId !== ALL_ACCOUNTS || Boolean(search.trim() || from || to);
}

export function filterEntries(
  entries: readonly Transaction[],
  { types, accountId, search, from, to }: JournalFilters,
): Transaction[] {
  const wanted = search.trim().toLowerCase();
  // Dates are compared as text, so the last day has to reach its final millisecond:
  // "2024-03-31T10:00:00.000Z" is greater than "2024-03-31" and would drop out of a range that
  // ends that day.
  const endOfLastDay = `${to}T23:59:59.999Z`;
  const matches = (entry: Transaction) =>
    [txTicker(entry), entry.notes, entry.brokerReference]
      .map((text) => text ?? "")
      .join(" ")
      .toLowerCase()
      .includes(wanted);
  // An entry has to pass every test. The text match comes last because it builds a new string for
  // each entry it looks at.
  return entries.filter(
    (entry) =>
      (types.size === 0 || types.has(entry.type)) &&
      (accountId === ALL_ACCOUNTS || entry.accountId === accountId) &&
      (!from || entry.date >= from) &&
      (!to || entry.date <= endOfLastDay) &&
      (!wanted || matches(entry)),
  );
}

export type SortKey =
  "date" | "type" | "account" | "ticker" | "quantity" | "price" | "fee" | "amount";

export interface JournalSort {
  key: SortKey;
  dir: "asc" | "desc";
}

const TEXT_KEYS: readonly SortKey[] = ["type", "account", "ticker"];

/** The same column turns round; another one begins with its most useful end. */
export function nextSort(sort: JournalSort, key: SortKey): JournalSort {
  if (sort.key === key) return { key, dir: sort.dir === "asc" ? "desc" : "asc" };
  // With the sort on date, picking ticker starts at A, while picking fee starts with the largest.
  return { key, dir: TEXT_KEYS.includes(key) ? "asc" : "desc" };
}

type CellReader = (entry: Transaction) => string | number | undefined;

export function sortEntries(
  entries: readonly Transaction[],
  { key, dir }: JournalSort,
  accounts: readonly Account[],
): Transaction[] {
  const labels = new Map(accounts.map((account) => [account.id, account.label]));
  const cells: Record<SortKey, CellReader> = {
    date: (entry) => entry.date,
    type: (entry) => i18n.t(`transactions.type.${entry.type}`),
    // An account missing from the list sorts by its id.
    account: (entry) => labels.get(entry.accountId) ?? entry.accountId,
    ticker: (entry) => txTicker(entry) ?? "",
    quantity: txSignedQuantity,
    price: (entry) => (isTrade(entry) ? entry.priceLocal : undefined),
    fee: txFee,
    amount: txAmount,
  };
  const read = cells[key];
  // Instants sort as they read, far faster than by collation.
  const compareTexts = key === "date" ? compareCharacters : compareText;
  const direction = dir === "asc" ? 1 : -1;
  // The first map reads each cell once instead of at every comparison, and gives sort an array of
  // its own to reorder.
  return entries
    .map((entry) => ({ entry, value: read(entry) }))
    .sort((a, b) => {
      const order = compareCells(a.value, b.value, compareTexts);
      // Equal cells fall back on the id, so the order doesn't depend on how the entries came in.
      return direction * (order || compareCharacters(a.entry.id, b.entry.id));
    })
    .map(({ entry }) => entry);
}

function compareCharacters(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}

export interface JournalSummary {
  count: number;
  boughtEur: number;
  soldEur: number;
  netDepositsEur: number;
}

export function summarize(entries: readonly Transaction[]): JournalSummary {
  const summary = { count: entries.length, boughtEur: 0, soldEur: 0, netDepositsEur: 0 };
  for (const entry of entries) {
    // A purchase of -500 or 500 adds 500 either way, while a sale keeps its sign. A deposit of
    // 1000 and a withdrawal of -300 leave 700. Other types only raise the count.
    if (entry.type === "BUY") summary.boughtEur += Math.abs(entry.amountEur);
    else if (entry.type === "SELL") summary.soldEur += entry.amountEur;
    else if (entry.type === "CASH_DEPOSIT") summary.netDepositsEur += entry.amountEur;
    else if (entry.type === "CASH_WITHDRAWAL") summary.netDepositsEur -= Math.abs(entry.amountEur);
  }
  return summary;
}
