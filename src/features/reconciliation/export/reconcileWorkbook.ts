import type { Sheet } from "../../../core/files/workbook";
import { monthLabel } from "../../../core/format/calendar";
import { formatDateAs } from "../../../core/format/dates";
import { getFormatLocale } from "../../../core/format/locale";
import { capitalized, withoutAccents } from "../../../core/format/text";
import type { WealthItem } from "../../../core/wealth/records";
import { i18n } from "../../../i18n/i18n";
import { bankGap, closingBalance, round2 } from "../balances";
import { sortEntriesByDate } from "../entries";
import { findMonth } from "../ledger";
import type { EntrySource, ReconciliationMonth } from "../records";

const t = (key: string) => i18n.t(`reconcile.export.${key}`);

const TYPE_LABELS: Record<EntrySource, string> = {
  manual: "typeManual",
  template: "typeTemplate",
  loan: "typeLoan",
};

const NUMBERS_OF_MONTHS = Array.from({ length: 12 }, (_, index) => index + 1);

/** The years in which an account has months, the earliest first. */
export function yearsWithSheets(
  months: readonly ReconciliationMonth[],
  accountId: string,
): number[] {
  const years = months
    .filter((record) => record.accountId === accountId)
    .map(({ month }) => Number(month.slice(0, 4)));
  return [...new Set(years)].sort((a, b) => a - b);
}

/** All entries count here, while the page compares the bank with the pointed ones. */
function summaryCells(record: ReconciliationMonth | undefined): (number | null)[] {
  if (!record) return [];
  const closing = closingBalance(record);
  const gap = bankGap(record);
  return [
    record.openingBalance,
    round2(closing - record.openingBalance),
    round2(closing),
    record.realBankBalance && round2(record.realBankBalance),
    gap && round2(gap),
  ];
}

function entryRows(record: ReconciliationMonth | undefined) {
  return sortEntriesByDate(record?.entries ?? []).map(
    ({ date, label, source, amount, pointed }) => [
      date ?? "",
      label,
      t(TYPE_LABELS[source] ?? TYPE_LABELS.manual),
      round2(amount),
      t(pointed ? "yes" : "no"),
    ],
  );
}

/** A summary of the year, then a sheet for each month. */
export function reconcileSheets(
  months: readonly ReconciliationMonth[],
  accountId: string,
  year: number,
): Sheet[] {
  const titles = (...keys: string[]) => keys.map(t);
  const ofYear = NUMBERS_OF_MONTHS.map((number) => {
    const month = `${year}-${String(number).padStart(2, "0")}`;
    return { month, record: findMonth(months, accountId, month) };
  });
  const summary: Sheet = {
    name: t("sheetSummary"),
    rows: [
      titles(
        "colMonth",
        "colOpening",
        "colEntriesTotal",
        "colClosing",
        "colRealBalance",
        "colEcart",
      ),
      ...ofYear.map(({ month, record }) => [
        capitalized(monthLabel(month, getFormatLocale())),
        ...summaryCells(record),
      ]),
    ],
    widths: [16, 14, 16, 14, 16, 12],
  };
  const details = ofYear.map(({ month, record }) => ({
    name: capitalized(formatDateAs(`${month}-01`, { month: "long" })),
    rows: [
      titles("colDate", "colLabel", "colType", "colAmount", "colPointed"),
      ...entryRows(record),
    ],
    widths: [12, 30, 18, 12, 8],
  }));
  return [summary, ...details];
}

export function reconcileExportFileName(
  { label }: Pick<WealthItem, "label">,
  year: number,
): string {
  const account = withoutAccents(label)
    .replace(/[^A-Za-z0-9]+/g, "_")
    .replace(/^_|_$/g, "")
    .slice(0, 40);
  return `pointage_${account || "compte"}_${year}.xlsx`;
}
