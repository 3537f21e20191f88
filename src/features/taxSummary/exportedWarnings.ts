/*
 * Puts into French sentences what the exported documents must say about their own reliability.
 * Each function reads a finished summary and changes nothing in it. warningLines walks through the
 * summary's lists one after the other and returns a block of lines for each that has something to
 * tell; someOf shortens the names in it to the limit the caller gives. Callers lay out the blocks
 * themselves, so the texts carry no comment signs or line breaks.
 */
import type { Question } from "../../core/journal/questions";
import { originOf } from "../../core/journal/rowOrigin";
import { findImporter, importerLabel } from "../import/registry";
import { formatFrAmount, formatFrDate, formatFrQuantity } from "./frenchForms";
import {
  countOpenPoints,
  isGainInDoubt,
  namesOfDividends,
  settledGainBox,
  type TaxSummary,
} from "./taxSummary";

/** What the exported documents say of themselves. */
export function disclaimer(summary: TaxSummary): string[] {
  // The first two lines stand in every document; the others depend on the method and on the open
  // points.
  const lines = [
    "[!] Document INDICATIF — la référence fiscale OPPOSABLE reste l'IFU officiel de votre courtier.",
    "Reportez SES chiffres dans votre déclaration (formulaire Cerfa 2042).",
  ];
  if (summary.method === "fifo") {
    lines.push("Calcul en FIFO : la déclaration française demande le prix moyen pondéré (CMP).");
  }
  // The same count that helps decide whether the section of things to check is shown on screen.
  if (countOpenPoints(summary) > 0) {
    lines.push("Écart attendu avec les chiffres de KVN : 5 à 15 %, car une partie est estimée.");
  }
  return lines;
}

/** Who has held back French levies, where files tell it. */
export function brokersOf({ dividends }: TaxSummary): string {
  // Only dividends with a social levy matter, a negative one included, since a broker may take a
  // levy back.
  const names = dividends
    .filter(({ socialTaxEur }) => socialTaxEur !== 0)
    .map(({ entry }) => findImporter(originOf(entry).importer))
    // That of tables from any broker has a description in the place of a name.
    .map((importer) =>
      importer && !importer.displayNameKey ? importerLabel(importer) : undefined,
    );
  // One dividend of unknown origin is enough for the general wording, as a list of names would
  // otherwise pass for complete. The length is tested because every() is true for an empty list.
  // Two dividends from the same importer give its name once.
  const isKnown = names.length > 0 && names.every((name) => name !== undefined);
  return isKnown ? [...new Set(names)].join(", ") : "votre courtier";
}

/** Some names tell enough; the rest is counted. */
function someOf<Item>(items: readonly Item[], named: number, text: (item: Item) => string): string {
  // Seven items with a limit of 5 end in ", + 2 autre(s)". An infinite limit makes the rest
  // negative, so that all items are named and nothing is counted.
  const rest = items.length - named;
  const names = items.slice(0, named).map(text).join(", ");
  return rest > 0 ? `${names}, + ${rest} autre(s)` : names;
}

/**
 * Used when a question brings no reason of its own. The Record type makes the compiler ask for a
 * text as soon as a new kind of question is added.
 */
const DOUBTS: Record<Question["kind"], string> = {
  unread: "opération inconnue",
  split: "split absent du journal",
  splitSize: "split sans ratio",
  order: "vente et achat du même jour dans un ordre inconnu",
  coinOrFund: "crypto-actif ou fonds du même nom",
  gone: "titres partis sans rien en échange",
  takeover: "titres partis contre de l'argent",
  moneyBeside: "échange de titres avec de l'argent en plus",
  boughtSince: "prix de revient incertain : des titres ont pu être achetés depuis la vente",
  cancelled: "annulation d'une opération absente du journal",
  side: "échange dont le sens n'est pas connu",
  money: "argent reçu sans explication",
};

