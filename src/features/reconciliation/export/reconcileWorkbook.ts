/*
 * Builds and saves the workbook of one account's year. `exportReconcileXlsx` collects the
 * translated texts, has the summary and the month sheets laid out as rows, and passes them on with
 * a file name. The months arrive as one flat list for all accounts, so each is looked up by
 * account and "YYYY-MM". One that isn't found still gets its summary row, with empty amounts, and
 * a sheet with only its header. Amounts are rounded to the cent on the way, and the records
 * themselves are left unchanged.
 */
import type { SaveFileResult } from "../../../core/files/saveFile";
import { type Sheet, saveWorkbook } from "../../../core/files/workbook";
import { monthLabel } from "../../../core/format/calendar";
import { formatDateAs } from "../../../core/format/dates";
import { getFormatLocale } from "../../../core/format/locale";
import { capitalized, withoutAccents } from "../../../core/format/text";
import type { WealthItem } from "../../../core/wealth/records";
import { i18n } from "../../../i18n/i18n";
import { bankGap, closingBalance, round2 } from "../balances";
import { sortEntriesByDate } from "../entries";
import { findMonthSheet } from "../ledger";
import type { EntrySource, ReconciliationEntry, ReconciliationMonth } from "../records";

/**
 * `as const` keeps the literal keys, from which the type below is derived. Each key needs a text
 * under `reconcile.export`.
 */
const LABELS = [
  "sheetSummary",
  "colMonth",
  "colOpening",
  "colEntriesTotal",
  "colClosing",
  "colRealBalance",
  "colEcart",
  "colDate",
  "colLabel",
  "colType",
  "colAmount",
  "colPointed",
  "typeManual",
  "typeTemplate",
  "typeLoan",
  "yes",
  "no",
] as const;

/** The texts of the workbook. */
type ReconcileExportLabels = Record<(typeof LABELS)[number], string>;

/**
 * Looks the texts up when called rather than when the module loads, so an export uses the language
 * active at that moment.
 */
function reconcileExportLabels(): ReconcileExportLabels {
  const texts = LABELS.map((label) => [label, i18n.t(`reconcile.export.${label}`)]);
  return Object.fromEntries(texts);
}

/** A month of the summary; all but its name is null when it was never opened. */
interface ReconcileSummaryRow {
  month: string;
  monthLabel: string;
  openingBalance: number | null;
  entriesTotal: number | null;
  closing: number | null;
  realBankBalance: number | null;
  /** All entries count here, while the page compares the bank with the pointed ones. */
  ecart: number | null;
}

/**
 * The padding makes these match the `month` of a record: 2024 gives "2024-01" to "2024-12".
 */
const monthsOfYear = (year: number) =>
  Array.from({ length: 12 }, (_, index) => `${year}-${String(index + 1).padStart(2, "0")}`);

/**
 * Null stays null, so an unknown balance leaves an empty cell instead of claiming 0.
 */
const cents = (amount: number | null) => (amount === null ? null : round2(amount));

/** The years in which an account has months, the earliest first. */
export function yearsWithSheets(
  months: readonly ReconciliationMonth[],
  accountId: string,
): number[] {
  const years = months
    .filter((record) => record.accountId === accountId)
    .map(({ month }) => Number(month.slice(0, 4)));
  // The set merges the months of one year, and the comparison sorts by number. `ExportButton`
  // relies on this order when it shows the latest year first.
  return [...new Set(years)].sort((a, b) => a - b);
}

function reconcileYearSummaryRows(
  months: readonly ReconciliationMonth[],
  accountId: string,
  year: number,
  locale = getFormatLocale(),
): ReconcileSummaryRow[] {
  return monthsOfYear(year).map((month) => {
    const record = findMonthSheet(months, accountId, month);
    // Null stands for a missing month only; a closing balance of 0 is a real figure, hence the
    // explicit null check below. The total of the entries is taken back from it: 134.4 less an
    // opening of 100 gives 34.4, rounded because the subtraction leaves a floating point
    // remainder.
    const closing = record ? closingBalance(record) : null;
    return {
      month,
      monthLabel: capitalized(monthLabel(month, locale)),
      openingBalance: cents(record?.openingBalance ?? null),
      entriesTotal: record && closing !== null ? round2(closing - record.openingBalance) : null,
      closing: cents(closing),
      realBankBalance: cents(record?.realBankBalance ?? null),
      ecart: cents(record ? bankGap(record) : null),
    };
  });
}

