import { createStore, type StoreApi } from "zustand/vanilla";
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
  // Raised by every replacement, so that a load that answers late never wins over it.
  let generation = 0;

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

  async function save(): Promise<void> {
    await storage.save(key, options.write(currentData()));
    if (store.getState().saveError !== null) setState({ saveError: null });
  }

  async function load(): Promise<void> {
    const startedAt = generation;
    try {
      const { data, rewrite } = options.read(await storage.load(key));
      if (generation !== startedAt) return;
      setState({ ...data, hydrated: true } as Partial<Data>);
      if (rewrite)
        await save().catch((error) => console.error(`[${name}] saveData failed:`, error));
    } catch (error) {
      console.error(
        `[${name}.init] Chargement échoué — abandon pour préserver ${preserved}.`,
        error,
      );
    }
  }

  function init(): Promise<void> {
    if (runningLoad) return runningLoad;
    if (store.getState().hydrated) return Promise.resolve();
    runningLoad = load().finally(() => {
      runningLoad = null;
    });
    return runningLoad;
  }

  async function change(update: (data: Data) => Partial<Data> | null): Promise<void> {
    await init();
    if (!store.getState().hydrated) throw new Error(DOCUMENT_NOT_LOADED);
    const before = currentData();
    const patch = update(before);
    if (!patch) return;
    setState(patch);
    try {
      await save();
    } catch (error) {
      console.error(`[${name}] saveData failed:`, error);
      const message = error instanceof Error ? error.message : String(error);
      if (options.whenWriteFails === "notice") {
        setState({ saveError: message });
        return;
      }
      takeBack(before, patch);
      throw error;
    }
  }

  /** Undoes a change, unless a later one has already built on it. */
  function takeBack(before: Data, patch: Partial<Data>): void {
    const now = store.getState();
    const changed = Object.keys(patch) as (keyof Data)[];
    if (changed.every((field) => now[field] === patch[field])) {
      setState(Object.fromEntries(changed.map((field) => [field, before[field]])) as Partial<Data>);
    }
  }

  async function replaceWith(data: Data): Promise<void> {
    generation += 1;
    setState({ ...data, hydrated: true } as Partial<Data>);
    await save();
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
    if (!store.getState().hydrated || runningLoad) return;
    runningLoad = load().finally(() => {
      runningLoad = null;
    });
  });

  registerKeeper({
    key,
    init,
    isLoaded: () => store.getState().hydrated,
    snapshot: () => options.write(currentData()),
    replaceAll,
    clearAll,
  });

  return store;
}
