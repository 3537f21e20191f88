import { sameSecurities } from "../reading/securityNames";
import { asRead } from "../reading/told";
import type { ToldEntry } from "../records";
import { HASHED } from "../rowOrigin";
import { centsOf, isSameImportedRow } from "./importedRows";
import { RowIndex } from "./rowIndex";

/** Importer, kind of row and account, for an entry whose id was made from its content. */
function importGroupKey(id: string): string | undefined {
  return id.includes(`:${HASHED}`) ? id.slice(0, id.lastIndexOf(":")) : undefined;
}

/** Two equal rows of one file are two operations: their ids end in "#dup" and a rank. */
function rankAmongEqualRows(id: string): number {
  return Number(/#dup(\d+)$/.exec(id)?.[1] ?? 1);
}

const isCompared = ({ source, id }: ToldEntry) =>
  source === "broker_import" && importGroupKey(id) !== undefined;

interface DedupedJournal {
  kept: ToldEntry[];
  removedIds: string[];
}

/** Two files may write a row differently: stored ids that were made of its content then made two entries of it. */
export function dedupeImportedTransactions(entries: readonly ToldEntry[]): DedupedJournal {
  // What the user corrected may now be like another operation of that day.
  const rows = entries.filter(isCompared).map((entry) => ({ entry, row: asRead(entry) }));
  const isSameSecurity = sameSecurities(rows.map(({ row }) => row));
  const index = new RowIndex(
    (row) => [`${importGroupKey(row.id)}:${centsOf(row)}`],
    (known, row) => isSameImportedRow(known, row, isSameSecurity),
  );
  const entryOf = new Map<ToldEntry, ToldEntry>();
  const removed = new Set<ToldEntry>();
  for (const { entry, row } of rows) {
    const rank = rankAmongEqualRows(entry.id);
    const twinRow = index.find(row, ({ id }) => rankAmongEqualRows(id) === rank);
    const twin = twinRow && entryOf.get(twinRow);
    if (twin && !(entry.userEdited && !twin.userEdited)) {
      removed.add(entry);
      continue;
    }
    if (twin) {
      removed.add(twin);
      index.remove(twinRow);
    }
    index.add(row);
    entryOf.set(row, entry);
  }
  return {
    kept: removed.size === 0 ? [...entries] : entries.filter((entry) => !removed.has(entry)),
    removedIds: [...removed].map((entry) => entry.id),
  };
}
