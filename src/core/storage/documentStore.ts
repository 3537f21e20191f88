import { createStore, type StoreApi } from "zustand/vanilla";
import { messageOf } from "../format/messageOf";
import { createChangeWriter } from "./changeWriter";
import { registerKeeper } from "./keepers";
import type { DataKey } from "./keys";
import { storage } from "./storage";

export interface DocumentLife {
  /** False until the stored document was read, or replaced as a whole. */
  hydrated: boolean;
  /** The message of the last write that failed, until one succeeds. */
  saveError: string | null;
  /** Loads the document once. A failure is logged and leaves the store as it was; the next call tries again. */
  init: () => Promise<void>;
  replaceAll: (stored: unknown) => Promise<void>;
  clearAll: () => Promise<void>;
}

interface ReadResult<Data> {
  data: Data;
  /** The stored form was repaired while reading: write it back. */
  rewrite?: boolean;
}

interface DocumentOptions<Data extends object, Actions extends object> {
  key: DataKey;
  /** Names the store in its log lines: "[wealthStore.init] …". */
  name: string;
  empty: () => Data;
  /** Turns the stored document (null when there is none) into data, dropping what can't be used. */
  read: (stored: unknown) => ReadResult<Data>;
  write: (data: Data) => unknown;
  actions: (document: DocumentHandle<Data>) => Actions;
  /**
   * "raise": the caller learns of a failed write and the change is taken back.
   * "notice": the change stays in memory and `saveError` tells the user.
   */
  whenWriteFails: "raise" | "notice";
  /** What a failed load leaves alone, as its log line says it. */
  preserved?: string;
}

export interface DocumentHandle<Data extends object> {
  get: () => Data;
  /**
   * Waits for the load, applies the change to the data as they are then, and writes.
   * Raises when the document can't be loaded: nothing would keep the change.
   * An update that returns null changes and writes nothing.
   */
  change: (update: (data: Data) => Partial<Data> | null) => Promise<void>;
}

export type DocumentStore<Data extends object, Actions extends object> = StoreApi<
  Data & Actions & DocumentLife
>;

export const DOCUMENT_NOT_LOADED =
  "Les données enregistrées n'ont pas pu être lues : rien n'a été modifié. Réessayez dans un instant.";

/** The life that the simple documents share: load once, never write before a load, write whole. */
export function createDocumentStore<Data extends object, Actions extends object>(
  options: DocumentOptions<Data, Actions>,
): DocumentStore<Data, Actions> {
  const { key, name, preserved = "le fichier disque" } = options;
  const dataKeys = Object.keys(options.empty()) as (keyof Data)[];
  let runningLoad: Promise<void> | null = null;
  // Raised whenever memory or another window gets a newer document, so that a load that
  // answers late never wins over it.
  let generation = 0;
  let isOutdated = false;
  const writer = createChangeWriter<Data>({
    current: currentData,
    write: async (data) => {
      await storage.save(key, options.write(data));
      if (store.getState().saveError !== null) setState({ saveError: null });
    },
    takeBack: (lastKept) => {
      if (options.whenWriteFails === "raise") setState(lastKept);
    },
  });

  const store = createStore<Data & Actions & DocumentLife>()(() => ({
    ...options.empty(),
    ...options.actions({ get: currentData, change }),
    hydrated: false,
    saveError: null,
    init,
    replaceAll,
    clearAll,
  }));

  function setState(patch: Partial<Data> | Partial<DocumentLife>): void {
    store.setState(patch as Partial<Data & Actions & DocumentLife>);
  }

  function currentData(): Data {
    const state = store.getState();
    return Object.fromEntries(dataKeys.map((field) => [field, state[field]])) as Data;
  }

  /** Whether memory holds what is stored, or what is about to be. */
  function isLoaded(): boolean {
    return store.getState().hydrated && !isOutdated;
  }

  /** Takes a whole document into memory. */
  function takeOver(data: Data): void {
    isOutdated = false;
    writer.forgetChanges();
    setState({ ...data, hydrated: true } as Partial<Data>);
  }

  async function load(): Promise<void> {
    try {
      while (!isLoaded()) {
        const startedAt = generation;
        const { data, rewrite } = options.read(await storage.load(key));
        if (generation !== startedAt) continue;
        takeOver(data);
        if (rewrite) {
          await writer.save().catch((error) => console.error(`[${name}] saveData failed:`, error));
        }
      }
    } catch (error) {
      console.error(
        `[${name}.init] Chargement échoué — abandon pour préserver ${preserved}.`,
        error,
      );
    }
  }

  function init(): Promise<void> {
    if (runningLoad) return runningLoad;
    if (isLoaded()) return Promise.resolve();
    runningLoad = load().finally(() => {
      runningLoad = null;
    });
    return runningLoad;
  }

  async function change(update: (data: Data) => Partial<Data> | null): Promise<void> {
    await init();
    if (!isLoaded()) throw new Error(DOCUMENT_NOT_LOADED);
    const patch = update(currentData());
    if (!patch) return;
    try {
      await writer.change(() => setState(patch));
    } catch (error) {
      console.error(`[${name}] saveData failed:`, error);
      if (options.whenWriteFails === "raise") throw error;
      setState({ saveError: messageOf(error) });
    }
  }

  async function replaceWith(data: Data): Promise<void> {
    generation += 1;
    takeOver(data);
    await writer.save();
  }

  function replaceAll(stored: unknown): Promise<void> {
    return replaceWith(options.read(stored).data);
  }

  function clearAll(): Promise<void> {
    return replaceWith(options.empty());
  }

  // Another window of the application wrote the document: take its version over
  // before this one writes again, so that neither loses what the other entered.
  storage.onForeignChange(key, () => {
    generation += 1;
    if (!store.getState().hydrated) return; // read when it is needed, or by the running load
    isOutdated = true;
    void init();
  });

  registerKeeper({
    key,
    init,
    isLoaded,
    snapshot: () => options.write(currentData()),
    replaceAll,
    clearAll,
  });

  return store;
}
