import { isIsin } from "../../../core/reference/tickerKinds";
import type { Cell, WordMeanings } from "../records";
import { cellText } from "../toolbox/cells";
import { isPence, readLocaleNumber } from "../toolbox/numbers";
import { tickerOfSecurity } from "../toolbox/securities";
import type { ColumnRole } from "./columnAliases";
import { operationOf } from "./operationWords";
import { currencyIn, readDate, readNumber, type Writing } from "./writing";

export type Row = (role: ColumnRole) => Cell;

/** What the cells of a row say, before anybody knows what kind of operation it is. */
export interface ToldRow {
  date: string | undefined;
  typeText: string | undefined;
  /** What that says, as far as the application or the user knows the word. */
  operation: ReturnType<typeof operationOf>;
  isin: string | undefined;
  ticker: string | undefined;
  instrumentName: string | undefined;
  /** Of the security's price. */
  currency: string;
  quantity: number | undefined;
  price: number | undefined;
  /** What the shares held after it have cost, each. */
  cost: number | undefined;
  amount: number | undefined;
  /** As its cell alone tells it: the ids of stored rows are made of that, and the row is found by its id. */
  amountInId: number | undefined;
  /** The currency of the amount, where it stands beside it or above. */
  paidIn: string | undefined;
  /** A column of its own says that the money came, or that it went. */
  isDirectionTold: boolean;
  isBeforeTax: boolean;
  fee: number | undefined;
  tax: number | undefined;
  rate: number | undefined;
  reference: string | undefined;
}

export interface FileWriting extends Writing {
  /** Of the securities' prices, where it is no euro and only the signs beside the figures name it. */
  currency?: string | undefined;
  paidIn?: string | undefined;
  meanings?: WordMeanings | undefined;
  /** Amounts are what a dividend was before any tax. */
  isBeforeTax?: boolean;
}

/** One file may have shares in several currencies. */
function foreignCurrencyOf(row: Row, writing: FileWriting): string | undefined {
  const told = currencyIn(row("price")) ?? currencyIn(row("cost_basis")) ?? writing.currency;
  return told === "EUR" ? undefined : told;
}

/** A symbol is believed unless the row's own currency tells of another market. */
export function securityOf(row: Row, writing: FileWriting) {
  const symbol = cellText(row("ticker"));
  const isin = [cellText(row("isin")), symbol].find((text) => isIsin(text?.toUpperCase()));
  const code = cellText(row("currency"));
  const currency = isPence(code) ? "GBX" : (code?.toUpperCase() ?? foreignCurrencyOf(row, writing));
  const named = { symbol, isin: isin?.toUpperCase() };
  const ticker = currency ? tickerOfSecurity({ ...named, currency }) : (symbol ?? named.isin);
  return { isin: named.isin, ticker, currency: currency ?? "EUR" };
}

/** The price tells whether the money is in pence too. */
function inPounds(row: ToldRow): ToldRow {
  const { quantity = 0, price, amount, fee, tax } = row;
  if (!price) return row;
  const priced = { ...row, currency: "GBP", price: price / 100 };
  const value = Math.abs(quantity * price);
  if (amount === undefined || Math.abs(Math.abs(amount) - value) > value * 0.05) return priced;
  const ofPence = (pence: number | undefined) => (pence === undefined ? undefined : pence / 100);
  return { ...priced, amount: amount / 100, fee: ofPence(fee), tax: ofPence(tax) };
}

export function readToldRow(row: Row, writing: FileWriting): ToldRow {
  const number = (role: ColumnRole) => readNumber(row(role), writing);
  const [out, into] = [number("debit"), number("credit")];
  const isDirectionTold = number("amount") === undefined && (out ?? into) !== undefined;
  const typeText = cellText(row("type"));
  const moved = Math.abs(into ?? 0) - Math.abs(out ?? 0);
  const told: ToldRow = {
    date: readDate(row("date"), row("time"), writing),
    typeText,
    operation: typeText === undefined ? undefined : operationOf(typeText, writing.meanings),
    instrumentName: cellText(row("asset_name")),
    ...securityOf(row, writing),
    quantity: number("quantity"),
    price: number("price"),
    cost: number("cost_basis"),
    amount: isDirectionTold ? moved : number("amount"),
    amountInId: isDirectionTold ? moved : readLocaleNumber(row("amount")),
    paidIn: currencyIn(row("amount")) ?? writing.paidIn,
    isDirectionTold,
    isBeforeTax: writing.isBeforeTax === true,
    fee: number("fee"),
    tax: number("tax"),
    rate: number("fx_rate"),
    reference: cellText(row("broker_reference")),
  };
  return told.currency === "GBX" ? inPounds(told) : told;
}
