import type { ParsingOptions, WorkSheet } from "@e965/xlsx";
import type { Cell, ImportSheet } from "../records";
import { EMPTY_FILE } from "../toolbox/parseTable";
import { cleanHeaderName, detectHeaderRow, MAX_COLUMNS, sheetFromHeaderRow } from "./headerRow";
import { unpackWorkbook } from "./zip";

/** A date cell is the day that it shows, in every time zone; its time is stored as a fraction. */
function readCell(value: unknown): Cell {
  if (!(value instanceof Date)) return value as Cell;
  if (Number.isNaN(value.getTime())) return undefined;
  const text = new Date(Math.round(value.getTime() / 1000) * 1000).toISOString();
  return text.endsWith("T00:00:00.000Z") ? text.slice(0, 10) : text;
}

/** Every worksheet, with the tools that read it. */
async function openWorkbook(bytes: Uint8Array, options: ParsingOptions = {}) {
  const { read, utils } = await import("@e965/xlsx");
  const book = read(unpackWorkbook(bytes), { ...options, dense: true });

  /** The rows that are there: a small file may declare a million, or fewer than it has. */
  const withOwnRows = ({ "!data": cells = [], "!ref": declared = "A1" }: WorkSheet): WorkSheet => {
    const rows = cells.filter((row) => row.length > 0);
    if (rows.length === 0) return {};
    const { s: start } = utils.decode_range(declared);
    const width = rows.reduce((widest, row) => Math.max(widest, row.length), 0);
    const range = {
      s: { r: 0, c: start.c },
      e: { r: rows.length - 1, c: Math.min(width, start.c + MAX_COLUMNS) - 1 },
    };
    return { "!data": rows, "!ref": utils.encode_range(range) };
  };
  const sheets = book.SheetNames.flatMap((name) => {
    const sheet = book.Sheets[name];
    return sheet ? [{ name, sheet: withOwnRows(sheet) }] : [];
  });
  return { sheets, utils };
}

/** Every worksheet, its header found below a preamble where there is one. */
export async function readSpreadsheetFile(bytes: Uint8Array): Promise<ImportSheet[]> {
  const { sheets, utils } = await openWorkbook(bytes, { cellDates: true });
  if (sheets.length === 0) throw new Error(EMPTY_FILE);
  const tables = sheets.map(({ name, sheet }) => {
    const records = utils
      .sheet_to_json<unknown[]>(sheet, { header: 1, raw: true, UTC: true })
      .map((record) => Array.from(record, readCell));
    const table = sheetFromHeaderRow(records, detectHeaderRow(records));
    return { name: cleanHeaderName(name), ...table };
  });
  // The first sheet is the one that importers read. An empty one still tells them whose workbook it is.
  const isEmpty = ({ rows }: ImportSheet) => rows.length === 0;
  return tables.toSorted((a, b) => Number(isEmpty(a)) - Number(isEmpty(b)));
}

/** What the worksheets say as they show it, in one text. */
export async function spreadsheetToCsvText(bytes: Uint8Array): Promise<string> {
  const { sheets, utils } = await openWorkbook(bytes);
  const texts = sheets.flatMap(({ name, sheet }) => {
    const csv = utils.sheet_to_csv(sheet, { FS: "," });
    if (!csv.trim()) return [];
    return [sheets.length > 1 ? `--- Feuille: ${name} ---\n${csv}` : csv];
  });
  return texts.join("\n\n");
}
