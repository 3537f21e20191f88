import { groupBy } from "../../format/groupBy";
import { sum } from "../../format/numbers";
import { AverageBook, bookEntry, FifoBook } from "../costBooks";
import type { SecurityEntry } from "../families";
import { compareEntries, entriesToPlay, SHARE_TOLERANCE } from "../order";
import type { CarriedCost, Doubt, JournalEntry, MergerEntry, TradeEntry } from "../records";
import type { Exchange, ToldMerger } from "./findExchanges";
import type { ToldSecurity } from "./securityNames";
import { isToldByBroker } from "./told";

/*
 * What the rows of an exchange mean, once it is known which belong together: a sale, a split, or shares
 * that go on with the cost of others.
 */

/** What was held of the shares that went, right before they did. */
export interface HeldBefore {
  quantity: number;
  /** Of those that went. */
  carried: CarriedCost;
  isCostUnknown: boolean;
}

const isSplitOfOne = ({ went, came }: Exchange) => came?.ticker === went.ticker;

/** The entry that stands for the exchange where the shares went. */
export const entryOf = (exchange: Exchange) =>
  (isSplitOfOne(exchange) && exchange.came ? exchange.came : exchange.went).entry;

/** What was there before each of some entries of a security: its history is played once for all of them. */
export function heldBefore<Own extends JournalEntry>(
  owns: readonly Own[],
  entries: readonly SecurityEntry[],
): ReadonlyMap<Own, HeldBefore> {
  const played = entriesToPlay(entries);
  const read = new Set(entries.map(({ id }) => id));
  const places = new Map(played.map(({ id }, place) => [id, place]));
  const placeOf = (own: Own) => {
    // Where another entry tells it too, it isn't among them.
    const place = read.has(own.id)
      ? places.get(own.id)
      : played.findIndex((entry) => compareEntries(entry, own) > 0);
    return place === undefined || place < 0 ? played.length : place;
  };
  const average = new AverageBook();
  const lots = new FifoBook();
  const before = new Map<Own, HeldBefore>();
  const waiting = groupBy(owns, placeOf);
  for (let place = 0; place <= played.length; place += 1) {
    for (const own of waiting.get(place) ?? []) before.set(own, heldIn({ average, lots }, own));
    const entry = played[place];
    if (!entry) break;
    bookEntry(average, entry);
    bookEntry(lots, entry);
  }
  return before;
}

function heldIn(
  { average, lots }: { average: AverageBook; lots: FifoBook },
  own: JournalEntry,
): HeldBefore {
  const change = "quantity" in own ? own.quantity : undefined;
  const { quantity, costEur } = average.held();
  const went = Math.min(quantity, change === undefined ? quantity : Math.abs(change));
  const local = average.local();
  const part = quantity > 0 ? went / quantity : 0;
  return {
    quantity,
    isCostUnknown: went > 0 && average.isCostUnknown,
    carried: {
      costEur: part * costEur,
      local: local && {
        currency: local.currency,
        costEur: part * local.costEur,
        costLocal: part * local.costLocal,
      },
      lots: firstShares(lots, went),
    },
  };
}

/** The tranches that leave first. */
function firstShares(book: FifoBook, quantity: number): CarriedCost["lots"] {
  let left = quantity;
  return book.openLots().flatMap(({ date, remainingQty, costPerShareEur }) => {
    const taken = Math.min(left, remainingQty);
    left -= taken;
    return taken > 0 ? [{ date, quantity: taken, costEur: taken * costPerShareEur }] : [];
  });
}

/** `paidEur` is what the row itself has paid: the rest is told by others. */
function saleOf(
  entry: ToldMerger,
  { quantity, amountEur, paidEur }: { quantity: number; amountEur: number; paidEur: number },
): ToldSecurity & TradeEntry {
  // Both are about the cost of shares that came, and not of those that were sold.
  const { isCostUnknown: _, costEur: __, ...row } = entry;
  return {
    ...row,
    type: "SELL",
    quantity,
    priceLocal: amountEur / quantity,
    deviseInstrument: "EUR",
    fxRate: 1,
    amountEur,
    ...(paidEur !== amountEur && { paidEur }),
  };
}

const inDoubt = (entry: ToldMerger, doubt: Doubt): ToldSecurity => ({ ...entry, doubt });

/**
 * Shares that left for money are a sale. Where a broker tells neither their number nor what became of
 * them, a small amount may be the cash for a fraction of others.
 */
