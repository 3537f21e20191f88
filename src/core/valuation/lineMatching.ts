import { type Account, DEFAULT_TITULAIRE_ID, PEA_DEFAULT_ACCOUNT_ID } from "../accounts/records";
import { findAccount, isPeaTypeAccount, positionAccountId } from "../accounts/rules";
import { ownValue } from "../format/ownValue";
import { normalizeTicker } from "../format/text";
import type { JournalPosition } from "../journal/engine";
import { securityKey } from "../journal/securityKey";
import type { Position } from "../portfolio/records";
import { isinOf, isSameSecurity, type NamedSecurity } from "../reference/sameSecurity";
import type { JournalSecurity } from "./journalSecurities";

export interface LineMatching {
  /** The holdings to show: all but those that a stored line stands for. */
  holdings: JournalPosition[];
  /** The stored line that lends a holding its name, sector, notes… */
  lineOf: ReadonlyMap<JournalPosition, Position>;
  /** The stored lines that the journal hasn't replaced. */
  keptLines: Position[];
  /** By what keys the journal knows a line, if at all. */
  keysOf: ReadonlyMap<Position, readonly string[]>;
}

type Securities = ReadonlyMap<string, JournalSecurity>;

/** From a ticker of the journal to the symbol that the market knows it by. */
export type MarketSymbols = Readonly<Record<string, string>>;

interface MatchedLine {
  line: Position;
  /** Keys of what the journal knows the line as. */
  keys: readonly string[];
  /** They are written alike. */
  isExact: boolean;
  /** The journal counts its shares, and has done so since the line was entered. */
  isOutdated: boolean;
}

/**
 * Tells which holdings of the journal and which stored lines are one security of one
 * account. Tickers written alike go together first; what is left is compared without
 * suffix. Closed holdings change nothing in what is held.
 */
export function matchStoredLines(
  lines: readonly Position[],
  journalHoldings: readonly JournalPosition[],
  securities: Securities,
  accounts: readonly Account[],
  marketSymbols: MarketSymbols = {},
): LineMatching {
  const matches = matchesOf(lines, securities, marketSymbols);
  // The line that is written like the journal lends its words before one under the market's symbol.
  const matchByKey = new Map(
    matches
      .toSorted((a, b) => Number(a.isExact) - Number(b.isExact))
      .flatMap((match) => match.keys.map((key) => [key, match])),
  );

  const isCounted = (key: string) => securities.get(key)?.lastCountedDate !== undefined;
  const holdings = journalHoldings.filter(({ key }) => isCounted(key) || !matchByKey.has(key));
  const openKeys = new Set(holdings.filter(({ isClosed }) => !isClosed).map(({ key }) => key));
  const lineOf = new Map<JournalPosition, Position>();
  const lentLines = new Set<Position>();
  for (const holding of holdings) {
    const match = matchByKey.get(holding.key);
    if (!match || lentLines.has(match.line) || (holding.isClosed && !match.isOutdated)) continue;
    lineOf.set(holding, match.line);
    if (!holding.isClosed) lentLines.add(match.line);
  }

  const freeLines = matches.filter(({ keys }) => !keys.some((key) => openKeys.has(key)));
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
    keysOf: new Map(matches.map(({ line, keys }) => [line, keys])),
  };
}

/** What a security may be found by: its ticker without suffix, and its ISIN. */
function namesOf(security: NamedSecurity): string[] {
  return [normalizeTicker(security.ticker), isinOf(security) ?? ""].filter((name) => name !== "");
}

function matchesOf(
  lines: readonly Position[],
  securities: Securities,
  marketSymbols: MarketSymbols,
): MatchedLine[] {
  const onMarket = ({ ticker, devise }: JournalSecurity): NamedSecurity | undefined => {
    const symbol = ownValue(marketSymbols, ticker);
    return symbol === undefined ? undefined : { ticker: symbol, devise };
  };
  const securitiesByName = new Map<string, Set<JournalSecurity>>();
  for (const security of securities.values()) {
    const listing = onMarket(security);
    for (const name of [...namesOf(security), ...(listing ? namesOf(listing) : [])]) {
      const key = securityKey(security.accountId, name);
      const alike = securitiesByName.get(key);
      if (alike) alike.add(security);
      else securitiesByName.set(key, new Set([security]));
    }
  }
  const isSame = (security: JournalSecurity, line: Position) => {
    const listing = onMarket(security);
    return isSameSecurity(security, line) || (!!listing && isSameSecurity(listing, line));
  };
  const exactKeys = lines.map((line) => securityKey(positionAccountId(line), line.ticker));
  const storedKeys = new Set(exactKeys);

  return lines.map((line, index) => {
    const exactKey = exactKeys[index];
    const found = namesOf(line).flatMap((name) => [
      ...(securitiesByName.get(securityKey(positionAccountId(line), name)) ?? []),
    ]);
    const alike = [...new Set(found)];
    const exact = alike.find(({ key }) => key === exactKey);
    const known = exact?.lastCountedDate
      ? [exact]
      : alike.filter(
          (security) =>
            security === exact ||
            ownValue(marketSymbols, security.ticker) === line.ticker ||
            (!storedKeys.has(security.key) && isSame(security, line)),
        );
    return {
      line,
      keys: known.map(({ key }) => key),
      isExact: exact !== undefined,
      // A line entered after the last sale is a new purchase, not an old copy of the journal.
      isOutdated: known.some(
        ({ lastCountedDate }) => lastCountedDate && (line.createdAt ?? "") <= lastCountedDate,
      ),
    };
  });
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
      isSameSecurity(line, holding),
    );
    const free = candidates.filter((line) => !movedLines.has(line));
    const line = free.find(({ ticker }) => ticker === holding.ticker) ?? free[0];
    if (line && !lineOf.has(holding)) lineOf.set(holding, line);
    for (const candidate of candidates) movedLines.add(candidate);
  }
  return movedLines;
}
