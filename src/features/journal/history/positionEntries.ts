/*
 * Collects the journal entries that belong to one holding, matched by account and ticker. Entries
 * on shares come from the replayed journal, which groups them by key; those of money alone are
 * picked from the journal directly. The two lists are joined without sorting, so a caller that
 * needs them by date has to sort them.
 */
import { positionAccountId } from "../../../core/accounts/rules";
import { replayJournal } from "../../../core/journal/engine";
import { isOfMoneyAlone } from "../../../core/journal/families";
import type { Transaction } from "../../../core/journal/records";
import { securityKey } from "../../../core/journal/securityKey";
import { tickersOf } from "../../../core/reference/securities";
import type { ValuedPosition } from "../../../core/valuation/valuation";

export type HeldSecurity = Pick<ValuedPosition, "ticker" | "otherTickers" | "compte" | "compteId">;

/** The journal's entries on one holding, in its account: a position has all tickers of its security. */
export function entriesOfPosition(
  journal: readonly Transaction[],
  position: HeldSecurity,
): Transaction[] {
  const accountId = positionAccountId(position);
  // One key for each ticker of the security, so entries under a former or other ticker are found
  // too, but only in this account.
  const keys = tickersOf(position).map((ticker) => securityKey(accountId, ticker));
  const ofShares = replayJournal(journal)
    .filter(({ key }) => keys.includes(key))
    .flatMap(({ entries }) => entries);
  const ofMoney = journal
    .filter(isOfMoneyAlone)
    .filter((entry) => keys.includes(securityKey(accountId, entry.ticker)));
  return [...ofShares, ...ofMoney];
}
