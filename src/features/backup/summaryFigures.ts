/*
 * Turns a backup's counts and amounts into labelled, formatted rows in a fixed order. Each name is
 * first paired with its text or with false; the false ones are then dropped and the others get
 * their translated label.
 */
import { formatCurrency, formatNumber } from "../../core/format/numbers";
import { i18n } from "../../i18n/i18n";
import type { BackupSummary } from "./backupSummary";

interface SummaryFigure {
  name: "positions" | "comptes" | "liquidites" | "biens" | "credits" | "transactions";
  label: string;
  value: string;
}

/** What the user recognises his data by. What he may well not have is named only where there is some. */
export function summaryFigures(summary: BackupSummary): SummaryFigure[] {
  const { positions, comptes, liquidites, biens, credits, transactions } = summary;
  // The first three rows stay even at zero. With biens at 0 the comparison gives false instead of
  // a text, and the row is left out.
  const figures: [SummaryFigure["name"], string | false][] = [
    ["positions", formatNumber(positions, 0)],
    ["comptes", formatNumber(comptes, 0)],
    ["liquidites", formatCurrency(liquidites, "EUR", 0)],
    ["biens", biens > 0 && formatNumber(biens, 0)],
    ["credits", credits > 0 && formatNumber(credits, 0)],
    ["transactions", transactions > 0 && formatNumber(transactions, 0)],
  ];
  return figures.flatMap(([name, value]) =>
    value === false
      ? []
      : [{ name, label: i18n.t(`parametres.importDialog.stats.${name}`), value }],
  );
}
