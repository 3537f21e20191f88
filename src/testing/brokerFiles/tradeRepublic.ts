/*
 * Writes comma-separated rows in which each cell is quoted. All of them pass through
 * `tradeRepublicLine`, which fills the 23 columns, while the functions for operations, moves and
 * actions choose category, kind and figures. Shares and money are signed from the customer's side,
 * so a purchase has positive shares and a negative amount. The file keeps the order of the
 * operations.
 */
import { type CorporateAction, isPayment, type Move, type Operation } from "../trueOperations";
import { isCrypto, type Security } from "../trueSecurities";
import { type Booked, type BrokerForm, sharesAdded } from "./form";

const quoted = (cells: readonly (string | number)[]) => cells.map((cell) => `"${cell}"`).join(",");

/**
 * Payments have no security, but their three columns must still be there.
 */
const NOTHING = { name: "", isin: "", symbol: "" };

/** Of an operation with several rows. */
interface OtherRow {
  security?: Pick<Security, "name" | "isin" | "symbol">;
  /** Ends its reference. */
  part?: string;
}

/**
 * The security is that of the operation unless another is given, as for the successor in a merger.
 */
function tradeRepublicLine(
  operation: Operation,
  [category, kind]: readonly [string, string],
  figures: readonly (string | number)[],
  { security = isPayment(operation) ? NOTHING : operation.security, part = "" }: OtherRow = {},
): string {
  const { id, day } = operation;
  const time = `${day}T16:${String(id % 60).padStart(2, "0")}:00.000Z`;
  const { name, isin, symbol } = security;
  const isOfCrypto = isCrypto({ isin });
  // Crypto goes by its symbol without the currency, BTC for BTC-USD, in the column where others
  // have their ISIN.
  const about = [isOfCrypto ? "CRYPTO" : "", name, isOfCrypto ? symbol.replace("-USD", "") : isin];
  // In this order: callers pass blanks for what is missing, since an undefined figure would be
  // printed as such. The tax alone may be left out.
  const [shares, price, amount, fee, tax = ""] = figures;
  const told = [shares, price, amount, fee, tax, "EUR"] as (string | number)[];
  // The part keeps references distinct when an operation has two rows, such as id-7 and id-7-paid.
  const end = ["", "", "", "", `id-${id}${part}`, "", "", "", ""];
  return quoted([time, day, "DEFAULT", category, kind, ...about, ...told, ...end]);
}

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
    const { taxEur } = operation;
    // The amount beside it is gross: 10 euros received after 2 of tax read 12.00 and -2.00.
    const tax = taxEur === 0 ? "" : (-taxEur).toFixed(2);
    return row(["CASH", type], ["", "", (amountEur + taxEur).toFixed(2), "", tax]);
  }
  if (operation.type === "SPLIT") {
    const kind = operation.isBonus ? "BONUS_ISSUE" : type;
    const added = sharesAdded(operation, "tradeRepublic");
    // Nothing is told to who held nothing. A regrouping has negative shares.
    return added === 0 ? [] : row(["CORPORATE_ACTION", kind], [added.toFixed(10), "", "", ""]);
  }
  const { quantity, priceEur, feeEur } = operation;
  const sign = type === "BUY" ? 1 : -1;
  const shares = (sign * quantity).toFixed(10);
  // A purchase of 10 at 20 euros gives -200.00, without the fee, which has its own column. A
  // transaction tax isn't told.
  const value = (-sign * quantity * priceEur).toFixed(2);
  const fee = feeEur === 0 ? "" : (-feeEur).toFixed(2);
  return row(["TRADING", type], [shares, priceEur.toFixed(6), value, fee]);
}

/** Shares from another broker, or to one, without a price. */
function tradeRepublicMove(move: Move): string[] {
  // Arrivals and departures are both called FREE_RECEIPT, so the sign alone tells them apart.
  const shares = move.type === "ARRIVAL" ? move.quantity : -move.quantity;
  const figures = [shares.toFixed(10), "", "", ""];
  return [tradeRepublicLine(move, ["DELIVERY", "FREE_RECEIPT"], figures)];
}

/** What went, what came and the money each have a row; a split tells what was added. */
function tradeRepublicAction(action: CorporateAction): string[] {
  if (action.type === "ANNOUNCEMENT") return [];
  const { quantity, amountEur } = action;
  const moved = (kind: string, shares: number, other?: OtherRow) =>
    tradeRepublicLine(action, ["CORPORATE_ACTION", kind], [shares.toFixed(10), "", "", ""], other);
  if (action.type === "TAKEOVER") {
    const money = ["", "", amountEur.toFixed(2), ""];
    // Shares and money are separate rows, and the money has no number of shares.
    return [
      moved("LIQUIDATION", -quantity),
      tradeRepublicLine(action, ["CASH", "LIQUIDATION_PROCEEDS"], money, { part: "-paid" }),
    ];
  }
  const { successor, security, received } = action;
  // With the same object as successor, one row holds the difference: 10 shares that become 40 give
  // 30.
  if (successor === security) return [moved("SPLIT", received - quantity)];
  return [
    moved("MERGER", received, { security: successor, part: "-new" }),
    moved("MERGER", -quantity),
  ];
}

/**
 * `tells` leaves out TRANSACTION_TAX and FRACTION, for which no row is made.
 */
export const tradeRepublic: BrokerForm = {
  header:
    "datetime,date,account_type,category,type,asset_class,name,symbol,shares,price,amount,fee,tax,currency,original_amount,original_currency,fx_rate,description,transaction_id,counterparty_name,counterparty_iban,payment_reference,mcc_code",
  rowsOf: tradeRepublicRow,
  movesOf: tradeRepublicMove,
  actionsOf: tradeRepublicAction,
  tells: ["SPLIT", "BONUS", "EXCHANGE", "TAKEOVER", "DIVIDEND_TAX"],
};
