import type { DataKey } from "./keys";

interface DocumentRecord {
  /** The smallest backup that carries the document; none for what belongs to this device and moment. */
  backup: "portfolio" | "portfolio-plus-ai" | "full" | null;
  /**
   * Where the kept-aside copy holds it while the demonstration is in its place. `step` is its
   * name in copies of earlier versions that were given back in part.
   */
  demo?: { part: string; step: string };
  /** What the "reset" of the settings empties: with the portfolio, or only with everything. */
  reset?: "portfolio" | "everything";
}

/**
 * What backups, demonstration, reset and vault do with each document. The vault seals them
 * all, in this order.
 */
export const DOCUMENTS: Readonly<Record<DataKey, DocumentRecord>> = {
  portfolio: { backup: "portfolio", reset: "portfolio" },
  history: { backup: "full", reset: "portfolio" },
  analyses: { backup: "portfolio-plus-ai" },
  stock_analyses: { backup: "portfolio-plus-ai" },
  chart_analyses: { backup: "portfolio-plus-ai" },
  pepites: { backup: "portfolio-plus-ai" },
  settings: { backup: "full" },
  usage: { backup: "full" },
  external_analyses: { backup: "portfolio-plus-ai" },
  thematic_history: { backup: "portfolio-plus-ai" },
  custom_methodologies: {
    backup: "portfolio-plus-ai",
    demo: { part: "customMethodologies", step: "méthodologies" },
  },
  comparisons: { backup: "portfolio-plus-ai" },
  arbitrages: { backup: "portfolio-plus-ai" },
  pre_demo_backup: { backup: null, reset: "portfolio" },
  transactions: {
    backup: "portfolio",
    demo: { part: "transactions", step: "transactions" },
    reset: "portfolio",
  },
  projection_scenarios: {
    backup: "portfolio",
    demo: { part: "projectionScenarios", step: "scénarios de projection" },
  },
  liabilities: {
    backup: "portfolio",
    demo: { part: "liabilities", step: "crédits" },
    reset: "everything",
  },
  wealth_items: {
    backup: "portfolio",
    demo: { part: "wealthItems", step: "biens hors-portefeuille" },
    reset: "everything",
  },
  reconciliation: {
    backup: "portfolio",
    demo: { part: "reconciliation", step: "pointage mensuel" },
    reset: "everything",
  },
};

export const DATA_KEYS = Object.keys(DOCUMENTS) as DataKey[];
