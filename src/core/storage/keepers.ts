import type { DataKey } from "./keys";

/**
 * Whoever holds a document in memory. Demonstration mode, reset and backups act on
 * all documents, features included, without importing the features.
 */
export interface DocumentKeeper {
  key: DataKey;
  /** Loads the document once; never raises. */
  init: () => Promise<void>;
  isLoaded: () => boolean;
  /** The document as it would be stored now. */
  snapshot: () => unknown;
  /** Replaces the whole document; raises when the write fails. */
  replaceAll: (stored: unknown) => Promise<void>;
  /** Empties the whole document; raises when the write fails. */
  clearAll: () => Promise<void>;
}

const keepers = new Map<DataKey, DocumentKeeper>();

export function registerKeeper(keeper: DocumentKeeper): void {
  keepers.set(keeper.key, keeper);
}

/** The keeper of a document, or nothing when its feature isn't loaded. */
export function keeperOf(key: DataKey): DocumentKeeper | undefined {
  return keepers.get(key);
}
