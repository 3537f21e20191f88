/*
 * Decides how the journal table is ordered. One function turns a click on a column into the next
 * sort, the other reads that column's cell once per entry, sorts on those values and returns a new
 * array, leaving the given one as it was.
 */
import type { Account } from "../../core/accounts/records";
import { compareText } from "../../core/format/text";
import { isTrade } from "../../core/journal/families";
import type { Transaction } from "../../core/journal/records";
import { i18n } from "../../i18n/i18n";
import { compareCells, txAmount, txFee, txSignedQuantity, txTicker } from "./entryCells";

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
  // From date descending, a click on ticker gives ticker ascending, and a click on fee gives fee
  // descending.
  return { key, dir: TEXT_KEYS.includes(key) ? "asc" : "desc" };
}

type CellReader = (entry: Transaction) => string | number | undefined;

export function sortEntries(
  entries: readonly Transaction[],
  { key, dir }: JournalSort,
  accounts: readonly Account[] = [],
): Transaction[] {
  // An account that is not in the list sorts by its id instead of its label.
  const labels = new Map(accounts.map((account) => [account.id, account.label]));
  const cells: Record<SortKey, CellReader> = {
    date: (entry) => entry.date,
    // Sorted by the translated label, so the order of types follows the language in use.
    type: (entry) => i18n.t(`transactions.type.${entry.type}`),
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
  return entries
    .map((entry) => ({ entry, value: read(entry) }))
    .sort((a, b) => {
      const order = compareCells(a.value, b.value, compareTexts);
      // Equal cells fall back on the entry id, which keeps the order settled. The direction
      // applies to that too, so descending also reverses ties.
      return direction * (order || compareCharacters(a.entry.id, b.entry.id));
    })
    .map(({ entry }) => entry);
}

function compareCharacters(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}
