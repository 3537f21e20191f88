import type { Transaction } from "./records";

const HALF_DAY_MS = 12 * 3_600_000;

type ComparedField = "ticker" | "isin" | "quantity" | "amountEur";

export function fieldOf(entry: Transaction, name: ComparedField): unknown {
  return (entry as Partial<Record<ComparedField, unknown>>)[name];
}

function centsOf(entry: Transaction): number | undefined {
  const amountEur = fieldOf(entry, "amountEur");
  return typeof amountEur === "number" ? Math.round(amountEur * 100) : undefined;
}

const halfDayOf = ({ date }: Transaction) => Math.floor(Date.parse(date) / HALF_DAY_MS);

export function isWithinHalfADay(a: Transaction, b: Transaction): boolean {
  const distance = Math.abs(Date.parse(a.date) - Date.parse(b.date));
  return distance < HALF_DAY_MS; // not when a date can't be read
}

/** An importer may call by its ISIN what an earlier version of it called by a symbol. */
function isSameTicker(a: Transaction, b: Transaction): boolean {
  if ((fieldOf(a, "ticker") ?? "") === (fieldOf(b, "ticker") ?? "")) return true;
  return fieldOf(a, "isin") !== undefined && fieldOf(a, "isin") === fieldOf(b, "isin");
}

/** An entry as the file told it, before the user corrected it. */
export const asRead = (entry: Transaction): Transaction =>
  entry.asRead ? ({ ...entry, ...entry.asRead } as Transaction) : entry;

/** The same operation of the broker, read from two files or by two versions of an importer. */
export function isSameImportedRow(a: Transaction, b: Transaction): boolean {
  return (
    a.type === b.type &&
    a.accountId === b.accountId &&
    isWithinHalfADay(a, b) &&
    centsOf(a) !== undefined &&
    centsOf(a) === centsOf(b) &&
    isSameTicker(a, b) &&
    fieldOf(a, "quantity") === fieldOf(b, "quantity")
  );
}

/**
 * Finds among many entries those that can be the same row as another one. Comparing each
 * entry of a large import with all others would take minutes.
 */
export class RowIndex {
  /** By family and amount, then by half day. */
  private readonly shelves = new Map<string, Map<number, Set<Transaction>>>();

  /** Only rows of one family can be the same; an entry without one is left out. */
  constructor(private readonly familyOf: (id: string) => string | undefined) {}

  add(entry: Transaction): void {
    const name = this.shelfOf(entry);
    if (name === undefined) return;
    const shelf = this.shelves.get(name) ?? new Map<number, Set<Transaction>>();
    const entries = shelf.get(halfDayOf(entry)) ?? new Set<Transaction>();
    this.shelves.set(name, shelf.set(halfDayOf(entry), entries.add(entry)));
  }

  remove(entry: Transaction): void {
    this.shelves
      .get(this.shelfOf(entry) ?? "")
      ?.get(halfDayOf(entry))
      ?.delete(entry);
  }

  findSame(
    entry: Transaction,
    isWanted: (known: Transaction) => boolean = () => true,
  ): Transaction | undefined {
    const shelf = this.shelves.get(this.shelfOf(entry) ?? "");
    if (!shelf) return undefined;
    const halfDay = halfDayOf(entry);
    for (const time of [halfDay, halfDay - 1, halfDay + 1]) {
      for (const known of shelf.get(time) ?? []) {
        if (isWanted(known) && isSameImportedRow(known, entry)) return known;
      }
    }
    return undefined;
  }

  private shelfOf(entry: Transaction): string | undefined {
    const family = this.familyOf(entry.id);
    return family === undefined ? undefined : `${family}:${centsOf(entry)}`;
  }
}
