import type { Transaction } from "../../../core/journal/records";

const movedEur = (entry: Transaction) => ("amountEur" in entry ? (entry.amountEur ?? 0) : 0);
const isDeposit = ({ type }: Transaction) => type === "CASH_DEPOSIT";

/**
 * What the cash of an account would fall to with a file that tells its purchases and not what
 * paid for them; nothing where a deposit is known.
 */
export function cashWithoutDeposits(
  entries: readonly Transaction[],
  journal: Iterable<Transaction>,
  accountId: string,
): number | undefined {
  const stored = [...journal].filter((entry) => entry.accountId === accountId);
  if (entries.some(isDeposit) || stored.some(isDeposit)) return undefined;
  const cashEur = entries.reduce((sum, entry) => sum + movedEur(entry), 0);
  return cashEur < -0.005 ? cashEur : undefined;
}
