import { relay } from "../../platform/relayClient";
import { isDesktopShell } from "../../platform/shells";
import { isAtRestEncrypted } from "./atRest";
import type { StorageKey } from "./keys";

const LOCAL_STORAGE_PREFIX = "kvn:";
const ATTEMPTS = 3;
const RETRY_AFTER_MS = 300;

/** The stored form of a document: its JSON text, or the sealed text. Null when there is none. */
interface Backend {
  read: (key: StorageKey) => Promise<string | null>;
  write: (key: StorageKey, stored: string) => Promise<void>;
  remove: (key: StorageKey) => Promise<void>;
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
    return typeof stored === "string" && isAtRestEncrypted(stored)
      ? stored
      : JSON.stringify(stored);
  },
  write: async (key, stored) => {
    const body = isAtRestEncrypted(stored) ? JSON.stringify(stored) : stored;
    await withStorageRetries(() => relay.postJson(`/storage/${key}`, body));
  },
  remove: async (key) => {
    await relay.delete(`/storage/${key}`).catch(() => {});
    removeLocally(key); // a copy left by an earlier version
  },
};

const browserBackend: Backend = {
  read: async (key) => {
    try {
      return localStorage.getItem(localStorageKey(key));
    } catch (error) {
      console.warn("[storage.load]", key, error);
      return null;
    }
  },
  write: async (key, stored) => {
    try {
      localStorage.setItem(localStorageKey(key), stored);
    } catch (error) {
      console.error("[storage.save]", key, error);
      throw error;
    }
  },
  remove: async (key) => removeLocally(key),
};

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

/**
 * Keeps a text that can't be read where no later save reaches it. Raises when there
 * is no room: the caller must then not take the document for an empty one.
 */
export function setUnreadableAside(key: StorageKey, text: string): void {
  const name = `${LOCAL_STORAGE_PREFIX}illisible:${key}`;
  const earlier = localStorage.getItem(name);
  if (earlier === text) return;
  // Two accidents with one document leave two copies.
  localStorage.setItem(earlier === null ? name : `${name}:${Date.now()}`, text);
}
