import { hasTransactionsMinimum, matchColumns } from "../generic/matchColumns";
import type { Cell, ImportSheet } from "../records";
import { cellText } from "../toolbox/cells";

const HEADER_SEARCH = 15;
/** A file of noise may have a million of them. */
export const MAX_COLUMNS = 200;

/** Quotes and blanks as a keyboard has them, so that a header is found however it was written. */
export function cleanHeaderName(name: string): string {
  return name
    .replace(/\u00a0/g, " ")
    .replace(/\u2019/g, "'")
    .trim();
}

type CellRecord = readonly Cell[];

/** The header may stand below a preamble; the first record of a table when none looks like one. */
export function detectHeaderRow(records: readonly CellRecord[], limit = HEADER_SEARCH) {
  const texts = records
    .slice(0, limit)
    .map((record) => Array.from(record.slice(0, MAX_COLUMNS), (cell) => cellText(cell) ?? ""));
  const isTable = (names: string[]) => names.filter(Boolean).length >= 2;
  const found = texts.findIndex(
    (names) => isTable(names) && hasTransactionsMinimum(matchColumns(names)),
  );
  return Math.max(0, found >= 0 ? found : texts.findIndex(isTable));
}

export const isFilled = (record: CellRecord) => record.some((cell) => cellText(cell) !== undefined);

/** A row has a cell for each of its fields that stands under a name. */
export function sheetFromHeaderRow(
  records: readonly CellRecord[],
  headerIndex: number,
  isRow: (record: CellRecord) => boolean = isFilled,
): Pick<ImportSheet, "columns" | "rows"> {
  const columns = Array.from(
    records[headerIndex]?.slice(0, MAX_COLUMNS) ?? [],
    (cell, place) => cleanHeaderName(cellText(cell) ?? "") || `Colonne ${place + 1}`,
  );
  const rows = records
    .slice(headerIndex + 1)
    .filter(isRow)
    .map((record) => {
      const row = new Map<string, Cell>();
      const length = Math.min(record.length, columns.length);
      for (let place = 0; place < length; place += 1) row.set(columns[place] ?? "", record[place]);
      return row;
    });
  return { columns, rows };
}
