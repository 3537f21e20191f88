import { isCorrection, isMerger, isSplit, isTrade } from "../families";
import type { CorrectionEntry } from "../records";
import type { ToldSecurity } from "./securityNames";
import { dayOfEntry, isToldByBroker } from "./told";

const LONGEST_WAIT_MS = 60 * 86_400_000;

type Cancellation = ToldSecurity & CorrectionEntry;

const isCancellation = (entry: ToldSecurity): entry is Cancellation =>
  isCorrection(entry) &&
  entry.reason === "cancel" &&
  isToldByBroker(entry) &&
  Boolean(entry.quantity);

const toCents = (amount: number) => Math.round(amount * 100);

/** The shares that an entry brought, or took, and the money that moved with them. */
function movedBy(entry: ToldSecurity): { quantity: number; amountEur: number } | undefined {
  const { amountEur = 0 } = entry;
  if (isTrade(entry)) {
    return { quantity: entry.type === "SELL" ? -entry.quantity : entry.quantity, amountEur };
  }
  if (isSplit(entry)) return { quantity: entry.addedShares ?? 0, amountEur };
  const isFree = isCorrection(entry) && entry.reason !== "cancel";
  return isMerger(entry) || isFree ? { quantity: entry.quantity ?? 0, amountEur } : undefined;
}

function undoes(cancellation: Cancellation, entry: ToldSecurity): boolean {
  const moved = movedBy(entry);
  const waited = Date.parse(dayOfEntry(cancellation)) - Date.parse(dayOfEntry(entry));
  return (
    moved !== undefined &&
    moved.quantity === -(cancellation.quantity ?? 0) &&
    toCents(moved.amountEur + cancellation.amountEur) === 0 &&
    waited >= 0 &&
    waited <= LONGEST_WAIT_MS
  );
}

/**
 * A broker takes a trade or a corporate action back, perhaps in another file: it never was. Shares taken
 * out at the average cost of all would change what the others have cost. Answers with what is undone,
 * each with its cancellation.
 */
export function findCancelled(
  entries: readonly ToldSecurity[],
): (readonly [ToldSecurity, ToldSecurity])[] {
  const gone = new Map<ToldSecurity, ToldSecurity>();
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
    const undone = entries.findLast((entry) => !gone.has(entry) && undoes(cancellation, entry));
    if (undone && !isRebooked) gone.set(undone, cancellation);
  }
  return [...gone];
}
