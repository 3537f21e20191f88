/*
 * Lays out a year's tax summary as an A4 PDF in French and hands it to saveFile. taxSummaryPdf
 * computes the summary once, starts the document and passes both on as a Sheet to one writer per
 * section. Each writer takes the height at which it may begin and, but for the last, answers where
 * the next one goes on, so the calls must keep their order. Font, size and colour are state of the
 * shared document, which each helper sets before it draws.
 */
import type { jsPDF } from "jspdf";
import type { CellDef, UserOptions } from "jspdf-autotable";
import type { Account } from "../../core/accounts/records";
import {
  drawOnEveryPage,
  FIGURE,
  printable,
  startPdf,
  WHOLE,
  wrapText,
} from "../../core/files/pdf";
import { saveFile } from "../../core/files/saveFile";
import type { Transaction } from "../../core/journal/records";
import { fiscalRatesOfYear, taxRateForRegime } from "../../core/tax/fiscalRates";
import { brokersOf, disclaimer, warningLines } from "./exportedWarnings";
import { accountText, exportName } from "./exportNames";
import { formatFrAmount, formatFrDate, formatFrQuantity, stripNarrowSpaces } from "./frenchForms";
import {
  ALL_OWNERS,
  accountLabel,
  type TaxBoxCode,
  type TaxSummary,
  type TaxSummaryOptions,
  taxBoxes,
  taxSummary,
} from "./taxSummary";

const METHODS = {
  cmp: "CMP en EUR (Coût Moyen Pondéré — art. 150-0 D du CGI)",
  fifo: "FIFO (First In First Out — méthode US-style)",
};

/**
 * Millimetres of an A4 page. With 14 at either side, 182 are left for text and boxes; `top` is
 * where writing resumes on a new page.
 */
const PAGE = { width: 210, height: 297, margin: 14, top: 18 };
const INNER_WIDTH = PAGE.width - 2 * PAGE.margin;

type Colour = [red: number, green: number, blue: number];

/** The user's working copy for his return. Answers with the file's name, or null when the demonstration refused it. */
export async function taxSummaryPdf(
  entries: readonly Transaction[],
  accounts: readonly Account[],
  options: TaxSummaryOptions,
): Promise<string | null> {
  const summary = taxSummary(entries, accounts, options);
  // The texts that come from the user or his broker instead of from this code. They are collected
  // before the document exists because startPdf takes them at the start; a new section that prints
  // other such text should add it here.
  const names = [
    summary.ownerFilter,
    ...accounts.map(({ label }) => label),
    ...[...summary.settledThisYear, ...summary.sales].flatMap(
      ({ ticker, brokerReference = "" }) => [summary.nameOf(ticker), brokerReference],
    ),
    ...summary.dividends.map(({ ticker }) => summary.nameOf(ticker)),
    ...summary.cryptoLeftOut,
    ...summary.questions.flatMap(({ security, reason = "" }) => [security?.name ?? "", reason]),
  ];
  const pdf = await startPdf({ orientation: "portrait" }, names);
  const { document } = pdf;
  const sheet: Sheet = { ...pdf, summary, accounts };

  let y = writeHeader(sheet);
  // The orange disclaimer is drawn first, as the inner call, and the red warnings begin 8 mm below
  // its end.
  y = writeWarnings(sheet, box(sheet, y, disclaimer(summary), ORANGE) + 8);
  y = writeSales(sheet, y);
  y = writeDividends(sheet, roomFor(document, y, 50));
  writeBoxes(sheet, roomFor(document, y, 108)); // its table and the notes below it stay together
  // Comes after all sections, since the total number of pages isn't settled before the last one is
  // written.
  drawOnEveryPage(document, (page, pages) => {
    document.setFont(pdf.font, "normal").setFontSize(7).setTextColor(150);
    const footer = `Document indicatif KVN · Page ${page} / ${pages}`;
    document.text(footer, PAGE.width - PAGE.margin, PAGE.height - 8, { align: "right" });
  });

  const filename = `${exportName(summary, accounts)}.pdf`;
  const saved = await saveFile(document.output("blob"), filename, { mimeType: "application/pdf" });
  return saved.kind === "blocked-demo" ? null : saved.filename;
}

