import { positionsOfAccount } from "../../../core/accounts/rules";
import { dayKey } from "../../../core/format/calendar";
import { dayOfEntry } from "../../../core/journal/reading/told";
import type { JournalEntry } from "../../../core/journal/records";
import { isRounding } from "../../../core/journal/sharesBefore";
import type { Holdings } from "../../../core/portfolio/facts";
import { linesToldByJournal } from "../../../core/portfolio/holdings/linesInJournal";
import { hasShares, positionKey } from "../../../core/portfolio/lines/lines";
import {
  findUnnamed,
  type SameLines,
  type UnnamedLine,
  withSameLines,
} from "../../../core/portfolio/lines/renamedLines";
import {
  findReplacedLine,
  linesNotListed,
  matchSnapshot,
  type SnapshotLine,
} from "../../../core/portfolio/lines/snapshotImport";
import type { Position } from "../../../core/portfolio/records";
import { deriveEffectivePositions } from "../../../core/valuation/effectivePositions";

/** What is held in one account, as a broker or an insurer lists it. */
export interface AccountList {
  accountId: string;
  snapshot: readonly SnapshotLine[];
  /** Those that it names too, and that the user doesn't import. */
  others?: readonly Position[];
}

/** Its positions, each with the line of the account that it is. */
export function matchedSnapshot(
  { accountId, snapshot }: AccountList,
  same: SameLines | undefined,
  positions: readonly Position[],
) {
  const held = positionsOfAccount(positions, accountId).filter(hasShares);
  const unnamed = findUnnamed(held, snapshot, same);
  return { unnamed, snapshot: withSameLines(snapshot, unnamed) };
}

interface ReplacedLine {
  stored: Position;
  /** What it shows then, with the payments made since. */
  line: Position;
}

/** A security whose operations the journal tells: its shares in the list, and there on the same day. */
export interface CountedSecurity {
  /** Of the list where it names it, else as the account shows it. */
  line: Position;
  listed: number;
  counted: number;
}

export interface ListForecast {
  /** How many positions the account takes. */
  takenCount: number;
  /** Positions that stay as they are: the journal counts their securities, and as many shares. */
  toldByJournal: readonly Position[];
  /** The journal counts another number: it lacks operations. */
  miscounted: readonly CountedSecurity[];
  /** Lines of the account whose place a position of the list takes. */
  replaced: readonly ReplacedLine[];
  /** Lines that may have another name there. */
  unnamed: readonly UnnamedLine[];
  /** What the account holds and the list lacks. */
  notListed: readonly Position[];
}

function miscountedSecurities(
  { accountId, snapshot }: AccountList,
  listed: readonly Position[],
  { holdings, told }: Known,
): CountedSecurity[] {
  if (listed.length === 0) return [];
  const day = snapshot[0]?.given.asOf ?? dayKey(new Date());
  const journal = holdings.journal.filter((entry) => dayOfEntry(entry) <= day);
  const held = positionsOfAccount(deriveEffectivePositions({ ...holdings, journal }), accountId);
  const counted = linesToldByJournal([...held, ...listed], told, holdings.marketSymbols);
  const left = new Set(held.filter((line) => counted.has(line)));
  const ofList = listed
    .filter((line) => counted.has(line))
    .map((line): CountedSecurity => {
      const match = findReplacedLine([...left], line);
      if (match) left.delete(match);
      return { line, listed: line.quantite, counted: match?.quantite ?? 0 };
    });
  const unlisted = Array.from(left, (line) => ({ line, listed: 0, counted: line.quantite }));
  return [...ofList, ...unlisted].filter(
    (one) => !isRounding(one.listed - one.counted, one.counted),
  );
}

interface Known {
  holdings: Holdings;
  /** The journal as it was told. */
  told: readonly JournalEntry[];
}

/** What a list makes of an account, for the user to know before he imports it. */
export function forecastList(
  list: AccountList,
  same: SameLines | undefined,
  known: Known,
): ListForecast {
  const { accountId, snapshot, others = [] } = list;
  const { positions, marketSymbols } = known.holdings;
  const lines = snapshot.map(({ line }) => line);
  const listed = [...lines, ...others];
  // No broker lists the coins that somebody keeps at home.
  const held = positionsOfAccount(positions, accountId).filter(
    (line) => hasShares(line) && line.type !== "METAL",
  );
  const told = linesToldByJournal([...listed, ...held], known.told, marketSymbols);
  const news = { ...list, snapshot: snapshot.filter(({ line }) => !told.has(line)) };
  const matched = matchedSnapshot(news, same, positions);
  const { updates } = matchSnapshot(positions, matched.snapshot);
  const asked = new Set(matched.unnamed.map(({ stored }) => positionKey(stored)));
  const miscounted = miscountedSecurities(list, listed, known);
  const isMiscounted = (line: Position) => miscounted.some((one) => one.line === line);
  return {
    takenCount: news.snapshot.length,
    toldByJournal: lines.filter((line) => told.has(line) && !isMiscounted(line)),
    miscounted,
    replaced: Array.from(updates, ([stored, line]) => ({ stored, line })),
    unnamed: matched.unnamed,
    notListed: linesNotListed(
      held.filter((line) => !told.has(line) && !asked.has(positionKey(line))),
      listed,
    ),
  };
}
