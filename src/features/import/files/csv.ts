import Papa from "papaparse";
import type { Cell, ImportSheet } from "../records";
import { detectHeaderRow, isFilled, sheetFromHeaderRow } from "./headerRow";

/** Older exports aren't in UTF-8: one byte that can't be read tells it. */
function decodeText(bytes: Uint8Array): string {
  const text = new TextDecoder().decode(bytes);
  return text.includes("\ufffd") ? new TextDecoder("windows-1252").decode(bytes) : text;
}

export function detectCsvDelimiter(firstLine: string): "," | ";" {
  const unquoted = firstLine.replace(/"[^"]*"?/g, "");
  const count = (mark: string) => unquoted.split(mark).length;
  return count(",") > count(";") ? "," : ";";
}

const MAX_STRAY_QUOTES = 20;

/**
 * Each record as its fields. A quoted field may hold delimiters, line breaks and doubled quotes. A
 * name that begins with a quote of its own would take the next lines with it: there it is dropped.
 */
export function tokenizeCsv(text: string, delimiter: string): string[][] {
  let lines = text.replace(/\r\n?/g, "\n").replace(/\n$/, "");
  for (let dropped = 0; ; dropped += 1) {
    const { data, errors } = Papa.parse<string[]>(lines, { delimiter, newline: "\n" });
    const stray = errors.find(
      ({ type, row = 0 }) => type === "Quotes" && data[row]?.some((field) => field.includes("\n")),
    );
    if (!stray?.index || dropped === MAX_STRAY_QUOTES) return data;
    lines = lines.slice(0, stray.index - 1) + lines.slice(stray.index);
  }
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
