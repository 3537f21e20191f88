import type { Account } from "../../../core/accounts/records";
import { exportPortfolioCsv } from "../../../core/files/portfolioCsv";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { inLineCurrency, type ValuedPosition } from "../../../core/valuation/valuation";
import { exportPositionsPdf, exportPositionsXlsx } from "../../positions/exportPositions";

export type ExportKind = "csv" | "excel" | "pdf";

export async function exportAccountLines(
  kind: ExportKind,
  shownLines: readonly ValuedPosition[],
  account: Account,
): Promise<void> {
  const { fxRates } = portfolioStore.getState();
  const lines = shownLines.map((line) => inLineCurrency(line, fxRates));
  const name = `${account.label.toLowerCase().replace(/\s+/g, "-")}-portfolio`;
  switch (kind) {
    case "csv":
      await exportPortfolioCsv(lines, `${name}.csv`);
      return;
    case "excel":
      await exportPositionsXlsx(lines, `${name}.xlsx`);
      return;
    case "pdf":
      await exportPositionsPdf(lines, `${name}.pdf`, account.label);
  }
}
