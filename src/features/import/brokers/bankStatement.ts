/*
 * Recognises a CSV export of a current account by its column names and answers with an error that
 * names the bank, instead of any entries. Detection and parsing share one lookup, so the bank in
 * the message is the one whose columns matched.
 */
import { i18n } from "../../../i18n/i18n";
import type { BrokerImporter, ImportedFile } from "../records";
import { columnKey } from "../toolbox/cells";
import { createCollector } from "../toolbox/collector";

/**
 * Each inner list holds the accepted spellings of one column. A bank matches when every column is
 * found in one of its spellings; order and further columns don't matter.
 */
const BANKS = [
  {
    bank: "Boursorama / BoursoBank",
    columns: [["dateop"], ["dateval"], ["label"], ["amount"], ["accountbalance"]],
  },
  {
    bank: "Fortuneo",
    columns: [["date opération"], ["date valeur"], ["libellé", "libelle"], ["débit"], ["crédit"]],
  },
];

/**
 * Undefined means "not a known statement": another file format, no sheet, or a column missing.
 * With two matches the earlier bank in the list would win.
 */
function bankOf({ fileFormat, sheets: [sheet] }: ImportedFile): string | undefined {
  if (fileFormat !== "csv" || !sheet) return undefined;
  const names = sheet.columns.map(columnKey);
  return BANKS.find(({ columns }) =>
    columns.every((spellings) => spellings.some((name) => names.includes(name))),
  )?.bank;
}

/** Card payments and transfers hold no securities: they must not reach the generic importer. */
export const bankStatementImporter: BrokerImporter = {
  id: "bankStatement",
  displayName: "Relevé bancaire (non supporté)",
  displayNameKey: "brokerImport.bankStatement.displayName",
  hasNoSecurities: true,
  detect: (file) => bankOf(file) !== undefined,
  parse: (file, accountId) => {
    const { id: importerId, displayName } = bankStatementImporter;
    const collector = createCollector({ importerId, displayName, accountId });
    // The fallback serves a caller that parses without a match from detection, as the message
    // needs some name.
    const bank = bankOf(file) ?? "Fortuneo";
    collector.add(0, { error: i18n.t("brokerImport.bankStatement.notSupported", { bank }) });
    // The real number of rows is reported although none was read; a file without a sheet counts as
    // 0.
    return collector.finish(file.sheets[0]?.rows.length ?? 0, { meta: { bank } });
  },
};
