/*
 * Recognises a DEGIRO file by its first sheet and hands it to the reader of trades or of account
 * movements. Detection and parsing both try the layouts by position, since a header in another
 * language has none of the English names.
 */
import { i18n } from "../../../../i18n/i18n";
import type { BrokerImporter, ImportedFile } from "../../records";
import { refused } from "../../toolbox/collector";
import { parseTable } from "../../toolbox/parseTable";
import { isinNotice } from "../../toolbox/securities";
import { collectDegiroMovements, isDegiroAccountHeader } from "./accountMovements";
import { collectDegiroTrades, isDegiroTransactionsHeader, remapDegiroPositional } from "./trades";

export const degiroImporter: BrokerImporter = {
  id: "degiro",
  displayName: "DEGIRO",
  isNewestFirst: true,
  detect: ({ sheets: [sheet] }: ImportedFile) =>
    sheet !== undefined &&
    (isDegiroTransactionsHeader(sheet.columns) ||
      isDegiroAccountHeader(sheet.columns) ||
      remapDegiroPositional(sheet) !== null),
  parse: (file, accountId) =>
    parseTable(degiroImporter, file, accountId, (given, collector) => {
      // The renaming has to come before the header checks below, which would turn down a French
      // file of trades.
      const sheet = remapDegiroPositional(given) ?? given;
      const hasRows = sheet.rows.length > 0;
      if (hasRows && isDegiroTransactionsHeader(sheet.columns)) {
        collectDegiroTrades(sheet, collector);
        return { notices: [isinNotice("DEGIRO")], meta: { csvKind: "transactions" } };
      }
      if (hasRows && isDegiroAccountHeader(sheet.columns)) {
        collectDegiroMovements(sheet, collector);
        const notices = [i18n.t("brokerImport.degiro.accountNotice")];
        return { notices, meta: { csvKind: "account" } };
      }
      // A sheet without rows ends here too, even when its header is known.
      collector.add(0, refused(i18n.t("brokerImport.degiro.unknownFile")));
      return { meta: { csvKind: "unknown" } };
    }),
};
