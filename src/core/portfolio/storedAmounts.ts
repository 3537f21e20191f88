import type { Account } from "../accounts/records";
import { withAmounts } from "./accounts/changedAccounts";
import type { PortfolioState } from "./state";

/** Cash and contributions that the account keeps without a journal behind them. */
export function hasStoredAmounts({ liquidites, apportsNets }: Account): boolean {
  return liquidites !== 0 || apportsNets !== 0;
}

/** An archived account keeps the last figures of its journal; without the journal they mean nothing. */
export function keepsFigures(account: Account): boolean {
  return Boolean(account.archivedAt) && hasStoredAmounts(account);
}

type Amounts = Pick<PortfolioState, "accounts" | "liquidites" | "apportsNets">;

export function withoutStoredAmounts(
  { accounts, liquidites, apportsNets }: Amounts,
  accountIds: readonly string[],
): Amounts {
  return accountIds.reduce<Amounts>(
    (state, id) => withAmounts(state, id, { liquidites: 0, apportsNets: 0 }),
    { accounts, liquidites, apportsNets },
  );
}
