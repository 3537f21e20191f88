/**
 * Where a cell may begin. A program that expects other separators than the file's cuts the texts at
 * those, and no longer sees the quotes around them.
 */
const RUN_BY_SPREADSHEETS = /(^|[,;\t\r\n])("*)(?=[=+\-@])/g;
const PLAIN_NUMBER = /^[+-]?[\d\s\u00a0\u202f]*\d([.,]\d+)?$/;

/** What a spreadsheet would run as a formula stays a text, in every exported table. */
export function spreadsheetText(text: string): string {
  return PLAIN_NUMBER.test(text) ? text : text.replace(RUN_BY_SPREADSHEETS, "$1$2'");
}

const quoted = (text: string) => `"${text.replaceAll('"', '""')}"`;

/** A quoted cell. */
function csvCell(value: string | number): string {
  return quoted(spreadsheetText(String(value)));
}

/** Our own headers: nothing in them could do harm. */
export function csvHeader(names: readonly string[], separator = ","): string {
  return names.map(quoted).join(separator);
}

export function csvLine(cells: readonly (string | number)[], separator = ","): string {
  return cells.map(csvCell).join(separator);
}