/**
 * What each section writer needs, so that they all share one document and one summary.
 */
interface Sheet {
  document: jsPDF;
  font: string;
  summary: TaxSummary;
  accounts: readonly Account[];
  /** Draws a table and answers where it ends. */
  table: (look: UserOptions) => number;
}

/** Goes on to the next page when less than `needed` millimetres are left. */
function roomFor(document: jsPDF, y: number, needed: number): number {
  // With 50 needed, a section may still begin at 247, as 297 - 50; from any lower point on the
  // page it moves to the next one and starts at 18.
  if (y <= PAGE.height - needed) return y;
  document.addPage();
  return PAGE.top;
}

function title({ document, font }: Sheet, text: string, y: number, size = 12): void {
  document.setFont(font, "bold").setFontSize(size).setTextColor(0);
  document.text(text, PAGE.margin, y);
}

/**
 * Sets font, size and grey each time, so nothing left over from a title or a box shows in the
 * text. It doesn't wrap: callers pass lines that already fit.
 */
function small(sheet: Sheet, text: string | string[], y: number, size = 9, grey = 80): void {
  const { document, font } = sheet;
  document.setFont(font, "normal").setFontSize(size).setTextColor(grey);
  document.text(text, PAGE.margin, y);
}

/** Answers where the document goes on. */
function writeHeader(sheet: Sheet): number {
  const { document, font, summary, accounts } = sheet;
  const { year, ownerFilter, method } = summary;
  const owner = ownerFilter === ALL_OWNERS ? "" : `Titulaire : ${ownerFilter} — `;
  const today = new Date().toLocaleDateString("fr-FR", {
    day: "numeric",
    month: "long",
    year: "numeric",
  });
  title(sheet, `Récapitulatif fiscal — Année ${year}`, 18, 16);
  // Set before wrapText, so that the lines are measured in the size 10 in which they are drawn.
  document.setFont(font, "normal").setFontSize(10);
  const lines = [
    ...wrapText(document, `${owner}Compte : ${accountText(summary, accounts)}`, INNER_WIDTH),
    `Établi le ${stripNarrowSpaces(today)} via Kestrovane`,
    `Méthode : ${METHODS[method]}`,
  ];
  // Lines stand 5 mm apart from 25 on. A long owner or account name adds lines and pushes the rest
  // down: three lines end the header at 40, four at 45.
  lines.forEach((line, index) => {
    small(sheet, line, 25 + 5 * index, 10, 60);
  });
  return 25 + 5 * lines.length;
}

/**
 * `padding` is added once to the height of the lines, not above and below: three lines make an
 * orange box of 4 + 3 × 4 = 16 mm.
 */
interface BoxLook {
  fill: Colour;
  outline: Colour;
  ink: Colour;
  padding: number;
}

const ORANGE: BoxLook = {
  fill: [255, 247, 230],
  outline: [245, 158, 11],
  ink: [120, 80, 0],
  padding: 4,
};
const RED: BoxLook = {
  fill: [254, 226, 226],
  outline: [220, 38, 38],
  ink: [150, 30, 30],
  padding: 6,
};

/** Answers where the box ends. */
function box(
  { document, font }: Sheet,
  y: number,
  lines: string[],
  { fill, outline, ink, padding }: BoxLook,
): number {
  document.setFont(font, "normal").setFontSize(8);
  // Four millimetres are kept free at either side, matching the indent at which the text is drawn.
  const wrapped = lines.flatMap((line) => wrapText(document, line, INNER_WIDTH - 8));
  const lineHeight = 4;
  const height = padding + lineHeight * wrapped.length;
  document.setFillColor(...fill).setDrawColor(...outline);
  // Filled and outlined before the text is written, which it would otherwise cover.
  document.roundedRect(PAGE.margin, y, INNER_WIDTH, height, 2, 2, "FD");
  document.setTextColor(...ink);
  // jsPDF takes the line height as a multiple of the font size. Size 8 is about 2.82 mm, so 4 mm
  // per line needs a factor of about 1.42; without it the text would not match the height computed
  // above.
  const lineHeightFactor = lineHeight / (document.getFontSize() / document.internal.scaleFactor);
  document.text(wrapped, PAGE.margin + 4, y + 5, { lineHeightFactor });
  return y + height;
}

