import { positionAccountId } from "../../../core/accounts/rules";
import { replayJournal } from "../../../core/journal/engine";
import { securitiesOfJournal } from "../../../core/journal/journalSecurities";
import type { Transaction } from "../../../core/journal/records";
import { isSameSecurity } from "../../../core/reference/securities";
import type { ValuedPosition } from "../../../core/valuation/valuation";

export type HeldSecurity = Pick<
  ValuedPosition,
  "ticker" | "otherTickers" | "devise" | "compte" | "compteId"
>;

/** The journal's entries on one holding, in its account: an import may write the ticker differently. */
export function entriesOfPosition(
  journal: readonly Transaction[],
  position: HeldSecurity,
): Transaction[] {
  const accountId = positionAccountId(position);
  const replayed = replayJournal(journal);
  const securities = securitiesOfJournal(replayed);
  return replayed
    .filter(({ key }) => {
      const security = securities.get(key);
      return security?.accountId === accountId && isSameSecurity(security, position);
    })
    .flatMap(({ entries }) => entries);
}
