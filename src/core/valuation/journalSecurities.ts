import type { JournalPosition } from "../journal/engine";
import { changesShares, isCorrection, isDividend, securityOf } from "../journal/families";

/** What the journal says of one security in one account, its shares apart. */
export interface JournalSecurity {
  key: string;
  accountId: string;
  ticker: string;
  /** Nothing when no entry tells it. */
  devise?: string;
  isin?: string;
  /** Date of the last entry that tells how many are held: a dividend doesn't, even one paid in shares. */
  lastCountedDate?: string;
  instrumentName?: string;
  instrumentType?: string;
}

function describe({ key, accountId, ticker, entries }: JournalPosition): JournalSecurity {
  const security: JournalSecurity = { key, accountId, ticker };
  for (const entry of entries) {
    const isCounted = changesShares(entry) && !isDividend(entry);
    if (isCounted && entry.date > (security.lastCountedDate ?? "")) {
      security.lastCountedDate = entry.date;
    }
    const { devise, isin } = securityOf(entry);
    if (devise) security.devise ??= devise;
    if (isin) security.isin ??= isin;
    if (isCorrection(entry)) continue;
    if (entry.instrumentName) security.instrumentName ??= entry.instrumentName;
    if (entry.instrumentType) security.instrumentType ??= entry.instrumentType;
  }
  return security;
}

/** By their keys. */
export function securitiesOfJournal(
  replayed: readonly JournalPosition[],
): Map<string, JournalSecurity> {
  return new Map(replayed.map((position) => [position.key, describe(position)]));
}
