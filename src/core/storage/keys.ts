/**
 * Every document of the user, by the name under which it is stored. `register.ts` says what
 * becomes of each: a name without its record there doesn't compile.
 */
export type DataKey =
  | "portfolio"
  | "history"
  | "analyses"
  | "stock_analyses"
  | "chart_analyses"
  | "pepites"
  | "settings"
  | "usage"
  | "external_analyses"
  | "thematic_history"
  | "custom_methodologies"
  | "comparisons"
  | "arbitrages"
  | "pre_demo_backup"
  | "transactions"
  | "projection_scenarios"
  | "liabilities"
  | "wealth_items"
  | "reconciliation";

/** "vault" holds the vault's own header and is never sealed. */
export type StorageKey = DataKey | "vault";
