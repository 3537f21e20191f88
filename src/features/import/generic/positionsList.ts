import { newId } from "../../../core/format/newId";
import { sum } from "../../../core/format/numbers";
import { manualTicker } from "../../../core/reference/tickerKinds";
import { i18n } from "../../../i18n/i18n";
import type { SnapshotPosition } from "../records";
import { cellText, hasWord, normalizeHeader } from "../toolbox/cells";
import { passedOver, type RowOutcome, refused } from "../toolbox/collector";
import type { MatchedColumns } from "./matchColumns";
import { firstNamedIn } from "./operationWords";
import { type FileWriting, type Row, securityOf, type ToldRow } from "./toldRow";
import { readDate, readNumber, type Writing } from "./writing";

const TEXTS = "brokerImport.generic";

/** Such a column tells of operations, whatever words it has: "Type" may be that of the security. */
const OF_OPERATIONS = /^(sens|side|b\/s|operation|mouvement|transaction)/;

/**
 * What is held, and no history: a date proves nothing, as each line may have that of its last quote. No
 * operation is named and nothing ever moved, even beside what the shares have cost.
 */
export function isListOfPositions(
  { byRole }: Pick<MatchedColumns, "byRole">,
  rows: readonly ToldRow[],
): boolean {
  const hasCosts = byRole.has("cost_basis");
  const type = byRole.get("type");
  const isOfOperations = type !== undefined && OF_OPERATIONS.test(normalizeHeader(type));
  return (
    byRole.has("quantity") &&
    (type === undefined || (hasCosts && !isOfOperations)) &&
    !rows.some(({ typeText = "" }) => firstNamedIn(typeText)) &&
    !hasMovements(rows) &&
    (hasCosts || !rows.some(isPaymentBeside))
  );
}

/** Where costs stand beside the shares, it is a line of cash. */
const isPaymentBeside = ({ ticker, date, amount = 0 }: ToldRow) =>
  !ticker && (amount < 0 || (date !== undefined && amount > 0));

/** Money or shares that left, or one security on several days. */
function hasMovements(rows: readonly ToldRow[]): boolean {
  const days = new Map<string, string>();
  return rows.some(({ ticker, date, amount = 0, quantity = 0 }) => {
    if (!ticker) return false;
    if (amount < 0 || quantity < 0) return true;
    const isRepeated = date !== undefined && (days.get(ticker) ?? date) !== date;
    if (date) days.set(ticker, date);
    return isRepeated;
  });
}

const NOTHING = { quantity: 0, cost: 0, value: undefined, gain: undefined };

interface HeldFigures {
  quantity: number;
  cost: number;
  /** What the line is worth, and what it has gained. */
  value: number | undefined;
  gain: number | undefined;
}

function figuresOf(row: Row, writing: Writing): HeldFigures | undefined {
  const number = (role: Parameters<Row>[0]) => readNumber(row(role), writing);
  const [quantity, cost, price] = [number("quantity"), number("cost_basis"), number("price")];
  if (!quantity || cost === undefined) return undefined;
  const value = number("amount") ?? (price === undefined ? undefined : price * quantity);
  return { quantity: Math.abs(quantity), cost: Math.abs(cost), value, gain: number("gain") };
}

const OF_ONE_SHARE =
  /\b(pru|pmp|gak)\b|unit|moyen|average|avg|per share|price|kurs|koers|preis|gemiddeld/;

/** How many times a figure is another one, or the other way round. */
const timesApart = (one: number, other: number) => Math.max(one / other, other / one);

/**
 * "Prix de revient" may be that of one share, or of all: what they are worth less their gain tells. Where no
 * gain is told, only a loss that nobody would believe does.
 */
export function areCostsOfAll(
  { byRole }: Pick<MatchedColumns, "byRole">,
  rows: readonly Row[],
  writing: Writing,
): boolean {
  if (OF_ONE_SHARE.test(normalizeHeader(byRole.get("cost_basis") ?? ""))) return false;
  const votes = rows.map((row) => {
    const { quantity, cost, value = 0, gain } = figuresOf(row, writing) ?? NOTHING;
    const paid = value - (gain ?? 0);
    if (paid <= 0 || cost === 0) return 0;
    const [ifOfOne, ifOfAll] = [timesApart(cost * quantity, paid), timesApart(cost, paid)];
    if (gain === undefined) return ifOfOne > 5 && ifOfAll < 2 ? 1 : -1;
    return Math.sign(ifOfOne - ifOfAll);
  });
  return sum(votes) > 0;
}

/** An insurer lists a fund in euros without a code and without units: its amount is all that there is. */
function euroFundOf(row: Row, writing: FileWriting): SnapshotPosition | undefined {
  const nom = cellText(row("asset_name")) ?? "";
  const coursManuel = readNumber(row("amount"), writing);
  const isEuroFund = hasWord(nom, ["fonds", "fund"]) && hasWord(nom, ["euro", "euros"]);
  if (!isEuroFund || !coursManuel || coursManuel < 0) return undefined;
  const coursManuelDate = readDate(row("date"), row("time"), writing);
  return {
    ticker: manualTicker(newId("support")),
    nom,
    quantite: 1,
    prixRevient: Math.max(0, coursManuel - (readNumber(row("gain"), writing) ?? 0)),
    devise: "EUR",
    type: "OBLIGATION",
    secteur: "fonds_euro",
    valorisationManuelle: true,
    coursManuel,
    ...(coursManuelDate && { coursManuelDate }),
  };
}

export function positionOfRow(row: Row, writing: FileWriting, isCostOfAll: boolean): RowOutcome {
  const { isin, ticker, currency } = securityOf(row, writing);
  const euroFund = ticker ? undefined : euroFundOf(row, writing);
  if (euroFund) return { position: euroFund };
  if (!ticker) return refused(i18n.t(`${TEXTS}.positions.noAssetId`));
  const quantite = Math.abs(readNumber(row("quantity"), writing) ?? 0);
  if (quantite < 1e-9) return passedOver(i18n.t(`${TEXTS}.qtyMissing`));
  const cost = readNumber(row("cost_basis"), writing);
  if (cost === undefined) return passedOver(i18n.t(`${TEXTS}.positions.costMissing`));
  const position: SnapshotPosition = {
    ticker,
    nom: cellText(row("asset_name")) ?? ticker,
    quantite,
    prixRevient: Math.abs(cost) / (isCostOfAll ? quantite : 1),
    devise: currency,
    ...(isin && { isin }),
  };
  return { position };
}
