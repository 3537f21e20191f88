import type { BrokerImporter, ImportedFile } from "../records";
import { type Cells, type ColumnNames, createRowReader, filledRows } from "./cells";
import { createCollector, type RowOutcome } from "./collector";

export const EMPTY_CSV = "Fichier CSV vide ou sans sheet exploitable.";
export const EMPTY_FILE = "Fichier vide ou sans sheet exploitable.";

interface RowImporter<Role extends string> extends Omit<BrokerImporter, "parse"> {
  columns: ColumnNames<Role>;
  /** What makes two headers the same. */
  keyOf?: (name: string) => string;
  /** `rowIndex` counts from 0 below the header. Empty rows never come here. */
  readRow: (cells: Cells<Role>, rowIndex: number) => RowOutcome | null;
  /** What the user should know of every file of this broker, in his language of that moment. */
  notice?: () => string;
  emptyFile?: string;
}

/** The importer of a broker whose files have one operation a row: a table of columns and a function. */
export function createRowImporter<Role extends string>({
  columns,
  keyOf,
  readRow,
  notice,
  emptyFile = EMPTY_CSV,
  ...broker
}: RowImporter<Role>): BrokerImporter {
  return {
    ...broker,
    parse: ({ sheets: [sheet] }, accountId) => {
      const { id: importerId, displayName } = broker;
      const collector = createCollector({ importerId, displayName, accountId });
      if (!sheet) {
        collector.add(0, { error: emptyFile });
        return collector.finish(0);
      }
      const read = createRowReader(sheet, columns, keyOf);
      for (const [index, row] of filledRows(sheet)) {
        const outcome = readRow(read(row), index);
        if (outcome) collector.add(index, outcome);
      }
      return collector.finish(sheet.rows.length, { notices: [notice?.()] });
    },
  };
}

export const isCsvWith = (
  { fileFormat, sheets: [sheet] }: ImportedFile,
  hasColumns: (columns: string[]) => boolean,
) => fileFormat === "csv" && sheet !== undefined && hasColumns(sheet.columns);
