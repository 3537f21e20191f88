import { groupBy } from "../format/groupBy";
import { isSameList } from "../format/sameList";
import { type SecurityTickers, tickersOf } from "../reference/securities";
import { AverageBook, bookEntry, FifoBook, type FifoLot } from "./costBooks";
import {
  isCorporateAction,
  isDeposit,
  isFxConversion,
  isOfMoneyAlone,
  isSecurityEntry,
  isTrade,
  type SecurityEntry,
} from "./families";
import { entriesToPlay, groupBySecurity, type SecurityGroup, SHARE_TOLERANCE } from "./order";
import type { CorrectionEntry, JournalEntry, TradeEntry, Transaction } from "./records";
import { securityKey } from "./securityKey";
import { untoldShares } from "./untoldShares";

export interface FifoState {
  ticker: string;
  accountId: string;
  /** Oldest first. */
  remainingLots: FifoLot[];
  totalQuantity: number;
  /** Weighted-average cost of one share; nothing when none is held. */
  cmpAvgCostEur?: number | undefined;
  cmpAvgCostLocal?: number | undefined;
  realizedGainEur: number;
}

/** A holding rebuilt from the journal. */
export interface JournalPosition {
  /** Account and ticker as written: the name under which lists of securities keep it. */
  key: string;
  ticker: string;
  accountId: string;
  devise: string;
  quantity: number;
  prixRevientEur?: number | undefined;
  prixRevientLocal?: number | undefined;
  /** Nobody has told what some of the shares have cost: those held, or of a closed holding those sold. */
  isCostUnknown: boolean;
  /** "YYYY-MM-DD": before that day there were shares of which nobody has told. Some may be left. */
  untoldSince?: string | undefined;
  isClosed: boolean;
  closedReason?: "sold" | "corporate_action" | undefined;
  firstBuyDate?: string | undefined;
  lastSellDate?: string | undefined;
  fifoState: FifoState;
  /** All of the security's entries in this account, as the journal lists them. */
  entries: readonly SecurityEntry[];
}

interface ClosedOption {
  includeClosed?: boolean | undefined;
}

interface Replay {
  entries: readonly SecurityEntry[];
  state: FifoState;
  isLeftBySplit: boolean;
  isCostUnknown: { held: boolean; sold: boolean };
  untoldSince: string | undefined;
  currency: string | undefined;
  firstBuy: TradeEntry | undefined;
  lastSale: TradeEntry | undefined;
}

const isCancellation = ({ reason }: CorrectionEntry) => reason === "cancel" || reason === "rebook";

/**
 * Plays the entries of one security in order. The tranches give quantity and realized
 * gain, the weighted average gives the cost price that the user sees.
 */
function replay({ accountId, ticker, entries }: SecurityGroup): Replay {
  const lots = new FifoBook();
  const average = new AverageBook();
  let realizedGainEur = 0;
  let isSoldCostUnknown = false;
  let firstBuy: TradeEntry | undefined;
  let lastSale: TradeEntry | undefined;
  const played = entriesToPlay(entries, isCancellation);
  const untold = untoldShares(played);
  for (const entry of played) {
    const removed = bookEntry(lots, entry);
    bookEntry(average, entry);
    if (entry.type === "BUY") firstBuy ??= entry;
    if (entry.type === "SELL") {
      lastSale = entry;
      const proceedsPerShareEur = entry.quantity > 0 ? entry.amountEur / entry.quantity : 0;
      realizedGainEur += removed.quantity * proceedsPerShareEur - removed.costEur;
      isSoldCostUnknown ||= removed.isCostUnknown === true || untold?.entries.has(entry) === true;
    }
  }

  const remainingLots = lots.openLots();
  const costPerShare = average.costPerShare();
  const state = {
    ticker,
    accountId,
    remainingLots,
    totalQuantity: remainingLots.reduce((total, lot) => total + lot.remainingQty, 0),
    cmpAvgCostEur: costPerShare?.eur,
    cmpAvgCostLocal: costPerShare?.local,
    realizedGainEur,
  };
  return {
    entries,
    state,
    isLeftBySplit: lots.isLeftBySplit,
    isCostUnknown: { held: average.isCostUnknown, sold: isSoldCostUnknown },
    untoldSince: untold?.since,
    currency: average.currency ?? firstBuy?.deviseInstrument,
    firstBuy,
    lastSale,
  };
}

