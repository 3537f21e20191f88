/*
 * Turns a table of funds held in insurance or pension contracts into a snapshot of positions in
 * euros. The importer picks the first sheet with the required columns and hands it to the row
 * parser, which puts a position or an error into the collector for each row that has a name. A
 * position's value comes from units and quote, or else from one sum. The contract numbers found on
 * the way go back to the importer as candidates for the account.
 */
import { newId } from "../../../core/format/newId";
import { isIsin, manualTicker } from "../../../core/reference/tickerKinds";
import { i18n } from "../../../i18n/i18n";
import type { BrokerImporter, Cell, ImportSheet, SnapshotPosition } from "../records";
import { cellText, createRowReader, filledRows, hasWord, normalizeHeader } from "../toolbox/cells";
import { type Collector, createCollector, refused } from "../toolbox/collector";
import { readInstant } from "../toolbox/dates";
import { readLocaleNumber } from "../toolbox/numbers";
import { EMPTY_FILE } from "../toolbox/parseTable";

/** Points, blanks and units in parentheses don't tell two headers apart. */
export const normalizeLinxeaHeader = (name: string) =>
  normalizeHeader(name)
    .replace(/\([^()]*\)/g, "")
    .replace(/[.\s]/g, "");

/**
 * Written as `normalizeLinxeaHeader` leaves them: "Nbre de parts" becomes "nbredeparts". Detection
 * knows these three alone; other spellings in `COLUMNS`, such as "Parts", help only once a sheet
 * is being read.
 */
export const LINXEA_REQUIRED_COLUMNS = ["nomdusupport", "nbredeparts", "sommeencompte"];

const COLUMNS = {
  name: ["Nom du support", "Support"],
  category: ["Catégorie"],
  isin: ["ISIN", "Code ISIN"],
  units: ["Nbre de parts", "Parts"],
  lastValue: ["Dernière cotation", "Cotation", "VL"],
  amount: ["Somme en Compte", "Valorisation", "Montant"],
  gain: ["Plus ou Moins Value", "+/- Value"],
  cost: ["Prix de Revient Moyen", "PRU", "Prix de revient"],
  contract: ["N° Contrat", "Contrat"],
  date: ["Date"],
};

/** By the beginnings of words; the first that the category names. */
const SECTORS = [
  ["diversifi", "fonds_diversifies"],
  ["obligation", "fonds_obligations"],
  ["monetaire", "fonds_obligations"],
  ["action", "fonds_actions"],
] as const;

/**
 * The type looks at the name first, the sector only at the category: an ETF of bonds is "ETF" with
 * the sector "fonds_obligations". A blank category ends as "ACTION" and "fonds_geres".
 */
function kindOf(name: string, category: string) {
  const key = normalizeHeader(category);
  const sector = SECTORS.find(([word]) => key.includes(word))?.[1];
  // "Actions zone euro" and "Immobilier Europe" are no funds in euros.
  const isEuroFund = !key.includes("action") && hasWord(category, ["euro", "euros"]);
  const isBond = key.includes("obligation") || isEuroFund;
  return {
    type: hasWord(name, ["etf", "tracker"]) ? "ETF" : isBond ? "OBLIGATION" : "ACTION",
    secteur: sector ?? (isEuroFund ? "fonds_euro" : "fonds_geres"),
  } as const;
}

/** "+ 250,00 €", "-3,5 %": the sign may stand apart from its figure. */
function parseLinxeaNumber(cell: Cell): number | undefined {
  if (typeof cell !== "string") return readLocaleNumber(cell);
  // Only digits, points and commas are left for the reader, so the sign is looked up in the whole
  // cell afterwards: "-3,5 %" is read as 3.5, then negated. Zero and unreadable cells pass
  // unchanged.
  const amount = readLocaleNumber(cell.replace(/[^\d.,]/g, ""));
  return amount && /[-\u2212]/.test(cell) ? -amount : amount;
}

const isLinxeaSheet = ({ columns }: ImportSheet) => {
  const keys = columns.map(normalizeLinxeaHeader);
  return LINXEA_REQUIRED_COLUMNS.every((name) => keys.includes(name));
};

/**
 * Zero units, quote or cost mean that there is none. Amount and gain stay undefined when untold,
 * because a gain of 0 is a known figure and a missing one is not.
 */
interface Figures {
  units: number;
  lastValue: number;
  amount: number | undefined;
  gain: number | undefined;
  cost: number;
}

