import { csvHeader, csvLine } from "../format/csv";
import { priceToFixed, withoutBinaryTail } from "../format/numbers";
import { symbolOrIsin } from "../valuation/shownTicker";
import {
  gainOfLine,
  gainPercentOfLine,
  knownFigure,
  type ValuedPosition,
} from "../valuation/valuation";
import { type SaveFileResult, saveFile } from "./saveFile";

const HEADERS = [
  "Ticker",
  "Nom",
  "Bourse",
  "Quantité",
  "Prix Revient",
  "Cours Actuel",
  "Devise",
  "Valeur",
  "Valeur EUR",
  "+/- €",
  "+/- %",
  "Stop Loss",
  "Secteur",
  "Type",
];

const BYTE_ORDER_MARK = "\uFEFF";

const priceCell = (price: number | null) => (price === null ? "" : priceToFixed(price, 4));

export function portfolioCsv(positions: readonly ValuedPosition[]): string {
  const rows = positions.map((position) => [
    symbolOrIsin(position) ?? "",
    position.nom,
    position.bourse ?? "",
    String(withoutBinaryTail(position.quantite)),
    priceCell(knownFigure(position, "prixRevient")),
    priceCell(knownFigure(position, "coursActuel")),
    position.devise,
    knownFigure(position, "valeurTotale")?.toFixed(2) ?? "",
    knownFigure(position, "valeurTotaleEUR")?.toFixed(2) ?? "",
    gainOfLine(position)?.toFixed(2) ?? "",
    gainPercentOfLine(position)?.toFixed(2) ?? "",
    priceCell(position.stopLoss),
    position.secteur ?? "",
    position.type,
  ]);
  return BYTE_ORDER_MARK + [csvHeader(HEADERS), ...rows.map((cells) => csvLine(cells))].join("\n");
}

export function exportPortfolioCsv(
  positions: readonly ValuedPosition[],
  filename = "portfolio.csv",
): Promise<SaveFileResult> {
  return saveFile(portfolioCsv(positions), filename, { mimeType: "text/csv;charset=utf-8" });
}
