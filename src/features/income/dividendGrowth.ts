import { bookEntry, type CostBook, type RemovedShares } from "../../core/journal/costBooks";
import { isDividend, type SecurityEntry } from "../../core/journal/families";
import { groupBySecurity, sortTransactions } from "../../core/journal/order";
import type { Transaction } from "../../core/journal/records";
import type { PadiResult } from "./dividends";

/** Growth of the dividends per year when the journal doesn't tell it. */
export const DEFAULT_DGR = 0.05;
const DGR_MIN_YEARS = 2;
const DGR_BOUND = 0.5;

export interface DgrEstimate {
  dgr: number;
  source: "transactions" | "default";
}

type SumsByYear = Map<number, number>;

/** The shares held while a journal is replayed, and how many of them one of the first has become. */
class ShareCount implements CostBook {
  held = 0;
  perFirstShare = 1;

  add(_entry: SecurityEntry, quantity: number): void {
    this.held += quantity;
  }
  remove(quantity: number): RemovedShares {
    const removed = Math.min(quantity, this.held);
    this.held -= removed;
    return { quantity: removed, costEur: 0 };
  }
  receive(entry: SecurityEntry, quantity: number): void {
    this.add(entry, quantity);
  }
  lowerCost(): void {
    // The shares stay as many.
  }
  multiply(factor: number): void {
    this.held *= factor;
    this.perFirstShare *= factor;
  }
  empty(): void {
    this.held = 0;
  }
  quantity(): number {
    return this.held;
  }
}

/**
 * What one share has paid in each full year: whoever buys more of them is paid more, and that is
 * no growth. Where the journal doesn't know the shares, the amounts have to do.
 */
function paidByYear(entries: readonly SecurityEntry[], thisYear: number) {
  const shares = new ShareCount();
  const paid: { year: number; eur: number; perShare: number }[] = [];
  let firstFullYear = 0;
  for (const entry of sortTransactions(entries)) {
    const year = new Date(entry.date).getUTCFullYear();
    if (isDividend(entry) && Number.isFinite(entry.amountEur) && year < thisYear) {
      const eur = entry.amountEur;
      paid.push({ year, eur, perShare: (eur * shares.perFirstShare) / shares.held });
    }
    if (entry.type === "BUY" && shares.held === 0) firstFullYear = year + 1;
    bookEntry(shares, entry);
  }
  const areSharesKnown = paid.every(({ perShare }) => Number.isFinite(perShare));
  const sums: SumsByYear = new Map();
  for (const { year, eur, perShare } of paid) {
    if (areSharesKnown && year < firstFullYear) continue;
    sums.set(year, (sums.get(year) ?? 0) + (areSharesKnown ? perShare : eur));
  }
  return { sums, areSharesKnown };
}

type PaidByTicker = ReadonlyMap<string, ReturnType<typeof paidByYear>>;

/** Of several accounts the one that was paid most had the security all year. */
function dividendsByTicker(entries: readonly Transaction[], thisYear: number): PaidByTicker {
  const byTicker = new Map<string, ReturnType<typeof paidByYear>>();
  for (const { ticker, entries: ofAccount } of groupBySecurity(entries)) {
    const paid = paidByYear(ofAccount, thisYear);
    const known = byTicker.get(ticker);
    if (!known || (paid.areSharesKnown && !known.areSharesKnown)) byTicker.set(ticker, paid);
    else if (paid.areSharesKnown === known.areSharesKnown) {
      for (const [year, sum] of paid.sums) {
        known.sums.set(year, Math.max(sum, known.sums.get(year) ?? sum));
      }
    }
  }
  return byTicker;
}

const lastRead = new WeakMap<readonly Transaction[], { thisYear: number; paid: PaidByTicker }>();

/** Several pages ask for the same journal, and ask again when another holder is chosen. */
function readOnce(entries: readonly Transaction[], thisYear: number): PaidByTicker {
  const known = lastRead.get(entries);
  if (known?.thisYear === thisYear) return known.paid;
  const paid = dividendsByTicker(entries, thisYear);
  lastRead.set(entries, { thisYear, paid });
  return paid;
}

function growthOf(byYear: SumsByYear | undefined, fallback: number): DgrEstimate {
  const unknown: DgrEstimate = { dgr: fallback, source: "default" };
  if (!byYear || byYear.size < DGR_MIN_YEARS) return unknown;
  const [first, last] = [Math.min(...byYear.keys()), Math.max(...byYear.keys())];
  const [firstSum, lastSum] = [byYear.get(first) ?? 0, byYear.get(last) ?? 0];
  if (firstSum <= 0 || lastSum < 0) return unknown;
  return { dgr: (lastSum / firstSum) ** (1 / (last - first)) - 1, source: "transactions" };
}

/** How each security's dividends have grown every year, as the journal tells it: read once for all. */
export function dividendGrowth(
  entries: readonly Transaction[],
  fallback = DEFAULT_DGR,
  now = new Date(),
): (ticker: string) => DgrEstimate {
  const received = readOnce(entries, now.getFullYear());
  return (ticker) => growthOf(received.get(ticker)?.sums, fallback);
}

export function computePortfolioDgr(
  { totalEur, breakdown }: PadiResult,
  entries: readonly Transaction[],
): { dgr: number; observedTickers: number; totalTickers: number } {
  if (totalEur <= 0) return { dgr: DEFAULT_DGR, observedTickers: 0, totalTickers: 0 };
  const growth = dividendGrowth(entries);
  const estimates = breakdown.map(({ ticker }) => growth(ticker));
  const dgr = breakdown.reduce((sum, { amountEur }, index) => {
    const rate = estimates[index]?.dgr ?? DEFAULT_DGR;
    return sum + (Math.min(DGR_BOUND, Math.max(-DGR_BOUND, rate)) * amountEur) / totalEur;
  }, 0);
  return {
    dgr,
    observedTickers: estimates.filter(({ source }) => source === "transactions").length,
    totalTickers: breakdown.length,
  };
}
