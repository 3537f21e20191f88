import { positionAccountId, positionsOfAccount } from "../../accounts/rules";
import { runPool } from "../../format/async";
import { dayKey, earliestDay } from "../../format/calendar";
import type { SearchResult } from "../../market/records";
import { UNCATEGORIZED_SECTOR_ID } from "../../reference/sectors";
import { findSecurity } from "../../reference/securities";
import { isIsin, isManualTicker, isQuotableTicker } from "../../reference/tickerKinds";
import { migratePenceToGbp } from "../documents/migrations";
import type { Position } from "../records";
import { findListing, SEARCHES_AT_ONCE } from "../securities/findListing";
import { nameOfLine, positionKey, withChanges, withIdAmong } from "./lines";
import { isOneSum } from "./playSaid";
import { withSaid } from "./saidOfLine";

/** A line of an imported snapshot: as the file gives it, and with the symbol found for its ISIN. */
export interface SnapshotLine {
  given: Position;
  line: Position;
  /** The key of the stored line that it is, where the names don't tell. */
  sameAs?: string;
}

function listedAs(line: Position, isin: string, listing: SearchResult): Position {
  const hasOwnName = line.nom !== "" && line.nom !== isin;
  return withChanges(line, {
    ticker: listing.ticker,
    ...(!listing.ticker.includes(".") && { isListed: true }),
    isin: line.isin || isin,
    nom: hasOwnName ? line.nom : listing.nom || line.nom,
    ...(line.valorisationManuelle && {
      valorisationManuelle: false,
      coursManuel: undefined,
      coursManuelDate: undefined,
    }),
  });
}

async function resolveIsin(line: Position): Promise<Position> {
  if (line.type === "SCPI" || !isIsin(line.ticker)) return line;
  const isin = line.ticker.toUpperCase();
  try {
    const listing = await findListing(isin, line);
    if (!listing) {
      console.info(
        `[bulkAddPositions] ISIN ${isin} non résolu : la ligne garde l'ISIN comme ticker, à corriger par l'utilisateur.`,
      );
      return line;
    }
    console.info(`[bulkAddPositions] ISIN ${isin} résolu → ${listing.ticker} (${listing.nom})`);
    return listedAs(line, isin, listing);
  } catch (error) {
    console.warn(`[bulkAddPositions] ISIN resolution failed for ${isin}`, error);
    return line;
  }
}

/** Asks the market once for each security that is known by its ISIN alone. */
export function resolveSnapshot(lines: readonly Position[]): Promise<SnapshotLine[]> {
  return runPool(migratePenceToGbp(lines), SEARCHES_AT_ONCE, async (given) => ({
    given,
    line: await resolveIsin(given),
  }));
}

function findStored(lines: readonly Position[], incoming: Position): Position | undefined {
  if (!isManualTicker(incoming.ticker)) {
    const named = new Map(lines.map((line) => [nameOfLine(line), line]));
    const found = findSecurity([...named.keys()], nameOfLine(incoming));
    return found && named.get(found);
  }
  // An import gives a holding without ISIN a new ticker each time: its name tells it.
  const nameOf = ({ nom }: Position) => nom.trim().toUpperCase();
  return lines.find(
    (line) => isManualTicker(line.ticker) && nameOf(line) && nameOf(line) === nameOf(incoming),
  );
}

/** The value that the file gives to a line without quote. */
function handValueOf(stored: Position, given: Position, ticker: string): number | undefined {
  const isQuoted = !stored.valorisationManuelle && isQuotableTicker(ticker, stored.type);
  return isQuoted || !given.valorisationManuelle ? undefined : given.coursManuel;
}

/** When its units and their cost were true: on the day of the list. */
const dayOfRow = ({ asOf }: Position, today: string) => earliestDay([asOf, today]) ?? today;

/** The price of a unit may be older than the list, where a sum is of its day. */
const dayOfPrice = (row: Position, today: string) =>
  earliestDay([
    dayOfRow(row, today),
    isOneSum(row) ? undefined : row.coursManuelDate?.slice(0, 10),
  ]) ?? today;

