/*
 * Turns each true operation into at most one comma-separated row of twelve columns. Splits give
 * nothing, payments and dividends return early with the columns that don't concern them blank, and
 * what then remains is a trade.
 */
import { isPayment } from "../trueOperations";
import type { Booked, BrokerForm } from "./form";

/** The same broker's older export: no references, no splits. */
function tradeRepublicStatementRow(operation: Booked): string[] {
  const { day, type, amountEur } = operation;
  if (operation.type === "SPLIT") return [];
  if (isPayment(operation)) {
    const kind = operation.type === "CASH_DEPOSIT" ? "Deposit" : "Withdrawal";
    return [`${day},${kind},,,,,${amountEur.toFixed(2)},,,EUR,,Executed`];
  }
  const { isin, name } = operation.security;
  if (operation.type === "DIVIDEND") {
    // Without tax the column stays empty instead of showing 0; a tax of 1.5 is written as -1.5.
    const tax = operation.taxEur === 0 ? "" : -operation.taxEur;
    return [`${day},Dividend,${isin},${name},,,${amountEur.toFixed(2)},,${tax},EUR,,Executed`];
  }
  const { quantity, priceEur, feeEur } = operation;
  const kind = type === "BUY" ? "Buy" : "Sell";
  // The fee stays out of the amount and has its own column: 10 shares bought at 5 with a fee of 1
  // give -50.00 and -1.00.
  const value = ((type === "BUY" ? -1 : 1) * quantity * priceEur).toFixed(2);
  const fee = feeEur === 0 ? "" : (-feeEur).toFixed(2);
  const figures = `${quantity},${priceEur.toFixed(2)},${value},${fee}`;
  return [`${day},${kind},${isin},${name},${figures},,EUR,,Executed`];
}

export const tradeRepublicStatement: BrokerForm = {
  header: "Date,Type,ISIN,Name,Shares,Price,Amount,Fee,Tax,Currency,Note,Status",
  rowsOf: tradeRepublicStatementRow,
};
