import { createStore, type StoreApi } from "zustand/vanilla";
import { messageOf } from "../format/messageOf";
import { type ChangeableDocument, changeTogether, type DocumentChange } from "./changeTogether";
import { countUnusable } from "./damage";
import { createDocumentLife, type DocumentLife, type ReadResult } from "./documentLife";
import { registerKeeper } from "./keepers";
import type { DataKey } from "./keys";
import type { JsonText } from "./storedTexts";

interface DocumentState {
  /** False until the stored document was read, or replaced as a whole. */
  hydrated: boolean;
  /** The message of the last write that failed, until one succeeds. */
  saveError: string | null;
  /** Loads the document once. A failure is logged and leaves the store as it was; the next call tries again. */
  init: () => Promise<void>;
  replaceAll: (stored: unknown) => Promise<void>;
  clearAll: () => Promise<void>;
}

interface DocumentOptions<Data extends object, Actions extends object> {
  key: DataKey;
  /** Names the store in its log lines: "[wealthStore.init] …". */
  name: string;
  empty: () => Data;
  /** Turns the stored document (null when there is none) into data. */
  read: (stored: unknown) => ReadResult<Data>;
  write: (data: Data) => unknown;
  writeJson?: (data: Data) => JsonText;
  actions: (document: DocumentHandle<Data>) => Actions;
  /** What a failed load leaves alone, as its log line says it. */
  preserved?: string;
}

interface DocumentHandle<Data extends object> {
  get: () => Data;
  /**
   * Waits for the load and for earlier changes, and builds on the data as they are then.
   * Memory changes once the document is written. Raises when it can't be loaded or written.
   * An update that returns null changes and writes nothing.
   */
  change: (update: (data: Data) => Partial<Data> | null) => Promise<void>;
  /**
   * The same for what can't be had again, as an answer that was paid for: when it can't be
   * written it stays in memory, for the next write to take along, and this raises all the same.
   */
  keep: (update: (data: Data) => Partial<Data> | null) => Promise<void>;
}

export type DocumentStore<Data extends object, Actions extends object> = StoreApi<
  Data & Actions & DocumentState
> & {
  /** For a step that reads or changes others too: see `changingAll`. */
  document: ChangeableDocument<Data>;
  /** This document's part in a change of several: see `changeTogether`. */
  changing: (update: (data: Data) => Partial<Data> | null) => DocumentChange;
  /** What the pages would make of such a stored document, as it lies in a backup. */
  read: (stored: unknown) => Data;
};

/** A store of its own for a document with the ordinary life. */
export function createDocumentStore<Data extends object, Actions extends object>(
  options: DocumentOptions<Data, Actions>,
): DocumentStore<Data, Actions> {
  const { key, name } = options;
  const dataKeys = Object.keys(options.empty()) as (keyof Data)[];
  const life: DocumentLife<Data> = createDocumentLife<Data>({
    ...options,
    memory: {
      current: currentData,
      take: (change) => setState({ ...change, hydrated: true, saveError: null }),
      wasRead: () => store.getState().hydrated,
    },
  });

  const store = createStore<Data & Actions & DocumentState>()(() => ({
    ...options.empty(),
    ...options.actions({ get: currentData, change, keep }),
    hydrated: false,
    saveError: null,
    init: life.init,
    replaceAll: (stored) => changeTogether([life.replacing(stored)]),
    clearAll: () => changeTogether([emptying()]),
  }));

  function setState(patch: Partial<Data> & Partial<DocumentState>): void {
    store.setState(patch as Partial<Data & Actions & DocumentState>);
  }

  function currentData(): Data {
    const state = store.getState();
    return Object.fromEntries(dataKeys.map((field) => [field, state[field]])) as Data;
  }

  async function change(update: (data: Data) => Partial<Data> | null): Promise<void> {
    let isDecided = false;
    try {
      await life.change((data) => {
        const decided = update(data);
        isDecided = true;
        return decided;
      });
    } catch (error) {
      // Else the change itself was refused, and not its writing.
      if (isDecided) console.error(`[${name}] saveData failed:`, error);
      throw error;
    }
  }

  async function keep(update: (data: Data) => Partial<Data> | null): Promise<void> {
    try {
      await life.change(update);
    } catch (error) {
      console.error(`[${name}] saveData failed:`, error);
      const kept = update(currentData()) as Partial<Data>;
      setState({ ...kept, saveError: messageOf(error) });
      throw error;
    }
  }

  const read = (stored: unknown) => options.read(stored).data;
  const emptying = () => life.replacing(options.write(options.empty()));

  registerKeeper({
    key,
    replacing: life.replacing,
    emptying,
    countUnusable: (stored) => {
      const { unreadable }: { unreadable?: unknown } = read(stored);
      return countUnusable(unreadable);
    },
  });

  return Object.assign(store, { document: life.document, changing: life.changing, read });
}
