import { isPayment, type Move, type Operation } from "../trueOperations";
import { isCrypto } from "../trueSecurities";
import { type Booked, type BrokerForm, sharesAdded } from "./form";

const quoted = (cells: readonly (string | number)[]) => cells.map((cell) => `"${cell}"`).join(",");

function tradeRepublicLine(
  operation: Operation,
  [category, kind]: readonly [string, string],
  figures: readonly (string | number)[],
): string {
  const { id, day } = operation;
  const time = `${day}T16:${String(id % 60).padStart(2, "0")}:00.000Z`;
  const { name, isin, symbol } = isPayment(operation) ? NOTHING : operation.security;
  const isOfCrypto = isCrypto({ isin });
  const about = [isOfCrypto ? "CRYPTO" : "", name, isOfCrypto ? symbol.replace("-USD", "") : isin];
  const end = ["", "EUR", "", "", "", "", `id-${id}`, "", "", "", ""];
  return quoted([time, day, "DEFAULT", category, kind, ...about, ...figures, ...end]);
}

const NOTHING = { name: "", isin: "", symbol: "" };

/** By its ISIN alone; a split by the shares that were added. */
function tradeRepublicRow(operation: Booked): string[] {
  const { type, amountEur } = operation;
  const row = (...told: [[string, string], (string | number)[]]) => [
    tradeRepublicLine(operation, ...told),
  ];
  if (isPayment(operation)) {
    const kind = amountEur > 0 ? "CUSTOMER_INBOUND" : "CUSTOMER_OUTBOUND_REQUEST";
    return row(["CASH", kind], ["", "", amountEur.toFixed(2), ""]);
  }
  if (operation.type === "DIVIDEND") {
    return row(["CASH", type], ["", "", amountEur.toFixed(2), ""]);
  }
  if (operation.type === "SPLIT") {
    const added = sharesAdded(operation, "tradeRepublic");
    return added === 0 ? [] : row(["CORPORATE_ACTION", type], [added.toFixed(10), "", "", ""]);
  }
  const { quantity, priceEur, feeEur } = operation;
  const sign = type === "BUY" ? 1 : -1;
  const shares = (sign * quantity).toFixed(10);
  const value = (-sign * quantity * priceEur).toFixed(2);
  const fee = feeEur === 0 ? "" : (-feeEur).toFixed(2);
  return row(["TRADING", type], [shares, priceEur.toFixed(6), value, fee]);
}

/** Shares from another broker, without a price. */
function tradeRepublicArrival(move: Move): string[] {
  const figures = [move.quantity.toFixed(10), "", "", ""];
  return move.type === "ARRIVAL"
    ? [tradeRepublicLine(move, ["DELIVERY", "FREE_RECEIPT"], figures)]
    : [];
}

export const tradeRepublic: BrokerForm = {
  header:
    "datetime,date,account_type,category,type,asset_class,name,symbol,shares,price,amount,fee,tax,currency,original_amount,original_currency,fx_rate,description,transaction_id,counterparty_name,counterparty_iban,payment_reference,mcc_code",
  rowsOf: tradeRepublicRow,
  movesOf: tradeRepublicArrival,
  tells: ["SPLIT"],
};
