import { messageOf } from "../format/messageOf";
import {
  type ChangeableDocument,
  changeTogether,
  changing,
  type DocumentChange,
  replacing,
} from "./changeTogether";
import { noteUnopened, noteUnusable, whenOpened } from "./damage";
import type { DataKey } from "./keys";
import { lastSaveOf, wasSavedElsewhere } from "./saves";
import { storage } from "./storage";
import type { JsonText } from "./storedTexts";
import { isVaultConfigured, isVaultUnlocked } from "./vaultHolders";

export interface ReadResult<Data> {
  data: Data;
  /** The stored form was repaired while reading: write it back. */
  rewrite?: boolean;
}

interface LifeOptions<Data extends object> {
  key: DataKey;
  /** Names the store in its log lines: "[wealthStore.init] …". */
  name: string;
  /** Turns the stored document (null when there is none) into data; memory may hold more than that. */
  read: (stored: unknown) => ReadResult<Partial<Data>>;
  write: (data: Data) => unknown;
  /** The same as a text, where that is quicker to make. */
  writeJson?: ((data: Data) => JsonText) | undefined;
  /** What a failed load leaves alone, as its log line says it. */
  preserved?: string | undefined;
  /** What a change raises as long as the document can't be read. */
  unreadable?: (() => Error) | undefined;
  /** Reads it again when it can be opened after all; left out, `init` of this document alone. */
  readAgain?: (() => Promise<void>) | undefined;
  /** Where the data are held. */
  memory: {
    current: () => Data;
    /** The first taking is the sign that the document was read. */
    take: (change: Partial<Data>) => void;
    wasRead: () => boolean;
  };
}

export const DOCUMENT_NOT_LOADED =
  "Les données enregistrées n'ont pas pu être lues : rien n'a été modifié. Réessayez dans un instant.";

export interface DocumentLife<Data extends object> {
  /** For a step that reads or changes others too: see `changingAll`. */
  document: ChangeableDocument<Data>;
  /** Loads the document once. A failure is logged and leaves memory as it was; the next call tries again. */
  init: () => Promise<void>;
  isLoaded: () => boolean;
  /** Like `init`, but raises when the document can't be read. */
  whenLoaded: () => Promise<void>;
  /** A change of this document alone. */
  change: (update: (data: Data) => Partial<Data> | null) => Promise<void>;
  /** The same as a part of a larger change. */
  changing: (update: (data: Data) => Partial<Data> | null) => DocumentChange;
  /** Puts a whole stored document in the place of this one. */
  replacing: (stored: unknown) => DocumentChange;
}

/** Load once, never write before a load, write whole, and follow what other windows write. */
export function createDocumentLife<Data extends object>(
  options: LifeOptions<Data>,
): DocumentLife<Data> {
  const { key, name, memory, preserved = "le fichier disque" } = options;
  const unreadable = options.unreadable ?? (() => new Error(DOCUMENT_NOT_LOADED));
  let runningLoad: Promise<boolean> | null = null;
  let isOutdated = false;
  /** Other windows may have saved it since, whether this one has heard of it or not. */
  let knownSave = 0;
  // Raised whenever memory or another window gets a newer document, so that a load that
  // answers late never wins over it.
  let generation = 0;

  const document: ChangeableDocument<Data> = {
    key,
    whenLoaded,
    isLoaded,
    current: memory.current,
    toStored: options.writeJson ?? options.write,
    takeOver,
  };

  function isLoaded(): boolean {
    return memory.wasRead() && !isOutdated && !wasSavedElsewhere(key, knownSave);
  }

  function takeOver(change: Partial<Data>, isWhole: boolean): void {
    generation += 1;
    if (isWhole) isOutdated = false;
    memory.take(change);
    if ("unreadable" in change) noteUnusable(key, change.unreadable);
  }

  /** Tells whether the document was repaired while it was read. */
  async function load(): Promise<boolean> {
    let isRepaired = false;
    try {
      while (!isLoaded()) {
        const startedAt = generation;
        const save = lastSaveOf(key);
        const { data, rewrite } = options.read(await storage.load(key));
        if (generation !== startedAt) continue;
        knownSave = save;
        takeOver(data, true);
        isRepaired = rewrite === true;
      }
    } catch (error) {
      console.error(
        `[${name}.init] Chargement échoué — abandon pour préserver ${preserved}.`,
        error,
      );
      void readLater();
    }
    return isRepaired;
  }

  async function readLater(): Promise<void> {
    const isLocked = isVaultConfigured() && !isVaultUnlocked();
    if (!isLocked) noteUnopened(key);
    await (isLocked ? storage.whenWritable() : whenOpened(key));
    await (options.readAgain ?? init)();
  }

  async function writeBack(): Promise<void> {
    await changeTogether([changing(document, () => ({}))]).catch((error) =>
      console.error(`[${name}] saveData failed:`, messageOf(error)),
    );
  }

  async function init(): Promise<void> {
    if (runningLoad || isLoaded()) return void (await runningLoad);
    runningLoad = load().finally(() => {
      runningLoad = null;
    });
    // Only now: a change waits for the load when another window was faster.
    if (await runningLoad) await writeBack();
  }

  async function whenLoaded(): Promise<void> {
    if (!isLoaded()) await init();
    if (!isLoaded()) throw unreadable();
  }

  storage.onForeignChange(key, () => {
    generation += 1;
    isOutdated = memory.wasRead();
    if (isOutdated) void init(); // else it is read when it is needed, or by the running load
  });

  return {
    document,
    init,
    isLoaded,
    whenLoaded,
    change: (update) => changeTogether([changing(document, update)]),
    changing: (update) => changing(document, update),
    replacing: (stored) => replacing(document, options.read(stored).data),
  };
}
