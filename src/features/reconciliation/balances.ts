import { roundCents } from "../../core/format/numbers";
import type { ReconciliationEntry, ReconciliationMonth } from "./records";

export { roundCents as round2 };

const sum = (entries: readonly ReconciliationEntry[]) =>
  entries.reduce((total, { amount }) => total + amount, 0);

export function closingBalance({ openingBalance, entries }: ReconciliationMonth): number {
  return openingBalance + sum(entries);
}

/** Between the statement and what the entries come to. */
export function bankGap(month: ReconciliationMonth): number | null {
  return month.realBankBalance === null ? null : month.realBankBalance - closingBalance(month);
}

export function pointedSum({ entries }: ReconciliationMonth): number {
  return sum(entries.filter(({ pointed }) => pointed));
}

export function unpointedSum({ entries }: ReconciliationMonth): number {
  return sum(entries.filter(({ pointed }) => !pointed));
}

export function unpointedCount({ entries }: ReconciliationMonth): number {
  return entries.filter(({ pointed }) => !pointed).length;
}

export function monthsOfAccount(
  months: readonly ReconciliationMonth[],
  accountId: string,
  anchorMonth = "",
): ReconciliationMonth[] {
  return months
    .filter((record) => record.accountId === accountId && record.month >= anchorMonth)
    .sort((a, b) => (a.month < b.month ? -1 : 1));
}

/** What the statement shows once exactly the pointed entries are booked, earlier months included. */
export function cumulativePointedBalance(
  months: readonly ReconciliationMonth[],
  accountId: string,
  month: string,
  anchorMonth?: string,
): number | null {
  const followed = monthsOfAccount(months, accountId, anchorMonth).filter(
    (record) => record.month <= month,
  );
  const [first] = followed;
  if (!first || followed.at(-1)?.month !== month) return null;
  return followed.reduce((balance, record) => balance + pointedSum(record), first.openingBalance);
}

export function bankDifference(
  { realBankBalance }: ReconciliationMonth,
  pointedBalance: number | null,
): number | null {
  if (realBankBalance === null || pointedBalance === null) return null;
  return realBankBalance - pointedBalance;
}

export function isReconciled(month: ReconciliationMonth, pointedBalance: number | null): boolean {
  const difference = bankDifference(month, pointedBalance);
  if (difference === null) return false;
  // In binary a gap of a whole cent can come out as 0.00999….
  return Math.round(Math.abs(difference) * 1e4) < 100;
}

/** Each month opens with the closing of the one before it. The same list when it already does. */
export function chainOpenings(
  months: readonly ReconciliationMonth[],
  accountId: string,
  anchorMonth?: string,
): ReconciliationMonth[] {
  const corrected = new Map<ReconciliationMonth, ReconciliationMonth>();
  let previous: ReconciliationMonth | undefined;
  for (const record of monthsOfAccount(months, accountId, anchorMonth)) {
    const opening = previous ? roundCents(closingBalance(previous)) : record.openingBalance;
    previous = opening === record.openingBalance ? record : { ...record, openingBalance: opening };
    if (previous !== record) corrected.set(record, previous);
  }
  if (corrected.size === 0) return months as ReconciliationMonth[];
  return months.map((record) => corrected.get(record) ?? record);
}

/**
 * The account's value: the closing of its latest month that isn't in the future. When all of
 * them are, nothing of it has happened yet.
 */
export function accountValue(
  months: readonly ReconciliationMonth[],
  accountId: string,
  currentMonth: string,
  anchorMonth?: string,
): number | undefined {
  const followed = monthsOfAccount(months, accountId, anchorMonth);
  const latest = followed.findLast(({ month }) => month <= currentMonth);
  return latest ? roundCents(closingBalance(latest)) : followed[0]?.openingBalance;
}
