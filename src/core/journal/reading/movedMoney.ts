import { sum } from "../../format/numbers";
import { computeAccountCash, computeNetContributions } from "../engine";
import { isDeposit } from "../families";
import type { CashEntry, JournalEntry, ToldEntry, Transaction } from "../records";
import { isArrival, LONGEST_WAY_DAYS } from "./movedShares";
import { dayOfEntry, daysApart, isToldByBroker, PART_OF_ALL, tellerOf } from "./told";

/*
 * Cash that goes to another broker with the shares. He tells it as any payment, but the account has it already
 * where the user has said so of the shares.
 */

const DAYS_BESIDE_SHARES = 10;
const TOLERANCE = 0.05;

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
 * All of the cash moves, and not as much as somebody pays in each month. The old bank may have kept a fee, or paid
 * a last dividend.
 */
const isAllOf = (cashEur: number, movedEur: number) =>
  Math.abs(cashEur - movedEur) < Math.max(0.005, TOLERANCE * cashEur);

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
  const received = deposits.filter(({ isReceived }) => isReceived);
  const others = deposits.filter(({ isReceived }) => !isReceived);
  // It may come in parts.
  for (const parts of [received, others, ...others.map((deposit) => [deposit])]) {
    const [first] = parts;
    if (!first || moved.has(first.id)) continue;
    // Its file tells what was paid in all the same.
    const changed = entries.map((entry) =>
      parts.includes(entry as CashEntry) ? { ...(entry as CashEntry), amountEur: 0 } : entry,
    );
    const without = withOpenings(changed);
    // Figures that were typed later hold it in any case.
    const isHeld = [computeAccountCash, computeNetContributions].every(
      (count) => Math.abs(count(read, first.accountId) - count(without, first.accountId)) < 0.005,
    );
    const partsEur = sum(parts.map(({ amountEur }) => amountEur));
    const isMoved = parts === received || isAllOf(cashBesides(first, without) - movedEur, partsEur);
    if (isHeld || !isMoved) continue;
    movedEur += partsEur;
    entries = changed;
    read = without;
    for (const { id } of parts) moved.add(id);
  }
  return moved.size > 0 ? read.filter(({ id }) => !moved.has(id)) : read;
}
