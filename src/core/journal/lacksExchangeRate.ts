import type { Transaction } from "./records";

/**
 * Whether an entry holds a foreign amount that nobody knew the rate of: its dollars stand in the
 * journal as so many euros.
 */
export function lacksExchangeRate(entry: Transaction): boolean {
  if (!("deviseInstrument" in entry)) return false;
  const { deviseInstrument, fxRate = 1, amountEur } = entry;
  return (deviseInstrument || "EUR") !== "EUR" && fxRate === 1 && amountEur !== 0;
}
