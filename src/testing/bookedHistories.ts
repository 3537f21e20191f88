import { addDays } from "../core/format/calendar";
import { roundCents } from "../core/format/numbers";
import { pick, type Random } from "./random";

/*
 * Random histories as brokers book them: what they cancel, book anew, exchange or tax later stands in another
 * file than the operation itself.
 */

interface Shares {
  name: string;
  /** Less than none where they went. */
  quantity: number;
}

interface Trade extends Shares {
  priceEur: number;
}

export interface Dividend {
  name: string;
  /** When it was first paid: some brokers give that day to all that they book of it. */
  paidOn: string;
  grossEur: number;
  taxEur: number;
}

/** What a broker books on a day. */
export type Booking = { day: string; id: number } & (
  | { kind: "trade"; trade: Trade }
  | { kind: "cancelled"; trade: Trade; tradeId: number }
  | { kind: "sent"; shares: Shares }
  /** All shares become others. */
  | { kind: "exchange"; went: Shares; came: Shares }
  /** All shares are taken off; perhaps in several payments. */
  | { kind: "merger"; name: string; paidEur: number }
  | { kind: "dividend"; dividend: Dividend }
  | { kind: "dividendBack"; dividend: Dividend }
  /** Less than nothing where it is given back. */
  | { kind: "tax"; dividend: Dividend; taxEur: number }
);

interface Held {
  quantity: number;
  costEur: number;
}

/** What the screens show of it. Nothing where more shares went than there were. */
export function figuresOfBookings(bookings: readonly Booking[]) {
  const cancelled = new Set(
    bookings.flatMap((one) => (one.kind === "cancelled" ? [one.tradeId] : [])),
  );
  const held = new Map<string, Held>();
  const heldOf = (name: string) => held.get(name) ?? { quantity: 0, costEur: 0 };
  let [gainEur, grossEur, taxEur, cashEur] = [0, 0, 0, 0];
  const add = ({ name, quantity }: Shares, costEur: number) => {
    const before = heldOf(name);
    held.set(name, { quantity: before.quantity + quantity, costEur: before.costEur + costEur });
  };
  const takeOff = ({ name, quantity }: Shares) => {
    const before = heldOf(name);
    const costEur = (before.costEur / before.quantity) * quantity;
    add({ name, quantity: -quantity }, -costEur);
    return costEur;
  };
  for (const one of bookings) {
    if (one.kind === "trade") {
      const { name, quantity, priceEur } = one.trade;
      if (cancelled.has(one.id)) continue;
      cashEur -= quantity * priceEur;
      if (quantity > 0) add(one.trade, quantity * priceEur);
      else if (heldOf(name).quantity < -quantity) return undefined;
      else gainEur += -quantity * priceEur - takeOff({ name, quantity: -quantity });
    } else if (one.kind === "sent") {
      if (heldOf(one.shares.name).quantity < one.shares.quantity) return undefined;
      takeOff(one.shares);
    } else if (one.kind === "exchange") {
      if (heldOf(one.went.name).quantity !== one.went.quantity) return undefined;
      add(one.came, takeOff(one.went));
    } else if (one.kind === "merger") {
      const { quantity } = heldOf(one.name);
      gainEur += one.paidEur - (quantity > 0 ? takeOff({ name: one.name, quantity }) : 0);
      cashEur += one.paidEur;
    } else if (one.kind === "tax") {
      taxEur += one.taxEur;
      cashEur -= one.taxEur;
    } else if (one.kind !== "cancelled") {
      const sign = one.kind === "dividend" ? 1 : -1;
      grossEur += sign * one.dividend.grossEur;
      taxEur += sign * one.dividend.taxEur;
      cashEur += sign * (one.dividend.grossEur - one.dividend.taxEur);
    }
  }
  return {
    shares: [...held.values()]
      .filter(({ quantity }) => quantity > 0)
      .map(({ quantity, costEur }) => [quantity, roundCents(costEur)] as const)
      .sort(([one, a], [other, b]) => a - b || one - other),
    cashEur: roundCents(cashEur),
    gainEur: roundCents(gainEur),
    dividendsEur: roundCents(grossEur),
    taxEur: roundCents(taxEur),
  };
}

const NAMES = ["ALPHA", "BETA", "GAMMA"] as const;

export interface Habits {
  kinds: readonly Booking["kind"][];
  /** The files tell what was paid alone. */
  hasNoTaxes?: true;
  /** A tax is given back before another one is withheld. */
  hasOneTax?: true;
}

type DraftBooking = Booking extends infer One
  ? One extends Booking
    ? Omit<One, "day" | "id">
    : never
  : never;

function sharesHeld(bookings: readonly Booking[], name: string): number {
  const cancelled = bookings.flatMap((one) => (one.kind === "cancelled" ? [one.tradeId] : []));
  let held = 0;
  for (const one of bookings) {
    if (one.kind === "trade" && one.trade.name === name && !cancelled.includes(one.id))
      held += one.trade.quantity;
    if (one.kind === "sent" && one.shares.name === name) held -= one.shares.quantity;
    if (one.kind === "merger" && one.name === name) held = 0;
    if (one.kind !== "exchange") continue;
    if (one.went.name === name) held -= one.went.quantity;
    if (one.came.name === name) held += one.came.quantity;
  }
  return held;
}

