/*
 * Holds the filter model of the journal and the pure functions that apply it and add up the
 * result. filterEntries picks the entries, and summarize can then total what is left. Neither
 * changes the entries it is given.
 */
import { groupBy } from "../../../core/format/groupBy";
import { ownValue } from "../../../core/format/ownValue";
import { foldText } from "../../../core/format/text";
import { isSecurityEntry } from "../../../core/journal/families";
import type { Transaction, TransactionType } from "../../../core/journal/records";
import { txAmount, txTicker } from "../entryCells";

export interface JournalFilters {
  /** Empty: every type. */
  types: ReadonlySet<TransactionType>;
  /** "all", or an account's id. */
  accountId: string;
  search: string;
  /** "YYYY-MM-DD", or empty. */
  from: string;
  /**
   * The last day is included up to its final millisecond in UTC.
   */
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

/**
 * A chosen account counts as filtering too; a caller interested in the other filters alone passes
 * ALL_ACCOUNTS. A search of blanks doesn't count.
 */
export function isFiltering({ types, accountId, search, from, to }: JournalFilters): boolean {
  return types.size > 0 || accountId !== ALL_ACCOUNTS || Boolean(search.trim() || from || to);
}

/** Not every entry of a security repeats its name. */
function namesByTicker(entries: readonly Transaction[]): Map<string, string> {
  // Each ticker gets its distinct names joined by a space, so an entry without a name can be found
  // by the name another entry of that security carries.
  const named = groupBy(entries.filter(isSecurityEntry), ({ ticker }) => ticker);
  return new Map(
    Array.from(named, ([ticker, ofSecurity]) => [
      ticker,
      [...new Set(ofSecurity.map(({ instrumentName = "" }) => instrumentName))].join(" "),
    ]),
  );
}

export function filterEntries(
  entries: readonly Transaction[],
  { types, accountId, search, from, to }: JournalFilters,
  marketSymbols: Readonly<Record<string, string>> = {},
): Transaction[] {
  const wanted = foldText(search);
  // Names are gathered from all the entries received, before any filter, so a name still helps
  // when the entry carrying it lies outside the chosen dates. Without a search the work is
  // skipped.
  const names = wanted ? namesByTicker(entries) : new Map<string, string>();
  // Dates are compared as text, which works for ISO strings in one format.
  // "2026-01-06T23:59:39.000Z" is greater than "2026-01-06", so `from` needs no time, but `to`
  // does, or its whole day would be lost. With `to` empty this value isn't used.
  const endOfLastDay = `${to}T23:59:59.999Z`;
  const matches = (entry: Transaction) =>
    foldText(
      [
        txTicker(entry),
        names.get(txTicker(entry) ?? ""),
        // As its file has it, where the journal knows a better ticker.
        "toldAs" in entry ? entry.toldAs : "",
        // The page shows it where the broker has an ISIN.
        ownValue(marketSymbols, txTicker(entry) ?? ""),
        entry.notes,
        entry.brokerReference,
      ]
        .map((text) => text ?? "")
        .join(" "),
    ).includes(wanted);
  // Conditions are joined by "and", and an empty filter lets everything through. The text match
  // comes last, being the costliest.
  return entries.filter(
    (entry) =>
      (types.size === 0 || types.has(entry.type)) &&
      (accountId === ALL_ACCOUNTS || entry.accountId === accountId) &&
      (!from || entry.date >= from) &&
      (!to || entry.date <= endOfLastDay) &&
      (!wanted || matches(entry)),
  );
}

interface JournalSummary {
  count: number;
  boughtEur: number;
  soldEur: number;
  netDepositsEur: number;
}

export function summarize(entries: readonly Transaction[]): JournalSummary {
  const summary = { count: entries.length, boughtEur: 0, soldEur: 0, netDepositsEur: 0 };
  for (const entry of entries) {
    // Stands apart from the chain below because one entry may count twice: a purchase of 300 with
    // 50 paid in adds 300 to boughtEur and 50 to netDepositsEur.
    if (isSecurityEntry(entry)) summary.netDepositsEur += entry.paidInEur ?? 0;
    // What the user typed of his shares is no purchase of that day.
    if (entry.type === "BUY" && !entry.opening) summary.boughtEur += Math.abs(txAmount(entry));
    else if (entry.type === "SELL") summary.soldEur += entry.amountEur;
    else if (entry.type === "CASH_DEPOSIT") summary.netDepositsEur += entry.amountEur;
    else if (entry.type === "CASH_WITHDRAWAL") summary.netDepositsEur -= Math.abs(entry.amountEur);
  }
  return summary;
}
