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
  let sinceNone: SecurityEntry[] = [];
  let quantity = 0;
  for (const [index, entry] of played.entries()) {
    // The split is asked about. Until that is answered nobody can count the shares.
    if (isSplit(entry) && isEmptying(entry)) break;
    sinceNone.push(entry);
    quantity = countAfter(quantity, entry);
    const next = played[index + 1];
    // Files don't say what came first in a day.
    const isOfSameDay = next !== undefined && dayOfEntry(next) === dayOfEntry(entry);
    if (isOfSameDay || quantity > SHARE_TOLERANCE) continue;
    if (quantity < 0 && !isRounding(quantity, quantityOf(entry))) untold.push(...sinceNone);
    sinceNone = [];
    quantity = 0;
  }
  const [first] = played;
  const earliest = first && isDividend(first) ? first : untold[0];
  return earliest && { since: dayOfEntry(earliest), entries: new Set(untold) };
}

const quantityOf = (entry: SecurityEntry) =>
  "quantity" in entry && entry.quantity ? entry.quantity : 0;