function updated(stored: Position, { given, line, sameAs }: SnapshotLine, today: string): Position {
  // A symbol that the user or an earlier import found outlives an import that found none, and
  // "TTE.PA" one that says "TTE": alone that is the share quoted in New York.
  const isListedAlready =
    stored.ticker.includes(".") && !line.ticker.includes(".") && stored.devise === line.devise;
  // Where the name alone says that they are one, the symbol may have been misread.
  const isKnown = sameAs !== undefined && isQuotableTicker(stored.ticker, stored.type);
  const isFound = isQuotableTicker(line.ticker, line.type) && !isListedAlready && !isKnown;
  const ticker = isFound ? line.ticker : stored.ticker;
  const hasSector = stored.secteur && stored.secteur !== UNCATEGORIZED_SECTOR_ID;
  const coursManuel = handValueOf(stored, given, ticker);
  const { quantite, prixRevient } = line;
  const named = withChanges(stored, {
    ticker,
    isListed: isFound ? line.isListed : stored.isListed,
    nom: line.nom,
    devise: line.devise,
    type: line.type,
    bourse: line.bourse || stored.bourse,
    isin: line.isin || stored.isin,
    secteur: hasSector ? stored.secteur : line.secteur || stored.secteur,
    ...(coursManuel !== undefined && { valorisationManuelle: true }),
  });
  const told = withSaid(named, { date: dayOfRow(given, today), quantite, prixRevient });
  return coursManuel === undefined
    ? told
    : withSaid(told, { date: dayOfPrice(given, today), coursManuel });
}

/** The line of the same account that an imported one takes the place of. */
function findReplacedLine(stored: readonly Position[], incoming: Position): Position | undefined {
  return findStored(positionsOfAccount(stored, positionAccountId(incoming)), incoming);
}

/** What an account holds and a new list of its positions lacks: it may have been sold since. */
export function linesNotListed(
  held: readonly Position[],
  listed: readonly Position[],
): readonly Position[] {
  if (listed.length === 0) return [];
  return listed.reduce((left, line) => {
    const match = findReplacedLine(left, line);
    return match ? left.filter((other) => other !== match) : left;
  }, held);
}

/** Each stored line takes in at most one line of the snapshot: what it shows then, from which row, and what is new. */
export function matchSnapshot(
  stored: readonly Position[],
  snapshot: readonly SnapshotLine[],
  today = dayKey(new Date()),
) {
  const updates = new Map<Position, Position>();
  const rows = new Map<Position, Position>();
  const news: SnapshotLine[] = [];
  const meant = new Set(snapshot.map(({ sameAs }) => sameAs));
  for (const incoming of snapshot) {
    const { line, sameAs } = incoming;
    const left = stored.filter((candidate) => !updates.has(candidate));
    const match =
      left.find((candidate) => positionKey(candidate) === sameAs) ??
      findReplacedLine(
        left.filter((candidate) => !meant.has(positionKey(candidate))),
        line,
      );
    if (match) {
      updates.set(match, updated(match, incoming, today));
      rows.set(match, incoming.given);
    } else news.push(incoming);
  }
  return { updates, rows, news };
}

/** The portfolio's lines with those of the snapshot, the new ones at the end. */
export function mergeSnapshot(
  stored: readonly Position[],
  snapshot: readonly SnapshotLine[],
  today: string,
): Position[] {
  const { updates, news } = matchSnapshot(stored, snapshot, today);
  const added: Position[] = [];
  for (const { given, line } of news) {
    const dated = { ...line, asOf: dayOfRow(given, today) };
    const coursManuelDate = `${dayOfPrice(given, today)}T00:00:00.000Z`;
    const valued = line.coursManuelDate ? { ...dated, coursManuelDate } : dated;
    added.push(withIdAmong([...stored, ...added], valued));
  }
  return [...stored.map((line) => updates.get(line) ?? line), ...added];
}

/**
 * Of shares whose operations the journal tells, a list says one thing more: what a unit is worth, where no
 * market does. A sum tells no price of one. Answers with the stored lines, and what they show then.
 */
export function pricedByList(
  stored: readonly Position[],
  told: readonly SnapshotLine[],
  today = dayKey(new Date()),
): ReadonlyMap<Position, Position> {
  const priced = new Map<Position, Position>();
  for (const { given, line } of told) {
    const match = findReplacedLine(
      stored.filter((candidate) => !priced.has(candidate)),
      line,
    );
    const coursManuel = match && handValueOf(match, given, match.ticker);
    if (!match || coursManuel === undefined || isOneSum(given)) continue;
    priced.set(match, withSaid(match, { date: dayOfPrice(given, today), coursManuel }));
  }
  return priced;
}
