import type { Account } from "../../../core/accounts/records";
import { findAccount, isPeaTypeAccount } from "../../../core/accounts/rules";
import type { PeaEligibilitySummary } from "../../../core/journal/peaSummary";
import { i18n } from "../../../i18n/i18n";
import type { SourceAccount } from "../reader/sourceAccounts";
import { type Evidence, isCalled, proposedAccount } from "./proposedAccount";

export const NOT_IMPORTED = "__ne_pas_importer__";
const TEXTS = "txDialogs.importBroker.repartition";

/** Where each source account goes: "" for nothing chosen yet, `NOT_IMPORTED`, or an account's id. */
export type Distribution = ReadonlyMap<string, string>;

/** One whose kind the file doesn't tell goes to an account that knows it: among the others it may be any. */
export function initialDistribution(
  sources: readonly SourceAccount[],
  accounts: readonly Account[],
  evidenceOf: (sourceId: string) => Evidence | undefined = () => undefined,
): Distribution {
  const free = new Set(accounts.filter(({ archivedAt }) => !archivedAt));
  return new Map(
    sources.map((source) => {
      const { id, name, enveloppeDevinee } = source;
      const evidence = evidenceOf(id);
      const possible = [...free].filter(
        (one) =>
          enveloppeDevinee ||
          (evidence?.weightIn?.(one) ?? 0) > 0 ||
          isCalled(one, id) ||
          isCalled(one, name),
      );
      const account = proposedAccount(possible, source, evidence);
      if (account) free.delete(account);
      return [id, account?.id ?? ""];
    }),
  );
}

/** Another window may have deleted an account that was chosen here. */
export function amongAccounts(distribution: Distribution, accounts: readonly Account[]) {
  const isLeft = (id: string) => id === NOT_IMPORTED || findAccount(accounts, id) !== undefined;
  return new Map(Array.from(distribution, ([source, id]) => [source, isLeft(id) ? id : ""]));
}

export function isEnvelopeMismatch(source: SourceAccount, account: Account | undefined): boolean {
  return account !== undefined && source.enveloppeDevinee === "pea" && !isPeaTypeAccount(account);
}

/** Why the source can't go to the account chosen for it, or nothing. */
export function validateDistributionRow(
  source: SourceAccount,
  account: Account | undefined,
  eligibility: PeaEligibilitySummary | undefined,
): string | undefined {
  if (!account) return undefined;
  if (isEnvelopeMismatch(source, account)) return i18n.t(`${TEXTS}.refusEnveloppe`);
  const isRefused = eligibility && eligibility.totalTrades > 0 && eligibility.allIneligible;
  return isPeaTypeAccount(account) && isRefused ? i18n.t(`${TEXTS}.refusEligibilite`) : undefined;
}

/** Each source is decided on, some are imported, and no account gets two of them. */
export function isDistributionComplete(distribution: Distribution): boolean {
  const destinations = [...distribution.values()];
  const accounts = destinations.filter((id) => id !== NOT_IMPORTED);
  return (
    accounts.length > 0 && !accounts.includes("") && new Set(accounts).size === accounts.length
  );
}
