/*
 * Writes valued positions to a spreadsheet or a PDF, both driven by the same list of columns. The
 * spreadsheet gets plain values that can be calculated with, and blank cells for unknown figures.
 * The PDF gets formatted text, with a dash where a figure is unknown. Both end in a file being
 * saved, whose result goes back to the caller.
 */
import { drawOnEveryPage, FIGURE, printable, startPdf } from "../../core/files/pdf";
import { type SaveFileResult, saveFile } from "../../core/files/saveFile";
import { saveWorkbook } from "../../core/files/workbook";
import { formatDateAs } from "../../core/format/dates";
import { formatShortNumber, priceToFixed, withoutBinaryTail } from "../../core/format/numbers";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { stripLeadingEmoji } from "../../core/reference/sectors";
import { symbolOrIsin } from "../../core/valuation/shownTicker";
import {
  gainOfLine,
  gainPercentOfLine,
  knownFigure,
  type ValuedPosition,
} from "../../core/valuation/valuation";
import { i18n } from "../../i18n/i18n";
import { sectorOfLine } from "./SectorPill";

/**
 * Null becomes an empty cell, while zero stays a number. Number() turns the fixed text back into a
 * figure, so 3.14159 with two decimals is stored as 3.14 and not as text.
 */
const round = (value: number | null, decimals: number) =>
  value === null ? "" : Number(value.toFixed(decimals));

const roundPrice = (price: number | null) => (price === null ? "" : Number(priceToFixed(price, 4)));

/**
 * One column of both exports. A change to the list of columns changes the sheet and the PDF
 * together.
 */
interface Column {
  header: string;
  /** In characters. */
  width: number;
  /**
   * For the spreadsheet: numbers stay numbers.
   */
  value: (line: ValuedPosition) => string | number;
  pdfHeader: string;
  pdfValue: (line: ValuedPosition) => string;
  /**
   * Only the PDF reads this, to align the heading and the cells to the right.
   */
  isNumber?: true;
}

/**
 * Zero is a known figure and prints as 0.00. Only null and undefined give the dash.
 */
const twoDecimals = (read: (line: ValuedPosition) => number | null | undefined) => {
  return (line: ValuedPosition) => {
    const value = read(line);
    return value === null || value === undefined ? "—" : value.toFixed(2);
  };
};

const priceText = (read: (line: ValuedPosition) => number | null) => (line: ValuedPosition) => {
  const price = read(line);
  return price === null ? "—" : priceToFixed(price, 2);
};

/**
 * The order here is the order of the columns. Headers must be unique, because positionToExportRow
 * uses them as keys: a repeated one would overwrite a value, and the row would be a cell shorter
 * than the heading.
 */
const COLUMNS: readonly Column[] = [
  {
    header: "Ticker",
    width: 10,
    value: (line) => symbolOrIsin(line) ?? "",
    pdfHeader: "Ticker",
    pdfValue: (line) => symbolOrIsin(line) ?? "—",
  },
  {
    header: "Nom",
    width: 30,
    value: ({ nom }) => nom,
    pdfHeader: "Nom",
    pdfValue: ({ nom }) => nom,
  },
  {
    header: "Bourse",
    width: 10,
    value: ({ bourse }) => bourse ?? "",
    pdfHeader: "Bourse",
    pdfValue: ({ bourse }) => bourse || "—",
  },
  {
    header: "Quantite",
    width: 10,
    value: ({ quantite }) => withoutBinaryTail(quantite),
    pdfHeader: "Qté",
    // Crypto gets up to 8 decimals where others get 3, since small fractions of a coin would
    // otherwise vanish.
    pdfValue: ({ quantite, type }) => formatShortNumber(quantite, type === "CRYPTO" ? 8 : 3),
    isNumber: true,
  },
  {
    header: "PrixRevient",
    width: 12,
    value: (line) => roundPrice(knownFigure(line, "prixRevient")),
    pdfHeader: "PR",
    pdfValue: priceText((line) => knownFigure(line, "prixRevient")),
    isNumber: true,
  },
  {
    header: "CoursActuel",
    width: 12,
    value: (line) => roundPrice(knownFigure(line, "coursActuel")),
    pdfHeader: "Cours",
    pdfValue: priceText((line) => knownFigure(line, "coursActuel")),
    isNumber: true,
  },
  {
    header: "Devise",
    width: 8,
    value: ({ devise }) => devise,
    pdfHeader: "Dev",
    pdfValue: ({ devise }) => devise,
  },
  {
    header: "Valeur",
    width: 12,
    value: (line) => round(knownFigure(line, "valeurTotale"), 2),
    pdfHeader: "Valeur",
    pdfValue: twoDecimals((line) => knownFigure(line, "valeurTotale")),
    isNumber: true,
  },
  {
    header: "ValeurEUR",
    width: 12,
    value: (line) => round(knownFigure(line, "valeurTotaleEUR"), 2),
    pdfHeader: "Valeur €",
    pdfValue: twoDecimals((line) => knownFigure(line, "valeurTotaleEUR")),
    isNumber: true,
  },
  {
    header: "PlusValueEUR",
    width: 12,
    value: (line) => round(gainOfLine(line), 2),
    pdfHeader: "+/- €",
    pdfValue: twoDecimals(gainOfLine),
    isNumber: true,
  },
  {
    header: "PlusValuePct",
    width: 10,
    value: (line) => round(gainPercentOfLine(line), 2),
    pdfHeader: "+/- %",
    pdfValue: (line) => {
      const percent = gainPercentOfLine(line);
      return percent === null ? "—" : `${percent.toFixed(2)}%`;
    },
    isNumber: true,
  },
  {
    header: "StopLoss",
    width: 10,
    value: ({ stopLoss }) => (stopLoss ? roundPrice(stopLoss) : ""),
    pdfHeader: "Stop",
    pdfValue: priceText((line) => line.stopLoss),
    isNumber: true,
  },
  {
    header: "Secteur",
    width: 20,
    value: ({ secteur }) => secteur ?? "",
    pdfHeader: "Secteur",
    // The sheet holds the sector as stored on the line. The PDF shows the label that sectorOfLine
    // finds, with the user's own sectors as they are at the time of the export, and without a
    // leading emoji.
    pdfValue: (line) => {
      const sector = sectorOfLine(line, portfolioStore.getState().customSectors);
      return sector ? stripLeadingEmoji(sector.label) : "—";
    },
  },
  {
    header: "Type",
    width: 8,
    value: ({ type }) => type,
    pdfHeader: "Type",
    // Translated for the reader, while the sheet keeps the raw type.
    pdfValue: ({ type }) => i18n.t(`common.instrumentType.${type}`),
  },
];

