import { compareText } from "../format/text";
import { toMillis } from "./engine";
import { isSplit, type SecurityEntry } from "./families";
import { LotQueue } from "./lots";
import { compareEntries, groupBySecurity, SHARE_TOLERANCE, withoutCancelledPairs } from "./order";
import type { TradeEntry, Transaction } from "./records";

export type GainMethod = "cmp" | "fifo";

/** The result of one sale. */
export interface RealizedGain {
  date: string;
  ticker: string;
  accountId: string;
  quantitySold: number;
  /** After the fee. */
  proceedsEur: number;
  proceedsGrossEur: number;
  feeEur: number;
  /** Of the shares that were held. */
  costBasisEur: number;
  gainEur: number;
  method: GainMethod;
  brokerReference?: string;
  /** Shares sold that the journal doesn't know: the gain can't be trusted. */
  oversoldQty?: number;
}

interface GainOptions {
  method?: GainMethod;
  accountId?: string | undefined;
  /** Instants; both bounds are included. */
  fromDate?: string | undefined;
  toDate?: string | undefined;
}

/** Shares and their cost, as one of the two methods keeps them. */
interface CostBook {
  add: (entry: SecurityEntry, shares: number, costEur: number) => void;
  remove: (shares: number) => { taken: number; costEur: number };
  multiply: (factor: number) => void;
  empty: () => void;
}

function fifoBook(): CostBook {
  const lots = new LotQueue();
  return {
    add: (entry, shares, costEur) => lots.add(entry.date, shares, costEur),
    remove: (shares) => lots.consume(shares),
    multiply: (factor) => lots.multiply(factor),
    empty: () => lots.empty(),
  };
}

/** The method of the French tax authorities: every share has the average cost of all. */
function averageBook(): CostBook {
  let held = 0;
  let totalCostEur = 0;
  const empty = () => {
    held = 0;
    totalCostEur = 0;
  };
  return {
    add: (_entry, shares, costEur) => {
      held += shares;
      totalCostEur += costEur;
    },
    remove: (shares) => {
      const taken = Math.min(shares, held);
      const costEur = held > SHARE_TOLERANCE ? (taken * totalCostEur) / held : 0;
      held -= taken;
      totalCostEur -= costEur;
      if (held < SHARE_TOLERANCE) empty();
      return { taken, costEur };
    },
    multiply: (factor) => {
      held *= factor;
    },
    empty,
  };
}

function gainOfSale(
  sale: TradeEntry,
  { taken, costEur }: { taken: number; costEur: number },
  method: GainMethod,
): RealizedGain {
  const feeEur = sale.feeEur ?? 0;
  const oversoldQty = sale.quantity - taken;
  return {
    date: sale.date,
    ticker: sale.ticker,
    accountId: sale.accountId,
    quantitySold: sale.quantity,
    proceedsEur: sale.amountEur,
    proceedsGrossEur: sale.amountEur + feeEur,
    feeEur,
    costBasisEur: costEur,
    gainEur: sale.amountEur - costEur,
    method,
    ...(sale.brokerReference && { brokerReference: sale.brokerReference }),
    ...(oversoldQty > SHARE_TOLERANCE && { oversoldQty }),
  };
}

function gainsOfSecurity(entries: SecurityEntry[], method: GainMethod): RealizedGain[] {
  const book = method === "fifo" ? fifoBook() : averageBook();
  const gains: RealizedGain[] = [];
  for (const entry of withoutCancelledPairs(entries).toSorted(compareEntries)) {
    switch (entry.type) {
      case "BUY":
        book.add(entry, entry.quantity, Math.abs(entry.amountEur));
        break;
      case "SELL":
        gains.push(gainOfSale(entry, book.remove(entry.quantity), method));
        break;
      case "CORRECTION": {
        const shares = entry.quantity ?? 0;
        if (shares > 0) book.add(entry, shares, Math.abs(entry.amountEur));
        if (shares < 0) book.remove(-shares);
        break;
      }
      case "SPLIT":
      case "REVERSE_SPLIT":
        if (entry.ratio) book.multiply(entry.ratio.to / entry.ratio.from);
        else book.empty();
        break;
      case "MERGER":
        book.empty();
        break;
      case "DIVIDEND_DRIP":
        if (entry.drippedQuantity && entry.drippedQuantity > 0) {
          book.add(entry, entry.drippedQuantity, entry.amountEur);
        }
        break;
      case "DIVIDEND":
        break;
    }
  }
  return gains;
}

function* ofAccount(entries: Iterable<Transaction>, accountId: string | undefined) {
  for (const entry of entries) {
    if (!accountId || entry.accountId === accountId) yield entry;
  }
}

/** The result of every sale of the period, in the order of their dates. */
export function computeRealizedGains(
  entries: Iterable<Transaction>,
  { method = "cmp", accountId, fromDate, toDate }: GainOptions = {},
): RealizedGain[] {
  const from = fromDate ? toMillis(fromDate) : Number.NEGATIVE_INFINITY;
  const to = toDate ? toMillis(toDate) : Number.POSITIVE_INFINITY;
  const isInPeriod = ({ date }: { date: string }) => toMillis(date) >= from && toMillis(date) <= to;
  return groupBySecurity(ofAccount(entries, accountId))
    .filter(({ entries: group }) =>
      group.some((entry) => entry.type === "SELL" && isInPeriod(entry)),
    )
    .flatMap((group) => gainsOfSecurity(group.entries, method))
    .filter(isInPeriod)
    .sort((a, b) => (a.date === b.date ? 0 : compareText(a.date, b.date)));
}

/** A split of unknown size, and the later sales whose gain it makes uncertain. */
export interface SplitWithoutRatioReport {
  splitTxId: string;
  splitDate: string;
  splitType: "SPLIT" | "REVERSE_SPLIT";
  accountId: string;
  ticker: string;
  sellsAfterCount: number;
  proceedsAtRiskEur: number;
}

export function findSplitsWithoutRatio(
  entries: Iterable<Transaction>,
  { year, accountId }: { year: number; accountId?: string | undefined },
): SplitWithoutRatioReport[] {
  const from = Date.UTC(year, 0, 1);
  const to = Date.UTC(year + 1, 0, 1) - 1;
  const reports: SplitWithoutRatioReport[] = [];
  for (const group of groupBySecurity(ofAccount(entries, accountId))) {
    const sales = group.entries.filter(({ type, date }) => {
      const instant = toMillis(date);
      return type === "SELL" && instant >= from && instant <= to;
    }) as TradeEntry[];
    for (const split of group.entries) {
      if (!isSplit(split) || split.ratio) continue;
      const after = sales.filter((sale) => sale.date >= split.date);
      if (after.length === 0) continue;
      reports.push({
        splitTxId: split.id,
        splitDate: split.date,
        splitType: split.type,
        accountId: group.accountId,
        ticker: group.ticker,
        sellsAfterCount: after.length,
        proceedsAtRiskEur: after.reduce((total, sale) => total + sale.amountEur, 0),
      });
    }
  }
  return reports.sort((a, b) => b.proceedsAtRiskEur - a.proceedsAtRiskEur);
}
