import type { Account } from "../../core/accounts/records";
import type { Transaction } from "../../core/journal/records";

export interface ReplayedTrade {
  ticker: string;
  date: string;
  type: "BUY" | "SELL";
  quantity: number;
  /** Signed as in the journal: a purchase is negative. */
  amountEur: number;
}

/** The purchases and sales that a backtest replays, in the journal's order. */
export function collectActiveAccountTrades(
  transactions: readonly Transaction[],
  accounts: readonly Pick<Account, "id" | "archivedAt">[],
): ReplayedTrade[] {
  const active = new Set(accounts.filter((account) => !account.archivedAt).map(({ id }) => id));
  return transactions.flatMap((entry) => {
    if (entry.type !== "BUY" && entry.type !== "SELL") return [];
    if (!active.has(entry.accountId)) return [];
    const { ticker, date, type, quantity, amountEur } = entry;
    // Entries of old imports may lack any of them.
    const isWhole = ticker && date && quantity != null && amountEur != null;
    return isWhole ? [{ ticker, date, type, quantity, amountEur }] : [];
  });
}
