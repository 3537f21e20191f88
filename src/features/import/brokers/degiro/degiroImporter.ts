import type { BrokerImporter, ImportedFile, ImportSheet } from "../../records";
import { createRowReader } from "../../toolbox/cells";
import { createCollector, type RowOutcome, refused } from "../../toolbox/collector";
import { EMPTY_CSV } from "../../toolbox/rowImporter";
import { isinNotice, nonEuroNotice } from "../../toolbox/securities";
import { accountColumns, isDegiroAccountHeader, parseDegiroAccountRow } from "./accountMovements";
import {
  isDegiroTransactionsHeader,
  parseDegiroTransactionRow,
  remapDegiroPositional,
  TRADE_COLUMNS,
} from "./trades";

const ACCOUNT_NOTICE =
  "Compte (Account.csv) : seuls les dividendes, dépôts/retraits et frais récurrents sont importés. Les counter-entries des trades sont ignorées (à parser depuis Transactions.csv pour les achats/ventes complets).";

interface Layout {
  csvKind: "transactions" | "account";
  notice: string;
  readRow: (row: ImportSheet["rows"][number]) => RowOutcome | null;
}

function layoutOf(sheet: ImportSheet): Layout | undefined {
  if (sheet.rows.length === 0) return undefined;
  if (isDegiroTransactionsHeader(sheet.columns)) {
    const read = createRowReader(sheet, TRADE_COLUMNS);
    const readRow: Layout["readRow"] = (row) => parseDegiroTransactionRow(read(row));
    return { csvKind: "transactions", notice: isinNotice("DEGIRO"), readRow };
  }
  if (!isDegiroAccountHeader(sheet.columns)) return undefined;
  const read = createRowReader(sheet, accountColumns(sheet));
  const readRow: Layout["readRow"] = (row) => parseDegiroAccountRow(read(row));
  return { csvKind: "account", notice: ACCOUNT_NOTICE, readRow };
}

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
    const layout = layoutOf(sheet);
    if (!layout) {
      collector.add(0, refused("CSV DEGIRO non reconnu (ni Transactions.csv ni Account.csv)."));
      return collector.finish(sheet.rows.length, { meta: { csvKind: "unknown" } });
    }
    const { csvKind, notice, readRow } = layout;
    const unconverted = new Set<string>();
    for (const [index, row] of sheet.rows.entries()) {
      const outcome = readRow(row);
      const entry = outcome && collector.add(index, outcome);
      if (entry?.type === "DIVIDEND") unconverted.add(entry.deviseInstrument);
    }
    return collector.finish(sheet.rows.length, {
      notices: [notice, nonEuroNotice("degiro", unconverted)],
      meta: { csvKind },
    });
  },
};
