import type { DataKey, StorageKey } from "./keys";
import { isRecord } from "./storedValues";

interface DocumentRecord {
  /** Anything else under its name was damaged. None where this version reads nothing of it. */
  form?: "list" | "record";
  /** The smallest backup that carries the document; none for what belongs to this device and moment. */
  backup: "portfolio" | "portfolio-plus-ai" | "full" | null;
  /** Where the kept-aside copy holds it while the demonstration is in its place. */
  demoPart?: string;
  /** What the "reset" of the settings empties: with the portfolio, or only with everything. */
  reset?: "portfolio" | "everything";
}

/**
 * What backups, demonstration, reset and vault do with each document. The vault seals them
 * all, in this order.
 */
export const DOCUMENTS: Readonly<Record<DataKey, DocumentRecord>> = {
  portfolio: { form: "record", backup: "portfolio", reset: "portfolio" },
  history: { form: "record", backup: "full", reset: "portfolio" },
  analyses: { form: "record", backup: "portfolio-plus-ai" },
  stock_analyses: { form: "record", backup: "portfolio-plus-ai" },
  chart_analyses: { backup: "portfolio-plus-ai" },
  pepites: { form: "list", backup: "portfolio-plus-ai" },
  settings: { form: "record", backup: "full" },
  usage: { form: "record", backup: "full" },
  external_analyses: { form: "list", backup: "portfolio-plus-ai" },
  thematic_history: { form: "list", backup: "portfolio-plus-ai" },
  custom_methodologies: {
    form: "record",
    backup: "portfolio-plus-ai",
    demoPart: "customMethodologies",
  },
  comparisons: { backup: "portfolio-plus-ai" },
  arbitrages: { backup: "portfolio-plus-ai" },
  pre_demo_backup: { form: "record", backup: null, reset: "portfolio" },
  transactions: {
    form: "list",
    backup: "portfolio",
    demoPart: "transactions",
    reset: "portfolio",
  },
  projection_scenarios: {
    form: "list",
    backup: "portfolio",
    demoPart: "projectionScenarios",
  },
  liabilities: {
    form: "list",
    backup: "portfolio",
    demoPart: "liabilities",
    reset: "everything",
  },
  wealth_items: {
    form: "list",
    backup: "portfolio",
    demoPart: "wealthItems",
    reset: "everything",
  },
  reconciliation: {
    form: "record",
    backup: "portfolio",
    demoPart: "reconciliation",
    reset: "everything",
  },
};

export const VAULT_DATA_KEYS = Object.keys(DOCUMENTS) as DataKey[];

export function hasItsForm(key: StorageKey, document: unknown): boolean {
  const form = key === "vault" ? undefined : DOCUMENTS[key].form;
  if (document === null || !form) return true;
  return form === "list" ? Array.isArray(document) : isRecord(document);
}
