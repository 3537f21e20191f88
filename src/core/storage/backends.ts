import { relay } from "../../platform/relayClient";
import { isDesktopShell } from "../../platform/shells";
import { isAtRestEncrypted } from "./atRest";
import {
  exclusively,
  follow,
  readDocument,
  readUpToDate,
  settle,
  writeDocuments,
} from "./browserDocuments";
import type { StorageKey } from "./keys";
import { localStorageKey } from "./saves";
import { type StoredText, type StoredTexts, wholeText } from "./storedTexts";

const ATTEMPTS = 3;
const RETRY_AFTER_MS = 300;

interface Backend {
  /** Brings the documents up to date. Before one is read, outside of `exclusively`. */
  settle: () => Promise<void>;
  read: (key: StorageKey) => Promise<string | null>;
  /** Writes all of them or, when it raises, none. Within `exclusively`. */
  write: (texts: StoredTexts) => Promise<void>;
  /** Leaves no document on its way, where it lies in its earlier form. Raises without room for it. */
  follow: () => Promise<void>;
  /** The vault's header, where other windows may have changed it. Within `exclusively`. */
  readSharedHeader?: () => string | null;
  /** Runs a job while no other window writes. */
  exclusively: <Result>(job: () => Promise<Result>) => Promise<Result>;
}

async function withStorageRetries<T>(request: () => Promise<T>): Promise<T> {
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
  settle: async () => {}, // the relay does so itself
  follow: async () => {},
  exclusively: (job) => job(), // its shell has one window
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
    // A copy that was left in local storage must not come back.
    for (const [key, text] of texts) if (text === null) removeLocally(key);
  },
};

function jsonOf(text: StoredText | null): string {
  return text === null || isAtRestEncrypted(text) ? JSON.stringify(text) : wholeText(text);
}

const browserBackend: Backend = {
  settle,
  follow,
  readSharedHeader: () => readUpToDate("vault"),
  read: readDocument,
  write: writeDocuments,
  exclusively,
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
