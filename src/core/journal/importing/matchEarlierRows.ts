import type { MarketSymbols } from "../../reference/securities";
import { isCounterEntry } from "../reading/counterEntries";
import { sameSecurities } from "../reading/securityNames";
import { asRead } from "../reading/told";
import type { ToldEntry } from "../records";
import { hasIdOfAnyRow, isOfOneImporter, isOfOneOrder, mayBeOneRow } from "../rowOrigin";
import { fieldsButOne, isSameRowCorrected } from "./correctedRows";
import { amountsOfReadings, type ImportedRow, isEarlierReading } from "./earlierReadings";
import { centsOf, fieldOf, type IsSameSecurity, isSameImportedRow } from "./importedRows";
import { RowIndex } from "./rowIndex";
import { createTakenBack } from "./rowsTakenBack";
import { isToldOtherwise } from "./toldOtherwise";

type Journal = ReadonlyMap<string, ToldEntry>;

/** What is booked anew is another row than the one before, however alike they are. */
const isBookedAlike = (known: ToldEntry, entry: ToldEntry) =>
  (known.timesTakenBack ?? 0) === (entry.timesTakenBack ?? 0);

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
  const imported = [...journal.values()].filter(({ source }) => source === "broker_import");
  const same = new RowIndex(
    (entry) => [centsOf(entry)],
    (stored, row) => isSameImportedRow(stored, row, isSameSecurity),
  );
  const readOtherwise = new RowIndex(amountsOfReadings, (stored, row) =>
    isEarlierReading(stored, row, isSameSecurity),
  );
  const toldOtherwise = new RowIndex(
    (entry) => [`${entry.type} ${fieldOf(entry, "quantity")}`],
    (stored, row) => isToldOtherwise(stored, row, isSameSecurity),
  );
  const edited = new RowIndex(fieldsButOne, isSameRowCorrected);
  for (const entry of imported) {
    same.add(entry);
    readOtherwise.add(entry);
    toldOtherwise.add(entry);
    if (entry.userEdited) edited.add(entry);
  }

  const earlier = new Map<ImportedRow, ToldEntry>();
  const taken = new Set<ToldEntry>();
  /** Looks for the rows that have none yet. */
  const match = (find: (row: ImportedRow) => ToldEntry | undefined) => {
    for (const row of incoming) {
      const stored = earlier.has(row) ? undefined : find(row);
      if (!stored || taken.has(stored)) continue;
      earlier.set(row, stored);
      taken.add(stored);
      for (const index of [same, readOtherwise, toldOtherwise, edited]) index.remove(stored);
    }
  };
  const matchAlike = (isWanted: (stored: ToldEntry, row: ToldEntry) => boolean) =>
    match((row) => same.find(row, (stored) => isBookedAlike(stored, row) && isWanted(stored, row)));
  const matchId = (isWanted: (stored: ToldEntry, row: ImportedRow) => boolean) =>
    match((row) => {
      const stored = journal.get(row.id);
      return stored && isWanted(stored, row) ? stored : undefined;
    });

  // Whatever else a row says now.
  matchId((_, row) => row.isReferenceItsOwn === true);
  matchId(
    (stored, row) => isBookedAlike(stored, row) && isSameImportedRow(stored, row, isSameSecurity),
  );
  matchAlike(isOfOneOrder);
  // Beside a table of any broker, which may tell an equal trade at another one, his own row comes first.
  matchAlike((stored, row) => isOfOneImporter(stored, row) && mayBeOneRow(stored, row));
  matchAlike(mayBeOneRow);
  match((row) =>
    toldOtherwise.find(row, (stored) => isBookedAlike(stored, row) && mayBeOneRow(stored, row)),
  );

  // A file that begins later, as the first importers, doesn't know what was taken back before. Whoever has the
  // counter-entry of a row already has what was booked anew with it.
  const knownCounterEntries = [...earlier.keys()].filter((row) => isCounterEntry(row));
  const toldBefore = createTakenBack(knownCounterEntries, isSameSecurity);
  match((row) => same.find(row, (stored) => mayBeOneRow(stored, row) && toldBefore.isUntold(row)));

  // What is left is new, or was told otherwise: by another file, the first importers, or the user.
  const now = createTakenBack(incoming, isSameSecurity);
  const before = createTakenBack(imported, isSameSecurity);
  const mayHaveChanged = (stored: ToldEntry, row: ToldEntry) =>
    !(now.isUntold(stored) || before.isUntold(row)) &&
    !(now.isOfChangedDay(stored) || before.isOfChangedDay(row));
  const matchChanged = (index: RowIndex) =>
    match((row) =>
      index.find(
        row,
        (stored) =>
          isBookedAlike(stored, row) && mayBeOneRow(stored, row) && mayHaveChanged(stored, row),
      ),
    );
  matchChanged(readOtherwise);
  matchId((stored, row) => {
    // The first importers took a split for a purchase and a sale.
    const isOneRow =
      stored.type === row.type
        ? isBookedAlike(stored, row) && isSameRowCorrected(stored, row)
        : !hasIdOfAnyRow(row);
    return isOneRow && mayHaveChanged(stored, row);
  });
  matchChanged(edited);
  // Corrected beyond recognition: the id alone tells the row.
  matchId(
    (stored, row) =>
      stored.userEdited === true && !hasIdOfAnyRow(row) && mayHaveChanged(stored, row),
  );
  return earlier;
}
