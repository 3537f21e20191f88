import type { Account } from "../../accounts/records";
import { roundCents } from "../../format/numbers";
import { type AccountAmounts, NOTHING_TYPED, withAccount, withAmounts } from "./changedAccounts";

/** Cash and contributions that the account keeps without a journal behind them. */
export function hasStoredAmounts({ liquidites, apportsNets }: Account): boolean {
  return roundCents(liquidites) !== 0 || roundCents(apportsNets) !== 0;
}

/** An archived account keeps the last figures of its journal; without the journal they mean nothing. */
export function keepsFigures(account: Account): boolean {
  return Boolean(account.archivedAt) && hasStoredAmounts(account);
}

/** Neither a later day nor opening the account again brings them back. */
export function withoutStoredAmounts(state: AccountAmounts, id: string): AccountAmounts {
  const changed = withAmounts(state, id, NOTHING_TYPED);
  const accounts = withAccount(
    changed.accounts,
    id,
    ({ typedBeforeArchive: _, ...account }) => account,
  );
  return { ...changed, accounts };
}
