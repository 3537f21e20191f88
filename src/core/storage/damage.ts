import { createStore } from "zustand/vanilla";
import { i18n } from "../../i18n/i18n";
import { isAtRestEncrypted } from "./atRest";
import type { DataKey, StorageKey } from "./keys";

const COPIES = "kvn:illisible:";

/** What of the user's documents can't be read: the figures are made without it. */
interface Damage {
  /** How many records of each document this version can't use. They stay in it. */
  unusable: Partial<Record<DataKey, number>>;
  /** Names of the copies of documents that were unreadable as a whole. */
  copies: readonly string[];
  /** Documents that are there but can't be opened now. None of them is taken for an empty one. */
  unopened: Unopened;
}

/** "damaged" for a sealed text that its vault can't open, "out of reach" for one that didn't come. */
type Obstacle = "damaged" | "out of reach";
type Unopened = Partial<Record<StorageKey, Obstacle>>;

export const damageStore = createStore<Damage>()(() => ({
  unusable: {},
  copies: listCopies(),
  unopened: {},
}));

/** Says which document is in the way of whoever needs it: a page, a backup, the vault's switch. */
export class UnopenedDocument extends Error {
  override name = "UnopenedDocument";

  constructor(
    key: StorageKey,
    readonly obstacle: Obstacle,
    reason = "",
  ) {
    const document = i18n.t(`damagedData.documents.${key}`);
    super(
      obstacle === "damaged"
        ? i18n.t("damagedData.damaged", { document })
        : i18n.t("damagedData.outOfReach", { document, reason }),
    );
  }
}

/** Without an obstacle of its own, the one that is known stays. */
export function noteUnopened(key: StorageKey, found?: Obstacle): void {
  const { unopened } = damageStore.getState();
  const obstacle = found ?? unopened[key] ?? "out of reach";
  if (unopened[key] !== obstacle) {
    damageStore.setState({ unopened: { ...unopened, [key]: obstacle } });
  }
}

/** It was read, or something else is in its place. */
export function noteOpened(key: StorageKey): void {
  const { [key]: obstacle, ...unopened } = damageStore.getState().unopened;
  if (obstacle) damageStore.setState({ unopened });
}

/** Settles once the document can be opened again. */
export function whenOpened(key: StorageKey): Promise<void> {
  return new Promise((resolve) => {
    const stop = damageStore.subscribe(({ unopened }) => {
      if (unopened[key]) return;
      stop();
      resolve();
    });
  });
}

function listCopies(): string[] {
  try {
    const { length } = localStorage;
    const names = Array.from({ length }, (_, index) => localStorage.key(index) ?? "");
    return names.filter((name) => name.startsWith(COPIES));
  } catch {
    return []; // a browser that refuses its storage has kept nothing there
  }
}

/** Takes what a document keeps of unreadable records: a list, or one for each of its lists. */
export function countUnusable(unreadable: unknown): number {
  if (Array.isArray(unreadable)) return unreadable.length;
  const lists = Object.values(unreadable ?? {});
  return lists.reduce<number>((sum, list) => sum + (Array.isArray(list) ? list.length : 0), 0);
}

export function noteUnusable(key: DataKey, unreadable: unknown): void {
  const count = countUnusable(unreadable);
  const { unusable } = damageStore.getState();
  if ((unusable[key] ?? 0) !== count) {
    damageStore.setState({ unusable: { ...unusable, [key]: count } });
  }
}

/**
 * Keeps a text that can't be read where no later save reaches it. Raises when there
 * is no room: the caller must then not take the document for an empty one.
 */
export function setUnreadableAside(key: StorageKey, text: string): void {
  const name = COPIES + key;
  const earlier = localStorage.getItem(name);
  if (earlier === text) return;
  // Two accidents with one document leave two copies.
  localStorage.setItem(earlier === null ? name : `${name}:${Date.now()}`, text);
  damageStore.setState({ copies: listCopies() });
}

export function documentOfCopy(name: string): StorageKey {
  return name.slice(COPIES.length).split(":")[0] as StorageKey;
}

/** As it was found, or opened when `open` can do so. */
export async function readCopy(
  name: string,
  open: (sealed: string) => Promise<string>,
): Promise<string> {
  const text = localStorage.getItem(name) ?? "";
  if (!isAtRestEncrypted(text)) return text;
  return open(text).catch(() => text);
}

/** A copy for which `change` raises stays as it is: another vault has sealed it. */
export async function rewriteCopies(
  change: (text: string) => Promise<string> | string,
): Promise<void> {
  for (const name of listCopies()) {
    const text = localStorage.getItem(name) ?? "";
    const changed = await Promise.resolve(text)
      .then(change)
      .catch(() => text);
    if (changed !== text) localStorage.setItem(name, changed);
  }
}

export function removeCopy(name: string): void {
  localStorage.removeItem(name);
  damageStore.setState({ copies: listCopies() });
}