function replaySecurity(entries: Iterable<Transaction>, accountId: string, ticker: string): Replay {
  const selected: SecurityEntry[] = [];
  for (const entry of entries) {
    if (entry.accountId !== accountId || !isSecurityEntry(entry)) continue;
    if (entry.ticker === ticker) selected.push(entry);
  }
  return replay({ accountId, ticker, entries: selected });
}

export function computeFifoState(
  entries: Iterable<Transaction>,
  accountId: string,
  ticker: string,
): FifoState {
  return replaySecurity(entries, accountId, ticker).state;
}

function closedReasonOf({ state, isLeftBySplit, lastSale }: Replay) {
  const { totalQuantity } = state;
  const isFraction = totalQuantity > 0 && totalQuantity < 1 - SHARE_TOLERANCE;
  if (isLeftBySplit && isFraction) return "corporate_action";
  if (totalQuantity > 0) return undefined;
  return lastSale ? "sold" : "corporate_action";
}

function toPosition(replayed: Replay): JournalPosition {
  const { state, isCostUnknown, currency, firstBuy, lastSale } = replayed;
  const closedReason = closedReasonOf(replayed);
  return {
    key: securityKey(state.accountId, state.ticker),
    ticker: state.ticker,
    accountId: state.accountId,
    devise: currency || "EUR",
    quantity: state.totalQuantity,
    prixRevientEur: state.cmpAvgCostEur,
    prixRevientLocal: state.cmpAvgCostLocal,
    isCostUnknown: closedReason ? isCostUnknown.sold : isCostUnknown.held,
    untoldSince: replayed.untoldSince,
    isClosed: closedReason !== undefined,
    closedReason,
    firstBuyDate: firstBuy?.date,
    lastSellDate: lastSale?.date,
    fifoState: state,
    entries: replayed.entries,
  };
}

export function positionFromJournal(
  entries: Iterable<Transaction>,
  accountId: string,
  ticker: string,
  { includeClosed }: ClosedOption = {},
): JournalPosition | undefined {
  const position = toPosition(replaySecurity(entries, accountId, ticker));
  return position.isClosed && !includeClosed ? undefined : position;
}

type Journal = ReadonlyMap<string, Transaction>;

const entryLists = new WeakMap<Journal, readonly Transaction[]>();

/** The entries of the journal: one frozen list for as long as the journal stays the same. */
export function entriesOf(journal: Journal): readonly Transaction[] {
  const known = entryLists.get(journal);
  if (known) return known;
  const entries = Object.freeze([...journal.values()]);
  entryLists.set(journal, entries);
  return entries;
}

const replays = new WeakMap<Iterable<Transaction>, readonly JournalPosition[]>();
/** Of the last journal: what has the same entries in the next one has the same outcome. */
let lastPositions = new Map<string, JournalPosition>();

/**
 * All holdings, closed ones included, in one pass over the entries. A frozen list can't
 * change, so its replay is kept, and all who ask about one journal share it.
 */
export function replayJournal(entries: Iterable<Transaction>): readonly JournalPosition[] {
  const known = replays.get(entries);
  if (known) return known;
  const isShared = Array.isArray(entries) && Object.isFrozen(entries);
  const positions = groupBySecurity(entries).map((group) => {
    const last = isShared && lastPositions.get(securityKey(group.accountId, group.ticker));
    return last && isSameList(last.entries, group.entries) ? last : toPosition(replay(group));
  });
  if (isShared) {
    replays.set(entries, positions);
    lastPositions = new Map(positions.map((position) => [position.key, position]));
  }
  return positions;
}

