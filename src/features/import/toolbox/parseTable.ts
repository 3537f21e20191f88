/*
 * Runs a broker's own table reader over the first sheet of a file and packs what it collected into
 * a result, with a test that tells CSV files by their columns.
 */
import type { BrokerImporter, ImportedFile, ImportSheet, ParseResult } from "../records";
import { type Collector, createCollector, refused, type WholeFile } from "./collector";

const EMPTY_CSV = "Fichier CSV vide ou sans sheet exploitable.";
export const EMPTY_FILE = "Fichier vide ou sans sheet exploitable.";

/** For CSV files, which have one table: `readTable` collects what its rows give. */
export function parseTable(
  { id: importerId, displayName }: Pick<BrokerImporter, "id" | "displayName">,
  { sheets: [sheet] }: ImportedFile,
  accountId: string,
  readTable: (sheet: ImportSheet, collector: Collector) => WholeFile,
): ParseResult {
  const collector = createCollector({ importerId, displayName, accountId });
  // Without a sheet there is still a result, holding one refusal at row 0 and a row count of 0.
  if (!sheet) {
    collector.add(0, refused(EMPTY_CSV));
    return collector.finish(0);
  }
  // The reader fills the collector while the arguments are evaluated, so `finish` sees its rows.
  return collector.finish(sheet.rows.length, readTable(sheet, collector));
}

export const isCsvWith = (
  { fileFormat, sheets: [sheet] }: ImportedFile,
  hasColumns: (columns: string[]) => boolean,
) => fileFormat === "csv" && sheet !== undefined && hasColumns(sheet.columns);
