import type { UnlockedVault } from "../crypto/vaultKeys";
import { messageOf } from "../format/messageOf";
import { decryptAtRest, encryptAtRest, isAtRestEncrypted } from "./atRest";
import { backend } from "./backends";
import {
  damageStore,
  noteOpened,
  noteUnopened,
  readCopy,
  setUnreadableAside,
  UnopenedDocument,
} from "./damage";
import type { StorageKey } from "./keys";
import { hasItsForm } from "./register";
import { localStorageKey } from "./saves";
import { JsonText, type StoredTexts, wholeText } from "./storedTexts";
import {
  getUnlockedVault,
  getVaultMeta,
  heldVault,
  isSameVault,
  isVaultConfigured,
  isVaultUnlocked,
  type OpenVault,
  readHeader,
} from "./vaultHolders";

/** New documents by key; null removes one. */
export type NewDocuments = ReadonlyMap<StorageKey, unknown>;

/** Writes while every other write waits: for the restore of a backup. */
export interface WritePass {
  /** All of them or, when it raises, none. */
  save: (documents: NewDocuments) => Promise<void>;
  /** Lets the waiting writes go. Not called when the page reloads instead: they are stale by then. */
  release: () => void;
}

const lastJobs = new Map<StorageKey, Promise<unknown>>();
const pendingWrites = new Set<Promise<unknown>>();
/** What waits for the vault to open: other windows' changes, and writers that can't do without. */
const waitingForOpening = new Set<() => void>();
/** Settles when a restore lets the writes go that were called since it began. */
let gate: Promise<void> | null = null;

/** Jobs on one document run in the order of their calls, each after the one before has settled. */
function inTurn<T>(keys: readonly StorageKey[], job: () => Promise<T>): Promise<T> {
  const turn = Promise.allSettled(keys.map((key) => lastJobs.get(key))).then(job);
  for (const key of keys) lastJobs.set(key, turn);
  const forget = () => {
    for (const key of keys) if (lastJobs.get(key) === turn) lastJobs.delete(key);
  };
  turn.then(forget, forget);
  return turn;
}

/** Held back before it takes its turn: a load must never wait behind a write that waits. */
async function writeInTurn<T>(keys: readonly StorageKey[], job: () => Promise<T>): Promise<T> {
  if (gate) await gate;
  const write = inTurn(keys, () => backend().exclusively(job));
  pendingWrites.add(write);
  try {
    return await write;
  } finally {
    pendingWrites.delete(write);
  }
}

function shouldSealKey(key: StorageKey): boolean {
  return key !== "vault" && isVaultConfigured();
}

const lockedForWriting = () =>
  new Error("Coffre verrouillé : écriture impossible avant déverrouillage.");

/** Held at the call of a save: a lock doesn't stop one that waits for its turn. */
function requireHeldVault(): OpenVault | null {
  const held = heldVault();
  if (isVaultConfigured() && !held) throw lockedForWriting();
  return held;
}

/**
 * What the documents are sealed with now. Another window may have switched the vault off, and
 * nobody could open what is sealed after that.
 */
function sealingKey(heldAtCall: OpenVault | null): UnlockedVault | null {
  const { readSharedHeader } = backend();
  const header = readSharedHeader ? readHeader(readSharedHeader()) : getVaultMeta();
  if (!header) return null;
  const fitting = [heldAtCall, heldVault()].find((held) => isSameVault(held?.header, header));
  if (!fitting) throw lockedForWriting();
  return fitting.vault;
}

/** JSON texts by document, null to remove one; all are sealed before the first is written. */
async function write(texts: StoredTexts, heldAtCall: OpenVault | null): Promise<void> {
  const stored = new Map(texts);
  const toSeal = [...texts.keys()].filter((key) => key !== "vault" && texts.get(key) !== null);
  const vault = toSeal.length > 0 && sealingKey(heldAtCall);
  if (vault) {
    for (const key of toSeal) {
      stored.set(key, await encryptAtRest(vault, wholeText(texts.get(key) ?? "")));
    }
  }
  await backend().write(stored);
  for (const key of texts.keys()) noteOpened(key);
}

function toJson(documents: NewDocuments): StoredTexts {
  return new Map(
    Array.from(documents, ([key, value]) => {
      const isText = value === null || value instanceof JsonText;
      return [key, isText ? value : JSON.stringify(value)];
    }),
  );
}

async function open(key: StorageKey, stored: string | null): Promise<unknown> {
  if (stored === null) return null;
  const json = isAtRestEncrypted(stored) ? await openSealedDocument(key, stored) : stored;
  const document = parse(json);
  if (document !== undefined && hasItsForm(key, document)) return document;
  console.warn(`[storage.load] « ${key} » illisible`);
  // Not an empty document: nothing is written in its place before a copy is safe.
  if (stored.trim() !== "") setUnreadableAside(key, stored);
  return null;
}

class LockedVault extends Error {}

/** The JSON text of something sealed. */
function openSealed(sealed: string): Promise<string> {
  const vault = getUnlockedVault();
  if (!vault) {
    throw new LockedVault("Coffre verrouillé : impossible de lire les données chiffrées.");
  }
  return decryptAtRest(vault, sealed);
}

async function openSealedDocument(key: StorageKey, stored: string): Promise<string> {
  try {
    return await openSealed(stored);
  } catch (error) {
    throw error instanceof LockedVault ? error : new UnopenedDocument(key, "damaged");
  }
}

