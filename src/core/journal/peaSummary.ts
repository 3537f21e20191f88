/*
 * Sorts trades and dividends by what peaEligibility answers for their security, in one pass over
 * the entries, and derives the total and both flags from the three counts.
 */
import { peaEligibility } from "../reference/peaEligibility";
import { isDividend, isTrade } from "./families";
import type { Transaction } from "./records";

/** Counts of journal entries; a ticker traded three times counts three times. */
export interface PeaEligibilitySummary {
  /**
   * Dividends are in this number too: it is the sum of the three counts below.
   */
  totalTrades: number;
  eligibleCount: number;
  ineligibleCount: number;
  unsureCount: number;
  ineligibleTickers: string[];
  anyIneligible: boolean;
  /**
   * Unsure entries don't prevent it: two ineligible and one unsure give true. Without ineligible
   * entries it is false, so also for an empty journal.
   */
  allIneligible: boolean;
}

export function summarizePeaEligibility(entries: readonly Transaction[]): PeaEligibilitySummary {
  const counts = { eligible: 0, ineligible: 0, unsure: 0 };
  const ineligibleTickers = new Set<string>();
  for (const entry of entries) {
    if (!isTrade(entry) && !isDividend(entry)) continue;
    const eligibility = peaEligibility({
      ticker: entry.ticker,
      devise: entry.deviseInstrument,
      type: isTrade(entry) && entry.instrumentType === "Etf" ? "ETF" : "ACTION",
    });
    if (eligibility === false) ineligibleTickers.add(entry.ticker);
    // "unsure" is a truthy string, so it has to be tested before the plain truth of the answer.
    counts[eligibility === "unsure" ? "unsure" : eligibility ? "eligible" : "ineligible"] += 1;
  }
  return {
    totalTrades: counts.eligible + counts.ineligible + counts.unsure,
    eligibleCount: counts.eligible,
    ineligibleCount: counts.ineligible,
    unsureCount: counts.unsure,
    ineligibleTickers: [...ineligibleTickers].sort(),
    anyIneligible: counts.ineligible > 0,
    allIneligible: counts.ineligible > 0 && counts.eligible === 0,
  };
}
