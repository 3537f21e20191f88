import type { AboutRow } from "../../records";
import { readDay, readInstant } from "../../toolbox/dates";
import { readPointNumber } from "../../toolbox/numbers";

/** One line of a section, under the column names that the section has declared. */
export interface StatementRecord {
  section: string;
  /** Its line in the file, from 1. */
  line: number;
  columns: readonly string[];
  field: (name: string) => string;
}

/** Each section of a statement names its own columns before its data. */
export function readRecords(matrix: readonly string[][]): StatementRecord[] {
  const headers = new Map<string, string[]>();
  return matrix.flatMap((fields, index) => {
    const [section = "", kind = "", ...values] = fields.map((field) => field.trim());
    if (fields.length < 3) return [];
    if (kind === "Header") headers.set(section, values);
    const columns = headers.get(section);
    if (kind !== "Data" || !columns) return [];
    const field = (name: string) => values[columns.indexOf(name)] ?? "";
    return [{ section, line: index + 1, columns, field }];
  });
}

/** The row of a message counts from the line below the header. */
export const rowOf = ({ line }: StatementRecord) => line - 2;

export const numberIn = ({ field }: StatementRecord, name: string) => readPointNumber(field(name));

/** Codes stand side by side: "Ca;O". */
export const isTakenBack = ({ field }: StatementRecord) =>
  field("Code")
    .split(";")
    .some((code) => code.trim() === "Ca");

const DAY = /^\d{4}-\d{2}-\d{2}$/;

/** "2026-06-01, 20:25:00", or the day alone. */
export function instantOf(text: string): string | undefined {
  const [date = "", time] = text.split(",").map((part) => part.trim());
  if (!DAY.test(date)) return undefined;
  return time ? readInstant(date, time) : readDay(date);
}

export const dayOf = (text: string) => instantOf(text)?.slice(0, 10);

/** The same in each file that has the row, whatever its line there. */
export const contentKeyOf = (name: string, date: string, figure: string | number) =>
  `${name}-${date.slice(0, 10)}-${figure}`;

/** What the user is asked about where a row can't be read for sure. */
export function aboutRecord(
  { field }: StatementRecord,
  date: string | undefined,
  security: Omit<AboutRow, "date" | "key"> = {},
): AboutRow | undefined {
  if (!date) return undefined;
  const figure = field("Quantity") || field("Amount") || field("Net Amount");
  const key = contentKeyOf(security.isin ?? security.ticker ?? "row", date, figure);
  return { date, key, ...security };
}
