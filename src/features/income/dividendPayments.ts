import { addDays, daysBetween } from "../../core/format/calendar";
import type { PaidDividend } from "../../core/market/fundamentalsRecord";

/** Days on which a security pays move by some weeks from year to year. */
const LATE_DAYS = 400;
const NEARLY_A_YEAR = 350;

/** What one share was paid in the year before that day, oldest first; nothing where payments have ended. */
export function paymentsOfYear(history: readonly PaidDividend[], until: string): number[] {
  const paid = history.filter(({ date }) => date < until);
  const newest = paid[0]?.date;
  if (!newest || daysBetween(newest, until) > LATE_DAYS) return [];
  const since = addDays(newest, -NEARLY_A_YEAR);
  return paid
    .filter(({ date }) => date > since)
    .map(({ amount }) => amount)
    .reverse();
}

/** Which part of a year's dividend is paid on that day; null where no earlier payment tells. */
export function partOfYear(history: readonly PaidDividend[], day: string): number | null {
  const payments = paymentsOfYear(history, day);
  const [sameLastYear = 0] = payments;
  if (payments.length === 0) return null;
  // Who pays every quarter pays the same each time; an interim dividend is smaller than the final one.
  if (payments.length > 2) return 1 / payments.length;
  return sameLastYear / payments.reduce((sum, amount) => sum + amount, 0);
}
