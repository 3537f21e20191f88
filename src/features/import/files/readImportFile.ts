/*
 * Picks a reader by the file's extension, or by its type when the name has none, and returns the
 * sheets in one common shape. Each reader is loaded when its format comes up, so a CSV doesn't
 * fetch the spreadsheet or PDF code. An archive goes round twice: one table is taken out of it,
 * wrapped in a new File and given back to readImportFile.
 */
import type { ImportedFile } from "../records";

const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer());

/**
 * Consulted only when the name has no extension: a name ending in .csv wins over any type.
 */
const EXTENSIONS: Readonly<Record<string, string>> = {
  "text/csv": ".csv",
  "text/comma-separated-values": ".csv",
  "text/plain": ".csv",
  "application/vnd.ms-excel": ".xls",
  "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet": ".xlsx",
  "application/pdf": ".pdf",
  "application/zip": ".zip",
};

/** A phone shares a file under a bare title: then its type says what it is. */
function extensionOf({ name, type }: File): string | undefined {
  // A letter must follow the last dot, so that a date such as "12.2026" isn't taken for an
  // extension.
  return /\.[a-z][a-z0-9]*$/.exec(name.toLowerCase())?.[0] ?? EXTENSIONS[type];
}

/** Raises a text to show when the file can't be read. */
export async function readImportFile(file: File): Promise<ImportedFile> {
  const extension = extensionOf(file);
  if (extension === ".csv") {
    const { readCsvFile } = await import("./csv");
    return { fileFormat: "csv", sheets: [readCsvFile(await bytesOf(file))] };
  }
  if (extension === ".xlsx" || extension === ".xls") {
    const { readSpreadsheetFile } = await import("./spreadsheet");
    // Old .xls files are reported as "xlsx" too.
    return { fileFormat: "xlsx", sheets: await readSpreadsheetFile(await bytesOf(file)) };
  }
  if (extension === ".pdf") return readPdfTextFile(file);
  if (extension === ".zip") return readZipFile(file);
  throw new Error(
    `Format de fichier non reconnu : « ${file.name} ». Formats acceptés : .xlsx, .xls, .csv, .pdf, .zip.`,
  );
}

async function readZipFile(file: File): Promise<ImportedFile> {
  const { readZipEntries, tablesOf } = await import("./zip");
  // Tables come ordered by ending, .csv before .xlsx before .xls, so a CSV is read even if a
  // workbook precedes it in the archive.
  const [entry, ...others] = tablesOf(readZipEntries(await bytesOf(file)));
  if (!entry) {
    throw new Error(`L'archive « ${file.name} » ne contient aucun fichier .csv/.xlsx importable.`);
  }
  const nameOf = ({ name }: typeof entry) => name.slice(name.lastIndexOf("/") + 1);
  // The new File has no type, but its name ends in one of the table endings, so this second call
  // can't meet another archive.
  const read = await readImportFile(new File([entry.data() as BlobPart], nameOf(entry)));
  // Tables left unread are named, so that the caller can tell of them.
  return { ...read, besideIt: others.map(nameOf) };
}

async function readPdfTextFile(file: File): Promise<ImportedFile> {
  const { pdfToText } = await import("./pdfText");
  const { pages, coucheTexte } = await pdfToText(file);
  if (!coucheTexte) {
    throw new Error(
      `« ${file.name} » ne contient pas de texte : c'est un PDF scanné (une image). Utilisez l'import par analyse d'image, qui sait lire ce type de document.`,
    );
  }
  // A page has no columns yet: its raw lines go along for a later step to interpret.
  const sheets = pages.map((lines, index) => {
    return { name: `page-${index + 1}`, columns: [], rows: [], lines };
  });
  return { fileFormat: "pdf", sheets };
}
