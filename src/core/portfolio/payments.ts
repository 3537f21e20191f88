import type { AddedContribution } from "../accounts/records";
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
