import type { AddedContribution } from "../accounts/records";
import { findAccount, hasKnownContributions } from "../accounts/rules";
import { roundCents } from "../format/numbers";
import { withAccount, withAmounts } from "./accounts/changedAccounts";
import { type Contributions, withAddedContribution } from "./payments";

/**
 * What was paid for a new line comes on top of the contributions that the user typed. A journal tells
 * nothing of it: beside one it is noted too where he typed none, as it wasn't all that the account held.
 */
export function withLinePaidIn(
  { accounts, liquidites, apportsNets }: Contributions,
  accountId: string,
  payment: AddedContribution,
  { isBesideJournal }: { isBesideJournal: boolean },
): Contributions {
  const state = { accounts, liquidites, apportsNets };
  const paid = withAddedContribution(state, accountId, payment);
  if (paid !== state || !isBesideJournal) return paid;
  const noted = withAccount(accounts, accountId, (account) => ({
    ...account,
    apportsAjoutes: [...(account.apportsAjoutes ?? []), payment],
  }));
  return { ...state, accounts: noted };
}

/** Lines that never were: neither was anything paid in for them. */
export function withLessPaidIn(
  { accounts, liquidites, apportsNets }: Contributions,
  accountId: string,
  costEur: number,
  lines: readonly string[],
): Contributions {
  const account = findAccount(accounts, accountId);
  const left = withAccount(accounts, accountId, ({ apportsAjoutes = [], ...others }) => {
    const notes = apportsAjoutes.filter(({ ligne }) => !ligne || !lines.includes(ligne));
    return { ...others, ...(notes.length > 0 && { apportsAjoutes: notes }) };
  });
  const state = { accounts: left, liquidites, apportsNets };
  if (!account || !hasKnownContributions(account)) return state;
  return withAmounts(state, accountId, { apportsNets: roundCents(account.apportsNets - costEur) });
}