/** The dividends that the broker hasn't taken back, each with its taxes of today. */
function dividendsPaid(bookings: readonly Booking[]): Dividend[] {
  const paid = new Map<string, Dividend>();
  for (const one of bookings) {
    if (!("dividend" in one)) continue;
    const { dividend } = one;
    const key = `${dividend.name} ${dividend.paidOn}`;
    const known = paid.get(key);
    if (one.kind === "dividend") paid.set(key, dividend);
    else if (one.kind === "dividendBack") paid.delete(key);
    else if (known) paid.set(key, { ...known, taxEur: known.taxEur + one.taxEur });
  }
  return [...paid.values()];
}

/** A dividend is taken back and paid anew, or taxed otherwise. */
function changedDividend(
  random: Random,
  before: readonly Booking[],
  kind: "dividendBack" | "tax",
  { hasNoTaxes, hasOneTax }: Habits,
): DraftBooking[] {
  const all = dividendsPaid(before);
  const dividend = all[random(all.length || 1)];
  if (!dividend) return [];
  // Where all rows have the day of the first, nobody can tell a fourth change from the first.
  const changes = before.filter(
    (one) =>
      "dividend" in one &&
      one.dividend.paidOn === dividend.paidOn &&
      one.dividend.name === dividend.name,
  );
  const isBackAgain = changes.some((one) => one.kind === "dividendBack");
  if (hasOneTax && (isBackAgain || changes.length > 4)) return [];
  const { grossEur, taxEur } = dividend;
  const rate = pick(random, [10, 20]);
  if (kind === "dividendBack") {
    const back = { kind, dividend };
    if (random(3) === 0) return [back];
    const anew = {
      ...dividend,
      ...(random(2) === 0 && !hasNoTaxes && { taxEur: grossEur / rate }),
    };
    return [back, { kind: "dividend", dividend: anew }];
  }
  const more = { kind, dividend, taxEur: grossEur / rate };
  const isAnew = hasOneTax || random(2) === 0;
  return taxEur > 0 && isAnew ? [{ kind, dividend, taxEur: -taxEur }, more] : [more];
}

/** What the broker books of one day, if it can be. */
function nextBookings(
  random: Random,
  { day, nextId, before }: { day: string; nextId: number; before: readonly Booking[] },
  habits: Habits,
): DraftBooking[] {
  const kind = pick(random, habits.kinds);
  const name = pick(random, NAMES);
  const all = before.filter((one) => one.day >= addDays(day, -50));
  const isBack = (id: number) =>
    before.some((one) => one.kind === "cancelled" && one.tradeId === id);
  const held = sharesHeld(before, name);
  const isTakenOver = before.some((one) => one.kind === "merger" && one.name === name);
  if (isTakenOver && kind !== "merger") return [];
  switch (kind) {
    case "trade": {
      const quantity = pick(random, [4, 10]);
      const isSale = held > quantity && random(3) === 0;
      const trade = {
        name,
        quantity: isSale ? -quantity : quantity,
        priceEur: pick(random, [10, 20]),
      };
      return [{ kind, trade }];
    }
    case "cancelled": {
      const trades = all.flatMap((one) => (one.kind === "trade" && !isBack(one.id) ? [one] : []));
      const any = trades[random(trades.length || 1)];
      // No figure tells which of two equal ones is meant: the last, for all that is known.
      const one = trades.findLast(
        ({ trade }) => JSON.stringify(trade) === JSON.stringify(any?.trade),
      );
      if (!one || before.some((other) => other.kind === "merger" && other.name === one.trade.name))
        return [];
      const { trade, id: tradeId } = one;
      const back = { kind, trade, tradeId };
      return random(2) === 0 ? [back] : [back, { kind: "trade", trade }];
    }
    case "sent":
      return held > 4 ? [{ kind, shares: { name, quantity: 4 } }] : [];
    case "exchange": {
      if (held === 0 || held % 2 !== 0) return [];
      const came = { name: random(2) === 0 ? name : `NEW${nextId}`, quantity: held / 2 };
      return [{ kind, went: { name, quantity: held }, came }];
    }
    case "merger":
      return held > 0 || isTakenOver ? [{ kind, name, paidEur: 1000 }] : [];
    case "dividend": {
      const grossEur = pick(random, [20, 40]);
      const taxEur = habits.hasNoTaxes ? 0 : pick(random, [0, grossEur / 10, grossEur / 5]);
      return [{ kind, dividend: { name, paidOn: day, grossEur, taxEur } }];
    }
    default:
      return changedDividend(random, before, kind, habits);
  }
}

/** Each booking is possible after those before it. Between them lie some days. */
export function bookedHistory(random: Random, habits: Habits, length: number): Booking[] {
  let bookings: Booking[] = [];
  let day = "2025-01-02";
  for (let step = 0; step < length; step += 1) {
    day = addDays(day, 1 + random(20));
    const nextId = bookings.length + 1;
    const drafts = nextBookings(random, { day, nextId, before: bookings }, habits);
    const longer = [
      ...bookings,
      ...drafts.map((draft, index) => ({ ...draft, day, id: nextId + index }) as Booking),
    ];
    if (figuresOfBookings(longer)) bookings = longer;
  }
  return bookings;
}
