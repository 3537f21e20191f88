import { replayJournal } from "../../journal/engine";
import { type JournalSecurity, securitiesOfJournal } from "../../journal/journalSecurities";
import type { Question } from "../../journal/questions";
import type { Holdings } from "../facts";
import { hasShares, positionKey } from "../lines/lines";

export interface UntoldHolding {
  accountId: string;
  /** "YYYY-MM-DD": its shares were there before. */
  since: string;
  security: JournalSecurity;
}

/**
 * Securities of which shares were sold, or paid a dividend, that nobody has told or typed: values, gains and
 * contributions of their accounts lack them.
 */
export function untoldHoldings({
  journal,
  positions,
  securityOfLine,
}: Pick<Holdings, "journal" | "positions" | "securityOfLine">): UntoldHolding[] {
  const untold = replayJournal(journal).filter(({ untoldSince }) => untoldSince);
  if (untold.length === 0) return [];
  const securities = securitiesOfJournal(untold);
  // A fund that the user values himself counts beside the journal, which only knows its dividends.
  const typed = new Set(
    positions.filter(hasShares).map((line) => securityOfLine.get(positionKey(line))),
  );
  return untold.flatMap(({ key, accountId, untoldSince: since = "" }) => {
    const security = securities.get(key);
    const isTyped = typed.has(key) && !security?.isCounted;
    return security && !isTyped ? [{ accountId, since, security }] : [];
  });
}

/** Without a split that nobody has told, too many shares seem to be sold: the split is asked about first. */
export const withoutUntoldSplits = (
  holdings: readonly UntoldHolding[],
  splits: readonly Pick<Question, "accountId" | "security">[],
) =>
  holdings.filter(({ accountId, security }) =>
    splits.every(
      (split) => split.accountId !== accountId || split.security?.ticker !== security.ticker,
    ),
  );
