import { isPayment } from "../trueOperations";
import { EUR_PER_USD } from "../trueSecurities";
import { type Booked, type BrokerForm, fullName, localPrice, symbolOnly } from "./form";

/** By a bare symbol, its ISIN and the currency of its price; no splits. */
function trading212Row(operation: Booked): string[] {
  const { id, day, type, amountEur } = operation;
  const time = `${day} 10:00:${String(id % 60).padStart(2, "0")}`;
  const total = Math.abs(amountEur).toFixed(2);
  if (operation.type === "SPLIT") return [];
  if (isPayment(operation)) {
    const kind = operation.type === "CASH_DEPOSIT" ? "Deposit" : "Withdrawal";
    return [`${kind},${time},,,,,D${id},,,,,${amountEur.toFixed(2)},EUR,,`];
  }
  const { isin, symbol, currency } = operation.security;
  const named = `${time},${isin},${symbolOnly(symbol)},"${fullName(operation.security)}",`;
  if (operation.type === "DIVIDEND") {
    const perShare = currency === "USD" ? Math.abs(amountEur) / EUR_PER_USD : Math.abs(amountEur);
    const price = `${perShare.toFixed(4)},${currency}`;
    return [`Dividend (Dividend),${named},,1.0,${price},Not available,${total},EUR,,`];
  }
  const { quantity, feeEur } = operation;
  const kind = type === "BUY" ? "Market buy" : "Market sell";
  const price = `${localPrice(operation).toFixed(4)},${currency}`;
  const rate = currency === "USD" ? (1 / EUR_PER_USD).toFixed(8) : "1.00000000";
  const fee = feeEur === 0 ? "," : `${feeEur.toFixed(2)},EUR`;
  return [`${kind},${named},EOF${id},${quantity.toFixed(10)},${price},${rate},${total},EUR,${fee}`];
}

export const trading212: BrokerForm = {
  header:
    "Action,Time (UTC),ISIN,Ticker,Name,Notes,ID,No. of shares,Price / share,Currency (Price / share),Exchange rate,Total,Currency (Total),Currency conversion fee,Currency (Currency conversion fee)",
  rowsOf: trading212Row,
};
