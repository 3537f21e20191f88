import { compareText } from "../format/text";
import { isSecurityEntry, isSplit, type SecurityEntry } from "./families";
import type { CorrectionEntry, Transaction } from "./records";

/** Below this a number of shares is what rounding left of none. */
export const SHARE_TOLERANCE = 1e-9;

function placeInJournal(entry: Transaction): string {
  // Entries made by hand share one time of day. But the shares that were there before come first
  // of all ("2026-03-05"), and then they are split before trading opens ("2026-03-05T").
  const isOpening = entry.type === "BUY" && entry.opening;
  if (isOpening && isWithoutTime(entry.date)) return entry.date.slice(0, 10);
  const instant = entry.executionDate || entry.date;
  const isBeforeTrading =
    isSplit(entry) || (entry.type === "MERGER" && entry.quantity !== undefined);
  if (isBeforeTrading && (entry.source === "manual" || isWithoutTime(instant))) {
    return `${instant.slice(0, 10)}T`;
  }
  return instant.length === 10 ? `${instant}T00` : instant;
}

/** Some files tell the day alone. */
export const isWithoutTime = (instant: string) =>
  instant.length === 10 || instant.endsWith("T00:00:00.000Z");

/** Instants of one length have one form, and then their characters order them without the slow collation. */
export function compareInstants(a: string, b: string): number {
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

/**
 * The entries of every security of every account, or of one account, in one pass;
 * groups stand in the order of their first entry.
 */
export function groupBySecurity(
  entries: Iterable<Transaction>,
  onlyAccountId?: string,
): SecurityGroup[] {
  const groups: SecurityGroup[] = [];
  // One map per account: joining two ids to one key for each entry would take half of the time.
  const accounts = new Map<string, Map<string, SecurityGroup>>();
  for (const entry of entries) {
    const { accountId } = entry;
    if ((onlyAccountId && accountId !== onlyAccountId) || !isSecurityEntry(entry)) continue;
    const { ticker } = entry;
    let ofAccount = accounts.get(accountId);
    if (!ofAccount) {
      ofAccount = new Map();
      accounts.set(accountId, ofAccount);
    }
    const known = ofAccount.get(ticker);
    if (known) {
      known.entries.push(entry);
      continue;
    }
    const group = { accountId, ticker, entries: [entry] };
    ofAccount.set(ticker, group);
    groups.push(group);
  }
  return groups;
}

/**
 * In the order in which they are to be played. A cancelled operation and its rebooking, which share the
 * broker's reference, would change the cost price of shares that never moved.
 */
export function entriesToPlay(
  entries: readonly SecurityEntry[],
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
  const played = cancelled.size > 0 ? entries.filter((entry) => !cancelled.has(entry)) : entries;
  return played.toSorted(compareEntries);
}
