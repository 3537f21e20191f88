import { daysBetween } from "../format/calendar";
import type { SecurityName } from "../reference/securities";
import { AverageBook, bookEntry } from "./costBooks";
import { changesShares, isSplit, isTrade, type SecurityEntry } from "./families";
import { entriesToPlay, SHARE_TOLERANCE } from "./order";
import { dayOfEntry } from "./reading/told";
import type { TradeEntry } from "./records";

/** Every `from` shares have become `to` shares. */
export interface MarketSplit {
  /** "YYYY-MM-DD": the first on which the new shares were traded. */
  day: string;
  from: number;
  to: number;
}

/** A split that the market knows, and the journal of an account doesn't. */
export interface UntoldSplit extends MarketSplit {
  /** The same at each reading. */
  id: string;
  accountId: string;
  security: SecurityName;
}

/** What the market knows of a security. */
export interface MarketPast {
  /** Oldest first. */
  splits: readonly MarketSplit[];
  /** By day. The market counts all of its past in today's shares. */
  pricesEur: ReadonlyMap<string, number>;
}

const factorOf = ({ from, to }: MarketSplit) => to / from;

/**
 * The market also lists as a split by how much a share fell when a part of the company went: 1051 for
 * 1000. Nobody got shares of this one then.
 */
function isOfShares({ from, to }: MarketSplit): boolean {
  const ratio = Math.max(from, to) / Math.min(from, to);
  const isWhole = (count: number) => Math.abs(ratio * count - Math.round(ratio * count)) < 1e-6;
  return ratio > 1 && Array.from({ length: 100 }, (_, index) => index + 1).some(isWhole);
}

/** Brokers book a split days later, and whoever types it may take the day of a letter. */
const NEAR_DAYS = 14;
const LATEST_DAYS = 60;

const distanceOf = (entry: SecurityEntry, { day }: MarketSplit) =>
  Math.abs(daysBetween(dayOfEntry(entry), day));

/** Whether an entry tells of the split, in whatever way; `held` were there before it. */
function tellsOf(
  entry: SecurityEntry,
  split: MarketSplit,
  { splits }: MarketPast,
  held: number,
): boolean {
  if (isSplit(entry) && entry.splitDay === split.day) return true;
  const distance = distanceOf(entry, split);
  if (splits.some((other) => distanceOf(entry, other) < distance)) return false;
  const isNear = distance <= NEAR_DAYS;
  if (isSplit(entry)) {
    const { ratio } = entry;
    const isEqual = ratio !== undefined && ratio.from * split.to === ratio.to * split.from;
    return isNear || (isEqual && distance <= LATEST_DAYS);
  }
  if (entry.type === "MERGER") return isNear;
  // Shares that came for nothing, or went so: as many as the split has brought.
  const isFree = (entry.type === "BUY" || entry.type === "CORRECTION") && entry.amountEur === 0;
  const expected = held * (factorOf(split) - 1);
  return isNear && isFree && Math.abs((entry.quantity ?? 0) - expected) < 1;
}

/** A price may be that of any hour of the day, and have a fee in it. */
const PRICE_TOLERANCE = Math.log(1.4);

/**
 * Whether the price of a trade is that of the shares after a split: some files count their past anew,
 * as the market does. Nothing where the price fits neither.
 */
function isCountedAnew(
  trade: TradeEntry,
  split: MarketSplit,
  { splits, pricesEur }: MarketPast,
): boolean | undefined {
  const { type, quantity, amountEur, feeEur = 0, isReceived, isPosition } = trade;
  const day = dayOfEntry(trade);
  const marketEur = pricesEur.get(day);
  const priceEur = (Math.abs(amountEur) + (type === "BUY" ? -feeEur : feeEur)) / quantity;
  // What shares once cost says nothing of the price of this day.
  if (isReceived || isPosition || !marketEur || !(priceEur > 0)) return undefined;
  const later = splits.filter((one) => one.day > day);
  // What the price would be of shares for which the first of these splits are counted.
  const distances = [...later.keys(), later.length].map((counted) => {
    const factor = later.slice(counted).reduce((product, one) => product * factorOf(one), 1);
    return Math.abs(Math.log(priceEur / (marketEur * factor)));
  });
  const nearest = Math.min(...distances);
  return nearest < PRICE_TOLERANCE ? distances.indexOf(nearest) > later.indexOf(split) : undefined;
}

/** Whether what is told of the time before a split is told in the shares of that time. */
function isInOldShares(
  told: readonly SecurityEntry[],
  split: MarketSplit,
  market: MarketPast,
): boolean {
  const judged = told
    // What the user typed is true on its day, whenever he bought the shares.
    .filter(({ opening }) => !opening || opening.day < split.day)
    .map((entry) =>
      isTrade(entry) && !entry.opening ? isCountedAnew(entry, split, market) : undefined,
    );
  return judged.includes(false) || (judged.length > 0 && !judged.includes(true));
}

/**
 * Splits of a security that were held in an account and of which its journal says nothing: without
 * them all that follows is counted in shares of two sizes.
 */
export function untoldSplits(entries: readonly SecurityEntry[], market: MarketPast): MarketSplit[] {
  const played = entriesToPlay(entries);
  const untold: MarketSplit[] = [];
  const book = new AverageBook();
  let told: SecurityEntry[] = [];
  let next = 0;
  for (const split of market.splits.filter(isOfShares)) {
    for (let entry = played[next]; entry && dayOfEntry(entry) < split.day; entry = played[next]) {
      bookEntry(book, entry);
      if (changesShares(entry) && !isSplit(entry)) told.push(entry);
      if (book.quantity() < SHARE_TOLERANCE) told = [];
      next += 1;
    }
    const held = book.quantity();
    if (held < SHARE_TOLERANCE || played.some((entry) => tellsOf(entry, split, market, held)))
      continue;
    if (!isInOldShares(told, split, market)) continue;
    untold.push(split);
    book.multiply(factorOf(split));
  }
  return untold;
}
