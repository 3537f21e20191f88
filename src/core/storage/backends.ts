import { relay } from "../../platform/relayClient";
import { isDesktopShell } from "../../platform/shells";
import { isAtRestEncrypted } from "./atRest";
import type { StorageKey } from "./keys";

const LOCAL_STORAGE_PREFIX = "kvn:";
const ATTEMPTS = 3;
const RETRY_AFTER_MS = 300;

/** Stored forms by document: the JSON text, or the sealed text. Null removes the document. */
export type StoredTexts = ReadonlyMap<StorageKey, string | null>;

interface Backend {
  read: (key: StorageKey) => Promise<string | null>;
  /** Writes all of them or, when it raises, none. */
  write: (texts: StoredTexts) => Promise<void>;
}

export function localStorageKey(key: StorageKey): string {
  return LOCAL_STORAGE_PREFIX + key;
}

export async function withStorageRetries<T>(request: () => Promise<T>): Promise<T> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await request();
    } catch (error) {
      if (attempt === ATTEMPTS) throw error;
      await new Promise((resolve) => setTimeout(resolve, RETRY_AFTER_MS * attempt));
    }
  }
}

const relayBackend: Backend = {
  read: async (key) => {
    const stored = await withStorageRetries(() => relay.get<unknown>(`/storage/${key}`));
    if (stored === null || stored === undefined) return null;
    // A text is a sealed document, or a damaged one as it was found.
    return typeof stored === "string" ? stored : JSON.stringify(stored);
  },
  write: async (texts) => {
    const [only] = texts;
    if (texts.size > 1) {
      const documents = Array.from(texts, ([key, text]) => `"${key}":${jsonOf(text)}`);
      // The relay notes the whole change first, and finishes it at its next start.
      await withStorageRetries(() => relay.postJson("/storage", `{${documents.join()}}`));
    } else if (only) {
      const [key, text] = only;
      await withStorageRetries(() =>
        text === null
          ? relay.delete(`/storage/${key}`)
          : relay.postJson(`/storage/${key}`, jsonOf(text)),
      );
    }
    // A copy left by an earlier version must not come back.
    for (const [key, text] of texts) if (text === null) removeLocally(key);
  },
};

function jsonOf(text: string | null): string {
  return text === null || isAtRestEncrypted(text) ? JSON.stringify(text) : text;
}

const browserBackend: Backend = {
  read: async (key) => {
    try {
      return localStorage.getItem(localStorageKey(key));
    } catch (error) {
      console.warn("[storage.load]", key, error);
      return null;
    }
  },
  write: async (texts) => replaceLocally(texts),
};

/** In one step: neither the end of the page nor another window comes between two documents. */
function replaceLocally(texts: StoredTexts): void {
  const earlier = new Map(
    Array.from(texts.keys(), (key) => [key, localStorage.getItem(localStorageKey(key))]),
  );
  try {
    putLocally(texts);
  } catch (error) {
    console.error("[storage.save]", [...texts.keys()].join(), error);
    putLocally(earlier);
    throw error;
  }
}

/** What becomes smaller goes first: a full device then has room for the rest. */
function putLocally(texts: StoredTexts): void {
  const growth = ([key, text]: [StorageKey, string | null]) =>
    (text?.length ?? 0) - (localStorage.getItem(localStorageKey(key))?.length ?? 0);
  for (const [key, text] of [...texts].sort((a, b) => growth(a) - growth(b))) {
    if (text === null) localStorage.removeItem(localStorageKey(key));
    else localStorage.setItem(localStorageKey(key), text);
  }
}

function removeLocally(key: StorageKey): void {
  try {
    globalThis.localStorage?.removeItem(localStorageKey(key));
  } catch (error) {
    console.warn("[storage.clear]", key, error);
  }
}

export function backend(): Backend {
  return isDesktopShell() ? relayBackend : browserBackend;
}
