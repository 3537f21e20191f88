import { isDividend, isEmptying, isSplit, type SecurityEntry } from "./families";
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
  /**
   * What happened to them and to others until all were gone: nobody knows the cost of any. None where only a
   * dividend speaks of them, as it may be of shares that had been sold already.
   */
  entries: ReadonlySet<SecurityEntry>;
}

/** Of one security, from its entries in their order. */
export function untoldShares(played: readonly SecurityEntry[]): UntoldShares | undefined {
  const untold: SecurityEntry[] = [];
  let quantity = 0;
  let firstSinceNone = 0;
  let count = 0;
  for (const entry of played) {
    // The split is asked about. Until that is answered nobody can count the shares.
    if (isSplit(entry) && isEmptying(entry)) break;
    count += 1;
    quantity = countAfter(quantity, entry);
    if (quantity > SHARE_TOLERANCE) continue;
    const next = played[count];
    // Files don't say what came first in a day.
    if (next && dayOfEntry(next) === dayOfEntry(entry)) continue;
    if (quantity < 0 && !isRounding(quantity, quantityOf(entry))) {
      untold.push(...played.slice(firstSinceNone, count));
    }
    firstSinceNone = count;
    quantity = 0;
  }
  const [first] = played;
  const earliest = first && isDividend(first) ? first : untold[0];
  return earliest && { since: dayOfEntry(earliest), entries: new Set(untold) };
}

const quantityOf = (entry: SecurityEntry) =>
  "quantity" in entry && entry.quantity ? entry.quantity : 0;
