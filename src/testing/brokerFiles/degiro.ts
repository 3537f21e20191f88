/*
 * Renders operations as rows of two French comma-separated exports, `degiro` for trades and moved
 * shares, `degiroStatement` for money. A trade stands in both, tied by the same `order-`
 * reference, while payments and dividends reach the statement alone. Both sides ask
 * `isPaidInStatement` about the money of an exchange, so that it isn't told twice. Rows are built
 * in the order of the operations and `brokerFile` reverses the whole list, so what an operation
 * returns last stands first in the file.
 */
import { type CorporateAction, isPayment, type Split, type Trade } from "../trueOperations";
import { EUR_PER_USD, type Security } from "../trueSecurities";
import { type Booked, type BrokerForm, comma, fullName, localPrice } from "./form";

/*
 * Two files: one of the trades, in which corporate actions look like them, and the account's statement. What
 * was paid for shares that were taken over stands in the second alone, as do taxes.
 */

const dayWithHyphens = (day: string) => day.split("-").reverse().join("-");
/**
 * The decimal comma is the separator too, so the cell needs its quotes: 1234.5 is written as
 * "1234,50".
 */
const cell = (amount: number, decimals = 2) => `"${comma(amount, decimals)}"`;
/**
 * Euros for one unit of the security's currency: amounts in euros are divided by it. Any currency
 * but USD counts as the euro.
 */
const rateOf = ({ currency }: Security) => (currency === "USD" ? EUR_PER_USD : 1);

interface Shares {
  security: Security;
  /**
   * Positive for shares that come, negative for those that go. It must not be zero, since the
   * price is found by dividing by it.
   */
  quantity: number;
  /** What they are worth in the row, whichever way they go. */
  valueEur: number;
}

/** Nobody has ordered it. */
function rowWithoutOrder(day: string, { security, quantity, valueEur }: Shares): string {
  const { isin, currency } = security;
  // Money runs against the shares: 10 that come, worth 400 euros, give -400, and for a security in
  // euros a price of 40,0000 once the sign is dropped.
  const value = quantity > 0 ? -valueEur : valueEur;
  const local = value / rateOf(security);
  const price = cell(Math.abs(local / quantity), 4);
  const rate = currency === "USD" ? cell(1 / EUR_PER_USD, 4) : "";
  const named = `${dayWithHyphens(day)},00:00,${fullName(security)},${isin},EPA,`;
  const amounts = `${price},${currency},${cell(local)},${currency},${cell(value)},${rate}`;
  return `${named},${cell(quantity, 4)},${amounts},"0,00",,${cell(value)},`;
}

/** Some are told with the money for a fraction, others leave it to the statement. */
const isPaidInStatement = ({ id }: CorporateAction) => id % 2 === 0;

function splitRows({ day, security, from, to, held }: Split): string[] {
  const quantity = held.degiro ?? 0;
  // Who held none gets no rows; going on would divide zero by zero and print NaN as the price.
  if (quantity === 0) return [];
  // The 40 euros are arbitrary, but both rows must share the value to cancel out. With 10 shares
  // split 4 for 1, 40 come at 10 for -400 and 10 go at 40 for 400.
  const valueEur = quantity * 40;
  return [
    rowWithoutOrder(day, { security, quantity: (quantity * to) / from, valueEur }),
    rowWithoutOrder(day, { security, quantity: -quantity, valueEur }),
  ];
}

function actionRows(action: CorporateAction): string[] {
  const { day, security } = action;
  if (action.type === "ANNOUNCEMENT") return [];
  const quantity = -action.quantity;
  // Worth nothing here, because `statementActions` tells the money.
  if (action.type === "TAKEOVER")
    return [rowWithoutOrder(day, { security, quantity, valueEur: 0 })];
  const { successor, received, priceEur, amountEur } = action;
  const valueEur = received * priceEur;
  // Money for a fraction raises what the old shares are worth, so the two rows differ by it. With
  // 3 received at 20 euros and 5 paid, they say 65 and -60; if the statement has the 5, they say
  // 60 and -60.
  const isPaid = !isPaidInStatement(action);
  return [
    rowWithoutOrder(day, { security, quantity, valueEur: valueEur + (isPaid ? amountEur : 0) }),
    rowWithoutOrder(day, { security: successor, quantity: received, valueEur }),
  ];
}

function tradeRow(trade: Trade): string {
  const { id, day, type, security, quantity, priceEur, feeEur, taxEur, amountEur, order } = trade;
  const sign = type === "BUY" ? 1 : -1;
  const { isin, currency } = security;
  // A purchase of 10 at 20 euros has the quantity 10 and the value -200; a sale has both signs
  // turned.
  const value = -sign * quantity * priceEur;
  const local = `${cell(value / rateOf(security))},${currency}`;
  const rate = currency === "USD" ? cell(1 / EUR_PER_USD, 4) : "";
  const time = `16:${String(id % 60).padStart(2, "0")}`;
  const named = `${dayWithHyphens(day)},${time},${fullName(security)},${isin},EPA,XPAR`;
  const price = `${cell(sign * quantity, 4)},${cell(localPrice(trade), 4)},${currency}`;
  const fee = feeEur === 0 ? "" : cell(-feeEur);
  // The tax is added back, as it has its own row in the statement: -201.60 with 0.60 of tax is
  // told as -201,00.
  return `${named},${price},${local},${cell(value)},${rate},"0,00",${fee},${cell(amountEur + taxEur)},order-${order}`;
}

