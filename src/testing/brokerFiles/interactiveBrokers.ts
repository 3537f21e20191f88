/*
 * Writes one text in which the rows of several tables are mixed, told apart by their first cell;
 * the header has the column names of them all. Trades, moves and corporate actions name a security
 * by its symbol, so `described` adds a row that ties the symbol to its ISIN. Euro amounts are
 * converted by `inCurrency`, except for payments, which stay in euros. The form doesn't ask for
 * newest first, so rows keep the order in which they were built.
 */
import { type CorporateAction, isPayment, type Move, type Trade } from "../trueOperations";
import { EUR_PER_USD, type Security } from "../trueSecurities";
import {
  type Booked,
  type BrokerForm,
  fullName,
  localPrice,
  sharesAdded,
  symbolOnly,
} from "./form";

/*
 * A statement of many tables, each row under the name of its own. All amounts are in the currency of the
 * security.
 */

const inCurrency = (amountEur: number, { currency }: Security) =>
  (currency === "USD" ? amountEur / EUR_PER_USD : amountEur).toFixed(6);

/**
 * Commas are taken out because the name stands in cells without quotes.
 */
const plainName = (security: Security) => fullName(security).replaceAll(",", "").toUpperCase();

/**
 * Another symbol can be given for shares whose own has passed to a successor. The row comes with
 * each operation, so the same one can stand in the file many times.
 */
const described = (security: Security, symbol = symbolOnly(security.symbol)) =>
  `Financial Instrument Information,Data,Stocks,${symbol},${plainName(security)},1,${security.isin}`;

function tradeRows(trade: Trade): string[] {
  const { id, day, type, security, quantity, feeEur, taxEur, amountEur } = trade;
  const symbol = symbolOnly(security.symbol);
  const { currency } = security;
  // Sales have a negative number of shares.
  const shares = type === "BUY" ? quantity : -quantity;
  const price = localPrice(trade).toFixed(6);
  // Fee and tax are added back to get the bare value of the shares: -201.60 with a fee of 1 and a
  // tax of 0.60 gives -200. The fee has the next column, the tax its own row.
  const proceeds = inCurrency(amountEur + feeEur + taxEur, security);
  // Quoted, since a comma stands between day and time. The id gives the seconds, from 00 to 59.
  const time = `"${day}, 10:00:${String(id % 60).padStart(2, "0")}"`;
  const costs = `${proceeds},${inCurrency(-feeEur, security)}`;
  const row = `Trades,Data,Order,Stocks,${currency},${symbol},${time},${shares},${price},${price},${costs},0,0,0,O`;
  const tax = `Transaction Fees,Data,Stocks,${currency},"${day}, 20:20:00",${symbol},French Daily Trade Charge Tax,-,${price},${inCurrency(-taxEur, security)},`;
  return [described(security), row, ...(taxEur > 0 ? [tax] : [])];
}

interface Shares {
  quantity: number;
  /**
   * What was paid for them, zero unless given.
   */
  moneyEur?: number;
  security: Security;
  symbol?: string;
}

/** What happened to `of` is told in the same words for all shares that moved. */
function actionRow(
  { day, security: of }: { day: string; security: Security },
  told: string,
  { quantity, moneyEur = 0, security, symbol = symbolOnly(security.symbol) }: Shares,
): string {
  // The first ISIN is of the security it happened to, the last of the shares this row moves; they
  // differ for the successor in an exchange. The commas between the brackets call for quotes.
  const description = `${symbolOnly(of.symbol)}(${of.isin}) ${told} (${symbol}, ${plainName(security)}, ${security.isin})`;
  const figures = `${quantity},${inCurrency(moneyEur, of)},0,0`;
  return `Corporate Actions,Data,Stocks,${of.currency},${day},"${day}, 20:25:00","${description}",${figures},`;
}

