import { i18n } from "../../../../i18n/i18n";
import type { BrokerImporter, ImportedFile } from "../../records";
import { createCollector, refused } from "../../toolbox/collector";
import { foreignCurrencies, isinNotice } from "../../toolbox/securities";
import { parseIbkrStatement } from "./statement";

const matrixOf = ({ fileFormat, sheets: [sheet] }: ImportedFile) =>
  fileFormat === "csv" ? (sheet?.matrix ?? []) : [];

/** The third field of its first line is in the customer's language. */
const isStatement = ([section = "", kind = "", name = ""]: readonly string[]) =>
  section.trim() === "Statement" && kind.trim() === "Header" && name.trim() !== "";

const isInEnglish = ([, , name = ""]: readonly string[]) => name.trim() === "Field Name";

export const ibkrImporter: BrokerImporter = {
  id: "ibkr",
  displayName: "Interactive Brokers",
  detect: (file) => matrixOf(file).some(isStatement),
  parse: (file, accountId) => {
    const { id: importerId, displayName } = ibkrImporter;
    const collector = createCollector({ importerId, displayName, accountId });
    const matrix = matrixOf(file);
    const header = matrix.find(isStatement);
    if (header && !isInEnglish(header)) {
      collector.add(0, refused(i18n.t("brokerImport.ibkr.notEnglish")));
      return collector.finish(matrix.length);
    }
    const { totalRows, accountIdCandidates } = parseIbkrStatement(matrix, collector);
    const result = collector.finish(totalRows, {
      notices: [collector.hasIsinTickers() && isinNotice(displayName)],
      accountIdCandidates,
    });
    const currencies = result.transactions.map(({ amountsIn = "EUR" }) => amountsIn);
    return { ...result, meta: { nonEurCurrencies: foreignCurrencies(currencies) } };
  },
};
