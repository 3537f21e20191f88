import { AverageBook, bookEntry } from "./costBooks";
import { isEmptying, type SecurityEntry } from "./families";
import { entriesToPlay, SHARE_TOLERANCE } from "./order";
import type { Shares } from "./records";

/** What the last digit stands for that somebody has typed: 100 in 2,500, and 0.01 in 2,500.25. */
function lastDigitOf(typed: number): number {
  const [digits = "", exponent = ""] = Math.abs(typed).toExponential(11).split("e");
  const decimals = digits.replace(/0+$/, "").length - "1.".length;
  return 10 ** (Number(exponent) - decimals);
}

/** A remainder this small is the rounding of what was typed. To find its last digit is slow, so that comes last. */
export const isRounding = (part: number, typed: number) =>
  Math.abs(part) < SHARE_TOLERANCE ||
  (Math.abs(part) < 0.01 * Math.abs(typed) && Math.abs(part) < 0.999 * lastDigitOf(typed));

/** The number of shares after an entry; a merger, or a split of unknown size, leaves none of them. */
export function countAfter(quantity: number, entry: SecurityEntry): number {
  switch (entry.type) {
    case "BUY":
      return quantity + entry.quantity;
    case "SELL":
      return entry.isOfAll ? 0 : quantity - entry.quantity;
    case "CORRECTION":
      return quantity + (entry.quantity ?? 0);
    case "DIVIDEND_DRIP":
      return quantity + (entry.drippedQuantity ?? 0);
    case "SPLIT":
    case "REVERSE_SPLIT":
      if (entry.ratio) {
        return ((quantity + (entry.untoldShares ?? 0)) * entry.ratio.to) / entry.ratio.from;
      }
      return isEmptying(entry) ? 0 : quantity + (entry.addedShares ?? 0);
    case "MERGER":
      return entry.quantity === undefined ? 0 : quantity + entry.quantity;
    case "DIVIDEND":
      return quantity;
  }
}

export const sharesAfter = (entries: readonly SecurityEntry[]): Shares =>
  playedOn({ quantity: 0, costEur: 0 }, entriesToPlay(entries));

/** What is held after entries in their order, beginning with some shares. */
function playedOn(before: Shares, entries: readonly SecurityEntry[]): Shares {
  const [first] = entries;
  if (!first) return before;
  const book = new AverageBook();
  if (before.quantity > 0) book.add(first, before.quantity, before.costEur);
  for (const entry of entries) bookEntry(book, entry);
  return book.held();
}

export interface SharesBefore extends Shares {
  /** All of them were sold before those that are held were bought: nobody has told their cost. */
  isCostUnknown?: boolean;
}

/**
 * The shares that must have been there before the entries for `held` to be there after them: 6
 * before a purchase of 4 that leaves 10. Fewer than none when the entries tell of more than were
 * left on that day.
 */
export function sharesBefore(held: Shares, entries: readonly SecurityEntry[]): SharesBefore {
  const played = entriesToPlay(entries);
  const counted = played.slice(played.findLastIndex(isEmptying) + 1);
  const added = counted.reduce(countAfter, 0);
  const missing = held.quantity - added;
  // Amounts are rounded to tens or hundreds, but nobody rounds a whole share away.
  const isRounded = Math.abs(missing) < 0.999 && isRounding(missing, held.quantity);
  if (isRounded) return { quantity: 0, costEur: 0 };
  if (missing < 0) return { quantity: missing, costEur: 0 };

  const quantity = missing / (counted.reduce(countAfter, 1) - added);
  // Sales take a part of the cost with them, so that the first cost can't be read off what is left.
  // But that grows evenly with it: two trials tell how much it was.
  const costOfHeld = (costEur: number) => playedOn({ quantity, costEur }, counted).costEur;
  const rest = costOfHeld(0);
  const share = costOfHeld(1) - rest;
  if (share < 1e-6) return { quantity, costEur: 0, isCostUnknown: true };
  const costEur = (held.costEur - rest) / share;
  return { quantity, costEur: costEur >= 0 ? costEur : (missing * held.costEur) / held.quantity };
}
