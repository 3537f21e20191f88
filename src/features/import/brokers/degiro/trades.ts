/*
 * Turns the rows of a transactions file into trades, and those without an order into corporate
 * actions. A sheet in a known layout is first renamed by position, so that one set of English
 * names serves all languages. Each row is then parsed by itself into a trade, a refusal or
 * nothing. Only afterwards are the rows without an order looked at together, since an exchange of
 * shares takes two of them.
 */
import { isIsin } from "../../../../core/reference/tickerKinds";
import { i18n } from "../../../../i18n/i18n";
import type { Cell, ImportSheet } from "../../records";
import { type Cells, cellText, createRowReader, hasColumns } from "../../toolbox/cells";
import { type Collector, type RowOutcome, refused } from "../../toolbox/collector";
import { readDay, readInstant } from "../../toolbox/dates";
import { contentKey } from "../../toolbox/ids";
import {
  fittingRate,
  isPence,
  readCurrency,
  readLocaleNumber,
  sumOfCosts,
} from "../../toolbox/numbers";
import { namedSecurity } from "../../toolbox/securities";
import { tradeEntry } from "../../toolbox/trades";
import { readCorporateActions, type TradeOutcome } from "./corporateActions";

/** In other languages than English the columns are known by their places. */
const POSITIONS_14 = [
  "Date",
  "Time",
  "Product",
  "ISIN",
  "Reference exchange",
  "Quantity",
  "Price",
  "Currency",
  "Value EUR",
  "Total EUR",
  "Venue",
  "Exchange rate",
  "Fees EUR",
  "Transaction ID",
];
const POSITIONS_17 = [
  "Date",
  "Time",
  "Product",
  "ISIN",
  "Reference exchange",
  "Venue",
  "Quantity",
  "Price",
  "Currency",
  "Local value",
  "Local currency",
  "Value EUR",
  "Exchange rate",
  "AutoFX EUR",
  // The last column has a name in some files and the order's identifier in it in others.
  "Fees EUR",
  "Total EUR",
  "Transaction ID",
  "Order ID",
];
/** Until early 2021 each currency stood before its amount. */
const POSITIONS_18 = [
  "Date",
  "Time",
  "Product",
  "ISIN",
  "Reference exchange",
  "Quantity",
  "Currency",
  "Price",
  "Local currency",
  "Local value",
  "Value currency",
  "Value EUR",
  "Exchange rate",
  "Fees currency",
  "Fees EUR",
  "Total currency",
  "Total EUR",
  "Order ID",
];
/** The older form has a currency beside every amount. */
const POSITIONS_19 = [
  "Date",
  "Time",
  "Product",
  "ISIN",
  "Reference exchange",
  "Venue",
  "Quantity",
  "Price",
  "Currency",
  "Local value",
  "Local currency",
  "Value EUR",
  "Value currency",
  "Exchange rate",
  "Fees EUR",
  "Fees currency",
  "Total EUR",
  "Total currency",
  "Order ID",
];

/**
 * A name that a layout above gives to a column must stand here too, or the column is not read.
 * "Local value" and "Reference exchange", for instance, are left out and have no effect.
 */
const TRADE_COLUMNS = {
  date: ["Date"],
  time: ["Time"],
  isin: ["ISIN"],
  product: ["Product"],
  venue: ["Venue"],
  quantity: ["Quantity"],
  price: ["Price"],
  currency: ["Currency"],
  exchangeRate: ["Exchange rate", "FX rate", "FX"],
  fees: ["Fees EUR", "Transaction costs", "Costs"],
  autoFx: ["AutoFX EUR"],
  /** Before the costs. */
  value: ["Value EUR", "Value"],
  total: ["Total EUR", "Total"],
  reference: ["Transaction ID", "Order ID", "OrderID"],
} as const;

type TradeRow = Cells<keyof typeof TRADE_COLUMNS>;

export const isDegiroTransactionsHeader = (columns: readonly string[]) =>
  hasColumns(columns, ["Product", "ISIN", "Quantity", "Price"]);

/**
 * Fourteen columns are told by their number alone. From 17 to 19 the first twenty rows decide: a
 * currency at place 15 of 18 columns means the form of early 2021, one at place 12 the older form.
 * In POSITIONS_17 these places hold the total and the exchange rate, which are numbers. An empty
 * list means no known layout.
 */
function layoutFor({ columns, rows }: ImportSheet): string[] {
  if (columns.length === 14) return POSITIONS_14;
  if (columns.length < 17 || columns.length > 19) return [];
  const isOfCurrencies = (place: number) =>
    rows.slice(0, 20).some((row) => readCurrency(row.get(columns[place] ?? "")));
  if (columns.length === 18 && isOfCurrencies(15)) return POSITIONS_18;
  return isOfCurrencies(12) ? POSITIONS_19 : POSITIONS_17;
}

/** The sheet with the English names of its columns, when their places tell what they are. */
export function remapDegiroPositional(sheet: ImportSheet): ImportSheet | null {
  const { columns, rows } = sheet;
  const layout = layoutFor(sheet);
  const isTrade = (row: ReadonlyMap<string, Cell>) =>
    isIsin(cellText(row.get(columns[3] ?? ""))) && readDay(row.get(columns[0] ?? "")) !== undefined;
  // The width alone proves little, so one of the first rows must also have a day in the first
  // column and an ISIN in the fourth.
  if (layout.length === 0 || !rows.slice(0, 20).some(isTrade)) return null;
  const renamed = rows.map(
    (row) => new Map(layout.map((name, place) => [name, row.get(columns[place] ?? "")])),
  );
  return { ...sheet, columns: layout, rows: renamed };
}

