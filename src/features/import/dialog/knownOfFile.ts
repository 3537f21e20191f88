import type { Account } from "../../../core/accounts/records";
import { positionsOfAccount } from "../../../core/accounts/rules";
import { isTrade } from "../../../core/journal/families";
import { matchEarlierRows } from "../../../core/journal/importing/matchEarlierRows";
import { findTypedOverlap } from "../../../core/journal/importing/typedOverlap";
import { dayOfEntry } from "../../../core/journal/reading/told";
import { originOf } from "../../../core/journal/rowOrigin";
import { byId } from "../../../core/journal/storedJournal";
import type { Facts } from "../../../core/portfolio/facts";
import { hasShares, nameOfLine } from "../../../core/portfolio/lines/lines";
import type { Position } from "../../../core/portfolio/records";
import { findSecurity } from "../../../core/reference/securities";
import { entriesFor } from "./accountImport";
import type { FilePart } from "./fileParts";
import type { SearchedPart } from "./searchMarket";

/** What an account has of a file already, or of the part that concerns one account at the broker. */
export interface KnownOfFile {
  /** Its rows, or the positions of a list that the account holds in the same number: their places. */
  places: ReadonlySet<number>;
  /**
   * What it has less what it lacks, of the time that it tells. Two accounts may well have got the same
   * dividend: the file is the account's own where this is more than nothing, and hardly where it is less.
   */
  weight: number;
}

const NOTHING: KnownOfFile = { places: new Set(), weight: 0 };

function knownRows({ result }: FilePart, account: Account, facts: Facts): KnownOfFile {
  const { transactions, deleted, marketSymbols } = facts;
  const own = [...transactions.values(), ...deleted.values()].filter(
    ({ accountId, asRead }) => (asRead?.accountId ?? accountId) === account.id,
  );
  if (own.length === 0) return NOTHING;
  const rows = entriesFor(account, result, new Map(), transactions);
  const earlier = matchEarlierRows(byId(own), rows, marketSymbols);
  const { twice } = findTypedOverlap(transactions, rows, marketSymbols, deleted);
  const known = new Set([...earlier.keys(), ...twice.map(({ row }) => row)]);
  const days = own.map(dayOfEntry).sort();
  const [first = "", last = ""] = [days[0], days.at(-1)];
  // Whoever types his purchases seldom types fees and dividends.
  const isTyped = own.every(({ source }) => source === "manual");
  const compared = isTyped ? rows.filter(isTrade) : rows;
  const lacking = compared.filter(
    (row) => !known.has(row) && dayOfEntry(row) >= first && dayOfEntry(row) <= last,
  );
  const places = rows.flatMap((row, place) => (known.has(row) ? place : []));
  const weight = compared.filter((row) => known.has(row)).length - lacking.length;
  // What he has typed, or a table of his own, needn't tell all of its time.
  const hasFiles = own.some((entry) => originOf(entry).importer === result.brokerId);
  return { places: new Set(places), weight: hasFiles ? weight : Math.max(0, weight) };
}

function knownPositions(
  { result: { positions = [] }, snapshot }: Partial<SearchedPart> & FilePart,
  account: Account,
  held: readonly Position[],
): KnownOfFile {
  const lines = positionsOfAccount(held, account.id).filter(hasShares).map(nameOfLine);
  if (lines.length === 0) return NOTHING;
  const listed = snapshot?.map(({ line }) => line) ?? positions;
  const found = listed.map((position) => findSecurity(lines, nameOfLine(position)));
  const knownCount = found.filter(Boolean).length;
  return {
    places: new Set(
      found.flatMap((line, place) => (line?.quantite === listed[place]?.quantite ? place : [])),
    ),
    weight: 2 * knownCount - listed.length,
  };
}

/** By the ids of the accounts. `held` is what they hold together. */
export function knownOfPart(
  part: FilePart,
  facts: Facts,
  held: readonly Position[],
): ReadonlyMap<string, KnownOfFile> {
  const isList = part.result.kind === "positions_snapshot";
  return new Map(
    facts.accounts.map((account) => [
      account.id,
      isList ? knownPositions(part, account, held) : knownRows(part, account, facts),
    ]),
  );
}
