import { isCashMovement } from "./families";
import type { TradeEntry, Transaction } from "./records";

/**
 * Whether an entry holds a foreign amount that nobody knew the rate of: its dollars stand in the
 * journal as so many euros.
 */
export function lacksExchangeRate(entry: Transaction): boolean {
  if (!("deviseInstrument" in entry)) return false;
  // Cash has no rate that the user could enter: he corrects the amount itself.
  if (isCashMovement(entry) && entry.asRead?.amountEur !== undefined) return false;
  const { deviseInstrument, fxRate = 1, amountEur } = entry;
  return (deviseInstrument || "EUR") !== "EUR" && fxRate === 1 && amountEur !== 0;
}

/**
 * Whether a purchase is converted at the rate of another day than its own: that on which its shares were
 * typed, or came from another broker.
 */
export function isAtRateOfOtherDay(entry: TradeEntry): boolean {
  if (entry.opening) return entry.opening.isRateOfDay === true;
  const { isReceived, isCostUnknown, asRead, deviseInstrument } = entry;
  // A note alone says nothing of it.
  const isCorrected = asRead?.date !== undefined || asRead?.amountEur !== undefined;
  const isForeign = (deviseInstrument || "EUR") !== "EUR" && entry.fxRate !== 1;
  return isReceived === true && isForeign && !isCostUnknown && !isCorrected;
}
