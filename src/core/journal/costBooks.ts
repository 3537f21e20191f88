import { isEmptying, type SecurityEntry } from "./families";
import { SHARE_TOLERANCE } from "./order";
import type { CarriedCost, CorrectionEntry, MergerEntry, Shares, SplitEntry } from "./records";

export interface RemovedShares extends Shares {
  /** Nobody has told what some of them have cost. */
  isCostUnknown?: boolean;
}

const NOTHING: RemovedShares = { quantity: 0, costEur: 0 };

/** The shares of one security and what they cost. Shares that aren't there are not removed. */
export interface CostBook {
  add: (entry: SecurityEntry, quantity: number, costEur: number) => void;
  remove: (quantity: number) => RemovedShares;
  /** Shares that were others before, with the cost of those. */
  receive: (entry: SecurityEntry, quantity: number, carried: CarriedCost) => void;
  /** Each share costs as much less. */
  lowerCost: (costEur: number) => void;
  /** After a split each share has become `factor` shares. */
  multiply: (factor: number) => void;
  empty: () => void;
  quantity: () => number;
}

export interface FifoLot {
  date: string;
  remainingQty: number;
  costPerShareEur: number;
  isCostUnknown?: boolean;
}

/** Tranche by tranche: the oldest shares leave first, at their own cost. */
export class FifoBook implements CostBook {
  /**
   * A split of whole shares, and nothing was added since: one for ten leaves half a share of 5, which
   * the broker pays out.
   */
  isLeftBySplit = false;
  private lots: FifoLot[] = [];
  /** Everything before it is sold: a long journal must not walk over it again at each sale. */
  private firstOpen = 0;

  add(entry: SecurityEntry, quantity: number, costEur: number): void {
    const costPerShareEur = quantity > 0 ? costEur / quantity : 0;
    const lot = { date: entry.date, remainingQty: quantity, costPerShareEur };
    this.lots.push(entry.isCostUnknown ? { ...lot, isCostUnknown: true } : lot);
    this.isLeftBySplit = false;
  }

  remove(quantity: number): RemovedShares {
    let left = quantity;
    let costEur = 0;
    let isCostUnknown = false;
    while (left > 0) {
      const lot = this.lots[this.firstOpen];
      if (!lot) break;
      const taken = Math.min(lot.remainingQty, left);
      if (taken > 0) {
        lot.remainingQty -= taken;
        left -= taken;
        costEur += taken * lot.costPerShareEur;
        isCostUnknown ||= lot.isCostUnknown === true;
      }
      if (lot.remainingQty > 0) break;
      this.firstOpen += 1;
    }
    return { quantity: quantity - left, costEur, isCostUnknown };
  }

  receive(entry: SecurityEntry, _quantity: number, { lots }: CarriedCost): void {
    for (const { date, quantity, costEur } of lots) {
      this.add({ ...entry, date }, quantity, costEur);
    }
  }

  lowerCost(costEur: number): void {
    const quantity = this.quantity();
    if (quantity < SHARE_TOLERANCE) return;
    for (const lot of this.lots.slice(this.firstOpen)) lot.costPerShareEur -= costEur / quantity;
  }

  multiply(factor: number): void {
    let heldBefore = 0;
    for (const lot of this.lots.slice(this.firstOpen)) {
      heldBefore += lot.remainingQty;
      lot.remainingQty *= factor;
      lot.costPerShareEur /= factor;
    }
    // Who held a fraction already has a broker that keeps fractions.
    const wasWhole = Math.abs(heldBefore - Math.round(heldBefore)) < SHARE_TOLERANCE;
    this.isLeftBySplit ||= wasWhole;
  }

  empty(): void {
    this.lots = [];
    this.firstOpen = 0;
  }

  quantity(): number {
    return this.openLots().reduce((total, lot) => total + lot.remainingQty, 0);
  }

  openLots(): FifoLot[] {
    return this.lots.slice(this.firstOpen).filter((lot) => lot.remainingQty > SHARE_TOLERANCE);
  }
}

/** Every share has the average cost of all: what the French tax authorities go by. */
export class AverageBook implements CostBook {
  private count = 0;
  private costEur = 0;
  /** Nobody has told what some of the shares held have cost, so that their average isn't known. */
  isCostUnknown = false;
  /**
   * That of the first purchase of the shares held: a broker may book in EUR what the user then
   * enters in dollars.
   */
  currency: string | undefined;
  /** What purchases in that currency cost, in EUR and in the currency itself. */
  private bought = { eur: 0, local: 0 };

  add(entry: SecurityEntry, quantity: number, costEur: number): void {
    this.count += quantity;
    this.costEur += costEur;
    this.isCostUnknown ||= entry.isCostUnknown === true;
    // Only purchases carry a rate that can be trusted; some older imports left it out.
    if (entry.type !== "BUY") return;
    const currency = entry.deviseInstrument || "EUR";
    this.currency ??= currency;
    if (currency !== this.currency) return;
    const fxRate = entry.fxRate ?? 1;
    this.bought.eur += costEur;
    this.bought.local += fxRate > 0 ? costEur / fxRate : costEur;
  }

  remove(quantity: number): RemovedShares {
    const removed = Math.min(quantity, this.count);
    if (!(removed > 0)) return { quantity: 0, costEur: 0 };
    const share = removed / this.count;
    const costEur = share * this.costEur;
    const { isCostUnknown } = this;
    this.count -= removed;
    this.costEur -= costEur;
    this.bought.eur -= share * this.bought.eur;
    this.bought.local -= share * this.bought.local;
    if (this.count < SHARE_TOLERANCE) this.empty();
    return { quantity: removed, costEur, isCostUnknown };
  }

