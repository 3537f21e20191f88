import { type ChangeableDocument, type DocumentChange, replacing } from "./changeTogether";
import type { DataKey } from "./keys";

/**
 * Whoever holds a document in memory. Demonstration mode, reset and backups act on
 * all documents, features included, without importing the features.
 */
interface DocumentKeeper {
  key: DataKey;
  /** Puts a whole stored document in place, as a part of a change: see `changeTogether`. */
  replacing: (stored: unknown) => DocumentChange;
  emptying: () => DocumentChange;
  /** How many records of a stored document would be left out of the figures. */
  countUnusable: (stored: unknown) => number;
}

const keepers = new Map<DataKey, DocumentKeeper>();

export function registerKeeper(keeper: DocumentKeeper): void {
  keepers.set(keeper.key, keeper);
}

/** Also for a document whose feature isn't loaded. Null empties it. */
export function replacingDocument(key: DataKey, stored: unknown): DocumentChange {
  const keeper = keepers.get(key);
  if (!keeper) return replacing(documentOnDisk(key), { stored });
  return stored === null ? keeper.emptying() : keeper.replacing(stored);
}

/** None for a document whose feature isn't loaded. */
export function countUnusableIn(key: DataKey, stored: unknown): number {
  return keepers.get(key)?.countUnusable(stored) ?? 0;
}

/** Nothing in memory follows it: its feature will read it when it is loaded. */
function documentOnDisk(key: DataKey): ChangeableDocument<{ stored: unknown }> {
  return {
    key,
    whenLoaded: async () => {},
    isLoaded: () => true,
    current: () => ({ stored: null }),
    toStored: ({ stored }) => stored,
    takeOver: () => {},
  };
}
