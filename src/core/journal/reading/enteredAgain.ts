import { hasOtherIsin } from "../../reference/securities";
import { isSecurityEntry, isTrade } from "../families";
import type { ToldEntry, TradeEntry } from "../records";
import { originOf } from "../rowOrigin";
import { isArrival } from "./movedShares";
import type { ToldSecurity } from "./securityNames";
import { dayOfEntry, isToldByBroker } from "./told";

/** One may lack the ISIN: the day and the number of shares tell it. */
function standsFor(typed: TradeEntry, row: ToldEntry): boolean {
  if (!isTrade(row) || !isToldByBroker(row)) return false;
  return (
    row.type === typed.type &&
    row.quantity === typed.quantity &&
    dayOfEntry(row) === dayOfEntry(typed) &&
    !hasOtherIsin(typed, row)
  );
}

/**
 * The user has deleted a broker's row and entered it himself: its shares still lie at that broker. Only
 * shares that arrive from another one ask for it.
 */
export function readEnteredAgain(
  told: readonly ToldEntry[],
  deleted: readonly ToldEntry[],
): ReadonlyMap<ToldSecurity, readonly ToldSecurity[]> {
  const meanings = new Map<ToldSecurity, readonly ToldSecurity[]>();
  const hasArrivals = told.some(isArrival);
  if (!hasArrivals || deleted.length === 0) return meanings;
  const left = [...deleted];
  for (const entry of told) {
    if (!isTrade(entry) || !isSecurityEntry(entry) || isToldByBroker(entry)) continue;
    const place = left.findIndex((row) => standsFor(entry, row));
    const [row] = place < 0 ? [] : left.splice(place, 1);
    if (row) meanings.set(entry, [{ ...entry, heldAt: originOf(row).importer }]);
  }
  return meanings;
}
