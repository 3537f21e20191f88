import type { jsPDF } from "jspdf";
import type { CellDef, UserOptions } from "jspdf-autotable";
import type { Account } from "../../core/accounts/records";
import { drawOnEveryPage, PDF_TABLE, startPdf } from "../../core/files/pdf";
import { saveFile } from "../../core/files/saveFile";
import type { Transaction } from "../../core/journal/records";
import { taxRateForRegime } from "../../core/tax/fiscalRates";
import { accountText, exportName } from "./exportNames";
import {
  ALL_OWNERS,
  accountLabel,
  type TaxBox,
  type TaxBoxCode,
  type TaxSummary,
  type TaxSummaryOptions,
  taxBoxes,
  taxSummary,
} from "./taxSummary";

/** The document's font has no narrow space, by which French figures are grouped. */
export function stripNarrowSpaces(text: string): string {
  return text.replace(/[\u202f\u2009\u00a0]/g, " ");
}

const amountFormat = new Intl.NumberFormat("fr-FR", {
  minimumFractionDigits: 2,
  maximumFractionDigits: 2,
});
const quantityFormat = new Intl.NumberFormat("fr-FR", { maximumFractionDigits: 4 });

export const formatFrAmount = (amount: number) => stripNarrowSpaces(amountFormat.format(amount));
export const formatFrQuantity = (quantity: number) =>
  stripNarrowSpaces(quantityFormat.format(quantity));

/** The stored day, whatever the time zone. */
export function formatFrDate(date: string): string {
  const day = /^(\d{4})-(\d{2})-(\d{2})/.exec(date);
  return day ? `${day[3]}/${day[2]}/${day[1]}` : date;
}

const METHODS = {
  cmp: "CMP en EUR (Coût Moyen Pondéré — art. 150-0 D du CGI)",
  fifo: "FIFO (First In First Out — méthode US-style)",
};

const DISCLAIMER = [
  "[!] Document INDICATIF — la reference fiscale OPPOSABLE reste",
  "  l'IFU officiel de votre courtier. Reportez SES chiffres dans votre",
  "  declaration (formulaire Cerfa 2042).",
  "KVN applique la convention CMP en EUR (art. 150-0 D du CGI).",
  "Ecart attendu vs IFU broker : tres faible (arrondis cumules sur",
  "  les conversions FX, typiquement < 1 % sur le total).",
];

const PAGE = { width: 210, height: 297, margin: 14, top: 18 };
const INNER_WIDTH = PAGE.width - 2 * PAGE.margin;

type Colour = [red: number, green: number, blue: number];

/** The user's working copy for his return. Answers with the file's name, or null when the demonstration refused it. */
export async function taxSummaryPdf(
  entries: readonly Transaction[],
  accounts: readonly Account[],
  options: TaxSummaryOptions,
): Promise<string | null> {
  const { document, autoTable } = await startPdf({ orientation: "portrait" });
  const summary = taxSummary(entries, accounts, options);
  const table = (look: UserOptions): number => {
    autoTable(document, { ...PDF_TABLE, ...look });
    const { finalY } = (document as jsPDF & { lastAutoTable: { finalY: number } }).lastAutoTable;
    return finalY;
  };
  const sheet: Sheet = { document, summary, accounts, table };

  writeHeader(sheet);
  let y = writeWarnings(sheet, writeDisclaimer(document));
  y = writeSales(sheet, y);
  y = writeDividends(sheet, roomFor(document, y, 50));
  writeBoxes(sheet, roomFor(document, y, 60));
  drawOnEveryPage(document, (page, pages) => {
    document.setFont("helvetica", "normal").setFontSize(7).setTextColor(150);
    const footer = `Document indicatif KVN · Page ${page} / ${pages}`;
    document.text(footer, PAGE.width - PAGE.margin, PAGE.height - 8, { align: "right" });
  });

  const filename = `${exportName(summary, accounts)}.pdf`;
  const saved = await saveFile(document.output("blob"), filename, { mimeType: "application/pdf" });
  return saved.kind === "blocked-demo" ? null : saved.filename;
}

