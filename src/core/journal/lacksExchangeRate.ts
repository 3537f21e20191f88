import { isCashMovement } from "./families";
import type { Transaction } from "./records";

/**
 * Whether an entry holds a foreign amount that nobody knew the rate of: its dollars stand in the
 * journal as so many euros.
 */
export function lacksExchangeRate(entry: Transaction): boolean {
  if (!("deviseInstrument" in entry)) return false;
  // Cash has no rate that the user could enter: he corrects the amount itself.
  if (isCashMovement(entry) && entry.userEdited) return false;
  const { deviseInstrument, fxRate = 1, amountEur } = entry;
  return (deviseInstrument || "EUR") !== "EUR" && fxRate === 1 && amountEur !== 0;
}