export function positionToExportRow(line: ValuedPosition): Record<string, string | number> {
  return Object.fromEntries(COLUMNS.map(({ header, value }) => [header, value(line)]));
}

export async function exportPositionsXlsx(
  positions: readonly ValuedPosition[],
  filename = "portfolio.xlsx",
): Promise<SaveFileResult> {
  // Object.values follows the order in which the keys were added, which is that of COLUMNS, so
  // cells line up with the header and the widths.
  const rows = positions.map((line) => Object.values(positionToExportRow(line)));
  const header = COLUMNS.map((column) => column.header);
  const widths = COLUMNS.map(({ width }) => width);
  return saveWorkbook([{ name: "Portefeuille", rows: [header, ...rows], widths }], filename);
}

const MARGIN_MM = 14;

export async function exportPositionsPdf(
  positions: readonly ValuedPosition[],
  filename = "portfolio.pdf",
  title = "Export portefeuille",
): Promise<SaveFileResult> {
  const body = positions.map((line) => COLUMNS.map(({ pdfValue }) => printable(pdfValue(line))));
  // startPdf is given the title and all cell texts before anything is drawn, and the font it
  // returns is used for the title and subtitle. The body must therefore be ready first.
  const names = [title, ...body.flat()];
  const { document, font, table } = await startPdf({ orientation: "landscape" }, names);
  document.setFont(font, "bold").setFontSize(14);
  document.text(`Kestrovane — ${printable(title)}`, MARGIN_MM, 15);
  document.setFont(font, "normal").setFontSize(9).setTextColor(120);
  const day = formatDateAs(new Date(), { day: "numeric", month: "long", year: "numeric" });
  // None or one gives "position", two or more "positions".
  const count = `${positions.length} position${positions.length > 1 ? "s" : ""}`;
  document.text(printable(`${count} · Export du ${day}`), MARGIN_MM, 21);
  // jsPDF keeps a colour until it is changed, so the grey of the subtitle ends here.
  document.setTextColor(0);

  // Column styles are keyed by index, and only number columns get one: Quantite, the fourth
  // column, has index 3. The headings carry their own alignment.
  table({
    startY: 26,
    head: [
      COLUMNS.map(({ pdfHeader, isNumber }) => ({
        content: pdfHeader,
        styles: { halign: isNumber ? "right" : "left" },
      })),
    ],
    body,
    styles: { fontSize: 7, cellPadding: 1.5 },
    columnStyles: Object.fromEntries(
      COLUMNS.flatMap(({ isNumber }, index) => (isNumber ? [[index, FIGURE]] : [])),
    ),
  });

  const { width, height } = document.internal.pageSize;
  // Comes after the table, because only then is the number of pages known.
  drawOnEveryPage(document, (page, pages) => {
    document.setFontSize(7).setTextColor(140);
    const notice = "Document indicatif Kestrovane — pas un conseil en investissement";
    document.text(notice, MARGIN_MM, height - 8);
    document.setFontSize(8).setTextColor(120);
    document.text(`Page ${page} / ${pages}`, width - MARGIN_MM, height - 8, { align: "right" });
  });
  return saveFile(document.output("blob"), filename, { mimeType: "application/pdf" });
}
