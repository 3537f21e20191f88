import { isSameSecurity, type SecurityName } from "../../reference/securities";
import { computeAccountCash } from "../engine";
import type { Transaction } from "../records";
import { dayOfEntry, partOfTyped } from "./told";
import type { PaidIn, TypedAccount, TypedAmount } from "./typedAccount";

const isOf = (fund: SecurityName) => (entry: Transaction) =>
  "ticker" in entry &&
  entry.ticker !== undefined &&
  isSameSecurity(fund, { ticker: entry.ticker, isin: entry.isin, name: entry.instrumentName });

interface SpentOnFunds {
  /** What of the told cash went into funds, as nobody tells. */
  untoldEur: number;
  /** What was paid in for lines, but for what had waited as cash. */
  paidIn: readonly PaidIn[];
}

/**
 * The money of a contract lies in its funds, and only waits between them. So it has paid for the next fund that
 * was added, as far as there was enough; and where more was bought than had come in, the rest was that fund's.
 * What is told of a fund before it was added was part of that.
 */
export function spentOnFunds(
  accountId: string,
  told: readonly Transaction[],
  { isContract, shares, paidIn = [] }: TypedAccount,
  cash: TypedAmount = { eur: 0, day: "" },
): SpentOnFunds {
  if (!isContract) return { untoldEur: 0, paidIn };
  const funds = shares
    .map((fund) => ({ ...fund, since: fund.since ?? fund.day }))
    .sort((a, b) => (a.since < b.since ? -1 : 1));
  const cashOf = (entries: Iterable<Transaction>) => computeAccountCash(entries, accountId);
  const partOfCash = new Set(partOfTyped(told, cash.day));
  let moved = told.filter((entry) => !partOfCash.has(entry));
  let spentEur = 0;
  let partEur = 0;
  let newlyPaidIn = paidIn;
  for (const fund of funds) {
    const { line, since, firstCostEur } = fund;
    const own = new Set(partOfTyped(moved, since).filter(isOf(fund)));
    partEur += cashOf(own);
    moved = moved.filter((entry) => !own.has(entry));
    if (since <= cash.day) continue;
    const waitingEur = cashOf(partOfTyped(moved, since)) - spentEur;
    // What left the account on that very day paid for something else.
    const leftEur = cashOf(moved.filter((entry) => dayOfEntry(entry) <= since)) - spentEur;
    const paidEur = Math.max(0, Math.min(waitingEur, leftEur, firstCostEur));
    const lackingEur = Math.min(0, cash.eur + waitingEur);
    spentEur += paidEur + lackingEur;
    newlyPaidIn = newlyPaidIn.map((payment) =>
      payment.line === line && payment.day === since && payment.eur > 0
        ? { ...payment, eur: Math.max(0, payment.eur - paidEur - lackingEur) }
        : payment,
    );
  }
  return { untoldEur: spentEur + partEur, paidIn: newlyPaidIn };
}
