import { isSplit } from "./families";
import { asRead, fieldOf, isSameImportedRow, isWithinHalfADay, RowIndex } from "./importedRows";
import { withRevisedOpenings } from "./opening";
import type { Transaction } from "./records";
import { createTakeover, type TypedDecision } from "./typedDecision";

type Journal = ReadonlyMap<string, Transaction>;

interface MergedJournal {
  merged: ReadonlyMap<string, Transaction>;
  /** Entries that hold what the user typed, or corrected: the import left that alone. */
  preservedIds: string[];
}

/**
 * Without a reference of the broker an id is made of what the row says, often of its line too:
 * a longer file gives the same row another id, and its old one to another row.
 */
const MADE_UP_KEY = /^(hash-|sys-)|\d{4}-\d{2}-\d{2}/;
const RANK = /#(dup)?\d+$/;

/** The ids that one row may have had: they share importer, kind of row and account, or the reference. */
function familyOf(id: string): string {
  const keyStart = id.lastIndexOf(":") + 1;
  return MADE_UP_KEY.test(id.slice(keyStart)) ? id.slice(0, keyStart) : id.replace(RANK, "");
}

/** The same day, and all but one of the fields that a user or a newer importer may have corrected. */
function isSameRowCorrected(known: Transaction, entry: Transaction): boolean {
  if (known.type !== entry.type || !isWithinHalfADay(known, entry)) return false;
  const fields = (["ticker", "quantity", "amountEur"] as const)
    .map((name) => ({ before: fieldOf(known, name), now: fieldOf(entry, name) }))
    .filter(({ before, now }) => before !== undefined || now !== undefined);
  const changed = fields.filter(({ before, now }) => before !== now);
  return changed.length <= 1 && changed.length < fields.length;
}

/** By the id of an incoming entry, that of the stored one which tells its row with other amounts. */
export type EarlierReadings = ReadonlyMap<string, string>;

/** The stored entry that each incoming row has become, if any. No entry stands for two rows. */
export function matchEarlierRows(
  journal: Journal,
  incoming: readonly Transaction[],
  earlierReadings?: EarlierReadings,
): Map<Transaction, Transaction> {
  const read = new Map([...journal].map(([id, entry]) => [id, asRead(entry)]));
  const matched = matchRows(read, incoming, earlierReadings);
  return new Map([...matched].map(([row, known]) => [row, journal.get(known.id) ?? known]));
}

function matchRows(
  journal: Journal,
  incoming: readonly Transaction[],
  earlierReadings: EarlierReadings = new Map(),
): Map<Transaction, Transaction> {
  const earlier = new Map<Transaction, Transaction>();
  const taken = new Set<Transaction>();
  /** Looks for the rows that have none yet. */
  const match = (find: (entry: Transaction) => Transaction | undefined) => {
    for (const entry of incoming) {
      const known = earlier.has(entry) ? undefined : find(entry);
      if (!known || taken.has(known)) continue;
      earlier.set(entry, known);
      taken.add(known);
    }
  };

  match((entry) => {
    const known = journal.get(entry.id);
    return known && isSameImportedRow(known, entry) ? known : undefined;
  });
  const imported = [...journal.values()].filter(
    (known) => known.source === "broker_import" && !taken.has(known),
  );
  const index = new RowIndex(familyOf);
  for (const known of imported) index.add(known);
  match((entry) => {
    const known = index.findSame(entry);
    if (known) index.remove(known);
    return known;
  });
  match((entry) => journal.get(earlierReadings.get(entry.id) ?? ""));
  // What is left is new, or was corrected since by a newer importer or by the user.
  const known = (entry: Transaction) => journal.get(entry.id);
  match((entry) => [known(entry)].find((same) => same && isSameRowCorrected(same, entry)));
  const edited = imported.filter((entry) => entry.userEdited && !taken.has(entry));
  if (edited.length === 0) return earlier;
  match((entry) => {
    const family = familyOf(entry.id);
    return edited.find(
      (candidate) =>
        !taken.has(candidate) &&
        familyOf(candidate.id) === family &&
        isSameRowCorrected(candidate, entry),
    );
  });
  // Corrected beyond recognition: the id alone tells the row, unless it is the line's number.
  match((entry) =>
    entry.id.includes(":sys-") ? undefined : edited.find(({ id }) => id === entry.id),
  );
  return earlier;
}

/** What an earlier import found out, and the file can't tell: a ratio, or how the user counts it. */
function withKnownDetails(entry: Transaction, known: Transaction): Transaction {
  const { onTopOf } = known;
  const row = onTopOf ? { ...entry, onTopOf } : entry;
  if (!isSplit(known) || !isSplit(row) || row.ratio || !known.ratio) return row;
  return { ...row, ratio: known.ratio };
}

function freeId(journal: Journal, id: string): string {
  let free = id;
  for (let rank = 2; journal.has(free); rank += 1) free = `${id}#${rank}`;
  return free;
}

/**
 * Brings imported entries into the journal so that a file read twice, or a longer one of the
 * same account, doubles nothing and takes no other row's place. What the user had typed of the
 * file counts once where he wants it so.
 */
export function mergeImportedTransactions(
  journal: Journal,
  rows: readonly Transaction[],
  decision?: TypedDecision,
  earlierReadings?: EarlierReadings,
): MergedJournal {
  const { named, takeOver, removedIds } = createTakeover(journal, decision);
  const incoming = rows.map(named);
  const before = new Map([...journal].map(([id, entry]) => [id, named(entry)]));
  const merged = new Map(before);
  for (const id of removedIds) merged.delete(id);
  const earlier = matchEarlierRows(merged, incoming, earlierReadings);
  // All that take another id go first: the old one may be another row's now.
  for (const [entry, known] of earlier) {
    if (!known.userEdited && known.id !== entry.id) merged.delete(known.id);
  }
  const preservedIds: string[] = [];
  for (const entry of incoming) {
    const known = earlier.get(entry);
    if (known?.userEdited) {
      preservedIds.push(known.id);
      continue;
    }
    const id = known?.id === entry.id ? entry.id : freeId(merged, entry.id);
    const told = known ? withKnownDetails(entry, known) : takeOver(entry);
    if (told.userEdited) preservedIds.push(id);
    const row = id === told.id ? told : { ...told, id };
    // A row that is read again tells nothing new.
    merged.set(id, known && JSON.stringify(known) === JSON.stringify(row) ? known : row);
  }
  return { merged: withRevisedOpenings(before, merged), preservedIds };
}
