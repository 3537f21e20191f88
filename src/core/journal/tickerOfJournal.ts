import { ownValue } from "../format/ownValue";
import { isinOf } from "../reference/sameSecurity";
import { isSecurityEntry } from "./families";
import type { Transaction } from "./records";

/**
 * A broker's file may have brought the security under its ISIN or name: an entry that the user
 * then makes takes that ticker. Under two it would be two, and a sale would find no shares.
 */
export function withTickerOfJournal<Entry extends Transaction>(
  entry: Entry,
  journal: readonly Transaction[],
  marketSymbols: Readonly<Record<string, string>>,
): Entry {
  if (!isSecurityEntry(entry)) return entry;
  const { id, accountId, ticker } = entry;
  const ofAccount = journal
    .filter(isSecurityEntry)
    .filter((known) => known.accountId === accountId);
  if (ofAccount.some((known) => known.ticker === ticker)) return entry;
  const isin = isinOf(entry);
  const known = ofAccount.find(
    (other) =>
      other.id !== id &&
      (ownValue(marketSymbols, other.ticker)?.toUpperCase() === ticker.toUpperCase() ||
        (isin !== undefined && other.ticker.toUpperCase() === isin)),
  );
  return known ? { ...entry, ticker: known.ticker } : entry;
}
