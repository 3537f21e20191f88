import type { Account, Titulaire } from "../../../core/accounts/records";
import {
  accountOwnerId,
  accountsOfOwner,
  findAccount,
  isPeaTypeAccount,
} from "../../../core/accounts/rules";
import type { PeaEligibilitySummary } from "../../../core/journal/peaSummary";
import type { Transaction } from "../../../core/journal/records";
import type { SourceAccount } from "../reader/sourceAccounts";
import type { BrokerImporter } from "../records";
import { brokerImporters } from "../registry";
import { isOfEnvelope } from "./distribution";

type TargetStatus = "ok" | "partial" | "blocked";

/** Whether what the file holds may lie in the account. */
export function targetAccountStatus(
  account: Account | undefined,
  eligibility: PeaEligibilitySummary,
): TargetStatus {
  if (!account || eligibility.totalTrades === 0 || !isPeaTypeAccount(account)) return "ok";
  if (eligibility.allIneligible) return "blocked";
  return eligibility.anyIneligible ? "partial" : "ok";
}

/**
 * Those that may be proposed for a file. It tells of one person: whoever begins at an account means
 * that one first, and else another of its holder.
 */
export function proposableAccounts(
  accounts: readonly Account[],
  titulaires: readonly Titulaire[],
  defaultAccountId: string | undefined,
): readonly Account[] {
  const begun = defaultAccountId && findAccount(accounts, defaultAccountId);
  if (!begun) return accounts;
  const own = accountsOfOwner(accounts, titulaires, accountOwnerId(begun, titulaires));
  return [begun, ...own.filter((account) => account !== begun)];
}

/** Where the file names the customer's account, one of its kind alone. */
export function suggestTargetAccount(
  accounts: readonly Account[],
  eligibility: PeaEligibilitySummary,
  defaultAccountId: string | undefined,
  envelope: SourceAccount["enveloppeDevinee"] = null,
): string | undefined {
  const open = accounts.filter((account) => !account.archivedAt);
  const base = accounts.find((account) => account.id === defaultAccountId) ?? open[0];
  if (envelope) {
    return [...(base ? [base] : []), ...open].find((one) => isOfEnvelope(one, envelope))?.id;
  }
  const isIneligible = eligibility.totalTrades > 0 && eligibility.anyIneligible;
  const instead =
    base && isPeaTypeAccount(base) && isIneligible
      ? open.find((account) => account.type === "cto")
      : undefined;
  return (instead ?? base)?.id;
}

/** The importer behind the account's earlier imports, when there is only one. */
export function accountBrokerFromImports(
  journal: Iterable<Transaction>,
  accountId: string,
): BrokerImporter | undefined {
  const ids = new Set<string>();
  for (const entry of journal) {
    if (entry.accountId === accountId) ids.add(entry.id.slice(0, entry.id.indexOf(":")));
  }
  const importers = brokerImporters.filter((importer) => ids.has(importer.id));
  return importers.length === 1 ? importers[0] : undefined;
}
