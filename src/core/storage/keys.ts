/** The documents that the vault rewrites when it is switched on or off, in that order. */
export const VAULT_DATA_KEYS = [
  "portfolio",
  "history",
  "analyses",
  "stock_analyses",
  "chart_analyses",
  "pepites",
  "settings",
  "usage",
  "external_analyses",
  "thematic_history",
  "custom_methodologies",
  "comparisons",
  "arbitrages",
  "pre_demo_backup",
  "transactions",
  "projection_scenarios",
  "liabilities",
  "wealth_items",
  "reconciliation",
] as const;

export type DataKey = (typeof VAULT_DATA_KEYS)[number];

/** Every stored document; "vault" holds the vault's own header and is never sealed. */
export type StorageKey = DataKey | "vault";
