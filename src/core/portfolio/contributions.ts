import type { AddedContribution, TypedAmounts } from "../accounts/records";
import { findAccount, hasKnownContributions } from "../accounts/rules";
import { roundCents } from "../format/numbers";
import { withAccount, withAmounts } from "./accounts/changedAccounts";
import type { PortfolioState } from "./state";

export type Contributions = Pick<PortfolioState, "accounts" | "liquidites" | "apportsNets">;

/**
 * Where the user says himself what he has paid in, an amount that is missing there would pass for a
 * gain, and be taxed as one. Where he said nothing it stays unknown.
 */
export function withAddedContribution(
  state: Contributions,
  accountId: string,
  payment: AddedContribution,
): Contributions {
  const account = findAccount(state.accounts, accountId);
  if (!account || !hasKnownContributions(account)) return state;
  const apportsNets = roundCents(account.apportsNets + payment.montantEur);
  const changed = withAmounts(state, accountId, { apportsNets });
  const accounts = withAccount(changed.accounts, accountId, (paid) => ({
    ...paid,
    apportsAjoutes: [...(paid.apportsAjoutes ?? []), payment],
  }));
  return { ...changed, accounts };
}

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
  const less = <Typed extends TypedAmounts>(typed: Typed): Typed => ({
    ...typed,
    ...(hasKnownContributions(typed) && { apportsNets: roundCents(typed.apportsNets - costEur) }),
    ...(typed.apportsAjoutes && {
      apportsAjoutes: typed.apportsAjoutes.filter(({ ligne }) => !ligne || !lines.includes(ligne)),
    }),
  });
  const changed = withAccount(accounts, accountId, (account) => {
    const { typedBeforeArchive } = account;
    return {
      ...less(account),
      ...(typedBeforeArchive && { typedBeforeArchive: less(typedBeforeArchive) }),
    };
  });
  const state = { accounts: changed, liquidites, apportsNets };
  const account = findAccount(changed, accountId);
  return account ? withAmounts(state, accountId, { apportsNets: account.apportsNets }) : state;
}