function readDeparture({ went, money }: Exchange, held: HeldBefore | undefined): ToldSecurity[] {
  const { entry } = went;
  const paidEur = entry.amountEur ?? 0;
  const amountEur = paidEur + sum(money.map((one) => one.amountEur ?? 0));
  // The user has said what they became, and enters it himself.
  if (entry.successorTicker) return [entry];
  if (amountEur < 0.005) return [inDoubt(entry, "gone")];
  const quantity = entry.quantity === undefined ? (held?.quantity ?? 0) : -entry.quantity;
  const isVague = entry.quantity === undefined && isToldByBroker(entry);
  const isSmall = !held || held.isCostUnknown || amountEur < held.carried.costEur / 2;
  if (quantity < SHARE_TOLERANCE || (isVague && isSmall)) return [inDoubt(entry, "takeover")];
  const sale = {
    ...saleOf(entry, { quantity, amountEur, paidEur }),
    ...(entry.quantity === undefined && { isOfAll: true }),
  };
  return [isVague ? { ...sale, doubt: "takeover" } : sale];
}

/** What came, and the sale of the fraction of a share that was paid out in its place. */
function readArrival(
  { went, money }: Exchange,
  came: ToldMerger,
  read: (quantity: number) => ToldSecurity,
): { came: ToldSecurity[]; doubt: Doubt | undefined } {
  const { quantity = 0, valueEur = 0 } = came;
  const amountEur = sum([went.entry, came, ...money].map((one) => one.amountEur ?? 0));
  if (amountEur < 0.005) return { came: [read(quantity)], doubt: undefined };
  const fraction = amountEur / (valueEur / quantity);
  if (!(fraction < 1)) return { came: [read(quantity)], doubt: "moneyBeside" };
  const sale = saleOf(came, { quantity: fraction, amountEur, paidEur: 0 });
  const sold = { ...sale, id: `${came.id}#fraction`, toldBy: came.id };
  return { came: [read(quantity + fraction), sold], doubt: undefined };
}

/** One security before and after: its shares were counted anew. */
function splitOf(exchange: Exchange, came: ToldMerger, held: HeldBefore | undefined) {
  const { entry } = exchange.went;
  const { quantity = 0 } = came;
  // Who enters it as a merger says that all went.
  const from = entry.quantity === undefined ? held?.quantity || quantity : -entry.quantity;
  const untoldShares = from - (held?.quantity ?? from);
  return (to: number): ToldSecurity => {
    const { quantity: _, valueEur: __, successorTicker: ___, ...row } = came;
    const amountEur = (came.amountEur ?? 0) + (entry.amountEur ?? 0);
    return {
      ...row,
      type: to < from ? "REVERSE_SPLIT" : "SPLIT",
      ratio: { from, to },
      isOfShares: true,
      ...(untoldShares > SHARE_TOLERANCE && { untoldShares }),
      ...(amountEur !== 0 && { amountEur }),
    };
  };
}

/** As many tranches as before, of the shares that came. Where some weren't told, the user may know. */
export function costOf(
  { carried, quantity, isCostUnknown }: HeldBefore,
  came: Pick<MergerEntry, "quantity" | "costEur">,
  change: number | undefined,
): Pick<MergerEntry, "carried" | "isCostUnknown"> {
  const known = sum(carried.lots.map((lot) => lot.quantity));
  const isShort = Math.abs(change ?? quantity) - known > SHARE_TOLERANCE;
  if (known === 0 || ((isShort || isCostUnknown) && came.costEur !== undefined)) return {};
  const factor = (came.quantity ?? 0) / known;
  const lots = carried.lots.map((lot) => ({ ...lot, quantity: lot.quantity * factor }));
  return {
    carried: { ...carried, lots },
    ...((isShort || isCostUnknown) && { isCostUnknown: true }),
  };
}

/** What the rows of an exchange mean, by row. Nothing is known of the cost before the rest is read. */
export function readExchange(
  exchange: Exchange,
  held: HeldBefore | undefined,
): [row: ToldSecurity, meaning: ToldSecurity[]][] {
  const { entry } = exchange.went;
  const came = exchange.came?.entry;
  if (!came) return [[entry, readDeparture(exchange, held)]];
  if (isSplitOfOne(exchange)) {
    const { came: read, doubt } = readArrival(exchange, came, splitOf(exchange, came, held));
    const [split, ...sold] = read;
    const meaning = split && doubt ? { ...split, doubt } : split;
    return [
      [entry, []],
      [came, meaning ? [meaning, ...sold] : []],
    ];
  }
  const withCost = (quantity: number): ToldSecurity => ({
    ...came,
    quantity,
    ...(held && costOf(held, { ...came, quantity }, entry.quantity)),
  });
  const { came: read, doubt } = readArrival(exchange, came, withCost);
  return [
    [entry, [doubt ? inDoubt(entry, doubt) : entry]],
    [came, read],
  ];
}
