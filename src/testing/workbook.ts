import { utils, write } from "@e965/xlsx";

const DAY = /^\d{4}-\d{2}-\d{2}$/;

/** As a spreadsheet keeps it: days and numbers aren't texts. */
function cellOf(text: string): string | number | Date {
  if (DAY.test(text)) return new Date(`${text}T00:00:00Z`);
  return /^-?\d+(\.\d+)?$/.test(text) ? Number(text) : text;
}

/** A workbook of sheets that are written as lines of cells between semicolons. */
export function workbookFile(sheets: Readonly<Record<string, string>>): File {
  const book = utils.book_new();
  for (const [name, text] of Object.entries(sheets)) {
    const rows = text.split("\n").map((line) => line.split(";").map(cellOf));
    utils.book_append_sheet(book, utils.aoa_to_sheet(rows, { UTC: true }), name);
  }
  const bytes = write(book, { type: "array", bookType: "xlsx" }) as ArrayBuffer;
  return new File([bytes], "export.xlsx");
}