/** The month's entries in the order of its sheet. */
function monthRows(
  months: readonly ReconciliationMonth[],
  accountId: string,
  month: string,
): Pick<ReconciliationEntry, "label" | "source" | "amount" | "pointed" | "date">[] {
  const entries = findMonthSheet(months, accountId, month)?.entries ?? [];
  // An entry without a date gets an empty text, which leaves its date cell blank.
  return sortEntriesByDate(entries).map(({ date = "", label, source, amount, pointed }) => ({
    date,
    label,
    source,
    amount: round2(amount),
    pointed,
  }));
}

/**
 * Manual is the fallback, so a source added later would be labelled as manual until it has its own
 * case here.
 */
function entryTypeLabel(source: EntrySource, labels: ReconcileExportLabels): string {
  if (source === "template") return labels.typeTemplate;
  return source === "loan" ? labels.typeLoan : labels.typeManual;
}

/** Of the month alone: the workbook holds one year. */
const monthSheetTitle = (month: string) =>
  capitalized(formatDateAs(`${month}-01`, { month: "long" }));

/** As spreadsheets take it: without their own marks, and not too long. */
function reconcileSheetName(title: string): string {
  // Excel refuses these characters in a sheet name. Each becomes a space, so "A/B" turns into "A
  // B".
  const name = title.replace(/[\\/?*[\]:]/g, " ").trim();
  // Excel allows at most 31 characters and no empty name, so a title made up only of forbidden
  // marks gets the fallback.
  return name.slice(0, 31) || "Feuille";
}

/** A summary of the year, then a sheet for each month. */
function reconcileSheets(
  months: readonly ReconciliationMonth[],
  accountId: string,
  year: number,
  labels: ReconcileExportLabels,
): Sheet[] {
  // The summary must stay in front of the months, in the order that the test expects.
  const summary = reconcileYearSummaryRows(months, accountId, year);
  return [
    {
      name: reconcileSheetName(labels.sheetSummary),
      rows: [
        [
          labels.colMonth,
          labels.colOpening,
          labels.colEntriesTotal,
          labels.colClosing,
          labels.colRealBalance,
          labels.colEcart,
        ],
        ...summary.map((row) => [
          row.monthLabel,
          row.openingBalance,
          row.entriesTotal,
          row.closing,
          row.realBankBalance,
          row.ecart,
        ]),
      ],
      widths: [16, 14, 16, 14, 16, 12],
    },
    ...monthsOfYear(year).map((month) => ({
      name: reconcileSheetName(monthSheetTitle(month)),
      rows: [
        [labels.colDate, labels.colLabel, labels.colType, labels.colAmount, labels.colPointed],
        ...monthRows(months, accountId, month).map((entry) => [
          entry.date ?? "",
          entry.label,
          entryTypeLabel(entry.source, labels),
          entry.amount,
          entry.pointed ? labels.yes : labels.no,
        ]),
      ],
      widths: [12, 30, 18, 12, 8],
    })),
  ];
}

/** Hands the account's year to the user. */
export async function exportReconcileXlsx(
  item: Pick<WealthItem, "id" | "label">,
  months: readonly ReconciliationMonth[],
  year: number,
  labels = reconcileExportLabels(),
): Promise<SaveFileResult> {
  // Errors aren't caught here; they reach the caller, and `ExportButton` turns them into an alert.
  const sheets = reconcileSheets(months, item.id, year, labels);
  return saveWorkbook(sheets, reconcileExportFileName(item, year));
}

export function reconcileExportFileName(
  { label }: Pick<WealthItem, "label">,
  year: number,
): string {
  // Accents go first, or "é" would become an underscore instead of "e". Each run of other
  // characters then shrinks to one underscore, so removing a single one at either end is enough:
  // "Livret d'épargne" gives "Livret_d_epargne".
  const account = withoutAccents(label)
    .replace(/[^A-Za-z0-9]+/g, "_")
    .replace(/^_|_$/g, "")
    .slice(0, 40);
  // A label without letters or digits, such as ":::", leaves nothing and takes the fallback name.
  return `pointage_${account || "compte"}_${year}.xlsx`;
}
