/*
 * Saves the lines it is given as a CSV, Excel or PDF file and returns the result of the chosen
 * exporter. It exports what the caller passes, in that order, and if an exporter rejects, the
 * rejection reaches the caller.
 */
import type { Account } from "../../../core/accounts/records";
import { exportPortfolioCsv } from "../../../core/files/portfolioCsv";
import type { SaveFileResult } from "../../../core/files/saveFile";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { inLineCurrency, type ValuedPosition } from "../../../core/valuation/valuation";
import { exportPositionsPdf, exportPositionsXlsx } from "../../positions/exportPositions";

export type ExportKind = "csv" | "excel" | "pdf";

export async function exportAccountLines(
  kind: ExportKind,
  shownLines: readonly ValuedPosition[],
  account: Account,
): Promise<SaveFileResult> {
  // Read at the moment of the call, so one set of rates serves every line of the file.
  const { fxRates } = portfolioStore.getState();
  const lines = shownLines.map((line) => inLineCurrency(line, fxRates));
  // Each run of spaces becomes one hyphen: "My  Main Account" gives my-main-account-portfolio. The
  // PDF also receives the label as it was typed.
  const name = `${account.label.toLowerCase().replace(/\s+/g, "-")}-portfolio`;
  switch (kind) {
    case "csv":
      return exportPortfolioCsv(lines, `${name}.csv`);
    case "excel":
      return exportPositionsXlsx(lines, `${name}.xlsx`);
    case "pdf":
      return exportPositionsPdf(lines, `${name}.pdf`, account.label);
  }
}
