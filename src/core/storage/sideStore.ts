import { withTimeout } from "../format/async";
import type { StorageKey } from "./keys";

/** Stored forms by document: the JSON text, or the sealed text. Null removes the document. */
export type StoredTexts = ReadonlyMap<StorageKey, string | null>;

/**
 * The browser's other store. It has room for what local storage couldn't hold twice, and all
 * windows see the same in it, while local storage tells them of each other's writes with a delay.
 */
interface SideEntries {
  /** A change of several documents, noted before the first of them is written. */
  change: NotedChange;
  /** The last save of any window. */
  lastSave: { count: number; at: number };
}

interface NotedChange {
  id: string;
  /** The documents as they become, and as they were. */
  texts: StoredTexts;
  earlier: StoredTexts;
}

const DATABASE = "kvn";
const ENTRIES = "entries";
const LIMIT_MS = 10_000;

let opening: Promise<IDBDatabase> | null = null;

function openDatabase(): Promise<IDBDatabase> {
  opening ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open(DATABASE, 1);
    request.onupgradeneeded = () => request.result.createObjectStore(ENTRIES);
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  }).then((database) => {
    // Closed by the browser, or in the way of its removal: the next request opens it again.
    const forget = () => {
      opening = null;
      database.close();
    };
    database.onclose = forget;
    database.onversionchange = forget;
    return database;
  });
  opening.catch(() => {
    opening = null;
  });
  return opening;
}

async function request<Result>(
  mode: IDBTransactionMode,
  ask: (entries: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const database = await openDatabase();
  return new Promise((resolve, reject) => {
    const transaction = database.transaction(ENTRIES, mode);
    const asked = ask(transaction.objectStore(ENTRIES));
    transaction.oncomplete = () => resolve(asked.result);
    transaction.onabort = () => reject(transaction.error);
  });
}

let isSilent = false;

/** Some browsers never answer: they are asked once, and no save waits for them again. */
async function answered<Result>(asked: Promise<Result>): Promise<Result> {
  const timer = setTimeout(() => {
    isSilent = true;
  }, LIMIT_MS);
  return withTimeout(asked, LIMIT_MS).finally(() => clearTimeout(timer));
}

/** All but `isAvailable` raise when the browser refuses or doesn't answer. */
export const sideStore = {
  isAvailable: (): boolean => typeof indexedDB !== "undefined" && !isSilent,

  read: <Name extends keyof SideEntries>(name: Name): Promise<SideEntries[Name] | undefined> =>
    answered(request("readonly", (entries) => entries.get(name))),

  write: <Name extends keyof SideEntries>(name: Name, value: SideEntries[Name]): Promise<unknown> =>
    answered(request("readwrite", (entries) => entries.put(value, name))),

  remove: (name: keyof SideEntries): Promise<unknown> =>
    answered(request("readwrite", (entries) => entries.delete(name))),
};
