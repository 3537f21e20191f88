import { readImportFile } from "../files/readImportFile";
import type { ImportedFile, ParseOptions, ParseResult } from "../records";
import { detectImporter, runImport } from "../registry";
import { cellText } from "../toolbox/cells";

/** What the screens show of a file before and beside its preview. */
export interface FileOverview {
  /** Nothing when no importer recognises the file. */
  importerId: string | undefined;
  /** Of the first sheet, as everything below. */
  columns: string[];
  /** The first value of each column that has one. */
  samples: ReadonlyMap<string, string>;
  rowCount: number;
}

function overviewOf(file: ImportedFile): FileOverview {
  const { columns = [], rows = [] } = file.sheets[0] ?? {};
  const samples = new Map<string, string>();
  for (const column of columns) {
    const row = rows.find((cells) => cellText(cells.get(column)) !== undefined);
    const sample = cellText(row?.get(column));
    if (sample !== undefined) samples.set(column, sample);
  }
  return { importerId: detectImporter(file)?.id, columns, samples, rowCount: rows.length };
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

    async parse(accountId: string, options?: ParseOptions): Promise<ParseResult> {
      return runImport(opened, accountId, options);
    },
  };
}

export type ImportTasks = ReturnType<typeof createImportTasks>;
