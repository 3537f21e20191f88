import { groupBy } from "../format/groupBy";
import { sum } from "../format/numbers";
import { isTrade } from "./families";
import { dateOfManualEntry } from "./manualEntries";
import { groupBySecurity, isWithoutTime } from "./order";
import { dayOfEntry } from "./reading/told";
import { computeRealizedGains, type GainMethod } from "./realizedGains";
import type { TradeEntry, Transaction } from "./records";

/*
 * Who sells a share at a loss and buys it back on the same day has another gain than who buys first. Files
 * without a time don't say which it was, nor does whoever enters it.
 */

export type FirstOfDay = "BUY" | "SELL";

/** The trades of one day in one security, of which nothing tells the order. */
export interface UntoldOrder {
  accountId: string;
  ticker: string;
  day: string;
  trades: readonly TradeEntry[];
  /** What the user has said of it. */
  first: FirstOfDay | undefined;
  /** What the year's sales of the security have gained, either way. */
  gainsEur: Readonly<Record<FirstOfDay, number>>;
}

const instantOf = ({ executionDate, date }: TradeEntry) => executionDate || date;

/** What the user's answer puts in the place of a time: before all others of the day, or after them. */
const ANSWERED = { first: "T00:00:00.001Z", second: "T23:59:59.999Z" };

const isAnswered = (trade: TradeEntry) =>
  Object.values(ANSWERED).some((time) => trade.executionDate?.endsWith(time));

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

function firstToldOf(trades: readonly TradeEntry[]): FirstOfDay | undefined {
  const untimed = trades.filter(isUntimed);
  const [one] = untimed;
  if (!one || !untimed.every(isAnswered)) return undefined;
  const isFirst = one.executionDate?.endsWith(ANSWERED.first);
  return isFirst === (one.type === "SELL") ? "SELL" : "BUY";
}

interface GainsOfYear {
  year: number;
  method: GainMethod;
}

/** Less than this is no difference for a box that is rounded to the euro. */
const SMALLEST_EUR = 0.5;

/** Those on which the year's gain hangs. Who could only sell what he had just bought leaves no doubt. */
export function untoldOrders(
  entries: readonly Transaction[],
  { year, method }: GainsOfYear,
): UntoldOrder[] {
  const lastDay = `${year}-12-31`;
  const period = {
    method,
    fromDate: `${year}-01-01T00:00:00.000Z`,
    toDate: `${lastDay}T23:59:59.999Z`,
  };
  return groupBySecurity(entries).flatMap(({ accountId, ticker, entries: ofSecurity }) => {
    const trades = ofSecurity.filter(isTrade).filter(({ opening, toldBy }) => !opening && !toldBy);
    if (!trades.some(({ type, date }) => type === "SELL" && date.startsWith(`${year}-`))) return [];
    const days = groupBy(trades, dayOfEntry);
    return [...days].flatMap(([day, ofDay]) => {
      const hasBoth = new Set(ofDay.map(({ type }) => type)).size === 2;
      if (day > lastDay || !hasBoth || !ofDay.some(isUntimed)) return [];
      const salesIf = (first: FirstOfDay) => {
        const played = ofSecurity.map((entry) =>
          ofDay.includes(entry as TradeEntry) ? placedInDay(entry as TradeEntry, first) : entry,
        );
        return computeRealizedGains(played, period);
      };
      const gainOf = (sales: ReturnType<typeof salesIf>) =>
        sum(sales.map(({ gainEur }) => gainEur));
      const soldFirst = salesIf("SELL");
      const gainsEur = { BUY: gainOf(salesIf("BUY")), SELL: gainOf(soldFirst) };
      const isPossible = !soldFirst.some(({ oversoldQty }) => oversoldQty);
      const matters = Math.abs(gainsEur.BUY - gainsEur.SELL) >= SMALLEST_EUR;
      if (!isPossible || !matters) return [];
      return { accountId, ticker, day, trades: ofDay, first: firstToldOf(ofDay), gainsEur };
    });
  });
}
