import { isCorrection, isDividend, isSecurityEntry } from "../journal/families";
import type { Transaction } from "../journal/records";

/** What the journal says of one security in one account, its shares apart. */
export interface JournalSecurity {
  accountId: string;
  ticker: string;
  /** Date of the last entry that counts shares: a dividend alone doesn't tell how many are held. */
  lastCountedDate?: string;
  instrumentName?: string;
  instrumentType?: string;
}

/** Names a security of an account by its ticker exactly as written. */
export function securityKey(accountId: string, ticker: string): string {
  return `${accountId}::${ticker}`;
}

export function securitiesOfJournal(entries: Iterable<Transaction>): Map<string, JournalSecurity> {
  const securities = new Map<string, JournalSecurity>();
  for (const entry of entries) {
    if (!isSecurityEntry(entry)) continue;
    const { accountId, ticker } = entry;
    const key = securityKey(accountId, ticker);
    let security = securities.get(key);
    if (!security) {
      security = { accountId, ticker };
      securities.set(key, security);
    }
    if (!isDividend(entry) && entry.date > (security.lastCountedDate ?? "")) {
      security.lastCountedDate = entry.date;
    }
    if (isCorrection(entry)) continue;
    if (entry.instrumentName) security.instrumentName ??= entry.instrumentName;
    if (entry.instrumentType) security.instrumentType ??= entry.instrumentType;
  }
  return securities;
}
