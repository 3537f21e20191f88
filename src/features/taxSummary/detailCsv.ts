/*
 * Writes a year's tax summary as a semicolon-separated text for spreadsheets and saves it.
 * taxSummaryDetailCsv computes the summary once, then joins header, warnings, sales, totals by
 * security, dividends and notes into one list of lines. The sections only format what the summary
 * holds, and their total rows come from its own totals instead of adding up the rows. Amounts
 * travel as arrays in column order, so those arrays, the header texts and the total rows must
 * change together.
 */
import type { Account } from "../../core/accounts/records";
import { saveFile } from "../../core/files/saveFile";
import { spreadsheetText } from "../../core/format/csv";
import type { RealizedGain } from "../../core/journal/realizedGains";
import type { Transaction } from "../../core/journal/records";
import type { TaxDividendLine } from "./dividendLines";
import { brokersOf, disclaimer, warningLines } from "./exportedWarnings";
import { accountText, exportName } from "./exportNames";
import {
  ALL_OWNERS,
  accountLabel,
  type TaxSummary,
  type TaxSummaryOptions,
  taxSummary,
} from "./taxSummary";

/**
 * Indexed by the summary's method, for the header; the rows of the sales carry the short name in
 * capitals instead.
 */
const METHODS = {
  cmp: "CMP (Coût Moyen Pondéré, art. 150-0 D du CGI)",
  fifo: "FIFO (First In First Out)",
};

/**
 * An unknown value leaves its cell empty, which is not the same as zero. A tiny negative loses its
 * sign once rounded: -0.001 with 2 decimals gives "-0.00" and is written "0,00", while -1.5
 * becomes "-1,50".
 */
function decimalComma(value: number | undefined, decimals: number): string {
  if (value === undefined) return "";
  const text = value.toFixed(decimals);
  return (Number(text) === 0 ? text.replace("-", "") : text).replace(".", ",");
}

