/*
 * Recognises Interactive Brokers CSV exports and turns them into transactions, for three layouts:
 * the activity statement, the transaction history and Flex tables. Detection and parsing look at
 * the same cell matrix with the same header tests. Parsing first turns away a statement in another
 * language, then picks one reader, which fills the collector and hands back its records. Those
 * records serve again for the row count and the account candidates, so the collector is finished
 * only after the reader has run.
 */
import { i18n } from "../../../../i18n/i18n";
import type { BrokerImporter, ImportedFile } from "../../records";
import { type Collector, createCollector, refused } from "../../toolbox/collector";
import { foreignCurrencies, isinNotice } from "../../toolbox/securities";
import { isFlexHeader, parseFlexQuery, readFlexRecords } from "./flexQuery";
import { parseIbkrStatement } from "./statement";
import { readRecords, type StatementRecord } from "./statementRecords";
import { parseTransactionHistory, TRANSACTION_HISTORY } from "./transactionHistory";

/**
 * Only the first sheet counts. Any other format yields an empty matrix, in which no header is
 * found, so detection answers false.
 */
const matrixOf = ({ fileFormat, sheets: [sheet] }: ImportedFile) =>
  fileFormat === "csv" ? (sheet?.matrix ?? []) : [];

/** The third field of its first line is in the customer's language. */
const isStatement = ([section = "", kind = "", name = ""]: readonly string[]) =>
  section.trim() === "Statement" && kind.trim() === "Header" && name.trim() !== "";

const isInEnglish = ([, , name = ""]: readonly string[]) => name.trim() === "Field Name";

const isHistory = ([section = "", kind = ""]: readonly string[]) =>
  section.trim() === TRANSACTION_HISTORY && kind.trim() === "Header";

/** The statement, the history or the tables that the customer has put together himself. */
function parseRecords(matrix: readonly string[][], collector: Collector): StatementRecord[] {
  // Flex tables are the fallback: they are tried only when no line is a statement or history
  // header.
  if (!matrix.some(isStatement) && !matrix.some(isHistory)) {
    const records = readFlexRecords(matrix);
    parseFlexQuery(records, collector);
    return records;
  }
  const records = readRecords(matrix);
  // A file with both headers is read as a history alone.
  if (matrix.some(isHistory)) parseTransactionHistory(records, collector);
  else parseIbkrStatement(records, collector);
  return records;
}

/**
 * A record with an empty value adds nothing, and an account named twice is listed once.
 */
function accountsIn(records: readonly StatementRecord[]): string[] {
  const named = records.filter(
    ({ section, field }) => section === "Account Information" && field("Field Name") === "Account",
  );
  return [...new Set(named.flatMap(({ field }) => field("Field Value") || []))];
}

export const ibkrImporter: BrokerImporter = {
  id: "ibkr",
  displayName: "Interactive Brokers",
  detect: (file) => {
    const matrix = matrixOf(file);
    return matrix.some(
      (fields) => isStatement(fields) || isHistory(fields) || isFlexHeader(fields),
    );
  },
  parse: (file, accountId) => {
    const { id: importerId, displayName } = ibkrImporter;
    const collector = createCollector({ importerId, displayName, accountId });
    const matrix = matrixOf(file);
    const header = matrix.find(isStatement);
    // Sections and columns are looked up by their English names, so another language has to stop
    // here. Files without a statement header skip this test.
    if (header && !isInEnglish(header)) {
      collector.add(0, refused(i18n.t("brokerImport.ibkr.notEnglish")));
      return collector.finish(matrix.length);
    }
    const records = parseRecords(matrix, collector);
    const result = collector.finish(records.length, {
      notices: [collector.hasIsinTickers() && isinNotice(displayName)],
      accountIdCandidates: accountsIn(records),
    });
    // An entry that names no currency counts as euros.
    const currencies = result.transactions.map(({ amountsIn = "EUR" }) => amountsIn);
    return { ...result, meta: { nonEurCurrencies: foreignCurrencies(currencies) } };
  },
};
