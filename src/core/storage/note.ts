import { i18n } from "../../i18n/i18n";
import { messageOf } from "../format/messageOf";
import type { StorageKey } from "./keys";
import type { SaveNumbers } from "./saves";
import { JsonText, type StoredTexts } from "./storedTexts";

/**
 * What the note says of itself. The texts lie beside it, each under its document's key. Those in
 * pieces have a record for each, of which a save writes only the new ones.
 */
export interface NoteHead {
  /** How often it was written: whoever knows another count builds on an older one. */
  writes: number;
  /** The last save of each document that it holds. */
  last: SaveNumbers;
}

const DATABASE = "kvn";
const ENTRIES = "entries";
const HEAD = "note";

/** What lies there in pieces, as far as this window knows, once so much was written. */
interface KnownPieces {
  writes: number;
  of: ReadonlyMap<StorageKey, readonly string[]>;
}

const NONE_KNOWN: KnownPieces = { writes: -1, of: new Map() };
let known = NONE_KNOWN;

const piecesOf = (key: StorageKey, from = 0) => IDBKeyRange.bound([key, from], [key, []]);

let opening: Promise<IDBDatabase | undefined> | null = null;
/** One that has answered once is there: what it refuses later can't be done without it. */
let isOffered = false;
/** What browsers say that have none, or none for this page. */
const LACK = ["SecurityError", "InvalidStateError", "NotSupportedError"];

/** Takes as long as the browser needs, as after a crash. Undefined when it has no database. */
function openDatabase(): Promise<IDBDatabase | undefined> {
  if (!globalThis.indexedDB) return Promise.resolve(undefined);
  opening ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open(DATABASE, 1);
    request.onupgradeneeded = () => request.result.createObjectStore(ENTRIES);
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  }).then(
    (database) => {
      // Closed by the browser, or in the way of its removal.
      database.onclose = () => close(database);
      database.onversionchange = () => close(database);
      isOffered = true;
      return database;
    },
    (error) => {
      opening = null;
      if (isOffered || !LACK.includes(error.name)) throw failure(error);
      console.warn("[storage] pas de base de données :", messageOf(error));
      return undefined;
    },
  );
  return opening;
}

/** The next request opens it again. */
function close(database: IDBDatabase): void {
  opening = null;
  known = NONE_KNOWN;
  database.close();
}

/** The browser's own words are a programmer's. */
function failure(error: Error | null): Error {
  console.error("[storage] base de données :", error);
  // The first time that the disk is full, Chromium tells so in the words of its database alone.
  const isFull = error?.name === "QuotaExceededError" || error?.message.includes("NO_SPACE");
  return new Error(i18n.t(isFull ? "common.failures.diskFull" : "common.databaseSilent"));
}

/** Another window that sleeps in the middle of its save holds up all others. */
const LIMIT_MS = 20_000;

type Ask<Result> = (entries: IDBObjectStore) => { readonly result: Result };

/**
 * What was written has reached the disk then, and not merely the browser; when it raises, nothing
 * was. Undefined where the browser has no database.
 */
async function request<Result>(
  mode: IDBTransactionMode,
  ask: Ask<Result>,
): Promise<Result | undefined> {
  const database = await openDatabase();
  if (!database) return undefined;
  let limit: ReturnType<typeof setTimeout> | undefined;
  try {
    return await new Promise<Result>((resolve, reject) => {
      const transaction = database.transaction(ENTRIES, mode, { durability: "strict" });
      const asked = ask(transaction.objectStore(ENTRIES));
      transaction.oncomplete = () => resolve(asked.result);
      transaction.onabort = () => reject(transaction.error);
      // After this window's own sleep the limit is over at once, while the answer is about to come.
      limit = setTimeout(() => {
        limit = setTimeout(() => giveUp(transaction), 1_000);
      }, LIMIT_MS);
    });
  } catch (error) {
    close(database);
    throw failure(error as Error | null);
  } finally {
    clearTimeout(limit);
  }
}

function giveUp(transaction: IDBTransaction): void {
  try {
    transaction.abort();
  } catch {
    // It is on its way to the disk, and will answer.
  }
}

function putPieces(
  entries: IDBObjectStore,
  key: StorageKey,
  pieces: readonly string[],
  before: readonly string[] = [],
): void {
  for (const [index, piece] of pieces.entries()) {
    if (piece !== before[index]) entries.put(piece, [key, index]);
  }
  entries.delete(piecesOf(key, pieces.length));
  entries.delete(key);
}

/** The last save of each document, in IndexedDB. */
export const note = {
  readHead: async (): Promise<NoteHead | undefined> => {
    const found = await request("readonly", (entries) => entries.getAll(HEAD));
    return found && (found[0] ?? { writes: 0, last: {} });
  },

  /** Undefined also for what it doesn't hold. */
  readText: (key: StorageKey): Promise<string | null | undefined> =>
    request("readonly", (entries) => {
      const whole: IDBRequest<string | null | undefined> = entries.get(key);
      const pieces: IDBRequest<string[]> = entries.getAll(piecesOf(key));
      return {
        get result() {
          const isInPieces = whole.result === undefined && pieces.result.length > 0;
          return isInPieces ? pieces.result.join("") : whole.result;
        },
      };
    }),

  /** All of them or none. False when it was written since the head before this one. */
  write: async (texts: StoredTexts, head: NoteHead): Promise<boolean | undefined> => {
    const { writes } = head;
    let before = NONE_KNOWN.of;
    const isWritten = await request("readwrite", (entries) => {
      const answer = { result: false };
      const found: IDBRequest<NoteHead | undefined> = entries.get(HEAD);
      found.onsuccess = () => {
        if ((found.result?.writes ?? 0) !== writes - 1) return;
        if (known.writes === writes - 1) before = known.of;
        for (const [key, text] of texts) {
          if (text instanceof JsonText) putPieces(entries, key, text.pieces, before.get(key));
          else {
            entries.delete(piecesOf(key));
            entries.put(text, key);
          }
        }
        entries.put(head, HEAD);
        answer.result = true;
      };
      return answer;
    });
    if (isWritten) {
      const pieces = Array.from(texts, ([key, text]) => {
        return [key, text instanceof JsonText ? text.pieces : []] as const;
      });
      known = { writes, of: new Map([...before, ...pieces]) };
    }
    return isWritten;
  },
};