/** By its units where the file tells them, else as one sum, as a fund in euros is. */
function heldValue({ units, lastValue, amount, gain, cost }: Figures) {
  // Cost is per unit here. Without one the last value stands in, which shows neither gain nor
  // loss.
  if (units > 0 && lastValue > 0) {
    return { quantite: units, coursManuel: lastValue, prixRevient: cost > 0 ? cost : lastValue };
  }
  // The quote replaces a missing sum, but not a sum of 0, which gives no value at all.
  const coursManuel = amount ?? lastValue;
  if (!(coursManuel > 0)) return undefined;
  // The gain is taken off the sum: 5000 with a gain of 200 cost 4800, and 330 with -15 cost 345. A
  // gain above the sum stops at a cost of 0.
  const prixRevient = gain === undefined ? coursManuel : Math.max(0, coursManuel - gain);
  return { quantite: 1, coursManuel, prixRevient };
}

/** Answers with the numbers of the contracts. */
function parseLinxeaRows(sheet: ImportSheet, collector: Collector): Set<string> {
  const read = createRowReader(sheet, COLUMNS, normalizeLinxeaHeader);
  const rows = Array.from(filledRows(sheet), ([index, cells]) => ({ index, row: read(cells) }));
  // Gathered before the loop, since one number anywhere in the sheet makes a named row without one
  // an error. When no row has a number, they are all read.
  const contracts = new Set(rows.flatMap(({ row }) => cellText(row.contract) ?? []));
  for (const { index, row } of rows) {
    const nom = cellText(row.name);
    if (!nom) continue;
    // Of several contracts it would be in each.
    if (contracts.size > 0 && !cellText(row.contract)) {
      collector.add(index, { error: i18n.t("brokerImport.lineWithoutAccount"), reference: nom });
      continue;
    }
    const value = heldValue({
      units: parseLinxeaNumber(row.units) ?? 0,
      lastValue: parseLinxeaNumber(row.lastValue) ?? 0,
      amount: parseLinxeaNumber(row.amount),
      gain: parseLinxeaNumber(row.gain),
      cost: parseLinxeaNumber(row.cost) ?? 0,
    });
    if (!value) {
      const error = `Valeur introuvable pour « ${nom} » (Nbre de parts et Somme en Compte vides ou nuls).`;
      collector.add(index, { error, reference: nom });
      continue;
    }
    // Blanks and small letters would keep one security from having one ticker. The text serves as
    // ticker even if it fails `isIsin`, but goes into `isin` only if it passes.
    const isin = cellText(row.isin)?.toUpperCase().replace(/\s/g, "");
    const coursManuelDate = readInstant(row.date);
    collector.add(index, {
      position: {
        ticker: isin ?? manualTicker(newId("support")),
        nom,
        ...value,
        devise: "EUR",
        valorisationManuelle: true,
        ...kindOf(nom, cellText(row.category) ?? ""),
        ...(isIsin(isin) && { isin }),
        ...(coursManuelDate && { coursManuelDate }),
      } as SnapshotPosition,
    });
  }
  return contracts;
}

/** The supports of a life insurance or a PER, each with its last value. */
export const linxeaImporter: BrokerImporter = {
  id: "linxea",
  accountColumns: ["N° Contrat", "Contrat"],
  accountNameColumns: ["Placement", "Produit"],
  displayName: "Linxea (snapshot supports AV/PER)",
  sheetsRead: ({ sheets }) => [sheets.find(isLinxeaSheet)],
  detect: ({ sheets }) => sheets.some(isLinxeaSheet),
  parse: ({ sheets }, accountId) => {
    const { id: importerId, displayName } = linxeaImporter;
    const collector = createCollector({ importerId, displayName, accountId });
    // Falls back to the first sheet, so a table that `detect` turns down can still be parsed; rows
    // without a readable value then give errors of their own.
    const sheet = sheets.find(isLinxeaSheet) ?? sheets[0];
    if (!sheet) {
      collector.add(0, refused(EMPTY_FILE));
      return collector.finish(0, { kind: "positions_snapshot" });
    }
    const contracts = parseLinxeaRows(sheet, collector);
    return collector.finish(sheet.rows.length, {
      kind: "positions_snapshot",
      accountIdCandidates: [...contracts],
      notices: [i18n.t("brokerImport.linxea.snapshotNotice")],
    });
  },
};
