import type { Account } from "../accounts/records";
import { envelopeOfAccountType, findAccount, positionAccountId } from "../accounts/rules";
import { normalizeTicker } from "../format/text";
import { replayJournal } from "../journal/engine";
import {
  changesShares,
  isSecurityEntry,
  type SecurityEntry,
  securityOf,
} from "../journal/families";
import { sortTransactions } from "../journal/order";
import type { Transaction } from "../journal/records";
import { securityKey } from "../journal/securityKey";
import type { Position } from "../portfolio/records";
import { isSameSecurity } from "../reference/sameSecurity";
import { securitiesOfJournal } from "./journalSecurities";
import { type MarketSymbols, matchStoredLines } from "./lineMatching";

export interface HandKeptShares {
  line: Position;
  /** The first entry that makes the journal count the security. */
  entry: SecurityEntry;
}

export interface Holdings {
  lines: readonly Position[];
  journal: readonly Transaction[];
  accounts: readonly Account[];
  marketSymbols?: MarketSymbols;
}

function matchWithJournal({ lines, journal, accounts, marketSymbols }: Holdings) {
  const replayed = replayJournal(journal);
  const securities = securitiesOfJournal(replayed);
  const held = replayed.filter(({ isClosed }) => !isClosed);
  return { securities, ...matchStoredLines(lines, held, securities, accounts, marketSymbols) };
}

/** The stored lines that the journal doesn't know. */
export function linesKeptByHand(holdings: Holdings): Position[] {
  return matchWithJournal(holdings).keptLines;
}

/**
 * The shares kept by hand that would vanish once the journal holds these entries: from then
 * on it alone says how many there are.
 */
export function handKeptSharesBefore(
  added: readonly Transaction[],
  { lines, journal, accounts }: Holdings,
): HandKeptShares[] {
  const counted = sortTransactions(added.filter(isSecurityEntry).filter(changesShares));
  const roots = new Set(counted.map(({ ticker }) => normalizeTicker(ticker)));
  const isConcerned = ({ ticker }: { ticker: string }) => roots.has(normalizeTicker(ticker));
  const concernedLines = lines.filter(isConcerned);
  if (concernedLines.length === 0) return [];

  const match = (entries: readonly Transaction[]) =>
    matchWithJournal({ lines: concernedLines, journal: entries, accounts });
  const known = journal.filter(isSecurityEntry).filter(isConcerned);
  const before = match(known);
  const after = match([...known, ...counted]);

  return before.keptLines.flatMap((line) => {
    const keys = after.keysOf.get(line) ?? [];
    const ownEntry = counted.find(({ accountId, ticker }) =>
      keys.includes(securityKey(accountId, ticker)),
    );
    const wasCounted = before.keysOf
      .get(line)
      ?.some((key) => before.securities.get(key)?.lastCountedDate);
    const isGone = !after.keptLines.includes(line);
    const entry =
      ownEntry ?? counted.find((candidate) => isSameSecurity(securityOf(candidate), line));
    // A sale of the time before the line would leave it as it is, but what was sold is gone.
    const isTakenOver = isGone || (ownEntry && !wasCounted);
    return entry && isTakenOver && line.quantite > 0 ? [{ line, entry }] : [];
  });
}

/**
 * The stored lines after a change of the journal: shares that it counted before went with their
 * entry, or were sold. Their line must not come back as if they were kept by hand.
 */
export function linesAfterChange(
  { lines, journal, ...others }: Holdings,
  changed: readonly Transaction[],
): readonly Position[] {
  const before = matchWithJournal({ lines, journal, ...others });
  const after = matchWithJournal({ lines, journal: changed, ...others });
  const returning = after.keptLines.filter((line) => !before.keptLines.includes(line));
  if (returning.length === 0) return lines;
  /** Where the entries of a line have gone, if they were in the wrong account. */
  const movedTo = ({ ticker }: Position) =>
    [...after.securities.values()].find(
      (security) =>
        security.ticker === ticker &&
        !before.securities.has(security.key) &&
        !lines.some(
          (line) => line.ticker === ticker && positionAccountId(line) === security.accountId,
        ),
    )?.accountId;
  return lines.flatMap((line) => {
    if (!returning.includes(line)) return line;
    const lastDates = (after.keysOf.get(line) ?? []).flatMap(
      (key) => after.securities.get(key)?.lastCountedDate ?? [],
    );
    const createdAt = lastDates.sort().at(-1);
    if (createdAt) return { ...line, createdAt };
    const account = findAccount(others.accounts, movedTo(line) ?? "");
    return account
      ? { ...line, compteId: account.id, compte: envelopeOfAccountType(account.type) }
      : [];
  });
}
