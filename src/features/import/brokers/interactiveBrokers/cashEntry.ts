import type { DraftEntry } from "../../toolbox/collector";
import { notedCurrency } from "../../toolbox/trades";

interface Paid {
  date: string;
  /** Positive for what the account received. */
  amount: number;
  currency: string;
}

/** "Credit Interest", "Deposits & Withdrawals" …: nothing for what isn't cash alone. */
export function cashEntry(kind: string, { date, amount, currency }: Paid): DraftEntry | undefined {
  const paid = { date, amountEur: amount, ...notedCurrency(currency) };
  if (/\binterest\b/i.test(kind)) return { type: "INTEREST", ...paid };
  if (/\bfees?\b/i.test(kind)) return { type: "FEE", ...paid };
  if (!/^(deposit|withdrawal)/i.test(kind)) return undefined;
  return { type: amount >= 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL", ...paid };
}
