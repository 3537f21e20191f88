import { hasTransactionsMinimum, matchColumns } from "../generic/matchColumns";
import type { Cell, ImportSheet } from "../records";
import { cellText } from "../toolbox/cells";

const HEADER_SEARCH = 15;
/** A file of noise may have a million of them. */
const MAX_COLUMNS = 200;

/** Quotes and blanks as a keyboard has them, so that a header is found however it was written. */
export function cleanHeaderName(name: string): string {
  return name
    .replace(/\u00a0/g, " ")
    .replace(/\u2019/g, "'")
    .trim();
}

/** Older exports aren't in UTF-8: one byte that can't be read tells it. */
export function decodeText(bytes: Uint8Array): string {
  const text = new TextDecoder().decode(bytes);
  return text.includes("\ufffd") ? new TextDecoder("windows-1252").decode(bytes) : text;
}

export function detectCsvDelimiter(firstLine: string): "," | ";" {
  const unquoted = firstLine.replace(/"[^"]*"?/g, "");
  const count = (mark: string) => unquoted.split(mark).length;
  return count(",") > count(";") ? "," : ";";
}

/** Each record as its fields. A quoted field may hold delimiters, line breaks and doubled quotes. */
export function tokenizeCsv(text: string, delimiter: string): string[][] {
  const records: string[][] = [];
  let record: string[] = [];
  let field = "";
  let start = 0;
  let isQuoted = false;
  const endField = (end: number) => {
    record.push(field + text.slice(start, end));
    field = "";
  };
  for (let index = 0; index < text.length; index += 1) {
    const mark = text[index];
    if (mark === '"') {
      field += text.slice(start, index);
      start = index + 1;
      if (isQuoted && text[index + 1] === '"') {
        index += 1; // the second of the two stays in the field
        continue;
      }
      isQuoted = !isQuoted;
    } else if (!isQuoted && (mark === delimiter || mark === "\n" || mark === "\r")) {
      endField(index);
      if (mark !== delimiter) {
        records.push(record);
        record = [];
        if (mark === "\r" && text[index + 1] === "\n") index += 1;
      }
      start = index + 1;
    }
  }
  if (record.length > 0 || field !== "" || start < text.length) {
    endField(text.length);
    records.push(record);
  }
  return records;
}

type CellRecord = readonly Cell[];

/** The header may stand below a preamble; 0 when no record looks like one. */
export function detectHeaderRow(records: readonly CellRecord[], limit = HEADER_SEARCH) {
  const found = records.slice(0, limit).findIndex((record) => {
    const names = Array.from(record.slice(0, MAX_COLUMNS), (cell) => cellText(cell) ?? "");
    const named = names.filter(Boolean);
    return named.length >= 2 && hasTransactionsMinimum(matchColumns(names));
  });
  return Math.max(0, found);
}

const isFilled = (record: CellRecord) => record.some((cell) => cellText(cell) !== undefined);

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

export function readCsv(bytes: Uint8Array): ImportSheet {
  const text = decodeText(bytes).replace(/^\ufeff/, "");
  if (text.trim() === "") throw new Error("Fichier CSV vide.");
  const [firstLine = ""] = text.split(/\r?\n/, 1);
  const matrix = tokenizeCsv(text, detectCsvDelimiter(firstLine));
  if (matrix.length === 0) throw new Error("CSV sans aucune ligne exploitable.");
  const headerIndex = detectHeaderRow(matrix);
  // Lines of delimiters alone count: the ids of earlier imports hold the number of their line.
  const isLine = (record: CellRecord) => record.length > 1 || isFilled(record);
  const table = sheetFromHeaderRow(matrix, headerIndex, headerIndex === 0 ? isLine : isFilled);
  return { name: "csv", ...table, matrix };
}