/**
 * `brokerTells` looks up `degiro` for both files, so `tells` also names what the statement alone
 * shows, such as the taxes.
 */
export const degiro: BrokerForm = {
  header:
    "Date,Heure,Produit,Code ISIN,Place boursière,Lieu d'exécution,Quantité,Cours,,Montant devise locale,,Montant EUR,Taux de change,Frais conversion AutoFX,Frais de courtage et/ou de parties,Montant négocié EUR,ID Ordre",
  rowsOf: (operation) => {
    if (operation.type === "SPLIT") return splitRows(operation);
    // Payments and dividends give no row here; `statementRows` has them.
    return operation.type === "BUY" || operation.type === "SELL" ? [tradeRow(operation)] : [];
  },
  actionsOf: actionRows,
  tells: ["SPLIT", "EXCHANGE", "FRACTION", "TAKEOVER", "DIVIDEND_TAX", "TRANSACTION_TAX"],
  isNewestFirst: true,
};

interface Movement {
  security?: Security;
  description: string;
  amount: number;
  currency?: string;
  order?: string;
}

function movementRow(day: string, time: string, movement: Movement): string {
  const { security, description, amount, currency = "EUR", order = "" } = movement;
  // The lone comma keeps the two columns of name and ISIN in place, though empty.
  const named = security ? `${fullName(security)},${security.isin}` : ",";
  const date = dayWithHyphens(day);
  return `${date},${time},${date},${named},${description},,${currency},${cell(amount)},${currency},"0,00",${order}`;
}

function statementRows(operation: Booked): string[] {
  const { id, day, type, amountEur } = operation;
  const time = `09:${String(id % 60).padStart(2, "0")}`;
  if (isPayment(operation)) {
    // The sign of the amount decides, not the type of the payment.
    const description = amountEur > 0 ? "Dépôt flatex" : "Retrait flatex";
    return [movementRow(day, time, { description, amount: amountEur })];
  }
  if (operation.type === "SPLIT") return [];
  const { security, taxEur } = operation;
  if (operation.type === "DIVIDEND") {
    const { currency } = security;
    const rate = rateOf(security);
    // Net and tax are rounded first and the gross is their sum, so that dividend, tax and
    // exchanged dollars add up to zero to the cent. At a rate of 0.9, 10 euros net and 2 of tax
    // give 13.33 - 2.22 - 11.11.
    const net = Number((amountEur / rate).toFixed(2));
    const tax = Number((taxEur / rate).toFixed(2));
    // Without tax its row has the amount zero and is filtered out.
    const rows = [
      { security, description: "Impôts sur dividende", amount: -tax, currency },
      { security, description: "Dividende", amount: net + tax, currency },
    ].filter(({ amount }) => amount !== 0);
    // The net leaves in the security's currency and comes back in euros, the default of
    // `movementRow`.
    const changed = [
      { description: "Opération de change - Débit", amount: -net, currency },
      { description: "Operation de change - Crédit", amount: amountEur },
    ];
    const told = rows.map((movement) => movementRow(day, time, movement));
    const exchange = changed.map((movement) => movementRow(day, "23:10", movement));
    return currency === "EUR" ? told : [...told, ...exchange];
  }
  const order = `order-${operation.order}`;
  const kind = type === "BUY" ? "Achat" : "Vente";
  const { quantity, priceEur, feeEur } = operation;
  // The price has a decimal comma, so the row below puts this text in quotes.
  const description = `${kind} ${quantity} ${fullName(security)}@${comma(priceEur)} EUR (${security.isin})`;
  const amount = (type === "BUY" ? -1 : 1) * quantity * priceEur;
  const fee = "Frais DEGIRO de courtage et/ou de parties tierces";
  const rows: Movement[] = [{ security, description: `"${description}"`, amount, order }];
  if (feeEur > 0) rows.push({ security, description: fee, amount: -feeEur, order });
  // The order's identifier isn't always there.
  const taxedOrder = id % 2 === 0 ? { order } : {};
  // The tax that `tradeRow` leaves out of its total.
  if (taxEur > 0) {
    rows.push({ security, description: "French Transaction Tax", amount: -taxEur, ...taxedOrder });
  }
  return rows.map((movement) => movementRow(day, time, movement));
}

function statementActions(action: CorporateAction): string[] {
  const { day, security, amountEur: amount } = action;
  // A takeover's money has no other place, whatever the action's id.
  const isPaid = action.type === "TAKEOVER" || isPaidInStatement(action);
  const description = "Règlement espèces opérations sur titres - Action";
  return isPaid && amount > 0 ? [movementRow(day, "10:30", { security, description, amount })] : [];
}

export const degiroStatement: BrokerForm = {
  header: "Date,Heure,Date de,Produit,Code ISIN,Description,FX,Mouvements,,Solde,,ID Ordre",
  rowsOf: statementRows,
  actionsOf: statementActions,
  isNewestFirst: true,
};
