import type { AccountType } from "../../../core/accounts/records";
import type { InstrumentType } from "../../../core/portfolio/records";

/** What decides how an account's page is laid out. */
export type AccountKind = "pea" | "insurance" | "metals" | "other";

const KINDS: Partial<Record<AccountType, AccountKind>> = {
  pea: "pea",
  "pea-pme": "pea",
  av: "insurance",
  per: "insurance",
  metaux: "metals",
};

export function accountKindOf(type: AccountType): AccountKind {
  return KINDS[type] ?? "other";
}

export type AddedType = Extract<InstrumentType, "ACTION" | "ETF" | "METAL">;

/** What the user most likely adds to an account of this kind. */
export const DEFAULT_ADDED_TYPES: Record<AccountKind, AddedType> = {
  pea: "ETF",
  insurance: "ACTION",
  metals: "METAL",
  other: "ACTION",
};
