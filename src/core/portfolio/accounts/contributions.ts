import type { AddedContribution, TypedAmounts } from "../../accounts/records";
import { findAccount, hasKnownContributions } from "../../accounts/rules";
import { roundCents } from "../../format/numbers";
import { type AccountAmounts, withAmounts, withTypedAmounts } from "./changedAccounts";

/**
 * Where the user says himself what he has paid in, an amount that is missing there would pass for a
 * gain, and be taxed as one. Where he said nothing it stays unknown. But a journal tells nothing of a
 * new line beside it: what that cost is noted all the same, as it wasn't all that the account held.
 */
export function withAddedContribution(
  { accounts, liquidites, apportsNets }: AccountAmounts,
  accountId: string,
  payment: AddedContribution,
  { isBesideJournal = false } = {},
): AccountAmounts {
  const state = { accounts, liquidites, apportsNets };
  const account = findAccount(accounts, accountId);
  const isKnown = account !== undefined && hasKnownContributions(account);
  if (!account || !(isKnown || isBesideJournal)) return state;
  return withAmounts(state, accountId, {
    apportsNets: isKnown ? roundCents(account.apportsNets + payment.montantEur) : 0,
    apportsNetsAsOf: account.apportsNetsAsOf,
    apportsAjoutes: [...(account.apportsAjoutes ?? []), payment],
  });
}

/** Lines that never were: neither was anything paid in for them. */
export function withLessPaidIn(
  { accounts, liquidites, apportsNets }: AccountAmounts,
  accountId: string,
  costEur: number,
  lines: readonly string[],
  /** Where only what came on it never was. */
  day?: string,
): AccountAmounts {
  const state = { accounts, liquidites, apportsNets };
  const account = findAccount(accounts, accountId);
  if (!account) return state;
  const less = (typed: TypedAmounts) => {
    const isOfLines = ({ ligne, date }: AddedContribution) =>
      lines.includes(ligne) && (day === undefined || date === day);
    const ofLines = typed.apportsAjoutes?.filter(isOfLines) ?? [];
    // Money that had bought nothing until then was paid in all the same.
    const heldEur = ofLines.reduce((sum, { alreadyPaidEur = 0 }) => sum + alreadyPaidEur, 0);
    const lessEur = Math.max(0, costEur - heldEur);
    return {
      apportsNets: hasKnownContributions(typed) ? roundCents(typed.apportsNets - lessEur) : 0,
      apportsNetsAsOf: typed.apportsNetsAsOf,
      apportsAjoutes: typed.apportsAjoutes?.filter((payment) => !isOfLines(payment)),
    };
  };
  const { typedBeforeArchive } = account;
  const changed = withAmounts(state, accountId, less(account));
  return typedBeforeArchive
    ? withTypedAmounts(changed, accountId, less(typedBeforeArchive))
    : changed;
}

/** What was paid for a line is known by its key: a better symbol gives it another one. */
export function withRenamedLines<Amounts extends Pick<AccountAmounts, "accounts">>(
  amounts: Amounts,
  renamed: ReadonlyMap<string, string>,
): Amounts {
  if (renamed.size === 0) return amounts;
  const named = (payment: AddedContribution): AddedContribution => ({
    ...payment,
    ligne: renamed.get(payment.ligne) ?? payment.ligne,
  });
  const accounts = amounts.accounts.map((account) => {
    const { apportsAjoutes } = account;
    return apportsAjoutes ? { ...account, apportsAjoutes: apportsAjoutes.map(named) } : account;
  });
  return { ...amounts, accounts };
}
