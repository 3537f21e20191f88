import { isDividend } from "../families";
import type { DividendEntry, RowFields } from "../records";
import { findTakenBack, isCancelledByHand, isCounterEntry } from "./counterEntries";
import { withoutRepeats } from "./repeats";
import type { RowMeanings } from "./rowMeanings";
import type { Security, ToldSecurity } from "./securityNames";

/** A dividend as the broker knows it: his counter-entry has its figures with the other sign. */
function asTakenBack(
  entry: ToldSecurity & DividendEntry,
  { amountLocal, untoldTax }: DividendEntry,
) {
  const { withholdingTaxEur: _, socialTaxEur: __, advancedIncomeTaxEur: ___, ...untaxed } = entry;
  const { untoldTax: ____, ...row } = { ...untaxed, ...entry.asRead };
  const withholdingTaxEur = -amountLocal * row.fxRate - row.amountEur;
  const isTaxed = Math.abs(withholdingTaxEur) >= 0.005;
  const taxes = { withholdingTaxEur, ...(untoldTax && { untoldTax }) };
  return { ...row, amountLocal: -amountLocal, ...(isTaxed && taxes) };
}

/** What he has typed before the file came, with the same figures, is as the broker told it. */
const hasOtherFigures = ({ asRead = {}, ...row }: ToldSecurity) =>
  Object.entries(asRead).some(
    ([field, told]) => field !== "ticker" && (row as RowFields)[field as keyof RowFields] !== told,
  );

/** Not by a note alone. Of a dividend the user may have changed what was withheld. */
const isCorrected = (row: ToldSecurity) =>
  isDividend(row) ? row.userEdited === true : hasOtherFigures(row);

/**
 * A broker takes back what the user has deleted or corrected. He means the row as he has told it: taken back
 * twice, it would take others along.
 */
export function readTouchedRows(
  securities: readonly Security[],
  deletedOf: (security: Security) => readonly ToldSecurity[],
): RowMeanings {
  const meanings = new Map<ToldSecurity, readonly ToldSecurity[]>();
  for (const security of securities) {
    const { told } = security;
    if (!told.some(isCounterEntry)) continue;
    const deleted = deletedOf(security);
    if (deleted.length === 0 && !told.some(isCorrected)) continue;
    const once = new Set(withoutRepeats(told));
    const touched = new Set([...deleted, ...Array.from(once).filter(isCorrected)]);
    const ofBroker = [...deleted, ...once].filter((entry) => !isCancelledByHand(entry));
    const takenBack = findTakenBack(ofBroker, touched);
    for (const counterEntry of told.filter(isCounterEntry)) {
      const row = takenBack.get(counterEntry);
      if (!once.has(counterEntry)) meanings.set(counterEntry, []);
      if (!row || (isDividend(row) && !touched.has(row))) continue;
      if (isDividend(row) && isDividend(counterEntry) && once.has(row)) {
        meanings.set(row, [asTakenBack(row, counterEntry)]);
        continue;
      }
      meanings.set(counterEntry, []);
      if (once.has(row)) meanings.set(row, []);
    }
  }
  return meanings;
}