function writeWarnings(sheet: Sheet, start: number): number {
  let y = start;
  for (const lines of warningLines(sheet.summary, 6)) {
    // A box's height is known only once its text is wrapped, so a fixed room is asked for instead:
    // 56 mm hold twelve lines, as 6 + 12 × 4 = 54. Each group is checked anew and may go to a new
    // page.
    y = box(sheet, roomFor(sheet.document, y, 56), lines, RED) + 8;
  }
  return y;
}

const right = { halign: "right" } as const;
/**
 * For the foot of a table: column styles reach only the body, so the totals need the figure style
 * cell by cell.
 */
const cells = (texts: string[]): CellDef[] => texts.map((content) => ({ content, styles: FIGURE }));

/** When a table is too wide, a broker's long references break before the words of these do. */
const NAME = { minCellWidth: 23 };

/** A date, an account and a ticker come first; figures stand at the right, headings included. */
function figureColumns(from: number, to: number): UserOptions {
  // Both ends are included: 3 to 7 gives five columns. They are spread last below, so `from` must
  // stay above 2 or the styles of the first three columns would be replaced.
  const columns = Array.from({ length: to - from + 1 }, (_, index) => [from + index, FIGURE]);
  return {
    columnStyles: { 0: WHOLE, 1: NAME, 2: NAME, ...Object.fromEntries(columns) },
    // Headings don't take the column styles either, so they are moved to the right here, while the
    // table is being parsed.
    didParseCell: ({ section, column, cell }) => {
      if (section === "head" && column.index >= from && column.index <= to) {
        cell.styles.halign = "right";
      }
    },
  };
}

/**
 * French keeps the singular for nothing as well: "0 vente", "1 vente", "2 ventes".
 */
const plural = (count: number, word: string) => `${count} ${word}${count > 1 ? "s" : ""}`;

/** Answers where the next section begins. */
function writeSales(sheet: Sheet, y: number): number {
  const { document, summary, accounts, table } = sheet;
  const { sales, totalFeesEur: fees } = summary;
  title(sheet, "1. Plus-values réalisées (cessions de l'année)", y);
  small(
    sheet,
    `Total : ${plural(sales.length, "vente")} — cessions brut : ${formatFrAmount(summary.totalProceedsGrossEur)} € · +/- value nette : ${formatFrAmount(summary.totalRealizedGainEur)} €`,
    y + 6,
  );
  const hasFees = fees > 0;
  if (hasFees) {
    const net = formatFrAmount(summary.totalProceedsEur);
    small(
      sheet,
      `(net après frais broker : ${net} € — frais cumulés : ${formatFrAmount(fees)} €)`,
      y + 11,
    );
    const note =
      "Note : les « cessions brut » peuvent différer de l'IFU de votre courtier selon la façon dont il compte les frais (change inclus ou non). La +/- value nette reste cohérente.";
    // The note is printed in size 7, smaller than the line before it, and has to be measured in
    // that size; small() sets it only after the wrapping.
    document.setFontSize(7);
    small(sheet, wrapText(document, note, INNER_WIDTH), y + 16, 7, 120);
  }
  // Makes room for the fee line and the note: with fees the table starts at y + 23 instead of y +
  // 10.
  const feeShift = hasFees ? 13 : 0;
  if (sales.length === 0) {
    const text = "Aucune cession enregistrée dans le journal pour cette année / ce compte.";
    small(sheet, text, y + 14 + feeShift, 9, 120);
    return y + 26;
  }
  const feeText = (feeEur: number) => (feeEur === 0 ? "—" : formatFrAmount(feeEur));
  // Nine columns. "Total" spans the first four, quantity included, as quantities of different
  // securities have no meaningful sum; four amounts and an empty cell under the reference fill the
  // rest. The foot is kept to the last page, or each page would seem to carry its own total.
  const end = table({
    startY: y + 10 + feeShift,
    styles: { fontSize: 8, cellPadding: 1.5 },
    head: [
      [
        "Date",
        "Compte",
        "Ticker",
        "Qté",
        "Produit brut (€)",
        "Frais (€)",
        "Coût achat (€)",
        "+/- value (€)",
        "Réf. broker",
      ],
    ],
    body: sales.map((sale) => [
      formatFrDate(sale.date),
      printable(accountLabel(accounts, sale.accountId)),
      printable(summary.nameOf(sale.ticker)),
      formatFrQuantity(sale.quantitySold),
      formatFrAmount(sale.proceedsGrossEur),
      feeText(sale.feeEur),
      formatFrAmount(sale.costBasisEur),
      formatFrAmount(sale.gainEur),
      sale.brokerReference || "—",
    ]),
    foot: [
      [
        { content: "Total", colSpan: 4, styles: right },
        ...cells([
          formatFrAmount(summary.totalProceedsGrossEur),
          feeText(fees),
          formatFrAmount(summary.totalCostBasisEur),
          formatFrAmount(summary.totalRealizedGainEur),
        ]),
        "",
      ],
    ],
    showFoot: "lastPage",
    ...figureColumns(3, 7),
  });
  return end + 12;
}

