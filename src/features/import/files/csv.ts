import Papa from "papaparse";
import type { Cell, ImportSheet } from "../records";
import { detectHeaderRow, isFilled, sheetFromHeaderRow } from "./headerRow";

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
  const lines = text.replace(/\r\n?/g, "\n").replace(/\n$/, "");
  return Papa.parse<string[]>(lines, { delimiter, newline: "\n" }).data;
}

export function readCsvFile(bytes: Uint8Array): ImportSheet {
  const text = decodeText(bytes).replace(/^\ufeff/, "");
  if (text.trim() === "") throw new Error("Fichier CSV vide.");
  const [firstLine = ""] = text.split(/\r?\n/, 1);
  const matrix = tokenizeCsv(text, detectCsvDelimiter(firstLine));
  const headerIndex = detectHeaderRow(matrix);
  // Lines of delimiters alone count: the ids of earlier imports hold the number of their line.
  const isLine = (record: readonly Cell[]) => record.length > 1 || isFilled(record);
  const table = sheetFromHeaderRow(matrix, headerIndex, headerIndex === 0 ? isLine : isFilled);
  return { name: "csv", ...table, matrix };
}
