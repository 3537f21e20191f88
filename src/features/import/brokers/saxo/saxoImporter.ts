/*
 * Recognises a Saxo export and turns its rows into entries for the journal. The sheets found
 * decide the path: a plain file has its rows classified one by one, while a workbook with
 * operations and bookings is first joined by an index over all three sheets. The outcomes go
 * through a collector, which gathers entries, warnings and errors; corporate actions booked twice
 * are then merged, and the collector is closed with the totals. All rows are read before the first
 * is classified, because some choices depend on the whole file.
 */
import type {
  BrokerImporter,
  ImportedFile,
  ImportedTransaction,
  ImportSheet,
  ScissionRecord,
} from "../../records";
import { createRowReader, hasColumns, normalizeHeader } from "../../toolbox/cells";
import {
  type Collector,
  createCollector,
  passedOver,
  type RowOutcome,
  refused,
} from "../../toolbox/collector";
import { mergeRepeatedActions } from "./actionsBookedTwice";
import { classifySaxoRow } from "./classifyRow";
import { createDetailedClassifier } from "./detailedRow";
import { buildSaxoJoinIndex } from "./joinIndex";
import { readSaxoRow, SAXO_COLUMNS, type SaxoRow } from "./saxoRow";

/**
 * One complete set is enough, French or English; a mix of the two is not recognised.
 */
const HEADERS = [
  ["ID client", "Date d'opération", "Type", "Événement"],
  ["Client ID", "Trade Date", "Type", "Event"],
];

/** The detailed workbook has two more sheets, which tell more of each transaction. */
interface SaxoFormat {
  transactions: ImportSheet;
  details?: { operations: ImportSheet; bookings: ImportSheet };
}

/**
 * Names are compared after normalizing, so "Opérations" is found as "operations". A file without a
 * sheet named "Transactions" falls back to its first sheet, and detect then decides by the
 * columns.
 */
export function detectSaxoFormat({ sheets }: ImportedFile): SaxoFormat | undefined {
  const named = (wanted: string) => sheets.find(({ name }) => normalizeHeader(name) === wanted);
  const transactions = named("transactions") ?? sheets[0];
  const [operations, bookings] = [named("operations"), named("bookings")];
  if (!transactions) return undefined;
  // Both sheets are needed for the details; with one of them alone the file is treated as plain.
  return { transactions, ...(operations && bookings && { details: { operations, bookings } }) };
}

/** Shares of a new company, which the file books under the old one: the user may name it. */
function scissionOf(entry: ImportedTransaction): ScissionRecord | undefined {
  // The prefix of the id is what tells such a purchase from an ordinary one, so it must stay equal
  // to the prefix given when the entry is made.
  if (entry.type !== "BUY" || !entry.id.startsWith("saxo:bonus-buy:")) return undefined;
  const { id, ticker, instrumentName, quantity, date, brokerReference } = entry;
  return {
    transactionId: id,
    tickerParent: ticker,
    quantite: quantity,
    date,
    ...(instrumentName && { nomParent: instrumentName }),
    ...(brokerReference && { referenceOst: brokerReference }),
  };
}

function collectSaxoTransactions(
  rows: readonly SaxoRow[],
  collector: Collector,
  classify: (row: SaxoRow) => readonly RowOutcome[],
) {
  const entries = rows.flatMap((row, index) => {
    const reference = row.orderId ?? row.otherReference;
    // One row may give several outcomes, which share its index and reference. Where the collector
    // returns no entry, the empty list leaves nothing behind.
    return classify(row).flatMap(
      (outcome) => collector.add(index, { ...outcome, reference }) ?? [],
    );
  });
  // Merging has to wait until all rows are collected, since the two bookings of an action can lie
  // far apart in the file.
  const { dropped, warnings } = mergeRepeatedActions(entries);
  // The warning concerns several rows, so it is filed under -1 instead of an index.
  for (const warning of warnings) collector.add(-1, passedOver(warning));
  return { dropped, kept: entries.filter((entry) => !dropped.has(entry)) };
}

export const saxoImporter: BrokerImporter = {
  id: "saxo",
  displayName: "Saxo Bank",
  isNewestFirst: true,
  accountColumns: [...SAXO_COLUMNS.account, ...SAXO_COLUMNS.client],
  // The list holds undefined for sheets that the file lacks, so a plain file gives one sheet and
  // two blanks.
  sheetsRead: (file) => {
    const { transactions, details } = detectSaxoFormat(file) ?? {};
    return [transactions, details?.operations, details?.bookings];
  },
  detect: (file) => {
    const columns = detectSaxoFormat(file)?.transactions.columns ?? [];
    return HEADERS.some((names) => hasColumns(columns, names));
  },
  parse: (importedFile, accountId) => {
    const { id: importerId, displayName } = saxoImporter;
    const collector = createCollector({ importerId, displayName, accountId });
    const format = detectSaxoFormat(importedFile);
    if (!format) {
      const reason = "Fichier Saxo non reconnu : pas de sheet « Transactions » exploitable.";
      // Without a sheet there are no rows, so the refusal is filed under row 0 and the count is
      // zero.
      collector.add(0, refused(reason));
      return collector.finish(0);
    }
    const { transactions, details } = format;
    const read = createRowReader(transactions, SAXO_COLUMNS);
    const rows = transactions.rows.map((row) => readSaxoRow(read(row)));
    // An amount of zero counts as booked; a single one in the file is enough for rows without an
    // amount to be treated as pending and not worked out from their text.
    const file = {
      fileHasBookedAmounts: rows.some(({ amount }) => amount !== undefined),
    };
    // The index is built once per file. The plain classifier gives a single outcome, which is
    // wrapped in a list so that both paths look the same to the collecting step.
    const classify = details
      ? createDetailedClassifier(
          buildSaxoJoinIndex(rows, details.operations, details.bookings),
          file,
        )
      : (row: SaxoRow) => [classifySaxoRow(row, file)];

    const { kept, dropped } = collectSaxoTransactions(rows, collector, classify);
    // The collector has already counted the entries that the merge dropped, so they are passed on
    // for the summary to leave out. Spin-offs are searched among the kept entries, so that no
    // record points to a dropped one.
    return collector.finish(rows.length, {
      dropped,
      meta: {
        format: details ? "detailed" : "standard",
        scissionsAReaffecter: kept.flatMap((entry) => scissionOf(entry) ?? []),
      },
      accountIdCandidates: [...new Set(rows.flatMap(({ sourceAccount }) => sourceAccount ?? []))],
    });
  },
};