function writeDividends(sheet: Sheet, y: number): number {
  const { document, summary, accounts, table } = sheet;
  const { dividends } = summary;
  title(sheet, "2. Dividendes encaissés", y);
  small(
    sheet,
    `Total : ${plural(dividends.length, "versement")} — Brut : ${formatFrAmount(summary.totalDividendsGrossEur)} € · Net : ${formatFrAmount(summary.totalDividendsNetEur)} €`,
    y + 6,
  );
  // Measured in size 9, which the call of small() just above has left set and which the next one
  // uses again.
  const credits = wrapText(
    document,
    `Crédit d'impôt étranger (2AB) : ${formatFrAmount(summary.totalWithholdingTaxImputableEur)} € · Acompte PFNL (2CK) : ${formatFrAmount(summary.totalAdvancedIncomeTaxEur)} € · PS prélevés à la source (info, hors cases) : ${formatFrAmount(summary.totalSocialTaxEur)} €`,
    INNER_WIDTH,
  );
  small(sheet, credits, y + 11);
  // The fixed offsets already hold one line of credits, so only further ones count: two lines move
  // the table from y + 15 to y + 19.
  const wrapShift = 4 * Math.max(0, credits.length - 1);
  if (dividends.length === 0) {
    const text = "Aucun dividende enregistré dans le journal pour cette année / ce compte.";
    small(sheet, text, y + 14 + wrapShift, 9, 120);
    return y + 26;
  }
  // Eight columns: "Total" spans the first three, and the five sums follow in the order of the
  // figure columns above them. A column added to the body needs its place in the head and the foot
  // too.
  const end = table({
    startY: y + 15 + wrapShift,
    styles: { fontSize: 7, cellPadding: 1.3 },
    head: [
      [
        "Date",
        "Compte",
        "Ticker",
        "Brut (€)",
        "Ret. source brute",
        "PS (info)",
        "PFNL (2CK)",
        "Net (€)",
      ],
    ],
    body: dividends.map((line) => [
      formatFrDate(line.date),
      printable(accountLabel(accounts, line.entry.accountId)),
      printable(summary.nameOf(line.ticker)),
      formatFrAmount(line.grossEur),
      formatFrAmount(line.withholdingTaxEur),
      formatFrAmount(line.socialTaxEur),
      formatFrAmount(line.advancedIncomeTaxEur),
      formatFrAmount(line.amountEur),
    ]),
    foot: [
      [
        { content: "Total", colSpan: 3, styles: right },
        ...cells(
          [
            summary.totalDividendsGrossEur,
            summary.totalWithholdingTaxEur,
            summary.totalSocialTaxEur,
            summary.totalAdvancedIncomeTaxEur,
            summary.totalDividendsNetEur,
          ].map(formatFrAmount),
        ),
      ],
    ],
    showFoot: "lastPage",
    ...figureColumns(3, 7),
  });
  return end + 12;
}

interface BoxText {
  label: string;
  /** Where the amount comes from. */
  source?: string;
  /**
   * Shown when the amount is null. Left out, it falls back to a hint at the broker's own tax form.
   */
  sourceWhenUnknown?: string;
}

/**
 * Typed as a full record, so a new box code doesn't compile until it has a text. Which boxes are
 * printed, and in what order, is up to taxBoxes.
 */
