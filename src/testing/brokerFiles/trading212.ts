/*
 * Writes operations, moves between brokers and corporate actions as rows of one table with 17
 * columns. Rows in which shares change without money come from one helper, which splits and
 * exchanges share. A takeover is instead recast as a sale and sent through the function for
 * ordinary trades. Times are made up from ids and fixed hours, so they decide in which order a
 * reader sees the events of a day.
 */
import { type CorporateAction, isPayment, type Move } from "../trueOperations";
import { EUR_PER_USD, type Security } from "../trueSecurities";
import { type Booked, type BrokerForm, fullName, localPrice, symbolOnly } from "./form";

interface FreeShares {
  action: string;
  security: Security;
  quantity: number;
  second: number;
}

/**
 * Wraps at 60, so 61 gives "01": ids that differ by a multiple of 60 share a second.
 */
const seconds = (second: number) => String(second % 60).padStart(2, "0");

/** No money moves, whatever the total says. */
function rowOfShares(day: string, { action, security, quantity, second }: FreeShares): string {
  const { isin, symbol, currency } = security;
  const named = `${isin},${symbolOnly(symbol)},"${fullName(security)}",`;
  // Three hours before the 10:00 of trades and moves, so by time these rows come ahead of the same
  // day's trades.
  const time = `${day} 07:00:${seconds(second)}`;
  return `${action},${time},${named},,${quantity.toFixed(10)},0E-10,${currency},1.00,0.00,EUR,,,,`;
}

/** The whole position in two rows, in either order. */
function splitRows(day: string, security: Security, [old, now]: readonly [number, number]) {
  const rows = [
    rowOfShares(day, { action: "Stock split close", security, quantity: old, second: 1 }),
    rowOfShares(day, { action: "Stock split open", security, quantity: now, second: 0 }),
  ];
  // The old quantity decides the order: 10 shares put the close first, 7 put the open first. The
  // times stay as they are, with the open one second before the close, so neither the order of
  // rows nor the clock shows the close reliably first.
  return old % 2 === 0 ? rows : rows.toReversed();
}

/** Shares that are taken over for others are sold for nothing, and seconds later those come. */
function actionRows(action: CorporateAction): string[] {
  const { id, day, security, amountEur } = action;
  if (action.type === "ANNOUNCEMENT") return [];
  if (action.type === "TAKEOVER") {
    // The whole payment spread over the shares: 500 for 10 shares is a price of 50, with neither
    // fee nor tax taken off.
    const priceEur = amountEur / action.quantity;
    const sale = { ...action, type: "SELL", priceEur, feeEur: 0, taxEur: 0, order: id } as const;
    return trading212Row(sale);
  }
  const { successor, quantity, received } = action;
  // The very same security object as successor means that only the number of shares changes, which
  // is written like a split.
  if (successor === security) return splitRows(day, security, [quantity, received]);
  // At most 49, so that the arrival four seconds later stays within the minute. With the plain id,
  // 58 would give 58 for the sale and 02 for the arrival, which would then come first.
  const second = id % 50;
  const came = { security: successor, quantity: received, second: second + 4 };
  return [
    rowOfShares(day, { action: "Market sell", security, quantity, second }),
    rowOfShares(day, { action: "Stock distribution", ...came }),
  ];
}

/**
 * The id gets an M, where deposits have D and trades EOF, so equal numbers don't clash. From the
 * price on, the columns stay empty.
 */
function moveRow({ id, day, type, security, quantity }: Move): string[] {
  const named = `${security.isin},${symbolOnly(security.symbol)},"${fullName(security)}",`;
  const action = type === "ARRIVAL" ? "Transfer in" : "Transfer out";
  return [`${action},${day} 10:00:${seconds(id)},${named},M${id},${quantity.toFixed(10)},,,,,,,,,`];
}

/** By a bare symbol, its ISIN and the currency of its price. */
function trading212Row(operation: Booked): string[] {
  const { id, day, type, amountEur } = operation;
  const time = `${day} 10:00:${seconds(id)}`;
  const total = Math.abs(amountEur).toFixed(2);
  if (operation.type === "SPLIT") {
    const { held, from, to } = operation;
    const before = held.trading212 ?? 0;
    // Someone who holds nothing here sees no split. With 10 shares held, `from` 1 and `to` 2, the
    // rows close 10 and open 20.
    return before > 0 ? splitRows(day, operation.security, [before, (before * to) / from]) : [];
  }
  if (isPayment(operation)) {
    const kind = operation.type === "CASH_DEPOSIT" ? "Deposit" : "Withdrawal";
    return [`${kind},${time},,,,,D${id},,,,,${amountEur.toFixed(2)},EUR,,,,`];
  }
  const { isin, symbol, currency } = operation.security;
  const named = `${time},${isin},${symbolOnly(symbol)},"${fullName(operation.security)}",`;
  if (operation.type === "DIVIDEND") {
    // The row speaks of 1.0 share, so the price per share has to carry the whole payment. At 0.8
    // euros a dollar, 8 euros become 10.0000 USD, while the total stays in euros.
    const perShare = currency === "USD" ? Math.abs(amountEur) / EUR_PER_USD : Math.abs(amountEur);
    const price = `${perShare.toFixed(4)},${currency}`;
    const tax = operation.taxEur / (currency === "USD" ? EUR_PER_USD : 1);
    // Amount and currency are two columns, so an absent tax still needs the comma between them.
    // The fee of a trade is written in the same way.
    const taxed = tax === 0 ? "," : `${tax.toFixed(4)},${currency}`;
    return [`Dividend (Dividend),${named},,1.0,${price},Not available,${total},EUR,,,${taxed}`];
  }
  const { quantity, feeEur } = operation;
  const kind = type === "BUY" ? "Market buy" : "Market sell";
  const price = `${localPrice(operation).toFixed(4)},${currency}`;
  // Dollars for one euro, the inverse of the constant: 0.8 would give 1.25000000. Other currencies
  // get a rate of one.
  const rate = currency === "USD" ? (1 / EUR_PER_USD).toFixed(8) : "1.00000000";
  const fee = feeEur === 0 ? "," : `${feeEur.toFixed(2)},EUR`;
  return [
    `${kind},${named},EOF${id},${quantity.toFixed(10)},${price},${rate},${total},EUR,${fee},,`,
  ];
}

export const trading212: BrokerForm = {
  header:
    "Action,Time (UTC),ISIN,Ticker,Name,Notes,ID,No. of shares,Price / share,Currency (Price / share),Exchange rate,Total,Currency (Total),Currency conversion fee,Currency (Currency conversion fee),Withholding tax,Currency (Withholding tax)",
  rowsOf: trading212Row,
  movesOf: moveRow,
  actionsOf: actionRows,
  tells: ["SPLIT", "EXCHANGE", "TAKEOVER", "DIVIDEND_TAX"],
};
