import type { Account } from "../accounts/records";
import { portfolioStore } from "./portfolioStore";

/** Cash and contributions that the account keeps without a journal behind them. */
export function hasStoredAmounts({ liquidites, apportsNets }: Account): boolean {
  return liquidites !== 0 || apportsNets !== 0;
}

export async function clearStoredAmounts(accountId: string): Promise<void> {
  const { setAccountLiquidites, setAccountApportsNets } = portfolioStore.getState();
  await setAccountLiquidites(accountId, 0);
  await setAccountApportsNets(accountId, 0);
}
