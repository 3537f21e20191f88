import type { MarketSymbols } from "../../reference/securities";
import type { ToldEntry } from "../records";
import { saysLess } from "../rowOrigin";
import { type ImportedRow, isAsFirstRead } from "./earlierReadings";
import { centsOf, fieldOf } from "./importedRows";
import { editedRow, ofWholeFile, withKnownDetails } from "./knownDetails";
import { matchEarlierRows } from "./matchEarlierRows";
import { withNamesOf } from "./namesOfBoth";
import { withCostsOf } from "./toldOtherwise";
import { createTakeover, type TypedDecision } from "./typedDecision";

type Journal = ReadonlyMap<string, ToldEntry>;

interface MergedJournal {
  merged: ReadonlyMap<string, ToldEntry>;
  /** By the ids of rows that now stand in their place, what earlier files have told. */
  formerRows: Journal;
  /** Rows that no earlier file has told. */
  news: readonly ToldEntry[];
  /** How many of them nobody had typed either. */
  addedCount: number;
  /** Rows that the journal has from an earlier file. */
  knownCount: number;
  /** Rows of an earlier file that the user has deleted: they stay away. */
  deletedCount: number;
  /** Rows that the user had edited since an earlier file: the import left them alone. */
  preservedIds: string[];
}

/** Not that of a deleted row either: its next file is to find it again. */
function freeId(known: readonly Journal[], id: string): string {
  let free = id;
  for (let rank = 2; known.some((entries) => entries.has(free)); rank += 1) free = `${id}#${rank}`;
  return free;
}

/** Two equal rows of one file are two operations: later files are to find both. */
function withRanks(rows: readonly ImportedRow[]): ImportedRow[] {
  const counts = new Map<string, number>();
  return rows.map((row) => {
    const { type, date, timesTakenBack } = row;
    const fields = (["ticker", "isin", "quantity"] as const).map((name) => fieldOf(row, name));
    const key = [type, date.slice(0, 10), ...fields, centsOf(row), timesTakenBack].join("|");
    const rank = (counts.get(key) ?? 0) + 1;
    counts.set(key, rank);
    return rank > 1 ? { ...row, rank } : row;
  });
}

/** A note confirms no dollars that the first importers took for euros. */
const keepsFigures = (stored: ToldEntry, row: ImportedRow) =>
  stored.userEdited === true && (centsOf(stored) === centsOf(row) || !isAsFirstRead(stored, row));

interface ImportedFile {
  marketSymbols?: MarketSymbols | undefined;
  /** What the user says of operations that he had typed himself. */
  decision?: TypedDecision | undefined;
  /** Rows that he has deleted: they are no news. */
  deleted?: Journal | undefined;
}

/**
 * Brings imported entries into the journal so that a file read twice, or a longer one of the
 * same account, doubles nothing and takes no other row's place. What the user had typed of the
 * file counts once where he wants it so.
 */
export function mergeImportedTransactions(
  journal: Journal,
  rows: readonly ImportedRow[],
  { decision, deleted = new Map(), marketSymbols }: ImportedFile = {},
): MergedJournal {
  const incoming = withRanks(rows);
  const { takeOver, isTyped, removedIds, left } = createTakeover(journal, decision);
  const merged = new Map(journal);
  for (const id of removedIds) merged.delete(id);
  for (const entry of left) merged.set(entry.id, entry);
  const all = deleted.size > 0 ? new Map([...deleted, ...merged]) : merged;
  const earlier = matchEarlierRows(all, incoming, marketSymbols);
  // All that take another id go first: the old one may be another row's now.
  for (const [entry, stored] of earlier) {
    const stays = keepsFigures(stored, entry) || stored.id === entry.id || saysLess(entry, stored);
    if (!stays) merged.delete(stored.id);
  }
  const preservedIds: string[] = [];
  const news: ToldEntry[] = [];
  const formerRows = new Map<string, ToldEntry>();
  let knownCount = 0;
  let deletedCount = 0;
  for (const imported of incoming) {
    const stored = earlier.get(imported);
    const { isReferenceItsOwn: _, ...entry } = imported;
    if (stored && !journal.has(stored.id)) {
      deletedCount += 1;
      continue;
    }
    if (stored) knownCount += 1;
    if (stored && keepsFigures(stored, imported)) {
      merged.set(stored.id, editedRow(stored, entry));
      preservedIds.push(stored.id);
      continue;
    }
    if (stored && saysLess(entry, stored)) {
      merged.set(stored.id, ofWholeFile(withCostsOf(entry, withNamesOf(stored, entry)), entry));
      continue;
    }
    const id = stored?.id === entry.id ? entry.id : freeId([merged, deleted], entry.id);
    const told = takeOver(stored ? withKnownDetails(entry, stored) : entry);
    if (!stored) news.push(entry);
    else if (stored.id !== id) formerRows.set(id, stored);
    const { notes, userEdited } = stored ?? {};
    const noted = userEdited ? { ...told, ...(notes && { notes }), userEdited } : told;
    const row = id === told.id ? noted : { ...noted, id };
    // A row that is read again tells nothing new.
    merged.set(id, stored && JSON.stringify(stored) === JSON.stringify(row) ? stored : row);
  }
  const addedCount = news.filter((entry) => !isTyped(entry)).length;
  return { merged, formerRows, preservedIds, news, addedCount, knownCount, deletedCount };
}