const boxTexts = (gainSource: string, brokers: string): Record<TaxBoxCode, BoxText> => ({
  "3VG": { label: "Plus-values nettes de cession", source: gainSource },
  "3VH": { label: "Moins-values nettes (à reporter en valeur absolue)", source: gainSource },
  "2DC": { label: "Revenus de capitaux mobiliers (dividendes brut)", source: "Calcul KVN" },
  "2BH": {
    label: "Revenus déjà soumis aux PS (avec CSG déductible)",
    source: `Calcul KVN (dividendes avec PS retenus par ${brokers})`,
  },
  "2AB": {
    label: "Crédit d'impôt étranger imputable",
    source: "Calcul KVN (retenue plafonnée par convention)",
  },
  "2CA": { label: "Frais et charges déductibles" },
  "2CG": {
    label: "Revenus déjà soumis aux PS (sans CSG déductible)",
    sourceWhenUnknown: "Typiquement vide pour un CTO",
  },
  "2CK": {
    label: "Acompte PFNL déjà payé",
    source: `Calcul KVN (acompte retenu par ${brokers})`,
  },
});

function writeBoxes(sheet: Sheet, y: number): void {
  const { document, summary, table } = sheet;
  const { problematicSplits, method, year } = summary;
  // Rates are turned into percent, so 0.3 prints as "30". Rounding to four decimals also hides the
  // noise of floating-point multiplication.
  const [ofGains, ofDividends] = (["gains", "dividends"] as const).map((income) =>
    formatFrQuantity(100 * taxRateForRegime("cto", fiscalRatesOfYear(year, income))),
  );
  // One figure is enough when both print alike; otherwise each is named, as in 2025 with 31,4 % on
  // gains and 30 % on dividends.
  const flatTax =
    ofGains === ofDividends
      ? `${ofGains} %`
      : `${ofGains} % sur les plus-values, ${ofDividends} % sur les dividendes`;
  // Splits without a ratio take the place of the method's name, so the doubt stands right beside
  // the two boxes for gains and losses.
  const gainSource =
    problematicSplits.length > 0
      ? "[!] Calcul KVN - splits sans ratio"
      : `Calcul KVN (${method.toUpperCase()})`;
  const texts = boxTexts(gainSource, brokersOf(summary));
  title(sheet, "3. Récapitulatif déclaration 2042", y);
  const explanation =
    "KVN reporte les montants du journal dans les cases du formulaire 2042 (déclaration annuelle). Les prélèvements faits à la source par le broker (PS, PFNL) qui n'y figurent pas sont à reporter depuis votre IFU.";
  // Size 8 has to be set before the wrapping, as the title has just left 12.
  document.setFontSize(8);
  small(sheet, wrapText(document, explanation, INNER_WIDTH), y + 5, 8);
  const end = table({
    startY: y + 18,
    styles: { fontSize: 8, cellPadding: 1.8 },
    head: [["Case", "Libellé", "Montant KVN (€)", "Source"]],
    body: taxBoxes(summary).map(({ code, amountEur }) => {
      // Null means that the amount isn't known and prints as a dash with its own source; a known
      // zero still prints as "0,00".
      const { label, source = "", sourceWhenUnknown = "Cf. IFU broker" } = texts[code];
      return amountEur === null
        ? [code, label, "—", sourceWhenUnknown]
        : [code, label, formatFrAmount(amountEur), source];
    }),
    columnStyles: {
      0: { cellWidth: 16, halign: "center", fontStyle: "bold" },
      1: { cellWidth: 80 },
      2: { cellWidth: 32, ...right },
      3: { fontSize: 7 },
    },
  });
  // One string per printed line. Nothing wraps them, so a longer note has to be split by hand, as
  // the first one is.
  const footnotes = [
    "• 3VG = plus-values nettes positives ; 3VH = moins-values (en valeur absolue),",
    "  reportables sur les 10 années suivantes.",
    "• Retrait d'un PEA ou PEA-PME avant 5 ans : le gain se déclare d'après l'IFU de votre courtier.",
    `• Option fiscale : PFU ${flatTax} (par défaut) ou option globale pour le barème IR (case 2OP).`,
  ];
  small(sheet, footnotes, end + 6, 7, 120);
}