function rowsOf(operation: Booked): string[] {
  const { day, amountEur } = operation;
  if (isPayment(operation)) {
    return [`Deposits & Withdrawals,Data,EUR,${day},Electronic Fund Transfer,${amountEur}`];
  }
  const { security } = operation;
  if (operation.type === "SPLIT") {
    // The difference, not the new total: 10 held split 4 for 1 give 30, and 1 for 5 gives -8.
    const quantity = sharesAdded(operation, "interactiveBrokers");
    const { from, to, isBonus } = operation;
    // Without a change in shares, even the row that describes the security is left out.
    if (quantity === 0) return [];
    return [
      described(security),
      actionRow(operation, isBonus ? "Stock Dividend" : `Split ${to} for ${from}`, {
        quantity,
        security,
      }),
    ];
  }
  if (operation.type !== "DIVIDEND") return tradeRows(operation);
  const { taxEur } = operation;
  const { currency, isin, symbol } = security;
  // The 0.37 is fixed wording and isn't derived from the amounts. Dividend and withheld tax repeat
  // this text, so their rows can be matched.
  const paid = `${symbolOnly(symbol)}(${isin}) Cash Dividend ${currency} 0.37 per Share`;
  const gross = inCurrency(amountEur + taxEur, security);
  const tax = inCurrency(-taxEur, security);
  return [
    `Dividends,Data,${currency},${day},${paid} (Ordinary Dividend),${gross}`,
    ...(taxEur > 0 ? [`Withholding Tax,Data,${currency},${day},${paid} - US Tax,${tax},`] : []),
  ];
}

function actionRows(action: CorporateAction): string[] {
  const { security } = action;
  if (action.type === "ANNOUNCEMENT") return [];
  const { quantity, amountEur: moneyEur } = action;
  if (action.type === "TAKEOVER") {
    // The 1.00 is fixed wording too; the real sum goes into the proceeds.
    const told = `Merged(Acquisition) for ${security.currency} 1.00 per Share`;
    return [
      described(security),
      actionRow(action, told, { quantity: -quantity, moneyEur, security }),
    ];
  }
  const { successor, received } = action;
  // When the successor keeps the symbol, the old shares get ".OLD" after theirs. Otherwise one
  // symbol would be described with two ISINs.
  const isRenamed = successor.symbol === security.symbol;
  const symbol = `${symbolOnly(security.symbol)}${isRenamed ? ".OLD" : ""}`;
  const told = isRenamed
    ? `CUSIP/ISIN Change to (${successor.isin})`
    : `Merged(Acquisition) WITH ${successor.isin} ${received} for ${quantity}`;
  // Both securities are described before the two rows that use their symbols. The money of an
  // exchange isn't told, and `tells` doesn't name FRACTION.
  return [
    described(successor),
    described(security, symbol),
    actionRow(action, told, { quantity: received, security: successor }),
    actionRow(action, told, { quantity: -quantity, security, symbol }),
  ];
}

function moveRows({ day, type, security, quantity }: Move): string[] {
  // Direction and sign go together: 10 shares that leave are "Out" and -10.
  const [direction, shares] = type === "ARRIVAL" ? ["In", quantity] : ["Out", -quantity];
  const about = `${security.currency},${symbolOnly(security.symbol)},${day}`;
  // No price is given, and the market value is a made-up 123 for each share, so it says nothing of
  // their cost.
  const value = `--,${shares * 123},0,0,`;
  return [
    described(security),
    `Transfers,Data,Stocks,${about},FOP,${direction},--,BANQUE,${shares},${value}`,
  ];
}

/**
 * The line breaks in the header are part of the file, so its lines must not be indented.
 */
export const interactiveBrokers: BrokerForm = {
  header: `Statement,Header,Field Name,Field Value
Trades,Header,DataDiscriminator,Asset Category,Currency,Symbol,Date/Time,Quantity,T. Price,C. Price,Proceeds,Comm/Fee,Basis,Realized P/L,MTM P/L,Code
Corporate Actions,Header,Asset Category,Currency,Report Date,Date/Time,Description,Quantity,Proceeds,Value,Realized P/L,Code
Transaction Fees,Header,Asset Category,Currency,Date/Time,Symbol,Description,Quantity,Trade Price,Amount,Code
Transfers,Header,Asset Category,Currency,Symbol,Date,Type,Direction,Xfer Company,Xfer Account,Qty,Xfer Price,Market Value,Realized P/L,Cash Amount,Code
Deposits & Withdrawals,Header,Currency,Settle Date,Description,Amount
Dividends,Header,Currency,Date,Description,Amount
Withholding Tax,Header,Currency,Date,Description,Amount,Code
Financial Instrument Information,Header,Asset Category,Symbol,Description,Conid,Security ID`,
  rowsOf,
  movesOf: moveRows,
  actionsOf: actionRows,
  tells: ["SPLIT", "BONUS", "EXCHANGE", "TAKEOVER", "DIVIDEND_TAX", "TRANSACTION_TAX"],
};