/** A text that can neither run in a spreadsheet nor start a cell or a line of its own. */
function csvQuote(text: string | undefined): string {
  // Neutralised first and quoted after, so that the quotes enclose the final text. For example
  // a;"b" becomes "a;""b""", which a spreadsheet reads back as one cell.
  const safe = spreadsheetText(text ?? "");
  return /[;"\r\n]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
}

/** A comment stays one line whatever the user typed. */
const comment = (text: string) => csvQuote(`# ${text.replace(/[\r\n]+/g, " ")}`);

/**
 * Takes one argument on purpose of map: the index that map passes along is dropped and can't end
 * up as the number of decimals.
 */
const euros = (value: number) => decimalComma(value, 2);

/** Every sale and dividend of the year, to compare line by line with the broker's own form. */
export function taxSummaryDetailCsv(
  entries: readonly Transaction[],
  accounts: readonly Account[],
  options: TaxSummaryOptions,
  now = new Date(),
): { csv: string; filename: string } {
  const summary = taxSummary(entries, accounts, options);
  // Bound to the accounts here, so the sections need only an id.
  const labelOf = (accountId: string) => accountLabel(accounts, accountId);
  // The disclaimer is put in front of the warnings as one more block, and each block is followed
  // by an empty line. The infinite limit makes the warnings name every case, where a shorter
  // document can cut them.
  const lines = [
    `# Récapitulatif fiscal détaillé KVN — Année ${summary.year}`,
    ...(summary.ownerFilter === ALL_OWNERS ? [] : [comment(`Titulaire : ${summary.ownerFilter}`)]),
    comment(`Compte : ${accountText(summary, accounts)}`),
    `# Méthode : ${METHODS[summary.method]}`,
    `# Établi le : ${now.toLocaleString("fr-FR")}`,
    "",
    ...[disclaimer(summary), ...warningLines(summary, Number.POSITIVE_INFINITY)].flatMap(
      (warning) => [...warning.map(comment), ""],
    ),
    ...salesSection(summary, labelOf),
    "",
    ...synthesisSection(summary),
    "",
    ...dividendsSection(summary, labelOf),
    "",
    ...notes(summary),
  ];
  // The leading byte order mark lets spreadsheet programs recognise UTF-8; without it accents may
  // come out garbled.
  return {
    csv: `\ufeff${lines.join("\n")}`,
    filename: `${exportName(summary, accounts)}-detail.csv`,
  };
}

/** The saved file's name; null when the demonstration refused it. */
export async function saveTaxSummaryCsv(
  entries: readonly Transaction[],
  accounts: readonly Account[],
  options: TaxSummaryOptions,
): Promise<string | null> {
  // No time is passed, so the header bears the moment of saving.
  const { csv, filename } = taxSummaryDetailCsv(entries, accounts, options);
  const file = new Blob([csv], { type: "text/csv;charset=utf-8;" });
  const saved = await saveFile(file, filename, { mimeType: "text/csv;charset=utf-8" });
  return saved.kind === "blocked-demo" ? null : saved.filename;
}

/**
 * In the order of the five euro columns, from gross proceeds to gain. The synthesis relies on the
 * gain being last.
 */
const saleAmounts = (sale: RealizedGain) => [
  sale.proceedsGrossEur,
  sale.feeEur,
  sale.proceedsEur,
  sale.costBasisEur,
  sale.gainEur,
];

/**
 * The same five columns as saleAmounts, for the total rows of both tables.
 */
const totalAmounts = (summary: TaxSummary) => [
  summary.totalProceedsGrossEur,
  summary.totalFeesEur,
  summary.totalProceedsEur,
  summary.totalCostBasisEur,
  summary.totalRealizedGainEur,
];

/**
 * One row per sale in 14 columns. In the total row, "TOTAL" and its six semicolons fill the first
 * seven cells, so the amounts start in the eighth, under the gross proceeds; two empty cells close
 * the row.
 */
function salesSection(summary: TaxSummary, labelOf: (accountId: string) => string): string[] {
  return [
    "# === CESSIONS (formulaire 2074 / case 3VG) ===",
    "Date;Compte;Ticker;Qté vendue;Devise;Prix unitaire local;Taux de change;Produit brut (EUR);Frais broker (EUR);Produit net (EUR);Coût d'acquisition (EUR);+/- value (EUR);Méthode;Réf. broker",
    ...summary.sales.map((sale) =>
      [
        sale.date.slice(0, 10),
        csvQuote(labelOf(sale.accountId)),
        csvQuote(summary.nameOf(sale.ticker)),
        decimalComma(sale.quantitySold, 4),
        csvQuote(sale.entry.deviseInstrument),
        decimalComma(sale.entry.priceLocal, 4),
        decimalComma(sale.entry.fxRate, 6),
        ...saleAmounts(sale).map(euros),
        sale.method.toUpperCase(),
        csvQuote(sale.brokerReference),
      ].join(";"),
    ),
    ["TOTAL;;;;;;", ...totalAmounts(summary).map(euros), "", ""].join(";"),
  ];
}

/**
 * Groups by ticker across all accounts of the summary.
 */
function synthesisSection(summary: TaxSummary): string[] {
  const groups = new Map<string, { count: number; quantity: number; amounts: number[] }>();
  for (const sale of summary.sales) {
    const group = groups.get(sale.ticker) ?? { count: 0, quantity: 0, amounts: [0, 0, 0, 0, 0] };
    // Adds column by column: [100, 1, 99, 80, 19] and [50, 1, 49, 60, -11] give [150, 2, 148, 140,
    // 8]. The sums stay unrounded until they are written.
    groups.set(sale.ticker, {
      count: group.count + 1,
      quantity: group.quantity + sale.quantitySold,
      amounts: saleAmounts(sale).map((amount, column) => amount + (group.amounts[column] ?? 0)),
    });
  }
  // Sorting by size without the sign puts a loss of 900 before a gain of 400.
  const gainOf = ({ amounts }: { amounts: number[] }) => Math.abs(amounts.at(-1) ?? 0);
  return [
    "# === SYNTHÈSE PAR TITRE (agrégation des cessions) ===",
    "Ticker;Nb ventes;Qté totale vendue;Produit brut total (EUR);Frais cumulés (EUR);Produit net total (EUR);Coût acquisition total (EUR);+/- value totale (EUR)",
    ...[...groups]
      .sort(([, a], [, b]) => gainOf(b) - gainOf(a))
      .map(([ticker, { count, quantity, amounts }]) =>
        [
          csvQuote(summary.nameOf(ticker)),
          count,
          decimalComma(quantity, 4),
          ...amounts.map(euros),
        ].join(";"),
      ),
    ["TOTAL", summary.sales.length, "", ...totalAmounts(summary).map(euros)].join(";"),
  ];
}

/**
 * In the order of the columns: gross, the three kinds of tax, then net.
 */
const dividendAmounts = (line: TaxDividendLine) => [
  line.grossEur,
  line.withholdingTaxEur,
  line.socialTaxEur,
  line.advancedIncomeTaxEur,
  line.amountEur,
];

function dividendsSection(summary: TaxSummary, labelOf: (accountId: string) => string): string[] {
  // Must keep the order of dividendAmounts, as the total row sets them under the same columns.
  const totals = [
    summary.totalDividendsGrossEur,
    summary.totalWithholdingTaxEur,
    summary.totalSocialTaxEur,
    summary.totalAdvancedIncomeTaxEur,
    summary.totalDividendsNetEur,
  ];
  return [
    "# === DIVIDENDES ENCAISSÉS (formulaire 2042 / case 2DC/2BH) ===",
    "Date;Compte;Ticker;Type;Montant local;Devise;Taux de change;Brut (EUR);Retenue source (EUR);Taxe sociale ext. (EUR);Income tax avancé (EUR);Net (EUR);Réf. broker",
    ...summary.dividends.map((line) =>
      [
        line.date.slice(0, 10),
        csvQuote(labelOf(line.entry.accountId)),
        csvQuote(summary.nameOf(line.ticker)),
        line.entry.type,
        decimalComma(line.entry.amountLocal, 4),
        csvQuote(line.entry.deviseInstrument),
        decimalComma(line.entry.fxRate, 6),
        ...dividendAmounts(line).map(euros),
        csvQuote(line.entry.brokerReference),
      ].join(";"),
    ),
    ["TOTAL;;;;;;", ...totals.map(euros), ""].join(";"),
  ];
}

function notes(summary: TaxSummary): string[] {
  // With a decimal point, unlike the cells: these figures stand inside sentences and not in
  // columns.
  const amount = (value: number) => `${value.toFixed(2)} EUR`;
  const brokers = brokersOf(summary);
  return [
    "# === NOTES MAPPING FISCAL 2042 ===",
    "# 2DC = Dividendes bruts (Σ Brut EUR de la colonne ci-dessus)",
    `# 2DC total : ${amount(summary.totalDividendsGrossEur)}`,
    "# 2BH = Revenus déjà soumis aux PS à la source (avec CSG déductible)",
    `# 2BH total (dividendes avec PS retenus par ${brokers}) : ${amount(summary.totalDividendsGrossSubjectToFrenchPsEur)}`,
    "# 2AB = Crédit d'impôt étranger IMPUTABLE (retenue source plafonnée par convention bilatérale, typiquement 15 %)",
    `# 2AB total : ${amount(summary.totalWithholdingTaxImputableEur)} (vs retenue brute ${amount(summary.totalWithholdingTaxEur)})`,
    "# 2CK = Acompte PFNL déjà prélevé à la source par le broker FR",
    `# 2CK total : ${amount(summary.totalAdvancedIncomeTaxEur)}`,
    "",
    "# === DÉFINITIONS COLONNES ===",
    "# Retenue source (EUR) = retenue à la source du pays d'origine (US/UK/CA…) — montant BRUT prélevé. Le crédit imputable (2AB) peut être plafonné.",
    `# Taxe sociale ext. (EUR) = PS prélevés par ${brokers}. Pas de case 2042 pour ce montant — implicite dans 2BH.`,
    "# Income tax avancé (EUR) = acompte PFNL prélevé à la source par le broker FR — case 2CK.",
    "# Brut = Net + Retenue source + PS + PFNL (toutes les retenues ré-intégrées pour reconstituer le revenu avant prélèvements).",
  ];
}