interface Sheet {
  document: jsPDF;
  summary: TaxSummary;
  accounts: readonly Account[];
  /** Draws a table and answers where it ends. */
  table: (look: UserOptions) => number;
}

/** Goes on to the next page when less than `needed` millimetres are left. */
function roomFor(document: jsPDF, y: number, needed: number): number {
  if (y <= PAGE.height - needed) return y;
  document.addPage();
  return PAGE.top;
}

function title(document: jsPDF, text: string, y: number, size = 12): void {
  document.setFont("helvetica", "bold").setFontSize(size).setTextColor(0);
  document.text(text, PAGE.margin, y);
}

function small(document: jsPDF, text: string | string[], y: number, size = 9, grey = 80): void {
  document.setFont("helvetica", "normal").setFontSize(size).setTextColor(grey);
  document.text(text, PAGE.margin, y);
}

function writeHeader({ document, summary, accounts }: Sheet): void {
  const { year, ownerFilter, method } = summary;
  const owner =
    ownerFilter === ALL_OWNERS ? "" : `Titulaire : ${stripNarrowSpaces(ownerFilter)} — `;
  const today = new Date().toLocaleDateString("fr-FR", {
    day: "numeric",
    month: "long",
    year: "numeric",
  });
  title(document, `Récapitulatif fiscal — Année ${year}`, 18, 16);
  const scope = `${owner}Compte : ${accountText(summary, accounts)}`;
  small(document, document.splitTextToSize(scope, INNER_WIDTH).slice(0, 1), 25, 10, 60);
  small(document, `Établi le ${stripNarrowSpaces(today)} via Kestrovane`, 30, 10, 60);
  small(document, `Méthode : ${METHODS[method]}`, 35, 10, 60);
}

function writeDisclaimer(document: jsPDF): number {
  return box(document, 40, DISCLAIMER, ORANGE) + 6;
}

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
  document: jsPDF,
  y: number,
  lines: string[],
  { fill, outline, ink, padding }: BoxLook,
): number {
  document.setFont("helvetica", "normal").setFontSize(8);
  const wrapped = lines.flatMap((line) => document.splitTextToSize(line, INNER_WIDTH - 8));
  const height = padding + 4 * wrapped.length;
  document.setFillColor(...fill).setDrawColor(...outline);
  document.roundedRect(PAGE.margin, y, INNER_WIDTH, height, 2, 2, "FD");
  document.setTextColor(...ink);
  document.text(wrapped, PAGE.margin + 4, y + 5);
  return y + height;
}

/** Six names tell enough; the rest is counted. */
function someOf<Item>(items: readonly Item[], text: (item: Item) => string): string {
  const rest = items.length - 6;
  const named = items.slice(0, 6).map(text).join(", ");
  return rest > 0 ? `${named}, + ${rest} autre(s)` : named;
}

function writeWarnings({ document, summary }: Sheet, start: number): number {
  const { problematicSplits: splits, oversoldSales: oversold } = summary;
  let y = start;
  if (splits.length > 0) {
    const named = someOf(splits, ({ ticker, splitType, splitDate, sellsAfterCount }) => {
      const kind = splitType === "REVERSE_SPLIT" ? "reverse" : "split";
      return `${ticker} (${kind} du ${formatFrDate(splitDate)}, ${sellsAfterCount} vente(s) après)`;
    });
    const lines = [
      `[!] ATTENTION — ${splits.length} split(s) sans ratio détecté(s).`,
      "La plus-value affichée est probablement SURÉVALUÉE (cost basis incomplet).",
      `Tickers concernés : ${named}`,
      "Action : édite ces transactions dans KVN pour ajouter le ratio (ex. 1:5),",
      "puis re-génère le PDF avant déclaration.",
    ];
    y = box(document, y, lines, RED) + 8;
  }
  if (oversold.length > 0) {
    const named = someOf(oversold, ({ ticker, oversoldQty = 0, date }) => {
      return `${ticker} (${formatFrQuantity(oversoldQty)} titre(s) en trop, ${formatFrDate(date)})`;
    });
    const lines = [
      `[!] ATTENTION — ${oversold.length} cession(s) a decouvert detectee(s).`,
      "La plus-value est SUREVALUEE : des titres vendus depassent la quantite detenue",
      `(coût d'acquisition nul sur l'excedent). Tickers : ${named}`,
      "Action : enregistrez les achats manquants ou corrigez les quantites vendues,",
      "puis re-genere le PDF avant declaration.",
    ];
    y = box(document, roomFor(document, y, 56), lines, RED) + 8;
  }
  return y;
}

