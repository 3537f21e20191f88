import { startImportReader } from "../reader/startImportReader";

const TEXT_TYPES = ["text/plain", "text/csv", "text/tab-separated-values", "application/csv"];
const SPREADSHEET_TYPES = [
  "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet",
  "application/vnd.ms-excel",
  "application/vnd.oasis.opendocument.spreadsheet",
  "application/vnd.ms-excel.sheet.macroEnabled.12",
];

type NamedFile = Pick<File, "name" | "type">;

function isAiTextFile({ name, type }: NamedFile): boolean {
  return TEXT_TYPES.includes(type) || /\.(txt|csv|tsv)$/i.test(name);
}

function isAiSpreadsheetFile({ name, type }: NamedFile): boolean {
  return SPREADSHEET_TYPES.includes(type) || /\.(xlsx|xls|xlsm|ods)$/i.test(name);
}

export const isAiTextInput = (file: NamedFile) => isAiTextFile(file) || isAiSpreadsheetFile(file);

/** Read beside the page, which a workbook could keep busy for long. */
async function workbookText(file: File): Promise<string> {
  const reader = startImportReader();
  try {
    const { text } = await reader.readText(file);
    return text;
  } finally {
    reader.close();
  }
}

async function textOf(file: File): Promise<string> {
  // The platform often takes a ".csv" file for a spreadsheet.
  if (isAiTextFile(file)) {
    return file.text().catch(() => {
      throw new Error(`Lecture impossible : ${file.name}`);
    });
  }
  if (isAiSpreadsheetFile(file)) return workbookText(file);
  throw new Error(
    `Format non supporté : ${file.name}. Formats acceptés : TXT, CSV, TSV, Excel (.xlsx/.xls).`,
  );
}

/** What the files say, in one text. Among several, one that can't be read is left out. */
export async function extractPortfolioText(files: readonly File[]): Promise<string> {
  const [only, ...others] = files;
  if (only && others.length === 0) return textOf(only);
  const texts: string[] = [];
  for (const file of files) {
    try {
      texts.push(`--- Fichier: ${file.name} ---\n${await textOf(file)}`);
    } catch (error) {
      console.warn(`[extractPortfolioText] ${file.name} ignoré:`, error);
    }
  }
  return texts.join("\n\n");
}
