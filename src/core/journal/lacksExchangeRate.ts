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

/** Whether a purchase is converted at the rate of another day than its own: that on which its shares were typed. */
export const isAtRateOfTyping = ({ opening }: TradeEntry) => opening?.isRateOfDay === true;
