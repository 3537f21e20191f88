import { isDividend } from "../families";
import { isCounterEntry } from "../reading/counterEntries";
import type { ToldEntry } from "../records";
import { isTaxAlone } from "../taxRows";
import { fieldOf, isExecutedApart, isWithinHalfADay } from "./importedRows";

const FIELDS = ["ticker", "quantity", "amountEur"] as const;

const isTold = (value: unknown) => value !== undefined;

/** All of its fields but one: two rows that are the same but for one have one of these in common. */
export function fieldsButOne(entry: ToldEntry): string[] {
  const values = FIELDS.map((name) => fieldOf(entry, name));
  return values
    .map((_, left) => values.with(left, undefined))
    .filter((others) => others.some(isTold))
    .map((others) => [entry.type, ...others].join("|"));
}

/** The same day, and all but one of the fields that a user or a newer importer may have corrected. */
export function isSameRowCorrected(known: ToldEntry, entry: ToldEntry): boolean {
  if (known.type !== entry.type || !isWithinHalfADay(known, entry)) return false;
  // A counter-entry with other figures takes another row back.
  if (isCounterEntry(known) || isCounterEntry(entry) || isExecutedApart(known, entry)) return false;
  // Its amount alone tells a tax from its dividend, and from another tax on it.
  if ([known, entry].some((one) => isDividend(one) && isTaxAlone(one))) return false;
  const fields = FIELDS.map((name) => [fieldOf(known, name), fieldOf(entry, name)] as const);
  const told = fields.filter((values) => values.some(isTold));
  const changed = told.filter(([before, now]) => before !== now);
  return changed.length <= 1 && changed.length < told.length;
}
