import type { Account } from "../../core/accounts/records";
import { isSplit } from "../../core/journal/families";
import { compareEntries } from "../../core/journal/order";
import type { TradeEntry, Transaction } from "../../core/journal/records";

export interface ReplayTrade {
  ticker: string;
  date: string;
  type: "BUY" | "SELL";
  /** In the shares of today: past prices are those of the shares as they have been split since. */
  quantity: number;
  /** Signed as in the journal: a purchase is negative. */
  amountEur: number;
}

/** The purchases and sales that a backtest replays, in the journal's order. */
export function collectActiveAccountTrades(
  transactions: readonly Transaction[],
  accounts: readonly Pick<Account, "id" | "archivedAt">[],
): ReplayTrade[] {
  const active = new Set(accounts.filter((account) => !account.archivedAt).map(({ id }) => id));
  const splits = transactions.filter(isSplit);
  const splitSince = (trade: TradeEntry) =>
    splits.reduce((factor, split) => {
      const { ticker, accountId, ratio } = split;
      const isConcerned = ticker === trade.ticker && accountId === trade.accountId;
      return isConcerned && ratio && compareEntries(trade, split) < 0
        ? (factor * ratio.to) / ratio.from
        : factor;
    }, 1);
  return transactions.flatMap((entry) => {
    if (entry.type !== "BUY" && entry.type !== "SELL") return [];
    if (!active.has(entry.accountId)) return [];
    const { ticker, date, type, quantity, amountEur } = entry;
    // Entries of old imports may lack any of them.
    const isWhole = ticker && date && quantity != null && amountEur != null;
    if (!isWhole) return [];
    return [{ ticker, date, type, quantity: quantity * splitSince(entry), amountEur }];
  });
}
