import { computeAccountCash, computeNetContributions } from "../engine";
import type { CashEntry, JournalEntry, ToldEntry, Transaction } from "../records";
import { isRounding } from "../sharesBefore";
import { isArrival, LONGEST_WAY_DAYS } from "./movedShares";
import { dayOfEntry, daysApart, isToldByBroker, PART_OF_ALL, tellerOf } from "./told";

/*
 * Cash that goes to another broker with the shares. He tells it as any payment, but the account has it already
 * where the user has said so of the shares.
 */

const DAYS_BESIDE_SHARES = 10;

export const isDeposit = (entry: JournalEntry): entry is CashEntry => entry.type === "CASH_DEPOSIT";

/** One broker tells both. */
export const isBeside = (shares: JournalEntry, other: JournalEntry) =>
  tellerOf(shares) === tellerOf(other) && daysApart(shares, other) <= DAYS_BESIDE_SHARES;

/** What the account had by then, by all that this broker doesn't tell. */
function cashBesides(deposit: CashEntry, read: readonly Transaction[]): number {
  const isItsLeaving = (entry: Transaction) =>
    entry.type === "CASH_WITHDRAWAL" &&
    Math.abs(entry.amountEur + deposit.amountEur) < 0.005 &&
    daysApart(entry, deposit) <= LONGEST_WAY_DAYS;
  const besides = read.filter(
    (entry) =>
      tellerOf(entry) !== tellerOf(deposit) &&
      (dayOfEntry(entry) <= dayOfEntry(deposit) || isItsLeaving(entry)),
  );
  return computeAccountCash(besides, deposit.accountId);
}

/**
 * What is told with its openings, and without the deposits of money that the account has already. His answer
 * stays with shares that he has deleted since.
 */
export function withMoneyOnce(
  { told, meant }: { told: readonly ToldEntry[]; meant: readonly Transaction[] },
  withOpenings: (entries: readonly Transaction[]) => readonly Transaction[],
): readonly Transaction[] {
  const arrivals = told.filter((entry) => isArrival(entry) && entry.onTopOf === PART_OF_ALL);
  const deposits = meant
    .filter(isDeposit)
    .filter((money) => isToldByBroker(money) && !money.onTopOf)
    .filter((money) => arrivals.some((shares) => isBeside(shares, money)));
  let entries = meant;
  let read = withOpenings(meant);
  const moved = new Set<string>();
  let movedEur = 0;
  for (const deposit of deposits) {
    const { id, accountId, amountEur } = deposit;
    // Its file tells what was paid in all the same.
    const others = entries.map((entry) =>
      entry === deposit ? { ...deposit, amountEur: 0 } : entry,
    );
    const without = withOpenings(others);
    // Figures that were typed later hold it in any case.
    const isHeld = [computeAccountCash, computeNetContributions].every(
      (count) => Math.abs(count(read, accountId) - count(without, accountId)) < 0.005,
    );
    // All of the cash moves, and not as much as somebody pays in each month.
    const cashEur = cashBesides(deposit, without) - movedEur;
    if (isHeld || !isRounding(cashEur - amountEur, cashEur)) continue;
    entries = others;
    read = without;
    moved.add(id);
    movedEur += amountEur;
  }
  return moved.size > 0 ? read.filter(({ id }) => !moved.has(id)) : read;
}
