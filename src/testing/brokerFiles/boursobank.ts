/*
 * Writes operations as rows of a French bank's export, with decimal commas, days first and grouped
 * thousands. Payments, dividends, trades and arriving shares each have their own label, while
 * splits and departing shares give no row. The transaction tax gets a row of its own beside its
 * trade.
 */
import { isPayment, type Move } from "../trueOperations";
import { EUR_PER_USD } from "../trueSecurities";
import { type Booked, type BrokerForm, comma, dayFirst, localPrice } from "./form";

/** No importer knows this bank. Its amounts are in euros, whatever the sign beside the price. */
function boursobankRow(operation: Booked): string[] {
  const { day, type, amountEur } = operation;
  const days = `${dayFirst(day)};${dayFirst(day)}`;
  // The comma in the pattern keeps the decimals ungrouped: -1234567.5 becomes -1 234 567,50.
  const written = (amount: number) => comma(amount).replace(/\B(?=(\d{3})+,)/g, " ");
  if (operation.type === "SPLIT") return [];
  if (isPayment(operation)) return [`${days};VIR SEPA;;;${written(amountEur)};0;0,00 €`];
  const { name, isin, currency } = operation.security;
  const security = `${name.toUpperCase()};${isin}`;
  const sign = currency === "USD" ? "$" : "€";
  if (operation.type === "DIVIDEND") {
    const price = currency === "USD" ? amountEur / EUR_PER_USD : amountEur;
    return [`${days};COUPONS;${security};${written(amountEur)};1;${comma(price)} ${sign}`];
  }
  const { quantity, taxEur } = operation;
  const kind = type === "BUY" ? "ACHAT COMPTANT" : "VENTE COMPTANT";
  const price = `${comma(localPrice(operation), 4)} ${sign}`;
  // The tax is added back here because the next row books it: an amount of -80.32 with 0.32 of tax
  // gives -80,00 and -0,32, which together are the amount again.
  const row = `${days};${kind};${security};${written(amountEur + taxEur)};${quantity};${price}`;
  const tax = `${days};TAXE TRANSACTIONS FINANCIERES;${security};${comma(-taxEur)};0;0,00 €`;
  return taxEur > 0 ? [row, tax] : [row];
}

/** At the price of that day. What leaves isn't told. */
function arrival({ day, type, security, quantity }: Move): string[] {
  const days = `${dayFirst(day)};${dayFirst(day)}`;
  const named = `${security.name.toUpperCase()};${security.isin}`;
  return type === "ARRIVAL"
    ? [`${days};DEPOT DE TITRES VIFS;${named};0,00;${quantity};123,4500 €`]
    : [];
}

export const boursobank: BrokerForm = {
  header: "Date opération;Date valeur;Opération;Valeur;Code ISIN;Montant;Quantité;Cours",
  rowsOf: boursobankRow,
  movesOf: arrival,
  tells: ["TRANSACTION_TAX"],
  isNewestFirst: true,
};
