import { isSameSecurity } from "../reference/sameSecurity";
import { changesShares, isDividend, isSecurityEntry, securityOf } from "./families";
import { handKeptPairOf } from "./manualEntries";
import type { Transaction } from "./records";

const HALF_DAY_MS = 12 * 3_600_000;
const CONTENT_HASH = ":hash-";

/** Importer, kind of row and account, for an entry whose id was made from its content. */
export function importGroupKey(id: string): string | undefined {
  return id.includes(CONTENT_HASH) ? id.slice(0, id.lastIndexOf(":")) : undefined;
}

const inCents = (amountEur: number) => Math.round(amountEur * 100);

/**
 * Only rows of one group and one amount can be the same. Without this index a large
 * import, and every start after it, would compare each entry with all others for minutes.
 */
function shelfOf(entry: Transaction): string | undefined {
  const group = importGroupKey(entry.id);
  if (!group || !("amountEur" in entry) || entry.amountEur === undefined) return undefined;
  return `${group}:${inCents(entry.amountEur)}`;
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
    inCents(first) === inCents(second) &&
    (fieldOf(a, "ticker") ?? "") === (fieldOf(b, "ticker") ?? "") &&
    fieldOf(a, "quantity") === fieldOf(b, "quantity")
  );
}

interface MergedJournal {
  merged: Map<string, Transaction>;
  /** Entries that the user had edited: the import left them alone. */
  preservedIds: string[];
}

/**
 * Takes out the shares once kept by hand of what a broker's file tells: it holds their
 * purchases too.
 */
function removeHandKeptShares(
  journal: Map<string, Transaction>,
  incoming: readonly Transaction[],
): void {
  const handKept = [...journal.values()].filter(({ id }) => handKeptPairOf(id));
  const purchases = handKept.filter(isSecurityEntry);
  if (purchases.length === 0) return;
  const told = incoming
    .filter(isSecurityEntry)
    .filter((entry) => changesShares(entry) && !isDividend(entry));
  const replacedPairs = purchases
    .filter((purchase) =>
      told.some(
        (entry) =>
          entry.accountId === purchase.accountId &&
          isSameSecurity(securityOf(entry), securityOf(purchase)),
      ),
    )
    .map(({ id }) => handKeptPairOf(id));
  for (const { id } of handKept) {
    if (replacedPairs.includes(handKeptPairOf(id))) journal.delete(id);
  }
}

/** Brings imported entries into the journal so that a file read twice doesn't double it. */
export function mergeImportedTransactions(
  journal: ReadonlyMap<string, Transaction>,
  incoming: readonly Transaction[],
): MergedJournal {
  const merged = new Map(journal);
  removeHandKeptShares(merged, incoming);
  const incomingIds = new Set(incoming.map((entry) => entry.id));
  const shelves = new Map<string, Transaction[]>();
  for (const entry of journal.values()) {
    if (entry.source === "broker_import") putOnShelf(shelves, shelfOf(entry), entry);
  }
  const consumed = new Set<string>();
  const preservedIds: string[] = [];

  for (const entry of incoming) {
    const shelf = merged.has(entry.id) ? undefined : shelves.get(shelfOf(entry) ?? "");
    const earlier = shelf?.find(
      (known) =>
        !incomingIds.has(known.id) && !consumed.has(known.id) && isSameImportedRow(known, entry),
    );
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

function putOnShelf(
  shelves: Map<string, Transaction[]>,
  name: string | undefined,
  entry: Transaction,
): void {
  if (!name) return;
  const shelf = shelves.get(name);
  if (shelf) shelf.push(entry);
  else shelves.set(name, [entry]);
}

/** Two equal rows of one file are two operations: their ids end in "#dup" and a rank. */
function rankAmongEqualRows(id: string): number {
  return Number(/#dup(\d+)$/.exec(id)?.[1] ?? 1);
}

interface DedupedJournal {
  kept: Transaction[];
  removedIds: string[];
}

/** Removes what earlier versions had imported twice under different ids. */
export function dedupeImportedTransactions(entries: readonly Transaction[]): DedupedJournal {
  const shelves = new Map<string, Transaction[]>();
  const removed = new Set<Transaction>();
  for (const entry of entries) {
    const name = entry.source === "broker_import" ? shelfOf(entry) : undefined;
    const kept = name ? (shelves.get(name) ?? []) : [];
    const rank = rankAmongEqualRows(entry.id);
    const index = kept.findIndex(
      (known) => rankAmongEqualRows(known.id) === rank && isSameImportedRow(known, entry),
    );
    const twin = kept[index];
    if (!twin) {
      putOnShelf(shelves, name, entry);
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