export function derivePositionsFromJournal(
  entries: Iterable<Transaction>,
  { includeClosed }: ClosedOption = {},
): JournalPosition[] {
  return replayJournal(entries).filter((position) => includeClosed || !position.isClosed);
}

/** The entry's amount with the sign that cash gives it. */
export function signedAmountEur(entry: JournalEntry): number {
  if (isFxConversion(entry)) return 0;
  if (isCorporateAction(entry)) return entry.amountEur ?? 0;
  if (isTrade(entry) && entry.isReceived) return 0;
  return isTrade(entry) ? (entry.paidEur ?? entry.amountEur) : entry.amountEur;
}

/** Paid in shares: as cash it would count twice. Until their number is known it stays cash. */
function isPaidInShares(entry: Transaction): boolean {
  return entry.type === "DIVIDEND_DRIP" && (entry.drippedQuantity ?? 0) > 0;
}

/**
 * What an entry does to the account's cash. Of what was there before only the cash is cash: shares and
 * contributions are figures of their own, but for shares that money has paid for of which the journal tells. And
 * what comes out of a fund in euros, or is earned there, never lies in the account itself.
 */
function cashEffectEur(entry: Transaction): number {
  const { opening } = entry;
  if (opening && (entry.type !== "CORRECTION" || opening.lines)) return -(opening.paidEur ?? 0);
  const isInFund = isOfMoneyAlone(entry) && !isTrade(entry);
  return isInFund || isPaidInShares(entry) ? 0 : signedAmountEur(entry);
}

export function computeAccountCash(entries: Iterable<Transaction>, accountId: string): number {
  let cashEur = 0;
  for (const entry of entries) {
    if (entry.accountId === accountId) cashEur += cashEffectEur(entry);
  }
  return cashEur;
}

/**
 * The least that the account held at the end of a day, from the given one on. Money often comes a few days
 * after the purchase that it pays for: all deposits count from the start.
 */
export function lowestAccountCash(
  entries: readonly Transaction[],
  accountId: string,
  from: string,
): number {
  const others = entries.filter((entry) => !isDeposit(entry));
  const byDay = groupBy(others, ({ date }) => date.slice(0, 10));
  let cashEur = computeAccountCash(entries.filter(isDeposit), accountId);
  let lowestEur = Infinity;
  for (const [day, ofDay] of [...byDay].sort(([a], [b]) => (a < b ? -1 : 1))) {
    cashEur += computeAccountCash(ofDay, accountId);
    if (day >= from) lowestEur = Math.min(lowestEur, cashEur);
  }
  return Math.min(lowestEur, cashEur);
}

export function computeNetContributions(entries: Iterable<Transaction>, accountId: string): number {
  let contributionsEur = 0;
  for (const entry of entries) {
    if (entry.accountId !== accountId) continue;
    const isPayment = entry.type === "CASH_DEPOSIT" || entry.type === "CASH_WITHDRAWAL";
    if (isPayment) contributionsEur += entry.amountEur;
    else if (isSecurityEntry(entry)) contributionsEur += entry.paidInEur ?? 0;
  }
  return contributionsEur;
}

export function accountHasTicker(
  entries: Iterable<JournalEntry>,
  accountId: string,
  security: SecurityTickers,
): boolean {
  return tickersOf(security).some((ticker) => tickerInJournal(entries, accountId, ticker));
}

/**
 * A ticker as the account's journal writes it, if it does. Whatever the case: an import and
 * the user may write one ticker differently.
 */
function tickerInJournal(
  entries: Iterable<JournalEntry>,
  accountId: string,
  ticker: string,
): string | undefined {
  const wanted = ticker.toLowerCase();
  for (const entry of entries) {
    if (entry.accountId !== accountId || !isSecurityEntry(entry)) continue;
    if (entry.ticker.toLowerCase() === wanted) return entry.ticker;
  }
  return undefined;
}

export function toMillis(instant: string): number {
  return Date.parse(instant);
}