/** Both files have the time in a column of its own. */
export const readDegiroDate = ({ date, time }: Cells<"date" | "time">) => readInstant(date, time);

const isEmpty = (cells: object) =>
  Object.values(cells).every((cell) => cellText(cell) === undefined);

/** Nobody ordered it: it has neither a number nor a place, and cost nothing. */
function isWithoutOrder({ reference, venue, fees, autoFx }: TradeRow): boolean {
  // A cost of "0,00" and an empty cell count alike, as both are falsy once read.
  return isEmpty({ reference, venue }) && !readLocaleNumber(fees) && !readLocaleNumber(autoFx);
}

function parseDegiroTransactionRow(row: TradeRow): RowOutcome | TradeOutcome | null {
  // A long identifier of an order goes on in the next line.
  const { reference: _, ...others } = row;
  // Such a row would otherwise be refused for its missing date.
  if (isEmpty(others)) return null;
  const date = readDegiroDate(row);
  if (!date)
    return refused(i18n.t("brokerImport.row.dateUnreadable", { date: cellText(row.date) ?? "" }));
  const isin = cellText(row.isin);
  if (!isin) return refused(i18n.t("brokerImport.row.isinMissing"));
  const signedQuantity = readLocaleNumber(row.quantity);
  const price = readLocaleNumber(row.price);
  // Of a spin-off that was too small for a whole share.
  if (signedQuantity === 0 && price === 0) return null;
  if (!signedQuantity) return refused(i18n.t("brokerImport.degiro.qtyMissing"));
  // A price of 0 is valid: rights, and shares that are taken off, come with it.
  if (price === undefined) return refused(i18n.t("brokerImport.row.priceMissing"));

  const quantity = Math.abs(signedQuantity);
  const costs = [readLocaleNumber(row.fees), readLocaleNumber(row.autoFx)];
  const value = readLocaleNumber(row.value);
  const total = readLocaleNumber(row.total);
  // Where only the total is given, the costs are added back: 597 with costs of 3 makes 600. The
  // rate is fitted to the value before costs.
  const valueEur = value ?? (total && total + (sumOfCosts(costs) ?? 0));
  // An empty or zero rate becomes 1, which also keeps 1 / given finite.
  const given = readLocaleNumber(row.exchangeRate) || 1;
  // The file may state the rate either way round, so both are offered. For 2 shares at 120 USD
  // worth 200 €, 240 / 1.2 fits and 240 × 1.2 does not.
  const rate = fittingRate([given, 1 / given], quantity * price, valueEur);
  const currency = cellText(row.currency) ?? "EUR";
  // The price is divided by this and the rate multiplied by it, so the value in euros stays the
  // same: 250 pence become 2.50 GBP at a hundred times the rate.
  const perUnit = isPence(currency) ? 100 : 1;
  const reference = cellText(row.reference);
  // The key uses the signed quantity and the price as the file has it, before pence become pounds.
  // Changing either would give rows without a reference new ids when a file is read again.
  return {
    key: reference ?? contentKey(date, isin, signedQuantity, price),
    entry: tradeEntry({
      type: signedQuantity > 0 ? "BUY" : "SELL",
      date,
      ...namedSecurity({ ticker: isin, isin, instrumentName: cellText(row.product) }),
      quantity,
      priceLocal: price / perUnit,
      deviseInstrument: isPence(currency) ? "GBP" : currency,
      fxRate: rate * perUnit,
      amount: total ?? value,
      amountIs: total === undefined ? "withoutCosts" : "withCosts",
      costs,
      ...(reference && { brokerReference: reference }),
    }),
  };
}

const isTradeOutcome = (outcome: RowOutcome | null): outcome is TradeOutcome =>
  outcome?.entry?.type === "BUY" || outcome?.entry?.type === "SELL";

export function collectDegiroTrades(sheet: ImportSheet, collector: Collector): void {
  const rows = sheet.rows.map(createRowReader(sheet, TRADE_COLUMNS));
  // Where a file names neither orders nor places, every row is a trade.
  const namesOrders =
    hasColumns(sheet.columns, TRADE_COLUMNS.venue) ||
    hasColumns(sheet.columns, ["Order ID"]) ||
    rows.some(({ reference }) => cellText(reference));
  // Rows that mean nothing stay in the list as null, because the filter and the loop below find a
  // row by its index.
  const outcomes = rows.map(parseDegiroTransactionRow);
  const withoutOrder = outcomes.filter((outcome, index): outcome is TradeOutcome => {
    const row = rows[index];
    return namesOrders && row !== undefined && isTradeOutcome(outcome) && isWithoutOrder(row);
  });
  // The map is keyed by the outcome objects themselves, so the same objects must be passed in and
  // looked up, not copies. A paid row that found no counterpart is not in it, and is collected as
  // the trade it was parsed as.
  const actions: ReadonlyMap<RowOutcome, RowOutcome> = readCorporateActions(withoutOrder);
  for (const [row, outcome] of outcomes.entries()) {
    if (outcome) collector.add(row, actions.get(outcome) ?? outcome);
  }
}
