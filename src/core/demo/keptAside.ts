import type { Account, CashByEnvelope, Titulaire } from "../accounts/records";
import type { FxRates, Quote } from "../market/records";
import type { Position } from "../portfolio/records";
import type { Sector } from "../reference/sectors";
import { type DocumentKeeper, keeperOf } from "../storage/keepers";
import type { DataKey } from "../storage/keys";
import { storage } from "../storage/storage";

/** The user's own documents while the demonstration is in their place. */
export interface PreDemoSnapshot {
  version: 2;
  createdAt: string;
  positions: Position[];
  liquidites: CashByEnvelope;
  apportsNets: CashByEnvelope;
  accounts: Account[];
  customSectors: Sector[];
  tickerSectors?: Record<string, string>;
  marketSymbols?: Record<string, string>;
  quotes?: Record<string, Quote>;
  fxRates?: FxRates | null;
  titulaires?: Titulaire[];
  transactions?: unknown;
  liabilities?: unknown;
  wealthItems?: unknown;
  reconciliation?: unknown;
  projectionScenarios?: unknown;
  customMethodologies?: unknown;
  demoAnalysesManifest?: { pepiteTickers: string[] };
  demoExternalAnalysisIds?: string[];
  /** Everything but these steps is back already: only they are run again. */
  remainingSteps?: string[];
  /** Everything is back; the copy merely couldn't be deleted. */
  done?: true;
}

const KEY = "pre_demo_backup";

/** The copy that still has something to give back, or nothing. */
export async function loadKeptAside(): Promise<PreDemoSnapshot | null> {
  const copy = (await storage.load(KEY)) as PreDemoSnapshot | null;
  return copy && copy.version === 2 && !copy.done ? copy : null;
}

/** Raises unless the copy can be read back: nothing of the user's may be touched before. */
export async function keepAside(snapshot: PreDemoSnapshot): Promise<void> {
  try {
    await storage.save(KEY, snapshot);
    const readBack = await loadKeptAside();
    if (readBack?.createdAt !== snapshot.createdAt) {
      throw new Error("Sauvegarde pré-démo non relisible après écriture (quota de stockage ?)");
    }
  } catch (error) {
    // Left behind, it would be restored over what the user does from now on.
    await discardKeptAside();
    throw error;
  }
}

export async function noteRemainingSteps(copy: PreDemoSnapshot, steps: string[]): Promise<void> {
  await storage.save(KEY, { ...copy, remainingSteps: steps });
}

/** A copy that stays by accident must never be restored over later work. */
export async function discardKeptAside(): Promise<void> {
  await storage.clear(KEY);
  if (await loadKeptAside()) await storage.save(KEY, { version: 2, done: true });
}

/**
 * The keeper of a document, or the stored document itself while the feature that
 * keeps it isn't loaded.
 */
export function documentKeeper(key: DataKey, emptyDocument: unknown): DocumentKeeper {
  const keeper = keeperOf(key);
  if (keeper) return keeper;
  let stored: unknown = null;
  let isLoaded = false;
  return {
    key,
    init: async () => {
      try {
        stored = await storage.load(key);
        isLoaded = true;
      } catch (error) {
        console.error(`[demo] "${key}" can't be read and stays as it is.`, error);
      }
    },
    isLoaded: () => isLoaded,
    snapshot: () => stored ?? emptyDocument,
    replaceAll: (document) => storage.save(key, document),
    clearAll: () => storage.save(key, emptyDocument),
  };
}
