import { type Account, DEFAULT_TITULAIRE_ID, PEA_DEFAULT_ACCOUNT_ID } from "../accounts/records";
import { findAccount, isPeaTypeAccount, positionAccountId } from "../accounts/rules";
import { groupBy } from "../format/groupBy";
import { normalizeTicker } from "../format/text";
import type { JournalPosition } from "../journal/engine";
import type { JournalSecurity } from "../journal/journalSecurities";
import {
  groupSecurities,
  isSameSecurity,
  type MarketSymbols,
  type SecurityName,
} from "../reference/securities";
import type { Holdings } from "./facts";
import { hasShares } from "./lines";
import type { Position } from "./records";

export interface LineMatching {
  /** The holdings to show: all but those that a stored line stands for. */
  holdings: JournalPosition[];
  /** The stored line that lends a holding its name, sector, notes… */
  lineOf: ReadonlyMap<JournalPosition, Position>;
  /** The stored lines whose shares the journal doesn't count. */
  keptLines: Position[];
}

type Securities = ReadonlyMap<string, JournalSecurity>;

interface MatchedLine {
  line: Position;
  /** What the journal knows the line as. */
  known: readonly JournalSecurity[];
  /** They are written alike. */
  isExact: boolean;
  /** The journal says how many are held. */
  isCounted: boolean;
}

/**
 * Tells which holdings of the journal and which stored lines are one security of one account.
 * Closed holdings change nothing in what is held.
 */
export function matchStoredLines(
  { positions: lines, accounts, marketSymbols }: Holdings,
  journalHoldings: readonly JournalPosition[],
  securities: Securities,
): LineMatching {
  const matches = matchesOf(lines, securities, marketSymbols);
  // The line that is written like the journal lends its words before one under another name.
  const matchByKey = new Map(
    matches
      .toSorted((a, b) => Number(a.isExact) - Number(b.isExact))
      .flatMap((match) => match.known.map(({ key }) => [key, match])),
  );

  const isCounted = (key: string) => securities.get(key)?.isCounted === true;
  const holdings = journalHoldings.filter(({ key }) => isCounted(key) || !matchByKey.has(key));
  const lineOf = new Map<JournalPosition, Position>();
  const lentLines = new Set<Position>();
  for (const holding of holdings) {
    const match = matchByKey.get(holding.key);
    if (!match || lentLines.has(match.line)) continue;
    lineOf.set(holding, match.line);
    if (!holding.isClosed) lentLines.add(match.line);
  }

  const freeLines = matches.flatMap((match) =>
    match.isCounted || !hasShares(match.line) ? [] : [match.line],
  );
  const movedLines = moveFromOldPea(freeLines, holdings, accounts, lineOf);
  return { holdings, lineOf, keptLines: freeLines.filter((line) => !movedLines.has(line)) };
}

const nameOfLine = ({ ticker, isin, nom, devise, isListed }: Position): SecurityName => {
  return { ticker, isin, name: nom, devise, isListed };
};

function matchesOf(
  lines: readonly Position[],
  securities: Securities,
  marketSymbols: MarketSymbols,
): MatchedLine[] {
  const byAccount = groupBy(securities.values(), ({ accountId }) => accountId);
  const found = new Map<Position, MatchedLine>();
  for (const [accountId, held] of groupBy(lines, positionAccountId)) {
    const known = byAccount.get(accountId) ?? [];
    const groups = groupSecurities([...known, ...held.map(nameOfLine)], marketSymbols);
    for (const [index, line] of held.entries()) {
      const group = groups[known.length + index];
      const same = known.filter((_, place) => groups[place] === group);
      const isExact = same.some(({ ticker }) => ticker === line.ticker);
      const isCounted = same.some((security) => security.isCounted);
      found.set(line, { line, known: same, isExact, isCounted });
    }
  }
  return lines.flatMap((line) => found.get(line) ?? []);
}

/**
 * Earlier versions knew one PEA, whose lines lie in the default account. When the same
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
