import type { Transaction } from "./records";

const HALF_DAY_MS = 12 * 3_600_000;
const CONTENT_HASH = ":hash-";

/** Importer, kind of row and account, for an entry whose id was made from its content. */
export function importGroupKey(id: string): string | undefined {
  return id.includes(CONTENT_HASH) ? id.slice(0, id.lastIndexOf(":")) : undefined;
}

function fieldOf(entry: Transaction, name: "ticker" | "quantity"): unknown {
  return (entry as { ticker?: string; quantity?: number })[name];
}

/** The same operation of the broker, read from two files or by two versions of an importer. */
export function isSameImportedRow(a: Transaction, b: Transaction): boolean {
  if (a.type !== b.type || a.accountId !== b.accountId) return false;
  const distance = Math.abs(Date.parse(a.date) - Date.parse(b.date));
  if (!(distance < HALF_DAY_MS)) return false; // also when a date can't be read
  if (!("amountEur" in a && "amountEur" in b)) return false;
  const [first, second] = [a.amountEur, b.amountEur];
  if (first === undefined || second === undefined) return false;
  return (
    Math.round(first * 100) === Math.round(second * 100) &&
    (fieldOf(a, "ticker") ?? "") === (fieldOf(b, "ticker") ?? "") &&
    fieldOf(a, "quantity") === fieldOf(b, "quantity")
  );
}

interface MergedJournal {
  merged: Map<string, Transaction>;
  /** Entries that the user had edited: the import left them alone. */
  preservedIds: string[];
}

/** Brings imported entries into the journal so that a file read twice doesn't double it. */
export function mergeImportedTransactions(
  journal: ReadonlyMap<string, Transaction>,
  incoming: readonly Transaction[],
): MergedJournal {
  const merged = new Map(journal);
  const incomingIds = new Set(incoming.map((entry) => entry.id));
  const candidates = groupImported(journal.values());
  const consumed = new Set<string>();
  const preservedIds: string[] = [];

  for (const entry of incoming) {
    const group = importGroupKey(entry.id);
    const earlier =
      group && !merged.has(entry.id)
        ? candidates
            .get(group)
            ?.find(
              (known) =>
                !incomingIds.has(known.id) &&
                !consumed.has(known.id) &&
                isSameImportedRow(known, entry),
            )
        : undefined;
    if (earlier) {
      consumed.add(earlier.id);
      if (earlier.userEdited) {
        preservedIds.push(earlier.id);
        continue;
      }
      merged.delete(earlier.id);
    }
    if (merged.get(entry.id)?.userEdited) preservedIds.push(entry.id);
    else merged.set(entry.id, entry);
  }
  return { merged, preservedIds };
}

function groupImported(entries: Iterable<Transaction>): Map<string, Transaction[]> {
  const groups = new Map<string, Transaction[]>();
  for (const entry of entries) {
    const group = entry.source === "broker_import" ? importGroupKey(entry.id) : undefined;
    if (!group) continue;
    const members = groups.get(group);
    if (members) members.push(entry);
    else groups.set(group, [entry]);
  }
  return groups;
}

/** Two equal rows of one file are two operations: their ids end in "#dup" and a rank. */
function rankAmongEqualRows(id: string): number {
  return Number(/#dup-?(\d+)$/.exec(id)?.[1] ?? 1);
}

interface DedupedJournal {
  kept: Transaction[];
  removedIds: string[];
}

/** Removes what earlier versions had imported twice under different ids. */
export function dedupeImportedTransactions(entries: readonly Transaction[]): DedupedJournal {
  const keptByGroup = new Map<string, Transaction[]>();
  const removed = new Set<Transaction>();
  for (const entry of entries) {
    const group = entry.source === "broker_import" ? importGroupKey(entry.id) : undefined;
    if (!group) continue;
    const kept = keptByGroup.get(group);
    if (!kept) {
      keptByGroup.set(group, [entry]);
      continue;
    }
    const index = kept.findIndex(
      (known) =>
        rankAmongEqualRows(known.id) === rankAmongEqualRows(entry.id) &&
        isSameImportedRow(known, entry),
    );
    const twin = kept[index];
    if (!twin) {
      kept.push(entry);
    } else if (entry.userEdited && !twin.userEdited) {
      removed.add(twin);
      kept[index] = entry;
    } else {
      removed.add(entry);
    }
  }
  return {
    kept: removed.size === 0 ? [...entries] : entries.filter((entry) => !removed.has(entry)),
    removedIds: [...removed].map((entry) => entry.id),
  };
}
