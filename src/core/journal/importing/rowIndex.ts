import type { ToldEntry } from "../records";

const HALF_DAY_MS = 12 * 3_600_000;

const halfDayOf = ({ date }: ToldEntry) => Math.floor(Date.parse(date) / HALF_DAY_MS);

/**
 * Finds among many entries those that can be the same row as another one. Comparing each
 * entry of a large import with all others would take minutes.
 */
export class RowIndex {
  /** By what they say, then by half day. */
  private readonly shelves = new Map<string, Map<number, Set<ToldEntry>>>();

  /** Two that are the same have one of their keys in common; an entry without any is left out. */
  constructor(
    private readonly keysOf: (entry: ToldEntry) => readonly (string | number | undefined)[],
    private readonly isSame: (known: ToldEntry, entry: ToldEntry) => boolean,
  ) {}

  add(entry: ToldEntry): void {
    const halfDay = halfDayOf(entry);
    for (const key of this.keysOf(entry)) {
      const shelf = this.shelves.get(String(key)) ?? new Map<number, Set<ToldEntry>>();
      const entries = shelf.get(halfDay) ?? new Set<ToldEntry>();
      this.shelves.set(String(key), shelf.set(halfDay, entries.add(entry)));
    }
  }

  remove(entry: ToldEntry): void {
    for (const key of this.keysOf(entry)) {
      this.shelves.get(String(key))?.get(halfDayOf(entry))?.delete(entry);
    }
  }

  find(
    entry: ToldEntry,
    isWanted: (known: ToldEntry) => boolean = () => true,
  ): ToldEntry | undefined {
    const halfDay = halfDayOf(entry);
    for (const key of this.keysOf(entry)) {
      const shelf = this.shelves.get(String(key));
      for (const time of [halfDay, halfDay - 1, halfDay + 1]) {
        for (const known of shelf?.get(time) ?? []) {
          if (isWanted(known) && this.isSame(known, entry)) return known;
        }
      }
    }
    return undefined;
  }
}
