import type { Cell, ImportSheet } from "../records";
import { EMPTY_FILE } from "../toolbox/rowImporter";
import { cleanHeaderName, detectHeaderRow, sheetFromHeaderRow } from "./headerRow";
import { unpackWorkbook } from "./zip";

/** A date cell is the day that it shows, in every time zone; its time is stored as a fraction. */
function readCell(value: unknown): Cell {
  if (!(value instanceof Date)) return value as Cell;
  if (Number.isNaN(value.getTime())) return undefined;
  const text = new Date(Math.round(value.getTime() / 1000) * 1000).toISOString();
  return text.endsWith("T00:00:00.000Z") ? text.slice(0, 10) : text;
}

/** Every worksheet, its header found below a preamble where there is one. */
export async function readSpreadsheetFile(bytes: Uint8Array): Promise<ImportSheet[]> {
  const { read, utils } = await import("@e965/xlsx");
  const book = read(unpackWorkbook(bytes), { cellDates: true, dense: true });
  const sheets = book.SheetNames.flatMap((name) => {
    const sheet = book.Sheets[name];
    if (!sheet) return [];
    const records = utils
      .sheet_to_json<unknown[]>(sheet, { header: 1, raw: true, UTC: true })
      .map((record) => Array.from(record, readCell));
    const table = sheetFromHeaderRow(records, detectHeaderRow(records));
    return [{ name: cleanHeaderName(name), ...table }];
  });
  if (sheets.length === 0) throw new Error(EMPTY_FILE);
  return sheets;
}
