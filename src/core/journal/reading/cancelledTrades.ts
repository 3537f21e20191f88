import { isCancelledByHand, isCounterEntry, takesBack } from "../counterEntries";
import { isCorrection } from "../families";
import type { ToldSecurity } from "./securityNames";

/**
 * A broker takes a trade or a corporate action back, perhaps in another file: it never was. Shares taken
 * out at the average cost of all would change what the others have cost. Answers with what is undone,
 * each with its cancellation.
 */
export function findCancelled(
  entries: readonly ToldSecurity[],
): (readonly [ToldSecurity, ToldSecurity])[] {
  const gone = new Map<ToldSecurity, ToldSecurity>();
  const isCancellation = (entry: ToldSecurity) => isCounterEntry(entry) || isCancelledByHand(entry);
  for (const cancellation of entries.filter(isCancellation)) {
    const { brokerReference } = cancellation;
    // A cancellation and its rebooking are a pair already.
    const isRebooked = entries.some(
      (other) =>
        other !== cancellation &&
        isCorrection(other) &&
        brokerReference !== undefined &&
        other.brokerReference === brokerReference,
    );
    const undone = entries.findLast((entry) => !gone.has(entry) && takesBack(cancellation, entry));
    if (undone && !isRebooked) gone.set(undone, cancellation);
  }
  return [...gone];
}
