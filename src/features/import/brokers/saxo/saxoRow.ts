import { type Cells, cellText, singleSpaced } from "../../toolbox/cells";
import { readInstant } from "../../toolbox/dates";
import { readLocaleNumber } from "../../toolbox/numbers";
import { mapSaxoSymbol } from "./symbols";

export const SAXO_COLUMNS = {
  sourceAccount: ["Compte ID", "ID client"],
  date: ["Date d'opération"],
  valueDate: ["Date de valeur"],
  // The detailed workbook keeps "Type" for the kind of instrument.
  type: ["Type de transaction", "Type"],
  transactionType: ["Type de transaction"],
  plainType: ["Type"],
  event: ["Événement"],
  amount: ["Montant comptabilisé"],
  fxRate: ["Taux de change"],
  orderId: ["Ordre ID"],
  otherReference: ["ID transaction", "Référence"],
  isin: ["Code ISIN de l'instrument"],
  currency: ["Devise de l'instrument"],
  symbol: ["Symbole"],
  instrument: ["Instrument"],
  operationId: ["ID d'opération"],
  bookingId: ["Bk Record Id"],
  totalCost: ["Coût total"],
  corporateActionId: ["Numéro d'identification de l'OST"],
} as const;

const matchable = (text = "") => singleSpaced(text).replaceAll("’", "'");

/** A row of the sheet of transactions, its cells read once. */
export function readSaxoRow(cells: Cells<keyof typeof SAXO_COLUMNS>) {
  const symbol = cellText(cells.symbol) ?? "";
  const isin = cellText(cells.isin);
  const { ticker, isKnownMarket } = mapSaxoSymbol(symbol);
  // Without its market a symbol is an American listing for the market data: another company's.
  const isNamedByIsin = !isKnownMarket && isin !== undefined && !isin.startsWith("US");
  return {
    sourceAccount: cellText(cells.sourceAccount),
    date: readInstant(cells.date),
    valueDate: readInstant(cells.valueDate),
    type: matchable(cellText(cells.type)),
    instrumentType: cellText(cells.transactionType) && cellText(cells.plainType),
    event: matchable(cellText(cells.event)),
    amount: readLocaleNumber(cells.amount),
    fxRate: readLocaleNumber(cells.fxRate) ?? 1,
    orderId: cellText(cells.orderId),
    otherReference: cellText(cells.otherReference),
    currency: cellText(cells.currency),
    symbol,
    ticker: isNamedByIsin ? isin : ticker,
    isKnownMarket,
    isNamedByIsin,
    /** Of an American market, whose symbols have no suffix. */
    isListed: isKnownMarket && !ticker.includes("."),
    isin,
    instrumentName: cellText(cells.instrument),
    operationId: cellText(cells.operationId),
    bookingId: cellText(cells.bookingId),
    totalCost: readLocaleNumber(cells.totalCost),
    corporateActionId: cellText(cells.corporateActionId),
  };
}

export type SaxoRow = ReturnType<typeof readSaxoRow>;
/** A row whose date could be read: the others are refused first. */
export type DatedRow = SaxoRow & { date: string };
