import { AverageBook, bookEntry, FifoBook, type RemovedShares } from "./costBooks";
import { toMillis } from "./engine";
import { hasKnownSize, isSplit, type SecurityEntry } from "./families";
import { compareInstants, entriesToPlay, groupBySecurity, SHARE_TOLERANCE } from "./order";
import type { TradeEntry, Transaction } from "./records";
import { untoldShares } from "./untoldShares";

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
  /** The journal entry of the sale. */
  entry: TradeEntry;
  brokerReference?: string;
  /** Shares sold that the journal doesn't know: the gain can't be trusted. */
  oversoldQty?: number;
  /** Nobody has told what some of the shares have cost: the gain can't be trusted either. */
  isCostUnknown?: boolean;
}

interface GainOptions {
  method?: GainMethod;
  accountId?: string | undefined;
  /** Instants; both bounds are included. */
  fromDate?: string | undefined;
  toDate?: string | undefined;
}

function gainOfSale(
  sale: TradeEntry,
  { quantity: knownQuantity, costEur, isCostUnknown }: RemovedShares,
  method: GainMethod,
): RealizedGain {
  const feeEur = sale.feeEur ?? 0;
  const oversoldQty = sale.quantity - knownQuantity;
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
    entry: sale,
    ...(sale.brokerReference && { brokerReference: sale.brokerReference }),
    ...(oversoldQty > SHARE_TOLERANCE && { oversoldQty }),
    ...(isCostUnknown && { isCostUnknown }),
  };
}

function gainsOfSecurity(entries: SecurityEntry[], method: GainMethod): RealizedGain[] {
  const book = method === "fifo" ? new FifoBook() : new AverageBook();
  const gains: RealizedGain[] = [];
  const played = entriesToPlay(entries);
  const untold = untoldShares(played);
  for (const entry of played) {
    const removed = bookEntry(book, entry);
    if (entry.type !== "SELL") continue;
    const isCostUnknown = removed.isCostUnknown === true || untold?.entries.has(entry) === true;
    gains.push(gainOfSale(entry, { ...removed, isCostUnknown }, method));
  }
  return gains;
}

/** The result of every sale of the period, in the order of their dates. */
export function computeRealizedGains(
  entries: Iterable<Transaction>,
  { method = "cmp", accountId, fromDate, toDate }: GainOptions = {},
): RealizedGain[] {
  const from = fromDate ? toMillis(fromDate) : Number.NEGATIVE_INFINITY;
  const to = toDate ? toMillis(toDate) : Number.POSITIVE_INFINITY;
  const isInPeriod = ({ date }: { date: string }) => {
    const instant = toMillis(date);
    return !(instant < from || instant > to); // a sale without readable date is shown, not lost
  };
  return groupBySecurity(entries, accountId)
    .filter(({ entries: group }) =>
      group.some((entry) => entry.type === "SELL" && isInPeriod(entry)),
    )
    .flatMap((group) => gainsOfSecurity(group.entries, method))
    .filter(isInPeriod)
    .sort((a, b) => compareInstants(a.date, b.date));
}

/** A split of unknown size, and the later sales whose gain it makes uncertain. */
export interface SplitWithoutRatio {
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
): SplitWithoutRatio[] {
  const from = Date.UTC(year, 0, 1);
  const to = Date.UTC(year + 1, 0, 1) - 1;
  const reports: SplitWithoutRatio[] = [];
  for (const group of groupBySecurity(entries, accountId)) {
    const sales = group.entries.filter(({ type, date }) => {
      const instant = toMillis(date);
      return type === "SELL" && instant >= from && instant <= to;
    }) as TradeEntry[];
    for (const split of group.entries) {
      if (!isSplit(split) || hasKnownSize(split)) continue;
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
