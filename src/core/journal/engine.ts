import {
  isCashMovement,
  isCorporateAction,
  isCorrection,
  isDividend,
  isFxConversion,
  isSecurityEntry,
  isTrade,
  type SecurityEntry,
} from "./families";
import { type FifoLot, LotQueue } from "./lots";
import {
  compareEntries,
  groupBySecurity,
  SHARE_TOLERANCE,
  sortTransactions,
  withoutCancelledPairs,
} from "./order";
import type { Transaction } from "./records";

export { sortTransactions };

export interface FifoState {
  ticker: string;
  accountId: string;
  /** Oldest first. */
  remainingLots: FifoLot[];
  totalQuantity: number;
  /** Weighted-average cost of one share; nothing when none is held. */
  cmpAvgCostEur?: number;
  cmpAvgCostLocal?: number;
  realizedGainEur: number;
}

/** A holding rebuilt from the journal. */
export interface JournalPosition {
  ticker: string;
  accountId: string;
  devise: string;
  quantity: number;
  prixRevientEur?: number;
  prixRevientLocal?: number;
  isClosed?: true;
  closedReason?: "sold" | "corporate_action";
  firstBuyDate?: string;
  lastSellDate?: string;
  fifoState: FifoState;
}

interface ClosedOption {
  includeClosed?: boolean | undefined;
}

interface Replay {
  state: FifoState;
  /** The last split left the shares as they are: nothing was added since. */
  isLeftBySplit: boolean;
}

const isCancellation = ({ reason }: { reason: string }) =>
  reason === "cancel" || reason === "rebook";

/**
 * Plays the entries of one security in order. The tranches give quantity and realized
 * gain, the weighted average gives the cost price that the user sees.
 */
function replay(accountId: string, ticker: string, sorted: readonly SecurityEntry[]): Replay {
  const lots = new LotQueue();
  let realizedGainEur = 0;
  let isLeftBySplit = false;
  let quantity = 0;
  let costEur = 0;
  let costLocal = 0;

  const add = (date: string, shares: number, eur: number, local: number) => {
    lots.add(date, shares, eur);
    quantity += shares;
    costEur += eur;
    costLocal += local;
    isLeftBySplit = false;
  };
  const removeAtAverage = (shares: number) => {
    if (quantity <= 0) return;
    const share = Math.min(shares, quantity) / quantity;
    costEur -= share * costEur;
    costLocal -= share * costLocal;
    quantity -= share * quantity;
  };
  const removeAll = () => {
    lots.empty();
    quantity = 0;
    costEur = 0;
    costLocal = 0;
  };

  for (const entry of sorted) {
    switch (entry.type) {
      case "BUY": {
        const debitEur = Math.abs(entry.amountEur);
        const rate = entry.fxRate ?? 1; // older imports left it out
        add(entry.date, entry.quantity, debitEur, rate > 0 ? debitEur / rate : debitEur);
        break;
      }
      case "SELL": {
        const { taken, costEur: soldCostEur } = lots.consume(entry.quantity);
        const proceedsPerShareEur = entry.quantity > 0 ? entry.amountEur / entry.quantity : 0;
        realizedGainEur += taken * proceedsPerShareEur - soldCostEur;
        removeAtAverage(entry.quantity);
        break;
      }
      case "CORRECTION": {
        const shares = entry.quantity ?? 0;
        const amountEur = Math.abs(entry.amountEur);
        if (shares > 0) add(entry.date, shares, amountEur, amountEur);
        if (shares < 0) {
          lots.consume(-shares);
          removeAtAverage(-shares);
        }
        break;
      }
      case "SPLIT":
      case "REVERSE_SPLIT":
        isLeftBySplit = true;
        if (entry.ratio) {
          const factor = entry.ratio.to / entry.ratio.from;
          lots.multiply(factor);
          quantity *= factor;
        } else {
          removeAll(); // nobody knows how many shares it made
        }
        break;
      case "MERGER":
        removeAll();
        break;
      case "DIVIDEND_DRIP": {
        const shares = entry.drippedQuantity ?? 0;
        if (shares > 0) add(entry.date, shares, entry.amountEur, entry.amountEur);
        break;
      }
      case "DIVIDEND":
        break;
    }
  }

  const remainingLots = lots.open();
  const totalQuantity = remainingLots.reduce((total, lot) => total + lot.remainingQty, 0);
  const averages =
    quantity > SHARE_TOLERANCE
      ? { cmpAvgCostEur: costEur / quantity, cmpAvgCostLocal: costLocal / quantity }
      : {};
  const state = { ticker, accountId, remainingLots, totalQuantity, ...averages, realizedGainEur };
  return { state, isLeftBySplit };
}

