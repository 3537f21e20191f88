import type { CashByEnvelope } from "../../accounts/records";
import type { FxRates, Quote } from "../../market/records";
import { DOCUMENTS, hasItsForm, VAULT_DATA_KEYS } from "../../storage/register";
import { storage } from "../../storage/storage";
import { isRecord } from "../../storage/storedValues";

/** The user's own documents, as they are stored, while the demonstration is in their place. */
export interface PreDemoSnapshot {
  version: 2;
  createdAt: string;
  positions: unknown[];
  liquidites: CashByEnvelope;
  apportsNets: CashByEnvelope;
  accounts: unknown[];
  customSectors: unknown[];
  tickerSectors?: Record<string, string>;
  marketSymbols?: Record<string, string>;
  priceSymbols?: Record<string, string>;
  marketKinds?: Record<string, string>;
  quotes?: Record<string, Quote>;
  fxRates?: FxRates | null;
  titulaires?: unknown[];
  transactions?: unknown;
  liabilities?: unknown;
  wealthItems?: unknown;
  reconciliation?: unknown;
  projectionScenarios?: unknown;
  customMethodologies?: unknown;
  demoAnalysesManifest?: { pepiteTickers: string[] };
  demoExternalAnalysisIds?: string[];
}

/**
 * The copy that still has something to give back, or nothing. One that was damaged as a whole is
 * no copy: what it lacks would empty the documents that it is given back to.
 */
export async function loadKeptAside(): Promise<PreDemoSnapshot | null> {
  const copy = await storage.load("pre_demo_backup");
  if (!isRecord(copy) || copy.version !== 2) return null;
  if (isWhole(copy)) return copy as unknown as PreDemoSnapshot;
  await storage.putAside("pre_demo_backup");
  return null;
}

function isWhole(copy: Record<string, unknown>): boolean {
  return (
    Array.isArray(copy.positions) &&
    [copy.accounts, copy.titulaires, copy.customSectors].every(isListOrMissing) &&
    VAULT_DATA_KEYS.every((key) => hasItsForm(key, copy[DOCUMENTS[key].demoPart ?? ""] ?? null))
  );
}

const isListOrMissing = (value: unknown) => value === undefined || Array.isArray(value);
