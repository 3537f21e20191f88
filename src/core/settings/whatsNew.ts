import { useSyncExternalStore } from "react";
import { APP_VERSION } from "../../platform/product";

const LAST_LAUNCHED = "kvn.version.derniereLancee";
const UNSEEN = "kvn.nouveautes.aVoir";
const CHANGED = "kvn:nouveautes";

/*
 * Beside the user's documents: which version he knows is a matter of this device.
 * Without local storage there are simply no announcements.
 */

function read(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** True when the change was kept. */
function write(key: string, value: string | null): boolean {
  try {
    if (value === null) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
    return true;
  } catch {
    return false;
  }
}

function tellIndicators(): void {
  globalThis.dispatchEvent?.(new Event(CHANGED));
}

/**
 * Called at each start. Announces the version's news after an update, and tells whether this was
 * one. A device that holds settings but no version comes from a release older than this record.
 */
export function markVersionLaunched(hadSettings: boolean, version: string = APP_VERSION): boolean {
  const known = read(LAST_LAUNCHED);
  if (known === version) return false;
  const isUpdate = known !== null || hadSettings;
  if (isUpdate && write(UNSEEN, version)) tellIndicators();
  write(LAST_LAUNCHED, version);
  return isUpdate;
}

export function clearWhatsNewFlag(): void {
  if (read(UNSEEN) !== null && write(UNSEEN, null)) tellIndicators();
}

function subscribe(onChange: () => void): () => void {
  addEventListener(CHANGED, onChange);
  return () => removeEventListener(CHANGED, onChange);
}

export function useHasUnseenChanges(): boolean {
  return useSyncExternalStore(subscribe, () => read(UNSEEN) === APP_VERSION);
}
