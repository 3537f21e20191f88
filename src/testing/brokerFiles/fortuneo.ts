/*
 * Turns operations into semicolon-separated rows of ten columns, where empty cells must stay to
 * keep the others in place. Securities go by their name in capitals, without legal form or ISIN.
 * Each of the three functions returns an empty list for what this broker leaves out, and
 * `tellsMove` relies on that to know which moves the user must enter. Rows are reversed by
 * `brokerFile`, so a tax returned after its trade stands above it.
 */
import { type CorporateAction, isPayment, type Move } from "../trueOperations";
import { type Booked, type BrokerForm, comma, dayFirst, sharesAdded } from "./form";

/** By its name alone; no references, and of splits only shares that were given. */
function fortuneoRow(operation: Booked): string[] {
  const { day, type, amountEur } = operation;
  const net = comma(amountEur);
  if (operation.type === "SPLIT") {
    const { security, isBonus } = operation;
    const given = `OST de création avec ou sans droits - Attribution automatique;Euronext`;
    // The shares that were added, not the new total: 10 held with 11 for 10 give 1.
    const figures = `${sharesAdded(operation, "fortuneo")};0,00;0,00;0,00;0,00;EUR`;
    return isBonus ? [`${security.name.toUpperCase()};${given};${dayFirst(day)};${figures}`] : [];
  }
  if (isPayment(operation)) {
    const kind = operation.type === "CASH_DEPOSIT" ? "VIREMENT ENTRANT" : "VIREMENT SORTANT";
    return [`;${kind};;${dayFirst(day)};;;;;${net};EUR`];
  }
  const name = operation.security.name.toUpperCase();
  if (operation.type === "DIVIDEND") {
    const { taxEur } = operation;
    // An untaxed coupon has another label, and its gross equals its net.
    if (taxEur === 0) return [`${name};Coupon;;${dayFirst(day)};;;${net};0,00;${net};EUR`];
    // Gross, tax and net: 10 euros received after 2 of tax read 12,00;-2,00;10,00.
    const amounts = `${comma(amountEur + taxEur)};${comma(-taxEur)};${net}`;
    return [`${name};Encaissement coupons intérêt/dividende;;${dayFirst(day)};;;${amounts};EUR`];
  }
  const { quantity, priceEur, feeEur, taxEur } = operation;
  const kind = type === "BUY" ? "Achat Comptant" : "Vente Comptant";
  // What was paid before the transaction tax, which follows in `taxRow`; counting it here too
  // would tell it twice.
  const paid = comma(amountEur + taxEur);
  const figures = [comma(priceEur), comma(quantity * priceEur), comma(feeEur), paid].join(";");
  const row = `${name};${kind};Euronext;${dayFirst(day)};${quantity};${figures};EUR`;
  const tax = `${comma(-taxEur)};0,00;${comma(-taxEur)}`;
  const taxRow = `${name};TAXE TRANSAC FINAN;Euronext;${dayFirst(day)};${quantity};0,00;${tax};EUR`;
  return taxEur > 0 ? [row, taxRow] : [row];
}

/** With the amount that will be paid some days later, before tax. */
function announcement(action: CorporateAction): string[] {
  if (action.type !== "ANNOUNCEMENT") return [];
  const [name, gross] = [action.security.name.toUpperCase(), comma(action.grossEur)];
  const kind = "OST de création de coupons - Détachement coupon optionnel";
  return [`${name};${kind};Euronext;${dayFirst(action.day)};;0,00;${gross};0,00;${gross};EUR`];
}

/** What leaves isn't told. */
function arrival({ day, type, security, quantity }: Move): string[] {
  const told = `Transfert de portefeuille entrant;;${dayFirst(day)};${quantity}`;
  const row = `${security.name.toUpperCase()};${told};0,00;0,00;0,00;0,00;EUR`;
  // A departure gives no row.
  return type === "ARRIVAL" ? [row] : [];
}

export const fortuneo: BrokerForm = {
  header:
    "libellé;Opération;Place;Date;Qté;Prix d'éxé;Montant brut;Courtage/Prélèvement;Montant net;Devise",
  rowsOf: fortuneoRow,
  movesOf: arrival,
  actionsOf: announcement,
  tells: ["BONUS", "ANNOUNCEMENT", "DIVIDEND_TAX", "TRANSACTION_TAX"],
  isNewestFirst: true,
};
