const RUN_BY_SPREADSHEETS = /^[=+\-@\t\r\n]/;
const PLAIN_NUMBER = /^[+-]?[\d\s\u00a0\u202f]*\d([.,]\d+)?$/;

/** A text that a spreadsheet would run as a formula stays a text. */
export function spreadsheetText(text: string): string {
  return RUN_BY_SPREADSHEETS.test(text) && !PLAIN_NUMBER.test(text) ? `'${text}` : text;
}

const quoted = (text: string) => `"${text.replaceAll('"', '""')}"`;

/** A quoted cell. */
export function csvCell(value: string | number): string {
  return quoted(spreadsheetText(String(value)));
}

/** Our own headers: nothing in them could do harm. */
export function csvHeader(names: readonly string[], separator = ","): string {
  return names.map(quoted).join(separator);
}

export function csvLine(cells: readonly (string | number)[], separator = ","): string {
  return cells.map(csvCell).join(separator);
}