function replayGroup(accountId: string, ticker: string, entries: SecurityEntry[]): Replay {
  const sorted = withoutCancelledPairs(entries, isCancellation).toSorted(compareEntries);
  return replay(accountId, ticker, sorted);
}

function entriesOfSecurity(
  entries: Iterable<Transaction>,
  accountId: string,
  ticker: string,
): SecurityEntry[] {
  const selected: SecurityEntry[] = [];
  for (const entry of entries) {
    if (entry.accountId !== accountId || !isSecurityEntry(entry)) continue;
    if (entry.ticker === ticker) selected.push(entry);
  }
  return selected;
}

export function computeFifoState(
  entries: Iterable<Transaction>,
  accountId: string,
  ticker: string,
): FifoState {
  return replayGroup(accountId, ticker, entriesOfSecurity(entries, accountId, ticker)).state;
}

function toPosition(
  accountId: string,
  ticker: string,
  entries: SecurityEntry[],
  { includeClosed }: ClosedOption,
): JournalPosition | undefined {
  const { state, isLeftBySplit } = replayGroup(accountId, ticker, entries);
  const { totalQuantity: quantity, cmpAvgCostEur, cmpAvgCostLocal } = state;
  const isFractionOfSplit = isLeftBySplit && quantity > 0 && quantity < 1;
  const isClosed = quantity === 0 || isFractionOfSplit;
  if (isClosed && !includeClosed) return undefined;

  const trades = entries.filter(isTrade).sort(compareEntries);
  const firstBuy = trades.find((trade) => trade.type === "BUY");
  const lastSale = trades.findLast((trade) => trade.type === "SELL");
  const isSold = lastSale && !isFractionOfSplit;
  return {
    ticker,
    accountId,
    devise: firstBuy?.deviseInstrument || "EUR",
    quantity,
    ...(cmpAvgCostEur !== undefined && { prixRevientEur: cmpAvgCostEur }),
    ...(cmpAvgCostLocal !== undefined && { prixRevientLocal: cmpAvgCostLocal }),
    ...(isClosed && { isClosed, closedReason: isSold ? "sold" : "corporate_action" }),
    ...(firstBuy && { firstBuyDate: firstBuy.date }),
    ...(lastSale && { lastSellDate: lastSale.date }),
    fifoState: state,
  };
}

export function positionFromJournal(
  entries: Iterable<Transaction>,
  accountId: string,
  ticker: string,
  options: ClosedOption = {},
): JournalPosition | undefined {
  return toPosition(accountId, ticker, entriesOfSecurity(entries, accountId, ticker), options);
}

/** All holdings, each replayed once whatever their number. */
export function derivePositionsFromJournal(
  entries: Iterable<Transaction>,
  options: ClosedOption = {},
): JournalPosition[] {
  const positions: JournalPosition[] = [];
  for (const group of groupBySecurity(entries)) {
    const position = toPosition(group.accountId, group.ticker, group.entries, options);
    if (position) positions.push(position);
  }
  return positions;
}

/** What the entry does to the cash of its account. */
export function cashEffectEur(entry: Transaction): number {
  if (isFxConversion(entry)) return 0;
  if (isCorporateAction(entry)) return entry.amountEur ?? 0;
  return entry.amountEur;
}

export function computeAccountCash(entries: Iterable<Transaction>, accountId: string): number {
  let cashEur = 0;
  for (const entry of entries) {
    if (entry.accountId === accountId) cashEur += cashEffectEur(entry);
  }
  return cashEur;
}

export function computeNetContributions(entries: Iterable<Transaction>, accountId: string): number {
  let contributionsEur = 0;
  for (const entry of entries) {
    if (entry.accountId !== accountId || !isCashMovement(entry)) continue;
    const { type } = entry;
    if (type === "CASH_DEPOSIT" || type === "CASH_WITHDRAWAL") contributionsEur += entry.amountEur;
  }
  return contributionsEur;
}

export function firstDepositDate(
  entries: Iterable<Transaction>,
  accountId: string,
): string | undefined {
  let earliest: string | undefined;
  for (const { type, accountId: account, date } of entries) {
    if (type !== "CASH_DEPOSIT" || account !== accountId) continue;
    if (earliest === undefined || date < earliest) earliest = date;
  }
  return earliest;
}

/** Whatever the case: an import and the user may write one ticker differently. */
export function accountHasTicker(
  entries: Iterable<Transaction>,
  accountId: string,
  ticker: string,
): boolean {
  const wanted = ticker.toLowerCase();
  for (const entry of entries) {
    if (entry.accountId !== accountId) continue;
    const concerns =
      isTrade(entry) || isDividend(entry) || isCorporateAction(entry) || isCorrection(entry);
    if (concerns && entry.ticker?.toLowerCase() === wanted) return true;
  }
  return false;
}

export function toMillis(instant: string): number {
  return Date.parse(instant);
}
