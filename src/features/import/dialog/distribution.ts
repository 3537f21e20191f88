import type { Account } from "../../../core/accounts/records";
import { isPeaTypeAccount } from "../../../core/accounts/rules";
import type { PeaEligibilitySummary } from "../../../core/reference/peaEligibility";
import { i18n } from "../../../i18n/i18n";
import type { Cell, ImportedFile, ParseResult } from "../records";
import { cellText } from "../toolbox/cells";

const SOURCE_ACCOUNT_COLUMNS = ["Compte ID", "ID client"];
export const NOT_IMPORTED = "__ne_pas_importer__";
const TEXTS = "txDialogs.importBroker.repartition";

/** An account at the broker, as a file that covers several of them names it. */
export interface SourceAccount {
  id: string;
  lignes: number;
  enveloppeDevinee: "pea" | null;
}

/** Where each source account goes: "" for nothing chosen yet, `NOT_IMPORTED`, or an account's id. */
export type Distribution = ReadonlyMap<string, string>;

export function sourceAccountIdOf(row: ReadonlyMap<string, Cell>): string {
  for (const column of SOURCE_ACCOUNT_COLUMNS) {
    const id = cellText(row.get(column));
    if (id) return id;
  }
  return "";
}

export function listSourceAccounts({ sheets }: ImportedFile): SourceAccount[] {
  const counts = new Map<string, number>();
  for (const row of sheets.flatMap((sheet) => sheet.rows)) {
    const id = sourceAccountIdOf(row);
    if (id) counts.set(id, (counts.get(id) ?? 0) + 1);
  }
  return [...counts]
    .map(([id, lignes]) => {
      return { id, lignes, enveloppeDevinee: /pea$/i.test(id) ? ("pea" as const) : null };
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
  const reason = i18n.t(`${TEXTS}.lineWithoutAccount`);
  const refused = result.entryRows.filter((_, index) => !belongs[index]);
  return {
    ...result,
    transactions: result.transactions.filter((_, index) => belongs[index]),
    entryRows: result.entryRows.filter((_, index) => belongs[index]),
    errors: [...result.errors, ...refused.map((row) => ({ row, reason }))],
  };
}

export function initialDistribution(
  sources: readonly SourceAccount[],
  accounts: readonly Account[],
): Distribution {
  const free = accounts.filter(({ type, archivedAt }) => !archivedAt && isPeaTypeAccount({ type }));
  return new Map(
    sources.map(({ id, enveloppeDevinee }) => {
      const account = enveloppeDevinee === "pea" ? free.shift() : undefined;
      return [id, account?.id ?? ""];
    }),
  );
}

export function isEnvelopeMismatch(source: SourceAccount, account: Account | undefined): boolean {
  return account !== undefined && source.enveloppeDevinee === "pea" && !isPeaTypeAccount(account);
}

/** Why the source can't go to the account chosen for it, or nothing. */
export function validateDistributionRow(
  source: SourceAccount,
  account: Account | undefined,
  eligibility: PeaEligibilitySummary | undefined,
): string | undefined {
  if (!account) return undefined;
  if (isEnvelopeMismatch(source, account)) return i18n.t(`${TEXTS}.refusEnveloppe`);
  const isRefused = eligibility && eligibility.totalTrades > 0 && eligibility.allIneligible;
  return isPeaTypeAccount(account) && isRefused ? i18n.t(`${TEXTS}.refusEligibilite`) : undefined;
}

/** Each source is decided on, some are imported, and no account gets two of them. */
export function isDistributionComplete(distribution: Distribution): boolean {
  const destinations = [...distribution.values()];
  const accounts = destinations.filter((id) => id !== NOT_IMPORTED);
  return (
    accounts.length > 0 && !accounts.includes("") && new Set(accounts).size === accounts.length
  );
}
