/*
 * Names the exported documents after their year, owner and account, in characters that suit a file
 * name. Both filters have a value that stands for all, which is tested before any label is looked
 * up.
 */
import type { Account } from "../../core/accounts/records";
import { ALL_ACCOUNTS, ALL_OWNERS, accountLabel, type TaxSummary } from "./taxSummary";

type Scope = Pick<TaxSummary, "year" | "accountFilter" | "ownerFilter">;

/** The accounts that the summary covers, as its header says them. */
export function accountText({ accountFilter }: Scope, accounts: readonly Account[]): string {
  return accountFilter === ALL_ACCOUNTS
    ? "Tous les comptes"
    : accountLabel(accounts, accountFilter);
}

/**
 * Accented letters fall out too: "PEA Été" becomes "pea-t".
 */
const slug = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "");

/**
 * Brings its own dash, so no owner leaves no gap.
 */
function ownerSlug({ ownerFilter }: Scope): string {
  const name = ownerFilter === ALL_OWNERS ? "" : slug(ownerFilter);
  return name && `-${name}`;
}

function accountSlug(scope: Scope, accounts: readonly Account[]): string {
  // A label without usable characters falls back to "compte".
  if (scope.accountFilter === ALL_ACCOUNTS) return "tous-comptes";
  return slug(accountText(scope, accounts)) || "compte";
}

/** Without its ending. */
export function exportName(scope: Scope, accounts: readonly Account[]): string {
  return `kvn-ifu-${scope.year}${ownerSlug(scope)}-${accountSlug(scope, accounts)}`;
}
