import type { AccountType } from "../../core/accounts/records";
import type { AddedType } from "../positions/addPositionForm";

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

/** What the user most likely adds to an account of this kind. */
export const DEFAULT_ADDED_TYPES: Record<AccountKind, AddedType> = {
  pea: "ETF",
  insurance: "ACTION",
  metals: "METAL",
  other: "ACTION",
};
