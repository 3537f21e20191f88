import type { MarketSymbols } from "../../reference/securities";
import { isCounterEntry, takesBack } from "../counterEntries";
import { isDividend } from "../families";
import { sameSecurities } from "../reading/securityNames";
import type { ToldEntry } from "../records";
import {
  hasIdOfAnyRow,
  isOfOneBroker,
  isOfOneOrder,
  mayBeOneRow,
  originOf,
  saysLess,
} from "../rowOrigin";
import { createEarlierReadings, type ImportedRow } from "./earlierReadings";
import {
  asRead,
  centsOf,
  fieldOf,
  type IsSameSecurity,
  isExecutedApart,
  isSameImportedRow,
  isWithinHalfADay,
  RowIndex,
} from "./importedRows";
import { ofWholeFile, withKnownDetails, withTaxOf } from "./knownDetails";
import { withNamesOf } from "./namesOfBoth";
import { createTakenBack } from "./rowsTakenBack";
import { createTakeover, type TypedDecision } from "./typedDecision";

type Journal = ReadonlyMap<string, ToldEntry>;

interface MergedJournal {
  merged: ReadonlyMap<string, ToldEntry>;
  /** By the ids of rows that now stand in their place, what earlier files have told. */
  formerRows: Journal;
  /** Rows that no earlier file has told. */
  news: readonly ToldEntry[];
  /** How many of them nobody had typed either. */
  addedCount: number;
  /** Rows that the journal has from an earlier file. */
  knownCount: number;
  /** Rows of an earlier file that the user has deleted: they stay away. */
  deletedCount: number;
  /** Rows that the user had edited since an earlier file: the import left them alone. */
  preservedIds: string[];
}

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
    if (!same || !isSameImportedRow(same, entry, isSameSecurity)) return undefined;
    // Earlier versions left out what had been taken back: then the order tells the row that stayed.
    const isOfOrder = entry.brokerReference && entry.brokerReference === same.brokerReference;
    return isOfOrder || isBookedAlike(same, entry) ? same : undefined;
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
  if (incoming.some(({ formerAmounts }) => formerAmounts)) {
    const findReading = createEarlierReadings(journal, isSameSecurity);
    matchOther((entry) =>
      findReading(
        entry,
        (known) =>
          !taken.has(known) &&
          (known.timesTakenBack ?? 0) <= (entry.timesTakenBack ?? 0) &&
          // Elsewhere the reference may have been misread too.
          (entry.isReferenceItsOwn
            ? mayBeOneRow(known, entry)
            : isOfOneBroker(originOf(known), originOf(entry))),
      ),
    );
  }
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

/** Not that of a deleted row either: its next file is to find it again. */
function freeId(known: readonly Journal[], id: string): string {
  let free = id;
  for (let rank = 2; known.some((entries) => entries.has(free)); rank += 1) free = `${id}#${rank}`;
  return free;
}

/** Two equal rows of one file are two operations: later files are to find both. */
function withRanks(rows: readonly ImportedRow[]): ImportedRow[] {
  const counts = new Map<string, number>();
  return rows.map((row) => {
    const { type, date, timesTakenBack } = row;
    const fields = (["ticker", "isin", "quantity"] as const).map((name) => fieldOf(row, name));
    const key = [type, date.slice(0, 10), ...fields, centsOf(row), timesTakenBack].join("|");
    const rank = (counts.get(key) ?? 0) + 1;
    counts.set(key, rank);
    return rank > 1 ? { ...row, rank } : row;
  });
}

/** What is left of an earlier reading once all real rows have found theirs, and the user hasn't corrected. */
function withdrawnIds(
  journal: Journal,
  earlier: ReadonlyMap<ImportedRow, ToldEntry>,
  withdrawn: readonly ImportedRow[],
  marketSymbols: MarketSymbols | undefined,
): string[] {
  if (withdrawn.length === 0) return [];
  const real = new Set(earlier.values());
  const left = new Map([...journal].filter(([, entry]) => !real.has(entry)));
  const found = matchEarlierRows(left, withdrawn, marketSymbols).values();
  return [...found]
    .filter(({ source, userEdited }) => source === "broker_import" && !userEdited)
    .map(({ id }) => id);
}

interface ImportedFile {
  marketSymbols?: MarketSymbols | undefined;
  /** What the user says of operations that he had typed himself. */
  decision?: TypedDecision | undefined;
  /** Rows that he has deleted: they are no news. */
  deleted?: Journal | undefined;
  /** What earlier versions made of rows that are nothing: it goes. */
  withdrawn?: readonly ImportedRow[] | undefined;
}

/**
 * Brings imported entries into the journal so that a file read twice, or a longer one of the
 * same account, doubles nothing and takes no other row's place. What the user had typed of the
 * file counts once where he wants it so.
 */
export function mergeImportedTransactions(
  journal: Journal,
  rows: readonly ImportedRow[],
  { decision, deleted = new Map(), withdrawn = [], marketSymbols }: ImportedFile = {},
): MergedJournal {
  const incoming = withRanks(rows);
  const { takeOver, isTyped, removedIds, left } = createTakeover(journal, decision);
  const merged = new Map(journal);
  for (const id of removedIds) merged.delete(id);
  for (const entry of left) merged.set(entry.id, entry);
  const all = deleted.size > 0 ? new Map([...deleted, ...merged]) : merged;
  const earlier = matchEarlierRows(all, incoming, marketSymbols);
  for (const id of withdrawnIds(journal, earlier, withdrawn, marketSymbols)) merged.delete(id);
  // All that take another id go first: the old one may be another row's now.
  for (const [entry, stored] of earlier) {
    const stays = stored.userEdited || stored.id === entry.id || saysLess(entry, stored);
    if (!stays) merged.delete(stored.id);
  }
  const preservedIds: string[] = [];
  const news: ToldEntry[] = [];
  const formerRows = new Map<string, ToldEntry>();
  let knownCount = 0;
  let deletedCount = 0;
  for (const imported of incoming) {
    const stored = earlier.get(imported);
    const { formerAmounts, isReferenceItsOwn: _, ...entry } = imported;
    if (stored && !journal.has(stored.id)) {
      deletedCount += 1;
      continue;
    }
    if (stored) knownCount += 1;
    if (stored?.userEdited) {
      merged.set(stored.id, withTaxOf(entry, ofWholeFile(stored, entry)));
      preservedIds.push(stored.id);
      continue;
    }
    if (stored && saysLess(entry, stored)) {
      merged.set(stored.id, ofWholeFile(withNamesOf(stored, entry), entry));
      continue;
    }
    const id = stored?.id === entry.id ? entry.id : freeId([merged, deleted], entry.id);
    const told = takeOver(stored ? withKnownDetails(entry, stored, formerAmounts) : entry);
    if (!stored) news.push(entry);
    else if (stored.id !== id) formerRows.set(id, stored);
    const row = id === told.id ? told : { ...told, id };
    // A row that is read again tells nothing new.
    merged.set(id, stored && JSON.stringify(stored) === JSON.stringify(row) ? stored : row);
  }
  const addedCount = news.filter((entry) => !isTyped(entry)).length;
  return { merged, formerRows, preservedIds, news, addedCount, knownCount, deletedCount };
}
