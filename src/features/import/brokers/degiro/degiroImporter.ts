import { i18n } from "../../../../i18n/i18n";
import type { BrokerImporter, ImportedFile } from "../../records";
import { createCollector, refused } from "../../toolbox/collector";
import { EMPTY_CSV } from "../../toolbox/rowImporter";
import { isinNotice } from "../../toolbox/securities";
import { collectDegiroMovements, isDegiroAccountHeader } from "./accountMovements";
import { collectDegiroTrades, isDegiroTransactionsHeader, remapDegiroPositional } from "./trades";

export const degiroImporter: BrokerImporter = {
  id: "degiro",
  displayName: "DEGIRO",
  detect: ({ sheets: [sheet] }: ImportedFile) =>
    sheet !== undefined &&
    (isDegiroTransactionsHeader(sheet.columns) ||
      isDegiroAccountHeader(sheet.columns) ||
      remapDegiroPositional(sheet) !== null),
  parse: ({ sheets: [given] }, accountId) => {
    const collector = createCollector({ importerId: "degiro", displayName: "DEGIRO", accountId });
    if (!given) {
      collector.add(0, refused(EMPTY_CSV));
      return collector.finish(0);
    }
    const sheet = remapDegiroPositional(given) ?? given;
    const { length: totalRows } = sheet.rows;
    if (totalRows > 0 && isDegiroTransactionsHeader(sheet.columns)) {
      collectDegiroTrades(sheet, collector);
      const notices = [isinNotice("DEGIRO")];
      return collector.finish(totalRows, { notices, meta: { csvKind: "transactions" } });
    }
    if (totalRows > 0 && isDegiroAccountHeader(sheet.columns)) {
      collectDegiroMovements(sheet, collector);
      const notices = [i18n.t("brokerImport.degiro.accountNotice")];
      return collector.finish(totalRows, { notices, meta: { csvKind: "account" } });
    }
    collector.add(0, refused(i18n.t("brokerImport.degiro.unknownFile")));
    return collector.finish(totalRows, { meta: { csvKind: "unknown" } });
  },
};
