import type { JournalPosition } from "../journal/engine";
import { isCorrection, isDividend } from "../journal/families";

/** What the journal says of one security in one account, its shares apart. */
export interface JournalSecurity {
  key: string;
  accountId: string;
  ticker: string;
  /** Nothing when no entry tells it. */
  devise?: string;
  /** Date of the last entry that counts shares: a dividend alone doesn't tell how many are held. */
  lastCountedDate?: string;
  instrumentName?: string;
  instrumentType?: string;
}

function describe({ key, accountId, ticker, entries }: JournalPosition): JournalSecurity {
  const security: JournalSecurity = { key, accountId, ticker };
  for (const entry of entries) {
    if (!isDividend(entry) && entry.date > (security.lastCountedDate ?? "")) {
      security.lastCountedDate = entry.date;
    }
    if (isCorrection(entry)) continue;
    if ("deviseInstrument" in entry) security.devise ??= entry.deviseInstrument;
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
