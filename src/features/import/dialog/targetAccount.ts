import type { Account } from "../../../core/accounts/records";
import { isPeaTypeAccount, plainBrokerName } from "../../../core/accounts/rules";
import type { PeaEligibilitySummary } from "../../../core/journal/peaSummary";
import type { Transaction } from "../../../core/journal/records";
import { originOf } from "../../../core/journal/rowOrigin";
import type { BrokerImporter } from "../records";
import { brokerImporters } from "../registry";
import type { BrokerOfAccount } from "./proposedAccount";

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

/** The importers behind the account's earlier imports. */
function importersOf(
  journal: Iterable<Pick<Transaction, "id" | "accountId" | "isWithoutPayments">>,
  accountId: string,
) {
  const ids = new Set<string>();
  for (const entry of journal) {
    if (entry.accountId === accountId) ids.add(originOf(entry).importer);
  }
  return brokerImporters.filter((importer) => ids.has(importer.id));
}

/** The broker whose files the account has got, when there is only one. A table of the user's own is no broker's. */
export function accountBrokerFromImports(
  journal: Iterable<Transaction>,
  accountId: string,
): BrokerImporter | undefined {
  const importers = importersOf(journal, accountId).filter(({ isForAnyBroker }) => !isForAnyBroker);
  return importers.length === 1 ? importers[0] : undefined;
}

/** Whose files the account has got until now, or whose it is as the user says. */
export function brokerOfAccount(
  { id, broker, label }: Account,
  importer: BrokerImporter,
  journal: Iterable<Pick<Transaction, "id" | "accountId" | "isWithoutPayments">>,
): BrokerOfAccount {
  const earlier = importersOf(journal, id);
  const name = plainBrokerName(importer.displayName).toLowerCase();
  const isNamed = (broker || label).toLowerCase().includes(name);
  if (isNamed || earlier.includes(importer)) return "same";
  // A table of the user's own may tell of any broker.
  if (importer.isForAnyBroker) return "unknown";
  return broker || earlier.some(({ isForAnyBroker }) => !isForAnyBroker) ? "other" : "unknown";
}
