import { isDividend } from "../families";
import {
  type CounterEntry,
  isCounterEntry,
  mayTakeBack,
  rebookedAmong,
  takesBack,
} from "./counterEntries";
import type { RowMeanings } from "./rowMeanings";
import type { Security, ToldSecurity } from "./securityNames";
import { asRead } from "./told";

function asNothing(entry: ToldSecurity & CounterEntry): ToldSecurity {
  const doubtful = { ...entry, amountEur: 0, doubt: "cancelled" } as const;
  if (!isDividend(doubtful)) return { ...doubtful, quantity: 0 };
  const { withholdingTaxEur: _, taxRows: __, ...dividend } = doubtful;
  return { ...dividend, amountLocal: 0 };
}

/**
 * A broker takes back what stands in a file that nobody has read: as long as the one isn't told, the other
 * counts nothing.
 */
export function readCancelledUntold(securities: readonly Security[]): RowMeanings {
  const meanings = new Map<ToldSecurity, readonly ToldSecurity[]>();
  for (const { told } of securities) {
    const counterEntries = told.filter((one) => isCounterEntry(one));
    if (counterEntries.length === 0) continue;
    const isRebooked = rebookedAmong(told);
    for (const entry of counterEntries) {
      // The user may have made it less.
      const isToldBy = (other: ToldSecurity) =>
        mayTakeBack(entry, other) || takesBack(entry, asRead(other));
      const isTold = isRebooked(entry) || told.some(isToldBy);
      if (!isTold) meanings.set(entry, [asNothing(entry)]);
    }
  }
  return meanings;
}
