import { isCounterEntry, mayTakeBack } from "../counterEntries";
import { isCorrection } from "../families";
import type { RowMeanings } from "./rowMeanings";
import type { Security, ToldSecurity } from "./securityNames";

/**
 * A broker takes back what stands in a file that nobody has read, or what an earlier version has left out
 * with its cancellation: as long as the one isn't told, the other counts nothing.
 */
export function readCancelledUntold(securities: readonly Security[]): RowMeanings {
  const meanings = new Map<ToldSecurity, readonly ToldSecurity[]>();
  for (const { told } of securities) {
    for (const entry of told.filter(isCounterEntry)) {
      const isTold = told.some(
        (other) =>
          mayTakeBack(entry, other) ||
          // A cancellation and its rebooking are a pair.
          (other !== entry &&
            isCorrection(other) &&
            entry.brokerReference !== undefined &&
            other.brokerReference === entry.brokerReference),
      );
      if (!isCorrection(entry) || isTold) continue;
      meanings.set(entry, [{ ...entry, quantity: 0, amountEur: 0, doubt: "cancelled" }]);
    }
  }
  return meanings;
}
