import type { Account } from "../accounts/records";
import { withAccount, withAmounts } from "./accounts/changedAccounts";
import type { Contributions } from "./contributions";

/** Cash and contributions that the account keeps without a journal behind them. */
export function hasStoredAmounts({ liquidites, apportsNets }: Account): boolean {
  return liquidites !== 0 || apportsNets !== 0;
}

/** An archived account keeps the last figures of its journal; without the journal they mean nothing. */
export function keepsFigures(account: Account): boolean {
  return Boolean(account.archivedAt) && hasStoredAmounts(account);
}

/** As if nobody had ever typed any: neither a later day nor opening the account again brings them back. */
export function withoutStoredAmounts(
  { accounts, liquidites, apportsNets }: Contributions,
  accountIds: readonly string[],
): Contributions {
  return accountIds.reduce<Contributions>(
    (state, id) => {
      const changed = withAmounts(state, id, { liquidites: 0, apportsNets: 0 });
      const cleared = withAccount(changed.accounts, id, (account) => {
        const { liquiditesAsOf, apportsNetsAsOf, apportsAjoutes, ...others } = account;
        const { typedBeforeArchive, ...left } = others;
        return left;
      });
      return { ...changed, accounts: cleared };
    },
    { accounts, liquidites, apportsNets },
  );
}
