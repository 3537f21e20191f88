import { type Account, type AccountAmountDays, AMOUNT_DAYS } from "../accounts/records";
import type { Position } from "./records";

/**
 * Notes on which day the cash and the contributions of a change were typed: an operation of the time
 * before is part of them, a later one comes on top. An amount that stays keeps its day, and what
 * brings a day of its own keeps that.
 */
export function withTypedDays<Change extends { accounts?: Account[] }>(
  before: { accounts: readonly Account[] },
  change: Change,
  today: string,
): Change {
  if (!change.accounts || change.accounts === before.accounts) return change;
  const former = new Map(before.accounts.map((account) => [account.id, account]));
  const accounts = change.accounts.map((account) =>
    withAmountDays(account, former.get(account.id), today),
  );
  return { ...change, accounts };
}

/** An amount of zero that nobody typed has no day: it isn't known. */
function withAmountDays(account: Account, former: Account | undefined, today: string): Account {
  if (account === former) return account;
  const days: AccountAmountDays = {};
  for (const [amount, day] of AMOUNT_DAYS) {
    const isChanged = account[amount] !== (former?.[amount] ?? 0);
    const hasOwnDay = account[day] !== undefined && account[day] !== former?.[day];
    if (isChanged && !hasOwnDay) days[day] = today;
  }
  if (Object.keys(days).length === 0) return account;
  const { apportsAjoutes, ...others } = account;
  const isStill = !days.apportsNetsAsOf && apportsAjoutes;
  return { ...others, ...days, ...(isStill && { apportsAjoutes }) };
}

// What was stored before the days were was true when this version first read it.

export function withMissingLineDays(lines: readonly Position[], today: string): Position[] {
  return lines.map((line) => {
    if (line.asOf) return line;
    const readOn = line.valorisationManuelle ? line.coursManuelDate?.slice(0, 10) : undefined;
    return { ...line, asOf: readOn ?? today };
  });
}

export function withMissingAmountDays(accounts: readonly Account[], today: string): Account[] {
  return accounts.map((account) => {
    const missing = AMOUNT_DAYS.filter(([amount, day]) => account[amount] !== 0 && !account[day]);
    const days = Object.fromEntries(missing.map(([, day]) => [day, today]));
    return missing.length > 0 ? { ...account, ...days } : account;
  });
}
