import { groupBy } from "../format/groupBy";
import { sum } from "../format/numbers";
import { AverageBook, bookEntry } from "./costBooks";
import { isTrade, type SecurityEntry } from "./families";
import { dateOfManualEntry } from "./manualEntries";
import {
  compareEntries,
  entriesToPlay,
  groupBySecurity,
  isWithoutTime,
  type SecurityGroup,
  SHARE_TOLERANCE,
} from "./order";
import { dayOfEntry } from "./reading/told";
import type { TradeEntry, Transaction } from "./records";

/*
 * Who sells a share at a loss and buys it back on the same day has another gain than who buys first. Files
 * without a time don't say which it was, nor does whoever enters it.
 */

export type FirstOfDay = "BUY" | "SELL";

/** Trades of one account, of which nothing tells the order within their day. */
export interface UntoldOrder {
  accountId: string;
  /** Of each of those days, oldest first for each security. */
  trades: readonly TradeEntry[];
  /** How often a security was sold and bought on one day. */
  times: number;
  /** What the year's sales of these securities have gained, either way; nothing once the user has said it. */
  gainsEur?: Readonly<Record<FirstOfDay, number>>;
}

const instantOf = ({ executionDate, date }: TradeEntry) => executionDate || date;

/** What the user's answer puts in the place of a time: before all others of the day, or after them. */
const ANSWERED = { first: "T00:00:00.001Z", second: "T23:59:59.999Z" };

const isAnswered = (trade: TradeEntry) =>
  trade.executionDate !== undefined &&
  (trade.executionDate.endsWith(ANSWERED.first) || trade.executionDate.endsWith(ANSWERED.second));

const isUntimed = (trade: TradeEntry) =>
  isAnswered(trade) ||
  isWithoutTime(instantOf(trade)) ||
  instantOf(trade) === dateOfManualEntry(dayOfEntry(trade));

/** The trade as the user has placed it in its day, or as it was told. One that has a time keeps it. */
export function placedInDay(trade: TradeEntry, first: FirstOfDay | undefined): TradeEntry {
  if (!isUntimed(trade)) return trade;
  const day = dayOfEntry(trade);
  if (first) {
    const time = trade.type === first ? ANSWERED.first : ANSWERED.second;
    return { ...trade, executionDate: day + time };
  }
  const { executionDate: _, ...told } = trade;
  return told.date.startsWith(day) ? told : { ...told, executionDate: `${day}T00:00:00.000Z` };
}

/** The trades of a day that may have come in another order than the one in which they are played. */
const isOfUntoldOrder = (entry: SecurityEntry): entry is TradeEntry =>
  isTrade(entry) && !entry.opening && !entry.toldBy;

const inOrder = (ofDay: readonly SecurityEntry[], first: FirstOfDay) =>
  ofDay
    .map((entry) => (isOfUntoldOrder(entry) ? placedInDay(entry, first) : entry))
    .sort(compareEntries);

/** Who could only sell what he had just bought leaves no doubt. */
function couldSellFirst(soldFirst: readonly SecurityEntry[], heldBefore: number): boolean {
  const [first] = soldFirst;
  const book = new AverageBook();
  if (first && heldBefore > 0) book.add(first, heldBefore, 0);
  return soldFirst.every((entry) => {
    const { quantity } = bookEntry(book, entry);
    return entry.type !== "SELL" || entry.quantity - quantity <= SHARE_TOLERANCE;
  });
}

/** Plays a security once, with a book for each answer. */
function playBothWays({ accountId, entries }: SecurityGroup, year: number) {
  const isOfYear = saleOf(year);
  const books = { BUY: new AverageBook(), SELL: new AverageBook() };
  const gainsEur = { BUY: 0, SELL: 0 };
  const asked: TradeEntry[][] = [];
  const answered: TradeEntry[][] = [];
  for (const [day, ofDay] of groupBy(entriesToPlay(entries), dayOfEntry)) {
    const trades = ofDay.filter(isOfUntoldOrder);
    const untimed = trades.filter(isUntimed);
    const hasBoth = new Set(trades.map(({ type }) => type)).size === 2;
    const isOpen = hasBoth && untimed.length > 0 && day <= `${year}-12-31`;
    const isAsked = isOpen && !untimed.every(isAnswered);
    const soldFirst = isAsked ? inOrder(ofDay, "SELL") : ofDay;
    const isUntold = isAsked && couldSellFirst(soldFirst, books.BUY.quantity());
    const played = isUntold
      ? { BUY: inOrder(ofDay, "BUY"), SELL: soldFirst }
      : { BUY: ofDay, SELL: ofDay };
    if (isUntold) asked.push(trades);
    else if (isOpen && !isAsked) answered.push(trades);
    for (const first of ["BUY", "SELL"] as const) {
      for (const entry of played[first]) {
        const { costEur } = bookEntry(books[first], entry);
        if (isOfYear(entry)) gainsEur[first] += entry.amountEur - costEur;
      }
    }
  }
  return { accountId, asked, answered, gainsEur, movedEur: Math.abs(gainsEur.BUY - gainsEur.SELL) };
}

function saleOf(year: number) {
  const beginning = `${year}-`;
  return (entry: SecurityEntry): entry is TradeEntry =>
    entry.type === "SELL" && entry.date.startsWith(beginning);
}

/** Less than this is no difference for a box that is rounded to the euro. */
const SMALLEST_EUR = 0.5;

/**
 * Those on which the year's gain at the average cost hangs, together for each account. Where the oldest
 * shares leave first, they do so in either order.
 */
export function untoldOrders(entries: readonly Transaction[], year: number): UntoldOrder[] {
  const sold = groupBySecurity(entries).filter((group) => group.entries.some(saleOf(year)));
  const played = sold.map((group) => playBothWays(group, year));
  return [...groupBy(played, ({ accountId }) => accountId)].flatMap(([accountId, securities]) => {
    const orderOf = (days: readonly TradeEntry[][]) => ({
      accountId,
      trades: days.flat(),
      times: days.length,
    });
    const moved = securities.filter(({ movedEur }) => movedEur >= 0.005);
    const gainIf = (first: FirstOfDay) => sum(moved.map(({ gainsEur }) => gainsEur[first]));
    const open = {
      ...orderOf(moved.flatMap(({ asked }) => asked)),
      gainsEur: { BUY: gainIf("BUY"), SELL: gainIf("SELL") },
    };
    const said = orderOf(securities.flatMap(({ answered }) => answered));
    return [
      ...(sum(moved.map(({ movedEur }) => movedEur)) >= SMALLEST_EUR ? [open] : []),
      ...(said.times > 0 ? [said] : []),
    ];
  });
}
