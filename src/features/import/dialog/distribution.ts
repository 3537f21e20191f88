import type { Account } from "../../../core/accounts/records";
import { findAccount, isPeaTypeAccount } from "../../../core/accounts/rules";
import type { PeaEligibilitySummary } from "../../../core/journal/peaSummary";
import { i18n } from "../../../i18n/i18n";
import type { SourceAccount } from "../reader/sourceAccounts";

export const NOT_IMPORTED = "__ne_pas_importer__";
const TEXTS = "txDialogs.importBroker.repartition";

/** Where each source account goes: "" for nothing chosen yet, `NOT_IMPORTED`, or an account's id. */
export type Distribution = ReadonlyMap<string, string>;

/** Whether the account is of the kind that the file names. */
export function isOfEnvelope(
  { type }: Pick<Account, "type">,
  envelope: SourceAccount["enveloppeDevinee"],
): boolean {
  return envelope === "pea" ? isPeaTypeAccount({ type }) : type === envelope;
}

/** The account that goes by its name or number, else the only one of its kind: of two nobody can know. */
function accountFor({ id, name, enveloppeDevinee }: SourceAccount, free: readonly Account[]) {
  const called = (text: string | undefined) =>
    text ? free.filter(({ label }) => label.toLowerCase().includes(text.toLowerCase())) : [];
  const ofKind = free.filter((candidate) => isOfEnvelope(candidate, enveloppeDevinee));
  return [called(id), called(name), ofKind].find((found) => found.length === 1)?.[0];
}

export function initialDistribution(
  sources: readonly SourceAccount[],
  accounts: readonly Account[],
): Distribution {
  const free = new Set(accounts.filter(({ archivedAt }) => !archivedAt));
  return new Map(
    sources.map((source) => {
      const account = accountFor(source, [...free]);
      if (account) free.delete(account);
      return [source.id, account?.id ?? ""];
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
