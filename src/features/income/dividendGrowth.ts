import { daysBetween } from "../../core/format/calendar";
import { bookEntry, type CostBook, type RemovedShares } from "../../core/journal/costBooks";
import { isDividend, type SecurityEntry } from "../../core/journal/families";
import { groupBySecurity, sortTransactions } from "../../core/journal/order";
import type { Transaction } from "../../core/journal/records";
import type { PadiResult } from "./dividends";

/** Growth of the dividends per year when the journal doesn't tell it. */
export const DEFAULT_DGR = 0.05;
const DGR_BOUND = 0.5;
/** Companies move their payments by some weeks from year to year. */
const MOVED_DAYS = 45;

export interface DgrEstimate {
  dgr: number;
  source: "transactions" | "default";
}

interface PaidYear {
  sum: number;
  /** Those on which payments came, counted from the first of January. */
  days: number[];
}

type PaidYears = Map<number, PaidYear>;

const yearOf = (day: string) => Number(day.slice(0, 4));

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
 * What one share has paid in each year: whoever buys more of them is paid more, and that is no growth. Where the journal doesn't know the shares, the amounts have to do.
 */
function paidByYear(entries: readonly SecurityEntry[], thisYear: number) {
  const shares = new ShareCount();
  const paid: { day: string; eur: number; perShare: number }[] = [];
  for (const entry of sortTransactions(entries)) {
    const day = entry.date.slice(0, 10);
    if (isDividend(entry) && Number.isFinite(entry.amountEur) && yearOf(day) < thisYear) {
      const eur = entry.amountEur;
      paid.push({ day, eur, perShare: (eur * shares.perFirstShare) / shares.held });
    }
    bookEntry(shares, entry);
  }
  const areSharesKnown = paid.every(({ perShare }) => Number.isFinite(perShare));
  const years: PaidYears = new Map();
  for (const { day, eur, perShare } of paid) {
    const dayOfYear = daysBetween(`${day.slice(0, 4)}-01-01`, day);
    const { sum, days } = years.get(yearOf(day)) ?? { sum: 0, days: [] };
    years.set(yearOf(day), {
      sum: sum + (areSharesKnown ? perShare : eur),
      days: days.includes(dayOfYear) ? days : [...days, dayOfYear],
    });
  }
  return { years, areSharesKnown };
}

/**
 * Two years compare if the security was paid as often in both, at the same times. Otherwise it wasn't held, or
 * told, all through one of them, or a company now pays in other parts.
 */
const arePaidAlike = (one: PaidYear, other: PaidYear) =>
  one.days.length === other.days.length &&
  one.days.every((day, index) => Math.abs(day - (other.days[index] ?? day)) <= MOVED_DAYS);

type PaidByTicker = ReadonlyMap<string, ReturnType<typeof paidByYear>>;

/** Of several accounts the one that was paid most had the security all year. */
function dividendsByTicker(entries: readonly Transaction[], thisYear: number): PaidByTicker {
  const byTicker = new Map<string, ReturnType<typeof paidByYear>>();
  for (const { ticker, entries: ofAccount } of groupBySecurity(entries)) {
    const paid = paidByYear(ofAccount, thisYear);
    const known = byTicker.get(ticker);
    if (!known || (paid.areSharesKnown && !known.areSharesKnown)) byTicker.set(ticker, paid);
    else if (paid.areSharesKnown === known.areSharesKnown) {
      for (const [year, ofYear] of paid.years) {
        if (ofYear.sum > (known.years.get(year)?.sum ?? 0)) known.years.set(year, ofYear);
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

function growthOf(years: PaidYears | undefined, fallback: number): DgrEstimate {
  const sorted = [...(years ?? [])].sort(([a], [b]) => a - b);
  for (const [lastYear, last] of sorted.toReversed()) {
    const found = sorted.find(([year, paid]) => year < lastYear && arePaidAlike(paid, last));
    if (!found) continue;
    const [firstYear, first] = found;
    if (first.sum <= 0 || last.sum < 0) break;
    const dgr = (last.sum / first.sum) ** (1 / (lastYear - firstYear)) - 1;
    return { dgr, source: "transactions" };
  }
  return { dgr: fallback, source: "default" };
}

/** How each security's dividends have grown every year, as the journal tells it: read once for all. */
export function dividendGrowth(
  entries: readonly Transaction[],
  fallback = DEFAULT_DGR,
  now = new Date(),
): (ticker: string) => DgrEstimate {
  const received = readOnce(entries, now.getFullYear());
  return (ticker) => growthOf(received.get(ticker)?.years, fallback);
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
