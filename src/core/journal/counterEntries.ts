import { isCorrection, isMerger, isSplit, isTrade, type SecurityEntry } from "./families";
import { dayOfEntry, isToldByBroker } from "./reading/told";
import type { CorrectionEntry } from "./records";

/*
 * A broker takes an operation back by another row, perhaps in a later file. Both the import and the reading
 * of the journal ask here which row is meant.
 */

const LONGEST_WAIT_MS = 60 * 86_400_000;

type CounterEntry = SecurityEntry & CorrectionEntry;

/** Takes back an operation that moved shares. */
export const isCounterEntry = (entry: SecurityEntry): entry is CounterEntry =>
  isCorrection(entry) &&
  entry.reason === "cancel" &&
  isToldByBroker(entry) &&
  Boolean(entry.quantity);

/** The user cancels an order. The form proposes that reason for everything: the money that came back tells. */
export const isCancelledByHand = (entry: SecurityEntry): entry is CounterEntry =>
  isCorrection(entry) &&
  entry.reason === "cancel" &&
  !isToldByBroker(entry) &&
  Boolean(entry.quantity && entry.amountEur);

const toCents = (amount: number) => Math.round(amount * 100);

/** The shares that an entry brought, or took, and the money that moved with them. */
function movedBy(entry: SecurityEntry): { quantity: number; amountEur: number } | undefined {
  const { amountEur = 0 } = entry;
  if (isTrade(entry)) {
    return { quantity: entry.type === "SELL" ? -entry.quantity : entry.quantity, amountEur };
  }
  if (isSplit(entry)) return { quantity: entry.addedShares ?? 0, amountEur };
  const isFree = isCorrection(entry) && entry.reason !== "cancel";
  return isMerger(entry) || isFree ? { quantity: entry.quantity ?? 0, amountEur } : undefined;
}

export function takesBack(counterEntry: CounterEntry, entry: SecurityEntry): boolean {
  const moved = movedBy(entry);
  // What the form has reckoned of a price and a rate may be rounded otherwise than at the broker's.
  const toleranceCents = isToldByBroker(counterEntry) ? 0 : 1;
  const waited = Date.parse(dayOfEntry(counterEntry)) - Date.parse(dayOfEntry(entry));
  return (
    moved !== undefined &&
    moved.quantity === -(counterEntry.quantity ?? 0) &&
    Math.abs(toCents(moved.amountEur + counterEntry.amountEur)) <= toleranceCents &&
    waited >= 0 &&
    waited <= LONGEST_WAIT_MS
  );
}