/** Why figures of the summary can't be trusted, or where others stand; the lines of each warning. */
export function warningLines(summary: TaxSummary, named: number): string[][] {
  // Short names for the lists below. Each block tests its own list, so the blocks don't depend on
  // each other, and their order here is the order in the document.
  const { problematicSplits: splits, oversoldSales: oversold, year, nameOf } = summary;
  const { entriesWithoutRate: unconverted, taxedWithdrawals: envelopes } = summary;
  const { salesWithoutCost: withoutCost, entriesAtTypedRate: typed, cryptoLeftOut } = summary;
  const { interestLeftOut: interest } = summary;
  // A question the user has dismissed is settled and must not be printed as open.
  const questions = summary.questions.filter(({ isDismissed }) => !isDismissed);
  const warnings: string[][] = [];
  if (questions.length > 0) {
    // The name is the security's own, then the one found by its ticker, then a general wording; an
    // empty name also moves on to the next. An order question that occurs 3 times reads "3 fois"
    // in the place of a day.
    const names = someOf(questions, named, ({ security, day, kind, reason, order }) => {
      const unnamed = order ? "plusieurs titres" : "titre non indiqué";
      const name = security?.name || (security && nameOf(security.ticker)) || unnamed;
      const times = order && order.times > 1 ? `${order.times} fois` : formatFrDate(day);
      return `${name} (${times} : ${reason ?? DOUBTS[kind]})`;
    });
    warnings.push([
      `[!] À VÉRIFIER — ${questions.length} opération(s) à préciser.`,
      "KVN ne sait pas les compter à coup sûr : les cases peuvent être FAUSSES.",
      `Opérations concernées : ${names}`,
      "Action : complétez-les dans KVN, ou indiquez qu'il n'y a rien à faire,",
      "puis refaites ce document avant déclaration.",
    ]);
  }
  if (splits.length > 0) {
    // The number of later sales shows how many gains depend on the absent ratio.
    const names = someOf(splits, named, ({ ticker, splitType, splitDate, sellsAfterCount }) => {
      const kind = splitType === "REVERSE_SPLIT" ? "reverse" : "split";
      return `${nameOf(ticker)} (${kind} du ${formatFrDate(splitDate)}, ${sellsAfterCount} vente(s) après)`;
    });
    warnings.push([
      `[!] ATTENTION — ${splits.length} split(s) sans ratio détecté(s).`,
      "La plus-value affichée est probablement SURÉVALUÉE (cost basis incomplet).",
      `Tickers concernés : ${names}`,
      "Action : indiquez ce ratio dans le journal",
      "(1:5 pour un split, 5:1 pour un regroupement), puis refaites ce document avant déclaration.",
    ]);
  }
  if (oversold.length > 0) {
    // The excess is optional on a sale, hence the zero that stands in for it.
    const names = someOf(oversold, named, ({ ticker, oversoldQty = 0, date }) => {
      return `${nameOf(ticker)} (${formatFrQuantity(oversoldQty)} titre(s) en trop, ${formatFrDate(date)})`;
    });
    warnings.push([
      `[!] ATTENTION — ${oversold.length} cession(s) à découvert détectée(s).`,
      "La plus-value est SURÉVALUÉE : des titres vendus dépassent la quantité détenue",
      `(coût d'acquisition nul sur l'excédent). Tickers : ${names}`,
      "Action : enregistrez les achats manquants ou corrigez les quantités vendues,",
      "puis refaites ce document avant déclaration.",
    ]);
  }
  if (withoutCost.length > 0) {
    // The full quantity sold, as the cost is unknown for the sale and not for an excess.
    const names = someOf(withoutCost, named, ({ ticker, quantitySold, date }) => {
      return `${nameOf(ticker)} (${formatFrQuantity(quantitySold)} titre(s), ${formatFrDate(date)})`;
    });
    warnings.push([
      `[!] ATTENTION — ${withoutCost.length} cession(s) de titres au prix d'achat inconnu.`,
      "La plus-value est SURÉVALUÉE : il est compté pour zéro.",
      `Cessions concernées : ${names}`,
      "Action : indiquez ce prix dans le journal, puis refaites ce document avant déclaration.",
    ]);
  }
  if (summary.untoldShares.length > 0) {
    // The date is the day before which the shares were already held, not that of a purchase.
    const names = someOf(summary.untoldShares, named, ({ security, since }) => {
      return `${security.name || nameOf(security.ticker)} (avant le ${formatFrDate(since)})`;
    });
    warnings.push([
      `[!] À COMPLÉTER — aucun achat connu pour des titres détenus avant : ${names}.`,
      "Leur prix d'achat manque dans celui des ventes : la plus-value peut être fausse.",
      "Action : importez les fichiers plus anciens, puis refaites ce document avant déclaration.",
    ]);
  }
  // Shared by the entries without a rate and those at a typed one; its type is taken from the
  // first list, so the second must have the same fields.
  const inCurrency = ({ ticker, deviseInstrument, date }: (typeof unconverted)[number]) =>
    `${nameOf(ticker)} (${deviseInstrument}, ${formatFrDate(date)})`;
  if (unconverted.length > 0) {
    const names = someOf(unconverted, named, inCurrency);
    warnings.push([
      `[!] ATTENTION — ${unconverted.length} opération(s) en devise sans taux de change.`,
      "Leurs montants sont comptés comme des euros : les cases sont FAUSSES.",
      `Opérations concernées : ${names}`,
      "Action : indiquez leur taux de change dans le journal, puis refaites ce document.",
    ]);
  }
  if (typed.length > 0) {
    warnings.push([
      `[!] À VÉRIFIER — ${typed.length} achat(s) en devise au taux du jour de leur saisie ou de leur arrivée.`,
      "Leur date d'achat n'est pas connue : la plus-value en euros peut être fausse.",
      `Opérations concernées : ${someOf(typed, named, inCurrency)}`,
      "Action : indiquez leur date d'achat dans le journal, puis refaites ce document.",
    ]);
  }
  // Named by security and not by entry, so the block gives no number of dividends. The missing
  // split affects three boxes at once, which is why all three are mentioned.
  const mixed = namesOfDividends(summary, summary.dividendsOfMixedTax);
  if (mixed.length > 0) {
    warnings.push([
      `[!] À VÉRIFIER — dividendes dont l'impôt retenu n'est pas détaillé : ${someOf(mixed, named, String)}.`,
      "Rien ne sépare l'impôt étranger des prélèvements français :",
      "aucun crédit d'impôt (2AB) n'est compté pour eux, ni rien en 2BH et 2CK.",
      "Action : indiquez la part étrangère d'un dividende de chaque titre, ou reportez ces trois cases de l'IFU.",
    ]);
  }
  // Separate from the mixed case: here the tax itself is unknown, and not just its kind.
  const net = namesOfDividends(summary, summary.dividendsAfterTax);
  if (net.length > 0) {
    warnings.push([
      `[!] À VÉRIFIER — dividendes connus après impôt seulement : ${someOf(net, named, String)}.`,
      "La case 2DC est donc trop basse si un impôt a été retenu.",
      "Action : importez l'export détaillé de votre courtier, ou reportez les montants de l'IFU.",
    ]);
  }
  if (summary.partlyKnown.length > 0) {
    // Accounts and not securities: each is named by its label with the day from which it is known.
    const names = someOf(summary.partlyKnown, named, ({ account, since }) => {
      return `${account.label} (avant le ${formatFrDate(since)})`;
    });
    warnings.push([
      `[!] À COMPLÉTER — année ${year} peut-être incomplète : ${names}.`,
      "Les ventes et les dividendes d'avant ce jour manquent dans ces cases.",
      "Action : importez l'historique de votre courtier, ou ajoutez les montants de son IFU.",
    ]);
  }
  // Sales settled in this year and in the next are told in one block, as both move between years
  // when the settlement date counts.
  const settled = [...summary.settledThisYear, ...summary.settledNextYear];
  if (settled.length > 0) {
    const names = someOf(settled, named, (sale) => {
      // Marks a gain that itself rests on something open, so the amount isn't taken as final.
      const doubt = isGainInDoubt(sale) ? ", à vérifier" : "";
      return `${nameOf(sale.ticker)} (${formatFrDate(sale.date)} : ${formatFrAmount(sale.gainEur)} €${doubt})`;
    });
    // The box as it would stand by settlement dates, printed beside the sales that make the
    // difference. Without an amount it is written as zero.
    const { code, amountEur } = settledGainBox(summary);
    warnings.push([
      "[!] VENTES DE FIN DÉCEMBRE, réglées en janvier : elles sont imposées l'année de leur règlement,",
      "et l'IFU de votre courtier les y compte. Les cases suivent ici le jour de la vente.",
      `Ventes concernées : ${names}`,
      `Case ${code} ${year} selon ces dates : ${formatFrAmount(amountEur ?? 0)} €`,
    ]);
  }
  // From here on the blocks concern income that the boxes leave out, to be declared elsewhere, and
  // no longer doubts about the boxes.
  if (cryptoLeftOut.length > 0) {
    warnings.push([
      `[!] À DÉCLARER À PART — crypto-actifs de ${year} : ${someOf(cryptoLeftOut, named, String)}.`,
      "Ces cases ne les comprennent pas : leurs ventes se déclarent sur le formulaire 2086.",
    ]);
  }
  // Named in full whatever the limit, as are the envelopes below: each is something the user has
  // still to declare.
  if (interest.length > 0) {
    warnings.push([
      `[!] À DÉCLARER EN PLUS — intérêts reçus en ${year} sur : ${interest.join(", ")}.`,
      "Ces cases ne les comprennent pas : leur montant avant impôt se déclare en case 2TR.",
    ]);
  }
  if (envelopes.length > 0) {
    warnings.push([
      `[!] À DÉCLARER EN PLUS — retrait(s) de ${year} sur : ${envelopes.map(({ label }) => label).join(", ")}.`,
      "Ces cases ne les comprennent pas. Reportez les montants de l'imprimé fiscal (IFU)",
      "que l'assureur, la banque ou le courtier vous remet pour ces enveloppes.",
    ]);
  }
  // Empty when no list had anything to tell; a caller then prints no block.
  return warnings;
}
