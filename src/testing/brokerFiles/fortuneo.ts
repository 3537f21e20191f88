import { isPayment } from "../trueOperations";
import { type Booked, type BrokerForm, comma, dayFirst } from "./form";

/** By its name alone; no references and no splits. */
function fortuneoRow(operation: Booked): string[] {
  const { day, type, amountEur } = operation;
  const net = comma(amountEur);
  if (operation.type === "SPLIT") return [];
  if (isPayment(operation)) {
    const kind = operation.type === "CASH_DEPOSIT" ? "VIREMENT ENTRANT" : "VIREMENT SORTANT";
    return [`;${kind};;${dayFirst(day)};;;;;${net};EUR`];
  }
  const name = operation.security.name.toUpperCase();
  if (operation.type === "DIVIDEND") {
    return [`${name};Coupon;;${dayFirst(day)};;;${net};0,00;${net};EUR`];
  }
  const { quantity, priceEur, feeEur } = operation;
  const kind = type === "BUY" ? "Achat Comptant" : "Vente Comptant";
  const figures = [comma(priceEur), comma(quantity * priceEur), comma(feeEur), net].join(";");
  return [`${name};${kind};Euronext;${dayFirst(day)};${quantity};${figures};EUR`];
}

export const fortuneo: BrokerForm = {
  header:
    "libellé;Opération;Place;Date;Qté;Prix d'éxé;Montant brut;Courtage/Prélèvement;Montant net;Devise",
  rowsOf: fortuneoRow,
  isNewestFirst: true,
};