const right = { halign: "right" } as const;
const cells = (texts: string[]): CellDef[] => texts.map((content) => ({ content, styles: right }));

/** Figures stand at the right of their columns, headings included. */
function figureColumns(from: number, to: number): UserOptions {
  const columns = Array.from({ length: to - from + 1 }, (_, index) => [from + index, right]);
  return {
    columnStyles: Object.fromEntries(columns),
    didParseCell: ({ section, column, cell }) => {
      if (section === "head" && column.index >= from && column.index <= to) {
        cell.styles.halign = "right";
      }
    },
  };
}

const plural = (count: number, word: string) => `${count} ${word}${count > 1 ? "s" : ""}`;

/** Answers where the next section begins. */
function writeSales({ document, summary, accounts, table }: Sheet, y: number): number {
  const { sales, totalFeesEur: fees } = summary;
  title(document, "1. Plus-values réalisées (cessions de l'année)", y);
  small(
    document,
    `Total : ${plural(sales.length, "vente")} — cessions brut : ${formatFrAmount(summary.totalProceedsGrossEur)} € · +/- value nette : ${formatFrAmount(summary.totalRealizedGainEur)} €`,
    y + 6,
  );
  const hasFees = fees > 0;
  if (hasFees) {
    const net = formatFrAmount(summary.totalProceedsEur);
    small(
      document,
      `(net après frais broker : ${net} € — frais cumulés : ${formatFrAmount(fees)} €)`,
      y + 11,
    );
    small(
      document,
      "Note : le « cessions brut » peut differer de l'IFU broker selon la convention",
      y + 16,
      7,
      120,
    );
    small(
      document,
      "de comptabilisation des frais (Couts de conversion FX inclus/exclus). La +/-",
      y + 19,
      7,
      120,
    );
    small(document, "value nette reste coherente.", y + 22, 7, 120);
  }
  const feeShift = hasFees ? 13 : 0;
  if (sales.length === 0) {
    const text = "Aucune cession enregistrée dans le journal pour cette année / ce compte.";
    small(document, text, y + 14 + feeShift, 9, 120);
    return y + 26;
  }
  const feeText = (feeEur: number) => (feeEur === 0 ? "—" : formatFrAmount(feeEur));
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
      accountLabel(accounts, sale.accountId),
      sale.ticker,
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

function writeDividends({ document, summary, table }: Sheet, y: number): number {
  const { dividends } = summary;
  title(document, "2. Dividendes encaissés", y);
  small(
    document,
    `Total : ${plural(dividends.length, "versement")} — Brut : ${formatFrAmount(summary.totalDividendsGrossEur)} € · Net : ${formatFrAmount(summary.totalDividendsNetEur)} €`,
    y + 6,
  );
  const credits: string[] = document.splitTextToSize(
    `Credit impot etranger (2AB) : ${formatFrAmount(summary.totalWithholdingTaxImputableEur)} € · Acompte PFNL (2CK) : ${formatFrAmount(summary.totalAdvancedIncomeTaxEur)} € · PS preleves a la source (info, hors cases) : ${formatFrAmount(summary.totalSocialTaxEur)} €`,
    INNER_WIDTH,
  );
  small(document, credits, y + 11);
  const wrapShift = 4 * Math.max(0, credits.length - 1);
  if (dividends.length === 0) {
    const text = "Aucun dividende enregistré dans le journal pour cette année / ce compte.";
    small(document, text, y + 14 + wrapShift, 9, 120);
    return y + 26;
  }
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
      line.accountLabel,
      line.ticker,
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
  /** Where the amount comes from; for a gain the method of its calculation says it. */
  source?: string;
  sourceWhenUnknown?: string;
}

const BOX_TEXTS: Record<TaxBoxCode, BoxText> = {
  "3VG": { label: "Plus-values nettes de cession" },
  "3VH": { label: "Moins-values nettes (à reporter en valeur absolue)" },
  "2DC": { label: "Revenus de capitaux mobiliers (dividendes brut)", source: "Calcul KVN" },
  "2CG": {
    label: "Revenus déjà soumis aux PS (sans CSG déductible)",
    source: "Calcul KVN (dividendes Saxo avec PS retenus)",
  },
  "2AB": {
    label: "Crédit d'impôt étranger imputable",
    source: "Calcul KVN (retenue plafonnée par convention)",
  },
  "2CA": { label: "Frais et charges déductibles" },
  "2BH": {
    label: "Revenus déjà soumis aux PS (avec CSG déductible)",
    sourceWhenUnknown: "Typiquement vide pour un CTO (cas AV/PEA)",
  },
  "2CK": {
    label: "Acompte PFNL déjà payé",
    source: "Calcul KVN (Saxo Advanced Income Tax)",
  },
};

function boxRow({ code, amountEur }: TaxBox, gainSource: string): string[] {
  const { label, source = gainSource, sourceWhenUnknown = "Cf. IFU broker" } = BOX_TEXTS[code];
  return amountEur === null
    ? [code, label, "—", sourceWhenUnknown]
    : [code, label, formatFrAmount(amountEur), source];
}

function writeBoxes({ document, summary, table }: Sheet, y: number): void {
  const { problematicSplits, method } = summary;
  const gainSource =
    problematicSplits.length > 0
      ? "[!] Calcul KVN - splits sans ratio"
      : `Calcul KVN (${method.toUpperCase()})`;
  title(document, "3. Récapitulatif déclaration 2042", y);
  const explanation = [
    "Mapping des montants KVN vers les cases du formulaire 2042 (déclaration annuelle).",
    "KVN calcule ce qu'il peut depuis le journal — les prélèvements faits à la source par",
    "le broker (PS, PFNL) ne sont pas dans le journal, à reporter depuis votre IFU.",
  ];
  small(document, explanation, y + 5, 8);
  const end = table({
    startY: y + 18,
    styles: { fontSize: 8, cellPadding: 1.8 },
    head: [["Case", "Libellé", "Montant KVN (€)", "Source"]],
    body: taxBoxes(summary).map((line) => boxRow(line, gainSource)),
    columnStyles: {
      0: { cellWidth: 16, halign: "center", fontStyle: "bold" },
      1: { cellWidth: 80 },
      2: { cellWidth: 32, ...right },
      3: { fontSize: 7 },
    },
  });
  const footnotes = [
    "• 3VG = plus-values nettes positives ; 3VH = moins-values (en valeur absolue),",
    "  reportables sur les 10 années suivantes.",
    "• Retrait d'un PEA ou PEA-PME avant 5 ans : le gain se déclare d'après l'IFU de votre courtier.",
    `• Option fiscale : PFU ${formatFrQuantity(100 * taxRateForRegime("cto"))} % (par défaut) ou option globale pour le barème IR (case 2OP).`,
  ];
  small(document, footnotes, roomFor(document, end + 6, 25), 7, 120);
}
