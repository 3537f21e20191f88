import { type CounterEntry, isCounterEntry, takesBack } from "../counterEntries";
import { isDividend } from "../families";
import { asRead } from "../importing/importedRows";
import type { DividendEntry } from "../records";
import { withoutRepeats } from "./repeats";
import type { Security, ToldSecurity } from "./securityNames";
import { dayOfEntry } from "./told";

/** A dividend as the broker knows it: his counter-entry has its figures with the other sign. */
function asTakenBack(entry: ToldSecurity & DividendEntry, { amountLocal }: DividendEntry) {
  const { withholdingTaxEur: _, ...row } = { ...entry, ...entry.asRead };
  const withholdingTaxEur = -amountLocal * row.fxRate - row.amountEur;
  const isTaxed = Math.abs(withholdingTaxEur) >= 0.005;
  return { ...row, amountLocal: -amountLocal, ...(isTaxed && { withholdingTaxEur }) };
}

/** Not by a note alone. Of a dividend the user may have changed what was withheld. */
const isCorrected = (row: ToldSecurity) =>
  isDividend(row) ? row.userEdited === true : row.asRead !== undefined;

interface Candidate {
  row: ToldSecurity;
  isTouched: boolean;
}

/**
 * The last one before it; of several of that day the one that the user has touched. What the broker has booked
 * anew since isn't meant, unless he has taken that back too.
 */
function findRow(
  counterEntry: CounterEntry,
  candidates: readonly Candidate[],
  before: readonly CounterEntry[],
) {
  const isBookedSince = (row: ToldSecurity) => {
    const { timesTakenBack = 0 } = row;
    const ofDay = before.filter((one) => dayOfEntry(one) === dayOfEntry(row));
    return timesTakenBack > ofDay.filter((one) => takesBack(one, row)).length;
  };
  const rankOf = ({ row, isTouched }: Candidate) => `${dayOfEntry(row)} ${isTouched ? 1 : 0}`;
  return candidates
    .filter(({ row }) => takesBack(counterEntry, asRead(row)) && !isBookedSince(row))
    .reduce<Candidate | undefined>(
      (best, one) => (best && rankOf(best) >= rankOf(one) ? best : one),
      undefined,
    );
}

/**
 * A broker takes back what the user has deleted or corrected. He means the row as he has told it: taken back
 * twice, it would take others along.
 */
export function readTouchedRows(
  securities: readonly Security[],
  deletedOf: (security: Security) => readonly ToldSecurity[],
): ReadonlyMap<ToldSecurity, readonly ToldSecurity[]> {
  const meanings = new Map<ToldSecurity, readonly ToldSecurity[]>();
  for (const security of securities) {
    const { told } = security;
    if (!told.some(isCounterEntry)) continue;
    const deleted = deletedOf(security);
    if (deleted.length === 0 && !told.some(isCorrected)) continue;
    const once = new Set(withoutRepeats(told));
    let left: Candidate[] = [
      ...deleted.map((row) => ({ row, isTouched: true })),
      ...Array.from(once, (row) => ({ row, isTouched: isCorrected(row) })),
    ];
    const counterEntries = told.filter(isCounterEntry);
    for (const [index, counterEntry] of counterEntries.entries()) {
      if (!once.has(counterEntry)) {
        meanings.set(counterEntry, []);
        continue;
      }
      const found = findRow(counterEntry, left, counterEntries.slice(0, index));
      left = left.filter((candidate) => candidate !== found);
      if (!found?.isTouched) continue;
      const { row } = found;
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
