import { type Cells, cellText, singleSpaced } from "../../toolbox/cells";
import { readInstant } from "../../toolbox/dates";
import { readCurrency, readLocaleNumber } from "../../toolbox/numbers";
import { notedCurrency } from "../../toolbox/trades";
import { mapSaxoSymbol } from "./symbols";

/** Customers get the file in the language of their screen. */
export const SECURITY_COLUMNS = {
  isin: ["Code ISIN de l'instrument", "Instrument ISIN"],
  currency: ["Devise de l'instrument", "Instrument currency"],
  symbol: ["Symbole", "Instrument Symbol"],
  instrument: ["Instrument"],
} as const;

export const SAXO_COLUMNS = {
  ...SECURITY_COLUMNS,
  account: ["Compte ID", "Account ID"],
  client: ["ID client", "Client ID"],
  accountCurrency: ["Currency"],
  date: ["Date d'opération", "Trade Date"],
  valueDate: ["Date de valeur", "Value Date"],
  // The detailed workbook keeps "Type" for the kind of instrument.
  type: ["Type de transaction", "Type"],
  transactionType: ["Type de transaction"],
  plainType: ["Type"],
  assetType: ["Underlying asset type"],
  event: ["Événement", "Event"],
  amount: ["Montant comptabilisé", "Booked Amount", "Amount"],
  fxRate: ["Taux de change", "Conversion Rate"],
  orderId: ["Ordre ID", "Order ID"],
  otherReference: ["ID transaction", "Référence"],
  operationId: ["ID d'opération"],
  bookingId: ["Bk Record Id"],
  totalCost: ["Coût total"],
  corporateActionId: ["Numéro d'identification de l'OST"],
} as const;

const matchable = (text = "") => singleSpaced(text).replaceAll("’", "'");

/** What a row calls its security, on whichever sheet it stands. */
export function readSecurity(cells: Cells<keyof typeof SECURITY_COLUMNS>) {
  const symbol = cellText(cells.symbol) ?? "";
  const isin = cellText(cells.isin);
  const { ticker, isKnownMarket } = mapSaxoSymbol(symbol);
  // Without its market a symbol is an American listing for the market data: another company's.
  const isNamedByIsin =
    !isKnownMarket && isin !== undefined && (symbol === "" || !isin.startsWith("US"));
  return {
    symbol,
    ticker: isNamedByIsin ? isin : ticker,
    isKnownMarket,
    isNamedByIsin,
    /** Of an American market, whose symbols have no suffix. */
    isListed: isKnownMarket && !ticker.includes("."),
    isin,
    instrumentName: cellText(cells.instrument),
  };
}

/**
 * Customers have an account for each currency, which not every file names. A share in dollars at a rate
 * of 1 was paid in dollars.
 */
function readMoney(cells: Cells<"account" | "accountCurrency" | "currency" | "fxRate">) {
  const rate = readLocaleNumber(cells.fxRate);
  const currency = readCurrency(cells.currency);
  const ofAccount =
    readCurrency(cells.accountCurrency) ??
    readCurrency(/[A-Z]{3}$/.exec(cellText(cells.account) ?? "")?.[0]) ??
    (rate === 1 ? currency : undefined);
  const isOwnCurrency = ofAccount !== undefined && ofAccount !== "EUR" && ofAccount === currency;
  return {
    /** Of the account's currency for one unit of the instrument's. */
    fxRate: isOwnCurrency ? 1 : (rate ?? 1),
    /** Some files give euros for a dollar here. */
    money: notedCurrency(ofAccount, isOwnCurrency && rate !== 1 ? rate : undefined),
  };
}

/** A row of the sheet of transactions, its cells read once. */
export function readSaxoRow(cells: Cells<keyof typeof SAXO_COLUMNS>) {
  return {
    ...readSecurity(cells),
    ...readMoney(cells),
    sourceAccount: cellText(cells.account) ?? cellText(cells.client),
    date: readInstant(cells.date),
    valueDate: readInstant(cells.valueDate),
    type: matchable(cellText(cells.type)),
    instrumentType:
      (cellText(cells.transactionType) && cellText(cells.plainType)) ?? cellText(cells.assetType),
    event: matchable(cellText(cells.event)),
    amount: readLocaleNumber(cells.amount),
    orderId: cellText(cells.orderId),
    otherReference: cellText(cells.otherReference),
    currency: cellText(cells.currency),
    operationId: cellText(cells.operationId),
    bookingId: cellText(cells.bookingId),
    totalCost: readLocaleNumber(cells.totalCost),
    corporateActionId: cellText(cells.corporateActionId),
  };
}

export type SaxoRow = ReturnType<typeof readSaxoRow>;
/** A row whose date could be read: the others are refused first. */
export type DatedRow = SaxoRow & { date: string };
