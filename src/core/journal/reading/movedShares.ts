import { groupBy } from "../../format/groupBy";
import { AverageBook, bookEntry } from "../costBooks";
import { isEmptying, isSplit, type SecurityEntry } from "../families";
import { entriesToPlay } from "../order";
import type { JournalEntry, TradeEntry } from "../records";
import { ANY_BROKER } from "../rowOrigin";
import { daysApart, tellerOf } from "./told";

/*
 * Shares that go from one broker to another. Most tell nothing of it, and the other one that they have
 * arrived, without a price.
 */

const quantityOf = (entry: SecurityEntry) => ("quantity" in entry && entry.quantity) || 0;

type Arrival = TradeEntry & { isReceived: true };

export const isArrival = (entry: JournalEntry): entry is Arrival =>
  entry.type === "BUY" && entry.isReceived === true;

const isSent = (entry: SecurityEntry) => entry.type === "CORRECTION" && entry.isSent === true;

/** Where a broker tells nothing of shares that come or go, the user enters them. */
const isEntered = (entry: SecurityEntry) =>
  entry.type === "CORRECTION" &&
  entry.source === "manual" &&
  !entry.opening &&
  entry.amountEur === 0 &&
  entry.costEur === undefined;

const isLeaving = (entry: SecurityEntry) =>
  isSent(entry) || (isEntered(entry) && quantityOf(entry) < 0);

/** What they had cost is known from elsewhere than the broker that they have come to. */
export function withCostOfArrival(arrival: TradeEntry, costEur: number): TradeEntry {
  const { isCostUnknown: _, ...entry } = arrival;
  const price = { priceLocal: costEur / arrival.quantity, deviseInstrument: "EUR", fxRate: 1 };
  return { ...entry, ...price, amountEur: -costEur };
}

/** Brokers take weeks. */
export const LONGEST_WAY_DAYS = 60;

/** What one broker has sent to another of the same account: the shares never left that. */
function findSentWithin(entries: readonly SecurityEntry[]): ReadonlySet<SecurityEntry> {
  const known = new Set<SecurityEntry>();
  const arrivals = groupBy(
    entries.filter((entry) => isArrival(entry) || isEntered(entry)),
    quantityOf,
  );
  for (const sent of entries.filter(isSent)) {
    const [arrival] = (arrivals.get(-quantityOf(sent)) ?? [])
      .filter((one) => !known.has(one) && daysApart(one, sent) <= LONGEST_WAY_DAYS)
      .filter((one) => tellerOf(one) !== tellerOf(sent))
      .sort((a, b) => daysApart(a, sent) - daysApart(b, sent));
    if (arrival) known.add(sent).add(arrival);
  }
  return known;
}

/** What the user says that they have cost, or another of his accounts, was paid in with them. */
const costOfArrival = (entry: SecurityEntry): number | undefined =>
  entry.type === "CORRECTION" ? (entry.carried?.costEur ?? entry.costEur) : undefined;

/** As many of them as given. The user may have told the price of a share for these alone. */
function partOf(arrival: Arrival, quantity: number): Arrival {
  if (quantity === arrival.quantity) return arrival;
  return { ...arrival, quantity, amountEur: -quantity * arrival.priceLocal * arrival.fxRate };
}

/** Brokers round fractions in ways of their own. */
const isRest = (missing: number, { quantity }: Arrival) =>
  missing <= Math.min(0.01, 0.01 * quantity);

/** As if the shares had been there before: so they are, where the user has typed them. */
export function asKnown(entries: readonly SecurityEntry[]): readonly SecurityEntry[] {
  const sentWithin = findSentWithin(entries);
  return entries
    .filter((entry) => !sentWithin.has(entry))
    .map((entry) => (isArrival(entry) ? partOf(entry, 0) : entry));
}

/**
 * When the user said that he holds them; nothing for what a broker's own file has told. His entries and tables,
 * which may be those of the bank before, are like figures that were typed before all else.
 */
const saidOn = (entry: SecurityEntry) =>
  ["user", ANY_BROKER].includes(tellerOf(entry)) ? (entry.opening?.day ?? "") : undefined;

interface Held {
  teller: string;
  saidOn: string | undefined;
  quantity: number;
}

/** What each broker holds, by what he tells, and what the user holds by what he says himself. */
function createHoldings() {
  const all = new Map<string, Held>();
  /** Of which these may be some. What came on top of typed shares is none of them. */
  const besides = (entry: SecurityEntry) =>
    [...all.values()].filter(
      (held) =>
        held.teller !== tellerOf(entry) &&
        (held.saidOn === undefined || !entry.onTopOf || held.saidOn > entry.onTopOf),
    );
  return {
    besides: (entry: SecurityEntry) =>
      besides(entry).reduce((sum, { quantity }) => sum + quantity, 0),
    add(entry: SecurityEntry, quantity: number) {
      const about = { teller: tellerOf(entry), saidOn: saidOn(entry) };
      // Nobody knows at which broker the user has sold.
      if (about.teller === "user" && quantity < 0) return;
      const key = `${about.teller} ${about.saidOn}`;
      const before = all.get(key)?.quantity ?? 0;
      all.set(key, { ...about, quantity: Math.max(0, before + quantity) });
    },
    /** They lie at this broker now: the next shares that arrive are others. */
    moveTo(entry: SecurityEntry, quantity: number) {
      let left = quantity;
      for (const held of besides(entry)) {
        const moved = Math.min(held.quantity, left);
        held.quantity -= moved;
        left -= moved;
      }
    },
    multiply(factor: number) {
      for (const held of all.values()) held.quantity *= factor;
    },
  };
}

/**
 * What each entry of shares that have moved means: nothing for those that the account holds already,
 * from the broker before. What was paid for others comes in with them, and leaves with those that the
 * user takes out.
 */
export function readMoves(
  entries: readonly SecurityEntry[],
): ReadonlyMap<SecurityEntry, SecurityEntry | undefined> {
  const meanings = new Map<SecurityEntry, SecurityEntry | undefined>();
  const isMove = (entry: SecurityEntry) =>
    isArrival(entry) || isLeaving(entry) || costOfArrival(entry) !== undefined;
  if (!entries.some(isMove)) return meanings;
  const book = new AverageBook();
  const holdings = createHoldings();
  const sentWithin = findSentWithin(entries);
  for (const entry of entriesToPlay(entries)) {
    if (sentWithin.has(entry)) {
      meanings.set(entry, undefined);
      holdings.add(entry, quantityOf(entry));
      continue;
    }
    const before = book.held();
    if (isArrival(entry)) {
      const missing = entry.quantity - Math.min(before.quantity, holdings.besides(entry));
      const arrived = partOf(entry, isRest(missing, entry) ? 0 : missing);
      const isNews = arrived.quantity > 0;
      meanings.set(entry, isNews ? { ...arrived, paidInEur: -arrived.amountEur } : undefined);
      bookEntry(book, arrived);
      holdings.moveTo(entry, entry.quantity - arrived.quantity);
      holdings.add(entry, entry.quantity);
      continue;
    }
    const { costEur } = bookEntry(book, entry);
    const broughtEur = costOfArrival(entry);
    if (isLeaving(entry)) meanings.set(entry, { ...entry, paidInEur: -costEur });
    else if (broughtEur !== undefined) meanings.set(entry, { ...entry, paidInEur: broughtEur });
    const { quantity } = book.held();
    if (isSplit(entry) || isEmptying(entry)) holdings.multiply(quantity / (before.quantity || 1));
    else holdings.add(entry, quantity - before.quantity);
  }
  return meanings;
}
