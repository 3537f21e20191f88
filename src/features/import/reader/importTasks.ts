import { readImportFile } from "../files/readImportFile";
import type { ImportedFile, ImportSheet, ParseOptions, ParseResult } from "../records";
import { detectImporter, runImport } from "../registry";
import { cellText } from "../toolbox/cells";
import { listSourceAccounts, parseSourceAccount, type SourceAccount } from "./sourceAccounts";

/** Whose the entries are is decided after the file was read. */
const NO_ACCOUNT = "__placeholder__";

/** What the screens show of a file before and beside its preview. */
export interface FileOverview {
  /** Nothing when no importer recognises the file. */
  importerId: string | undefined;
  /** Of the first sheet, as everything below. */
  columns: string[];
  /** The first value of each column that has one. */
  samples: ReadonlyMap<string, string>;
  rowCount: number;
  /** The accounts at the broker, as far as the file names them. */
  sources: SourceAccount[];
  /** The names of tables that stand in the file too, and aren't read. */
  unreadTables: string[];
}

interface ParseRequest extends ParseOptions {
  /** Of the file, only what concerns this account at the broker. */
  sourceId?: string | undefined;
}

function unreadTables(file: ImportedFile): string[] {
  const { sheets, besideIt = [] } = file;
  const read = detectImporter(file)?.sheetsRead?.(file) ?? [sheets[0]];
  const isTable = ({ columns, rows }: ImportSheet) => columns.length > 1 && rows.length > 0;
  const left = sheets.filter((sheet) => isTable(sheet) && !read.includes(sheet));
  return [...left.map(({ name }) => name), ...besideIt];
}

function overviewOf(file: ImportedFile): FileOverview {
  const { columns = [], rows = [] } = file.sheets[0] ?? {};
  const samples = new Map<string, string>();
  for (const column of columns) {
    const row = rows.find((cells) => cellText(cells.get(column)) !== undefined);
    const sample = cellText(row?.get(column));
    if (sample !== undefined) samples.set(column, sample);
  }
  const importerId = detectImporter(file)?.id;
  const sources = importerId ? listSourceAccounts(file) : [];
  return {
    importerId,
    columns,
    samples,
    rowCount: rows.length,
    sources,
    unreadTables: unreadTables(file),
  };
}

/** All that takes long with a large file. The file stays here: only results go to the page. */
export function createImportTasks() {
  let opened: ImportedFile = { sheets: [], fileFormat: "csv" };
  return {
    /** Raises a text to show when the file can't be read. */
    async open(file: File): Promise<FileOverview> {
      opened = await readImportFile(file);
      return overviewOf(opened);
    },

    async parse({ sourceId, ...options }: ParseRequest = {}): Promise<ParseResult> {
      const parse = (file: ImportedFile) => runImport(file, NO_ACCOUNT, options);
      return sourceId === undefined ? parse(opened) : parseSourceAccount(opened, sourceId, parse);
    },

    /** What a workbook says, for a reader who finds the meaning himself. */
    async readText(file: File): Promise<{ text: string }> {
      const { spreadsheetToCsvText } = await import("../files/spreadsheet");
      return { text: await spreadsheetToCsvText(new Uint8Array(await file.arrayBuffer())) };
    },
  };
}

export type ImportTasks = ReturnType<typeof createImportTasks>;
