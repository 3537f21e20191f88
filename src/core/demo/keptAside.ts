import type { Account, CashByEnvelope, Titulaire } from "../accounts/records";
import type { FxRates, Quote } from "../market/records";
import type { Position } from "../portfolio/records";
import type { Sector } from "../reference/sectors";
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

/** The copy that still has something to give back, or nothing. */
export async function loadKeptAside(): Promise<PreDemoSnapshot | null> {
  const copy = (await storage.load("pre_demo_backup")) as PreDemoSnapshot | null;
  return copy && copy.version === 2 && !copy.done ? copy : null;
}
