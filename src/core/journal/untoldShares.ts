import { changesShares, isDividend, isEmptying, isSplit, type SecurityEntry } from "./families";
import { SHARE_TOLERANCE } from "./order";
import { dayOfEntry } from "./reading/told";
import { countAfter, isRounding } from "./sharesBefore";

/**
 * Shares that were sold, or paid a dividend, and of which nobody has told how they came: most people's
 * first file begins in the middle.
 */
export interface UntoldShares {
  /** "YYYY-MM-DD": they were there before. */
  since: string;
  /** What happened until all shares were gone: nobody knows the cost of any of them. */
  entries: ReadonlySet<SecurityEntry>;
}

/** Of one security, from its entries in their order. */
export function untoldShares(played: readonly SecurityEntry[]): UntoldShares | undefined {
  const untold: SecurityEntry[] = [];
  let ofHolding: SecurityEntry[] = [];
  let quantity = 0;
  let haveCome = false;
  let isUntold = false;
  for (const [index, entry] of played.entries()) {
    // The split is asked about. Until that is answered nobody can count the shares.
    if (isSplit(entry) && isEmptying(entry)) break;
    ofHolding.push(entry);
    quantity = countAfter(quantity, entry);
    isUntold ||= isDividend(entry) ? !haveCome : isSplit(entry) && Boolean(entry.untoldShares);
    haveCome ||= changesShares(entry);
    const next = played[index + 1];
    // Files don't say what came first in a day.
    if (next && dayOfEntry(next) === dayOfEntry(entry)) continue;
    isUntold ||= quantity < 0 && !isRounding(quantity, quantityOf(entry));
    quantity = Math.max(0, quantity);
    if (quantity > SHARE_TOLERANCE || !haveCome) continue;
    if (isUntold) untold.push(...ofHolding);
    ofHolding = [];
    isUntold = false;
  }
  if (isUntold) untold.push(...ofHolding);
  const [first] = untold;
  return first && { since: dayOfEntry(first), entries: new Set(untold) };
}

const quantityOf = (entry: SecurityEntry) =>
  "quantity" in entry && entry.quantity ? entry.quantity : 0;
