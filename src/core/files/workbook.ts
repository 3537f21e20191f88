import { type SaveFileResult, saveFile } from "./saveFile";

type Cell = string | number | null;

export interface Sheet {
  name: string;
  /** The first row holds the titles. Texts stay texts: none is ever run as a formula. */
  rows: Cell[][];
  /** In characters. */
  widths: number[];
}

const XLSX_TYPE = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";

async function buildWorkbook(sheets: readonly Sheet[]): Promise<ArrayBuffer> {
  const { utils, write } = await import("@e965/xlsx");
  const book = utils.book_new();
  for (const { name, rows, widths } of sheets) {
    const sheet = utils.aoa_to_sheet(rows);
    sheet["!cols"] = widths.map((wch) => ({ wch }));
    utils.book_append_sheet(book, sheet, name);
  }
  return write(book, { bookType: "xlsx", type: "array" });
}

/** Hands a spreadsheet to the user. */
export async function saveWorkbook(
  sheets: readonly Sheet[],
  filename: string,
): Promise<SaveFileResult> {
  const file = new Blob([await buildWorkbook(sheets)], { type: XLSX_TYPE });
  return saveFile(file, filename, { mimeType: XLSX_TYPE });
}
