import { type Account, DEFAULT_TITULAIRE_ID, PEA_DEFAULT_ACCOUNT_ID } from "../accounts/records";
import { findAccount, isPeaTypeAccount, positionAccountId } from "../accounts/rules";
import { normalizeTicker } from "../format/text";
import type { JournalPosition } from "../journal/engine";
import { securityKey } from "../journal/securityKey";
import type { Position } from "../portfolio/records";
import type { JournalSecurity } from "./journalSecurities";

export interface LineMatching {
  /** The holdings to show: all but those that a stored line stands for. */
  holdings: JournalPosition[];
  /** The stored line that lends a holding its name, sector, notes… */
  lineOf: ReadonlyMap<JournalPosition, Position>;
  /** The stored lines that the journal hasn't replaced. */
  keptLines: Position[];
}

/** One key for "TTE" and "TTE.PA"; it never equals the key of an exact ticker. */
function looseKey(accountId: string, ticker: string): string {
  return `~${securityKey(accountId, normalizeTicker(ticker))}`;
}

function exactKeyOf(line: Position): string {
  return securityKey(positionAccountId(line), line.ticker);
}

/**
 * Tells which holdings of the journal and which stored lines are one security of one
 * account. Tickers written alike go together first, since "SAN.PA" and "SAN.MC" are two
 * companies; what is left is compared without suffix. Closed holdings change nothing in
 * what is held.
 */
export function matchStoredLines(
  lines: readonly Position[],
  journalHoldings: readonly JournalPosition[],
  securities: ReadonlyMap<string, JournalSecurity>,
  accounts: readonly Account[],
): LineMatching {
  const exactKeys = lines.map(exactKeyOf);
  const storedKeys = new Set(exactKeys);
  const matchKeys = new Map<string, string>();
  const lastDates = new Map<string, string>();
  for (const [exactKey, security] of securities) {
    const { accountId, ticker, lastCountedDate: date } = security;
    const key = storedKeys.has(exactKey) ? exactKey : looseKey(accountId, ticker);
    matchKeys.set(exactKey, key);
    if (date && date > (lastDates.get(key) ?? "")) lastDates.set(key, date);
  }
  const keyedLines = lines.map((line, index) => {
    const exactKey = exactKeys[index] as string;
    const isCounted = securities.get(exactKey)?.lastCountedDate !== undefined;
    const key = isCounted ? exactKey : looseKey(positionAccountId(line), line.ticker);
    const lastDate = lastDates.get(key);
    // A line entered after the last sale is a new purchase, not an old copy of the journal.
    const isOutdated = lastDate !== undefined && (line.createdAt ?? "") <= lastDate;
    return { line, key, isOutdated };
  });
  const linesByKey = new Map(keyedLines.map((keyed) => [keyed.key, keyed]));

  const holdings = journalHoldings.filter(
    ({ key, accountId, ticker }) =>
      securities.get(key)?.lastCountedDate || !linesByKey.has(looseKey(accountId, ticker)),
  );
  const lineOf = new Map<JournalPosition, Position>();
  const takenKeys = new Set<string>();
  for (const holding of holdings) {
    const key = matchKeys.get(holding.key) as string;
    const match = linesByKey.get(key);
    if (!match || takenKeys.has(key) || (holding.isClosed && !match.isOutdated)) continue;
    lineOf.set(holding, match.line);
    if (!holding.isClosed) takenKeys.add(key);
  }

  const freeLines = keyedLines.filter(({ key }) => !takenKeys.has(key));
  const movedLines = moveFromOldPea(
    freeLines.map(({ line }) => line),
    holdings,
    accounts,
    lineOf,
  );
  return {
    holdings,
    lineOf,
    keptLines: freeLines
      .filter(({ line, isOutdated }) => !isOutdated && !movedLines.has(line))
      .map(({ line }) => line),
  };
}

/**
 * Earlier versions knew one PEA, whose lines lie in the default account. When the same
 * owner's journal keeps the security in another PEA, the line has moved there: it is
 * lent to that holding, and answered as moved.
 */
function moveFromOldPea(
  lines: readonly Position[],
  holdings: readonly JournalPosition[],
  accounts: readonly Account[],
  lineOf: Map<JournalPosition, Position>,
): Set<Position> {
  const oldLines = new Map<string, Position[]>();
  for (const line of lines) {
    if (line.compte !== "PEA" || positionAccountId(line) !== PEA_DEFAULT_ACCOUNT_ID) continue;
    const security = normalizeTicker(line.ticker);
    oldLines.set(security, [...(oldLines.get(security) ?? []), line]);
  }
  const ownerOf = (accountId: string) =>
    findAccount(accounts, accountId)?.ownerId ?? DEFAULT_TITULAIRE_ID;
  const isOtherPea = (accountId: string) =>
    accountId !== PEA_DEFAULT_ACCOUNT_ID &&
    isPeaTypeAccount(findAccount(accounts, accountId)) &&
    ownerOf(accountId) === ownerOf(PEA_DEFAULT_ACCOUNT_ID);

  const movedLines = new Set<Position>();
  for (const holding of holdings) {
    if (holding.isClosed || !isOtherPea(holding.accountId)) continue;
    const candidates = oldLines.get(normalizeTicker(holding.ticker)) ?? [];
    const free = candidates.filter((line) => !movedLines.has(line));
    const line = free.find(({ ticker }) => ticker === holding.ticker) ?? free[0];
    if (line && !lineOf.has(holding)) lineOf.set(holding, line);
    for (const candidate of candidates) movedLines.add(candidate);
  }
  return movedLines;
}