/** The platform's own failures don't say which document is in the way. */
function named(key: StorageKey, error: unknown): unknown {
  if (error instanceof LockedVault) return error;
  const unopened =
    error instanceof UnopenedDocument
      ? error
      : new UnopenedDocument(key, "out of reach", messageOf(error));
  noteUnopened(key, unopened.obstacle);
  return unopened;
}

/** Undefined when it can't be read. The parser's own message would quote the text. */
function parse(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    return undefined;
  }
}

/** The one way to the user's documents, wherever they lie and whether sealed or not. */
export const storage = {
  /** The document, or null when there is none. Raises when it can't be reached or opened. */
  load: (key: StorageKey): Promise<unknown> =>
    inTurn([key], async () => {
      try {
        await backend().settle();
        const document = await open(key, await backend().read(key));
        noteOpened(key);
        return document;
      } catch (error) {
        throw named(key, error);
      }
    }),

  /** Takes a damaged document out of use: it stays as it was stored, where no save reaches it. */
  putAside: (key: StorageKey): Promise<void> =>
    writeInTurn([key], async () => {
      const stored = await backend().read(key);
      if (stored === null) return;
      setUnreadableAside(key, stored);
      await write(new Map([[key, null]]), null);
    }),

  /** Tries the documents that couldn't be opened: whoever waits for one then reads it. */
  tryUnopened: async (): Promise<void> => {
    const keys = Object.keys(damageStore.getState().unopened) as StorageKey[];
    await Promise.allSettled(keys.map((key) => storage.load(key)));
  },

  /** The text of a copy kept aside, opened when this vault can. */
  readCopy: (name: string): Promise<string> => readCopy(name, openSealed),

  /** Writes the value as it is now, with the vault's key of now, however long the writing takes. */
  save: async (key: StorageKey, value: unknown): Promise<void> => {
    const held = key === "vault" ? null : requireHeldVault();
    const texts = new Map([[key, JSON.stringify(value)]]);
    await writeInTurn([key], () => write(texts, held));
  },

  /**
   * Changes several documents together, or none. Once all earlier writes to them have ended,
   * `prepare` builds the new documents from the memory of that moment; `written` takes them
   * into memory before the next change begins. Without new documents nothing is written.
   */
  change: async (
    keys: readonly StorageKey[],
    prepare: () => NewDocuments | null,
    written: () => void,
  ): Promise<void> => {
    const held = requireHeldVault();
    await writeInTurn(keys, async () => {
      const documents = prepare();
      if (!documents) return;
      if (documents.size > 0) await write(toJson(documents), held);
      written();
    });
  },

  /** Never raises. */
  clear: (key: StorageKey): Promise<void> =>
    writeInTurn([key], () => write(new Map([[key, null]]), null)).catch((error) =>
      console.warn("[storage.clear]", key, error),
    ),

  /**
   * Gives documents another stored form, together or not at all: the vault's work. `change` gets
   * their texts as they lie there, and `written` is called before another write begins.
   */
  rewrite: (
    keys: readonly StorageKey[],
    change: (stored: ReadonlyMap<StorageKey, string>) => Promise<StoredTexts>,
    written: () => void,
  ): Promise<void> =>
    writeInTurn(keys, async () => {
      const stored = new Map<StorageKey, string>();
      for (const key of keys) {
        const text = await backend().read(key);
        if (text !== null) stored.set(key, text);
      }
      const texts = await change(stored);
      if (texts.size > 0) await backend().write(texts);
      written();
    }),

  /** Leaves no document on its way, where it lies in its earlier form. Raises without room for it. */
  follow: (): Promise<void> => backend().follow(),

  /**
   * Waits for the writes called so far, then holds back all others. The pass keeps the
   * vault's key of now: a lock meanwhile must not stop a restore half-way.
   */
  holdWrites: async (): Promise<WritePass> => {
    while (gate) await gate;
    const held = requireHeldVault();
    let open = () => {};
    const opened = new Promise<void>((resolve) => {
      open = resolve;
    });
    gate = opened;
    await Promise.allSettled(pendingWrites);
    return {
      save: (documents) => backend().exclusively(() => write(toJson(documents), held)),
      release: () => {
        open();
        // Only once the held writes have taken their turns may new ones follow.
        void opened.then(() => {
          if (gate === opened) gate = null;
        });
      },
    };
  },

  /**
   * Settles once documents can be written, at the next unlocking at the latest: for what was
   * paid for or can't be asked again, since a save while the vault is locked fails.
   */
  whenWritable: async (): Promise<void> => {
    while (isVaultConfigured() && !isVaultUnlocked()) {
      await new Promise<void>((resolve) => waitingForOpening.add(resolve));
    }
  },

  /**
   * Calls the listener when another window of the application has written the document;
   * while this one is locked and can't read it, only after the unlocking.
   */
  onForeignChange: (key: StorageKey, listener: () => void): (() => void) => {
    if (typeof window === "undefined") return () => {};
    const listen = (event: StorageEvent) => {
      if (event.key !== localStorageKey(key)) return;
      if (shouldSealKey(key) && !isVaultUnlocked()) waitingForOpening.add(listener);
      else listener();
    };
    window.addEventListener("storage", listen);
    return () => window.removeEventListener("storage", listen);
  },

  /** For the vault, once it is open again or gone. */
  announceOpening: (): void => {
    const listeners = [...waitingForOpening];
    waitingForOpening.clear();
    for (const listener of listeners) listener();
  },
};
