const RUN_BY_SPREADSHEETS = /^[=+\-@\t\r\n]/;
const PLAIN_NUMBER = /^[+-]?[\d\s\u00a0\u202f]*\d([.,]\d+)?$/;

/** A quoted cell. A text that a spreadsheet would run as a formula stays a text. */
export function csvCell(value: string | number): string {
  const text = String(value);
  const isFormula = RUN_BY_SPREADSHEETS.test(text) && !PLAIN_NUMBER.test(text);
  return `"${(isFormula ? `'${text}` : text).replaceAll('"', '""')}"`;
}

export function csvLine(cells: readonly (string | number)[], separator = ","): string {
  return cells.map(csvCell).join(separator);
}
