import { isIsin } from "../../../core/reference/tickerKinds";
import type { Cell } from "../records";
import { cellText } from "../toolbox/cells";
import { tickerOfSecurity } from "../toolbox/securities";
import type { ColumnRole } from "./columnAliases";
import { readDate, readNumber, type Writing } from "./writing";

export type Row = (role: ColumnRole) => Cell;

/** What the cells of a row say, before anybody knows what kind of operation it is. */
export interface ToldRow {
  date: string | undefined;
  typeText: string | undefined;
  isin: string | undefined;
  ticker: string | undefined;
  instrumentName: string | undefined;
  /** Of the security's price. */
  currency: string;
  quantity: number | undefined;
  price: number | undefined;
  amount: number | undefined;
  /** A column of its own says that the money came, or that it went. */
  isDirectionTold: boolean;
  fee: number | undefined;
  tax: number | undefined;
  rate: number | undefined;
  reference: string | undefined;
}

export interface FileWriting extends Writing {
  /** Of the securities' prices, where it is no euro and only the signs beside the figures name it. */
  currency?: string | undefined;
}

/** A symbol is believed unless the row's own currency tells of another market. */
export function securityOf(row: Row, foreignCurrency?: string) {
  const symbol = cellText(row("ticker"));
  const isin = [cellText(row("isin")), symbol].find((text) => isIsin(text?.toUpperCase()));
  const currency = cellText(row("currency"))?.toUpperCase() ?? foreignCurrency;
  const named = { symbol, isin: isin?.toUpperCase() };
  const ticker = currency ? tickerOfSecurity({ ...named, currency }) : (symbol ?? named.isin);
  return { isin: named.isin, ticker, currency: currency ?? "EUR" };
}

export function readToldRow(row: Row, writing: FileWriting): ToldRow {
  const number = (role: ColumnRole) => readNumber(row(role), writing);
  const [out, into] = [number("debit"), number("credit")];
  const isDirectionTold = number("amount") === undefined && (out ?? into) !== undefined;
  return {
    date: readDate(row("date"), row("time"), writing),
    typeText: cellText(row("type")),
    instrumentName: cellText(row("asset_name")),
    ...securityOf(row, writing.currency),
    quantity: number("quantity"),
    price: number("price"),
    amount: isDirectionTold ? Math.abs(into ?? 0) - Math.abs(out ?? 0) : number("amount"),
    isDirectionTold,
    fee: number("fee"),
    tax: number("tax"),
    rate: number("fx_rate"),
    reference: cellText(row("broker_reference")),
  };
}
