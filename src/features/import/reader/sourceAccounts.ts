import { i18n } from "../../../i18n/i18n";
import type { Cell, ImportedFile, ImportMessage, ParseResult } from "../records";
import { brokerImporters } from "../registry";
import { cellText, hasWord } from "../toolbox/cells";
import { typesAndDates } from "../toolbox/collector";

/** In whatever file they stand: another importer may read an export that was cut down. */
const SOURCE_ACCOUNT_COLUMNS = brokerImporters.flatMap(({ accountColumns = [] }) => accountColumns);
const MAIN_ACCOUNTS = brokerImporters.flatMap(({ mainAccountId = [] }) => mainAccountId);

const NAME_COLUMNS = brokerImporters.flatMap(({ accountNameColumns = [] }) => accountNameColumns);

/** An account at the broker, as a file that covers several of them names it. */
export interface SourceAccount {
  id: string;
  name?: string;
  lignes: number;
  enveloppeDevinee: "pea" | "cto" | "av" | "per" | null;
}

function envelopeOf(id: string, name: string): SourceAccount["enveloppeDevinee"] {
  if (/pea$/i.test(id)) return "pea";
  if (MAIN_ACCOUNTS.includes(id)) return "cto";
  // Contracts have names, and are a pension plan or a life insurance.
  return name === "" ? null : hasWord(name, ["per", "perin"]) ? "per" : "av";
}

function firstText(row: ReadonlyMap<string, Cell>, columns: readonly string[]): string {
  for (const column of columns) {
    const text = cellText(row.get(column));
    if (text) return text;
  }
  return "";
}

export const sourceAccountIdOf = (row: ReadonlyMap<string, Cell>) =>
  firstText(row, SOURCE_ACCOUNT_COLUMNS);

export function listSourceAccounts({ sheets }: ImportedFile): SourceAccount[] {
  const counts = new Map<string, number>();
  const names = new Map<string, string>();
  for (const row of sheets.flatMap((sheet) => sheet.rows)) {
    const id = sourceAccountIdOf(row);
    if (!id) continue;
    counts.set(id, (counts.get(id) ?? 0) + 1);
    if (!names.has(id)) names.set(id, firstText(row, NAME_COLUMNS));
  }
  return [...counts]
    .map(([id, lignes]) => {
      const name = names.get(id) ?? "";
      return { id, lignes, enveloppeDevinee: envelopeOf(id, name), ...(name && { name }) };
    })
    .sort((a, b) => b.lignes - a.lignes || a.id.localeCompare(b.id));
}

/** Rows that name no account stay: the others may refer to them. */
export function filterFileBySourceAccount(file: ImportedFile, sourceId: string): ImportedFile {
  const sheets = file.sheets.map((sheet) => {
    const rows = sheet.rows.filter((row) => ["", sourceId].includes(sourceAccountIdOf(row)));
    return { ...sheet, rows };
  });
  return { ...file, sheets };
}

/** In a file of several accounts, an operation that names none must not reach any of them. */
export function refuseRowsWithoutAccount(file: ImportedFile, result: ParseResult): ParseResult {
  const rows = file.sheets[0]?.rows ?? [];
  const belongs = result.entryRows.map((index) => {
    const row = rows[index];
    return row !== undefined && sourceAccountIdOf(row) !== "";
  });
  if (belongs.every(Boolean)) return result;
  const reason = i18n.t("brokerImport.lineWithoutAccount");
  const refused = result.entryRows.filter((_, index) => !belongs[index]);
  const transactions = result.transactions.filter((_, index) => belongs[index]);
  return {
    ...result,
    transactions,
    summary: { ...result.summary, parsed: transactions.length, ...typesAndDates(transactions) },
    entryRows: result.entryRows.filter((_, index) => belongs[index]),
    errors: [...result.errors, ...refused.map((row) => ({ row, reason }))],
  };
}

/** Messages name the rows as the whole file counts them: the user looks them up there. */
export function parseSourceAccount(
  file: ImportedFile,
  sourceId: string,
  parse: (part: ImportedFile) => ParseResult,
): ParseResult {
  const part = filterFileBySourceAccount(file, sourceId);
  const result = refuseRowsWithoutAccount(part, parse(part));
  const places = new Map(file.sheets[0]?.rows.map((row, place) => [row, place]));
  const placed = (messages: readonly ImportMessage[]) =>
    messages.map((message) => {
      const row = message.row > 0 ? part.sheets[0]?.rows[message.row] : undefined;
      return row ? { ...message, row: places.get(row) ?? message.row } : message;
    });
  return { ...result, warnings: placed(result.warnings), errors: placed(result.errors) };
}
