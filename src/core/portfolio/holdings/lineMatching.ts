import { type Account, DEFAULT_TITULAIRE_ID, PEA_DEFAULT_ACCOUNT_ID } from "../../accounts/records";
import { findAccount, isPeaTypeAccount, positionAccountId } from "../../accounts/rules";
import { groupBy } from "../../format/groupBy";
import { normalizeTicker } from "../../format/text";
import type { JournalPosition } from "../../journal/engine";
import type { JournalSecurity } from "../../journal/journalSecurities";
import { isSameSecurity } from "../../reference/securities";
import type { Holdings } from "../facts";
import { hasShares, nameOfLine, positionKey } from "../lines/lines";
import type { Position } from "../records";

interface LineMatching {
  /** The holdings to show: all but those that a stored line stands for. */
  holdings: JournalPosition[];
  /** The stored line that lends a holding its name, sector, notes… */
  lineOf: ReadonlyMap<JournalPosition, Position>;
  /** The stored lines whose shares the journal doesn't count. */
  linesBeside: Position[];
}

type Securities = ReadonlyMap<string, JournalSecurity>;

/**
 * Tells which stored line each holding of the journal is shown with, and which lines count beside
 * it. Closed holdings change nothing in what is held.
 */
export function matchStoredLines(
  { positions: lines, accounts, securityOfLine }: Holdings,
  journalHoldings: readonly JournalPosition[],
  securities: Securities,
): LineMatching {
  const keyOf = (line: Position) => securityOfLine.get(positionKey(line)) ?? "";
  const isCounted = (key: string) => securities.get(key)?.isCounted === true;
  const linesByKey = groupBy(lines, keyOf);
  const holdings = journalHoldings.filter(({ key }) => isCounted(key) || !linesByKey.has(key));
  const lineOf = new Map<JournalPosition, Position>();
  for (const holding of holdings) {
    const named = linesByKey.get(holding.key) ?? [];
    // The line that is written like the journal lends its words before one under another name.
    const line = named.find(({ ticker }) => ticker === holding.ticker) ?? named[0];
    if (line) lineOf.set(holding, line);
  }

  const freeLines = lines.filter((line) => !isCounted(keyOf(line)) && hasShares(line));
  const movedLines = moveFromOldPea(freeLines, holdings, accounts, lineOf);
  return { holdings, lineOf, linesBeside: freeLines.filter((line) => !movedLines.has(line)) };
}

/**
 * Documents of the time when there was one PEA have its lines in the default account. When the same
 * owner's journal keeps the security in another PEA, the line has moved there: it is
 * lent to that holding, and answered as moved. A PEA-PME was never meant by that one.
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
    const root = normalizeTicker(line.ticker);
    oldLines.set(root, [...(oldLines.get(root) ?? []), line]);
  }
  const ownerOf = (account: Account | undefined) => account?.ownerId ?? DEFAULT_TITULAIRE_ID;
  const oldPea = findAccount(accounts, PEA_DEFAULT_ACCOUNT_ID);
  const isOtherPea = (accountId: string) => {
    const account = findAccount(accounts, accountId);
    return (
      accountId !== PEA_DEFAULT_ACCOUNT_ID &&
      // Once converted, the default account is one like others: its lines stay in it.
      isPeaTypeAccount(account) &&
      account?.type === (oldPea?.type ?? "pea") &&
      ownerOf(account) === ownerOf(oldPea)
    );
  };

  const movedLines = new Set<Position>();
  for (const holding of holdings) {
    if (holding.isClosed || !isOtherPea(holding.accountId)) continue;
    const candidates = (oldLines.get(normalizeTicker(holding.ticker)) ?? []).filter((line) =>
      isSameSecurity(nameOfLine(line), holding),
    );
    const free = candidates.filter((line) => !movedLines.has(line));
    const line = free.find(({ ticker }) => ticker === holding.ticker) ?? free[0];
    if (line && !lineOf.has(holding)) lineOf.set(holding, line);
    for (const candidate of candidates) movedLines.add(candidate);
  }
  return movedLines;
}
