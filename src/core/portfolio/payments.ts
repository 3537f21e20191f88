import { findAccount, hasKnownContributions } from "../accounts/rules";
import { roundCents } from "../format/numbers";
import { withAccount, withAmounts } from "./accounts/changedAccounts";
import type { PortfolioState } from "./state";

type Contributions = Pick<PortfolioState, "accounts" | "liquidites" | "apportsNets">;

/**
 * Without a journal the user says himself what he has paid in: were an amount missing there, it
 * would pass for a gain, and be taxed as one. Where he said nothing it stays unknown.
 */
export function withAddedContribution(
  state: Contributions,
  accountId: string,
  { date, montantEur }: { date: string; montantEur: number },
): Contributions {
  const account = findAccount(state.accounts, accountId);
  if (!account || !hasKnownContributions(account)) return state;
  const apportsNets = roundCents(account.apportsNets + montantEur);
  const changed = withAmounts(state, accountId, { apportsNets });
  const accounts = withAccount(changed.accounts, accountId, (paid) => ({
    ...paid,
    apportsAjoutes: [...(paid.apportsAjoutes ?? []), { date, montantEur }],
  }));
  return { ...changed, accounts };
}
