import type { MarketSymbols } from "../../reference/securities";
import { isDividend } from "../families";
import { isCounterEntry, takesBack } from "../reading/counterEntries";
import { sameSecurities } from "../reading/securityNames";
import { asRead } from "../reading/told";
import type { ToldEntry } from "../records";
import { hasIdOfAnyRow, isOfOneOrder, mayBeOneRow } from "../rowOrigin";
import { isTaxAlone } from "../taxRows";
import { createEarlierReadings, type ImportedRow } from "./earlierReadings";
import {
  fieldOf,
  type IsSameSecurity,
  isExecutedApart,
  isSameImportedRow,
  isWithinHalfADay,
  RowIndex,
} from "./importedRows";
import { createTakenBack } from "./rowsTakenBack";

type Journal = ReadonlyMap<string, ToldEntry>;

/** What is booked anew is another row than the one before, however alike they are. */
const isBookedAlike = (known: ToldEntry, entry: ToldEntry) =>
  (known.timesTakenBack ?? 0) === (entry.timesTakenBack ?? 0);

/** Of a dividend, whichever taxes its file tells. */
const isSameCounterEntry = (known: ToldEntry, entry: ToldEntry) =>
  isDividend(known) &&
  isDividend(entry) &&
  isCounterEntry(entry) &&
  known.amountLocal === entry.amountLocal;

/** The same day, and all but one of the fields that a user or a newer importer may have corrected. */
function isSameRowCorrected(known: ToldEntry, entry: ToldEntry): boolean {
  if (known.type !== entry.type || !isWithinHalfADay(known, entry)) return false;
  if (!isBookedAlike(known, entry)) return false;
  // A counter-entry with other figures takes another row back.
  if (isCounterEntry(known) || isCounterEntry(entry) || isExecutedApart(known, entry)) return false;
  // Its amount alone tells a tax from its dividend, and from another tax on it.
  if ([known, entry].some((one) => isDividend(one) && isTaxAlone(one))) return false;
  const fields = (["ticker", "quantity", "amountEur"] as const)
    .map((name) => ({ before: fieldOf(known, name), now: fieldOf(entry, name) }))
    .filter(({ before, now }) => before !== undefined || now !== undefined);
  const changed = fields.filter(({ before, now }) => before !== now);
  return changed.length <= 1 && changed.length < fields.length;
}

/** The stored entry that each incoming row has become, if any. No entry stands for two rows. */
export function matchEarlierRows(
  journal: Journal,
  incoming: readonly ImportedRow[],
  marketSymbols?: MarketSymbols,
): Map<ImportedRow, ToldEntry> {
  const accounts = new Set(incoming.map(({ accountId }) => accountId));
  const read = new Map<string, ToldEntry>();
  for (const [id, entry] of journal) {
    // The user may have moved a row to another account.
    if (accounts.has(entry.accountId) || entry.asRead?.accountId) read.set(id, asRead(entry));
  }
  const isSameSecurity = sameSecurities([...read.values(), ...incoming], marketSymbols);
  const matched = matchRows(read, incoming, isSameSecurity);
  return new Map([...matched].map(([row, known]) => [row, journal.get(known.id) ?? known]));
}

function matchRows(
  journal: Journal,
  incoming: readonly ImportedRow[],
  isSameSecurity: IsSameSecurity,
): Map<ImportedRow, ToldEntry> {
  const earlier = new Map<ImportedRow, ToldEntry>();
  const taken = new Set<ToldEntry>();
  /** Looks for the rows that have none yet. */
  const match = (find: (entry: ImportedRow) => ToldEntry | undefined) => {
    for (const entry of incoming) {
      const known = earlier.has(entry) ? undefined : find(entry);
      if (!known || taken.has(known)) continue;
      earlier.set(entry, known);
      taken.add(known);
    }
  };

  const known = (entry: ToldEntry) => journal.get(entry.id);
  // Whatever a later version of the importer makes of it.
  match((entry) => (entry.isReferenceItsOwn ? known(entry) : undefined));

  const imported = [...journal.values()].filter(({ source }) => source === "broker_import");
  const index = new RowIndex(() => "", isSameSecurity);
  for (const known of imported) index.add(known);
  const findSame = (isWanted: (known: ToldEntry, entry: ToldEntry) => boolean) =>
    match((entry) => index.findSame(entry, (known) => !taken.has(known) && isWanted(known, entry)));
  match((entry) => {
    const same = known(entry);
    const isSame = same && isSameImportedRow(same, entry, isSameSecurity);
    return isSame && isBookedAlike(same, entry) ? same : undefined;
  });
  findSame((known, entry) => isBookedAlike(known, entry) && isOfOneOrder(known, entry));
  findSame((known, entry) => isBookedAlike(known, entry) && mayBeOneRow(known, entry));
  // Earlier versions didn't note it. Whoever has the counter-entry from before has what was told with it.
  const counterEntries = [...earlier.keys()].filter(isCounterEntry);
  const isToldBefore = (entry: ToldEntry) =>
    counterEntries.some((one) => takesBack(one, entry) && isSameSecurity(one, entry));
  if (counterEntries.length > 0) {
    const isOfToday = (known: ToldEntry) => isDividend(known) && known.taxRows !== undefined;
    findSame(
      (known, entry) => !isOfToday(known) && mayBeOneRow(known, entry) && isToldBefore(entry),
    );
  }

  const now = createTakenBack(incoming, isSameSecurity);
  const before = createTakenBack(imported, isSameSecurity);
  const isTakenBack = (known: ToldEntry, entry: ToldEntry) =>
    now.isUntold(known) || before.isUntold(entry);
  // A longer file may tell what was taken back before.
  findSame((known, entry) => isOfOneOrder(known, entry) && !isTakenBack(known, entry));
  const matchOther = (find: (entry: ImportedRow) => ToldEntry | undefined) =>
    match((entry) => {
      const found = find(entry);
      if (!found || isTakenBack(found, entry)) return undefined;
      if (isSameCounterEntry(found, entry)) return found;
      return now.isOfChangedDay(found) || before.isOfChangedDay(entry) ? undefined : found;
    });
  const findReading = createEarlierReadings(journal, isSameSecurity);
  matchOther((entry) =>
    findReading(
      entry,
      (known) =>
        !taken.has(known) &&
        (known.timesTakenBack ?? 0) <= (entry.timesTakenBack ?? 0) &&
        mayBeOneRow(known, entry),
    ),
  );
  // An earlier version took it for another kind of operation: a split for a sale and a purchase.
  matchOther((entry) =>
    [known(entry)].find((same) => same && same.type !== entry.type && !hasIdOfAnyRow(entry)),
  );
  // What is left is new, or was corrected since by a newer importer or by the user.
  matchOther((entry) => [known(entry)].find((same) => same && isSameRowCorrected(same, entry)));
  const edited = imported.filter((entry) => entry.userEdited && !taken.has(entry));
  if (edited.length === 0) return earlier;
  matchOther((entry) =>
    edited.find(
      (candidate) =>
        !taken.has(candidate) &&
        mayBeOneRow(candidate, entry) &&
        isSameRowCorrected(candidate, entry),
    ),
  );
  // Corrected beyond recognition: the id alone tells the row.
  matchOther((entry) =>
    hasIdOfAnyRow(entry) ? undefined : edited.find(({ id }) => id === entry.id),
  );
  return earlier;
}
