import { compareText } from "../format/text";
import { isSecurityEntry, type SecurityEntry } from "./families";
import type { CorrectionEntry, Transaction } from "./records";

/** Below this a number of shares is what rounding left of none. */
export const SHARE_TOLERANCE = 1e-9;

function placeInJournal(entry: Transaction): string {
  return entry.executionDate || entry.date;
}

/** Instants of one length have one form, and then their characters order them without the slow collation. */
function compareInstants(a: string, b: string): number {
  if (a === b) return 0;
  if (a.length === b.length) return a < b ? -1 : 1;
  return compareText(a, b);
}

export function compareEntries(a: Transaction, b: Transaction): number {
  return compareInstants(placeInJournal(a), placeInJournal(b)) || compareText(a.id, b.id);
}

export function sortTransactions<Entry extends Transaction>(entries: Iterable<Entry>): Entry[] {
  return [...entries].sort(compareEntries);
}

export interface SecurityGroup {
  accountId: string;
  ticker: string;
  /** In the order in which they were given. */
  entries: SecurityEntry[];
}

/** The entries of every security of every account, in one pass; groups stand in the order of their first entry. */
export function groupBySecurity(entries: Iterable<Transaction>): SecurityGroup[] {
  const groups = new Map<string, SecurityGroup>();
  for (const entry of entries) {
    if (!isSecurityEntry(entry)) continue;
    const key = `${entry.accountId}::${entry.ticker}`;
    const group = groups.get(key);
    if (group) group.entries.push(entry);
    else groups.set(key, { accountId: entry.accountId, ticker: entry.ticker, entries: [entry] });
  }
  return [...groups.values()];
}

/**
 * A cancelled operation and its rebooking share the broker's reference. Replaying them
 * would change the cost price of shares that never moved.
 */
export function withoutCancelledPairs(
  entries: SecurityEntry[],
  mayPair: (correction: CorrectionEntry) => boolean = () => true,
): SecurityEntry[] {
  const byReference = new Map<string, CorrectionEntry[]>();
  for (const entry of entries) {
    if (entry.type !== "CORRECTION" || !entry.brokerReference || !mayPair(entry)) continue;
    const group = byReference.get(entry.brokerReference);
    if (group) group.push(entry);
    else byReference.set(entry.brokerReference, [entry]);
  }
  const cancelled = new Set<Transaction>();
  for (const corrections of byReference.values()) {
    const [first, second, third] = corrections;
    if (!first || !second || third) continue;
    const [a, b] = [first.quantity ?? 0, second.quantity ?? 0];
    if (a * b < 0 && Math.abs(a + b) < SHARE_TOLERANCE) cancelled.add(first).add(second);
  }
  return cancelled.size === 0 ? entries : entries.filter((entry) => !cancelled.has(entry));
}