  receive(entry: SecurityEntry, quantity: number, { costEur, local }: CarriedCost): void {
    this.add(entry, quantity, costEur);
    if (!local) return;
    this.currency ??= local.currency;
    if (local.currency !== this.currency) return;
    this.bought.eur += local.costEur;
    this.bought.local += local.costLocal;
  }

  /** In the currency of the purchases, for shares that go on under another name. */
  local(): CarriedCost["local"] {
    const { currency, bought } = this;
    if (currency === undefined) return undefined;
    return { currency, costEur: bought.eur, costLocal: bought.local };
  }

  /** Also below nothing, where more came back than was paid: the sale then gains that much more. */
  lowerCost(costEur: number): void {
    if (this.count >= SHARE_TOLERANCE) this.costEur -= costEur;
  }

  multiply(factor: number): void {
    this.count *= factor;
  }

  empty(): void {
    this.count = 0;
    this.costEur = 0;
    this.isCostUnknown = false;
    this.currency = undefined;
    this.bought = { eur: 0, local: 0 };
  }

  quantity(): number {
    return this.count;
  }

  held(): Shares {
    return { quantity: this.count, costEur: this.costEur };
  }

  /** Nothing when no share is held. */
  costPerShare(): { eur: number; local: number } | undefined {
    if (this.count <= SHARE_TOLERANCE) return undefined;
    // All else has no amount in that currency, and takes the average rate of those purchases.
    const { eur, local } = this.bought;
    const costLocal = eur > 0 ? local * (this.costEur / eur) : this.costEur;
    return { eur: this.costEur / this.count, local: costLocal / this.count };
  }
}

type Ratio = NonNullable<SplitEntry["ratio"]>;

const isWhole = (quantity: number) => Math.abs(quantity - Math.round(quantity)) < SHARE_TOLERANCE;

/**
 * What one share becomes. Where the market alone tells it, the holder of 24 shares gets 26 for 11 in the place of
 * 10, and money for the rest. Who holds fractions, or gets some, has a broker that keeps them.
 */
function factorOf(
  { splitDay, addedShares = 0 }: SplitEntry,
  { from, to }: Ratio,
  held: number,
): number {
  const isRounded = splitDay !== undefined && to > from && isWhole(held) && isWhole(addedShares);
  return isRounded && held > 0
    ? Math.floor((held * to) / from + SHARE_TOLERANCE) / held
    : to / from;
}

function bookSplit(book: CostBook, entry: SplitEntry): void {
  const { ratio, addedShares = 0, untoldShares = 0 } = entry;
  if (untoldShares > 0) book.add({ ...entry, isCostUnknown: true }, untoldShares, 0);
  const held = book.quantity();
  if (ratio) book.multiply(factorOf(entry, ratio, held));
  else if (isEmptying(entry)) book.empty();
  else if (held > SHARE_TOLERANCE) book.multiply(Math.max(0, held + addedShares) / held);
  else if (addedShares > 0) book.add(entry, addedShares, 0);
}

function bookMerger(book: CostBook, entry: MergerEntry): RemovedShares {
  const { quantity, carried, costEur } = entry;
  if (quantity === undefined) {
    book.empty();
    return NOTHING;
  }
  if (quantity < 0) return book.remove(-quantity);
  if (carried) book.receive(entry, quantity, carried);
  else if (costEur !== undefined) book.add(entry, quantity, costEur);
  else if (quantity > 0) book.add({ ...entry, isCostUnknown: true }, quantity, 0);
  return NOTHING;
}

/**
 * Shares that a broker books without money belong to those held, and share their cost. Where none are
 * held, as after a spin-off, nobody has told what they cost.
 */
function addShares(book: CostBook, entry: SecurityEntry, quantity: number, costEur: number): void {
  const isWithoutPurchase = entry.source === "broker_import" || entry.type === "CORRECTION";
  const isUntold = costEur === 0 && isWithoutPurchase && book.quantity() < SHARE_TOLERANCE;
  book.add(isUntold ? { ...entry, isCostUnknown: true } : entry, quantity, costEur);
}

function bookArrival(
  book: CostBook,
  entry: SecurityEntry & CorrectionEntry,
  quantity: number,
): void {
  if (entry.carried) book.receive(entry, quantity, entry.carried);
  else if (entry.costEur !== undefined) book.add(entry, quantity, entry.costEur);
  else addShares(book, entry, quantity, Math.abs(entry.amountEur));
}

/** Books what an entry does to the shares, and answers with those that it removed. */
export function bookEntry(book: CostBook, entry: SecurityEntry): RemovedShares {
  switch (entry.type) {
    case "BUY":
      addShares(book, entry, entry.quantity, Math.abs(entry.amountEur) + (entry.taxEur ?? 0));
      return NOTHING;
    case "SELL":
      return book.remove(entry.isOfAll ? book.quantity() : entry.quantity);
    case "CORRECTION": {
      if (entry.isCapitalPaidBack) {
        book.lowerCost(entry.amountEur);
        return NOTHING;
      }
      const quantity = entry.quantity ?? 0;
      if (quantity < 0) return book.remove(-quantity);
      if (quantity > 0) bookArrival(book, entry, quantity);
      return NOTHING;
    }
    case "SPLIT":
    case "REVERSE_SPLIT":
      bookSplit(book, entry);
      return NOTHING;
    case "MERGER":
      return bookMerger(book, entry);
    case "DIVIDEND_DRIP": {
      const quantity = entry.drippedQuantity ?? 0;
      if (quantity > 0) book.add(entry, quantity, entry.amountEur);
      return NOTHING;
    }
    case "DIVIDEND":
      return NOTHING;
  }
}
