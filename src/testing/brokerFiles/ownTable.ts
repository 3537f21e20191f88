import { type Booked, type BrokerForm, dayFirst, localPrice } from "./form";

/** Whoever keeps a table of his purchases and sales seldom has the fees, and rounds the price. */
function tradeRow(operation: Booked): string[] {
  if (operation.type !== "BUY" && operation.type !== "SELL") return [];
  const { day, type, security, quantity } = operation;
  const { name, isin, currency } = security;
  const figures = [quantity, localPrice(operation).toFixed(2).replace(".", ","), currency];
  return [[dayFirst(day), type === "BUY" ? "Achat" : "Vente", name, isin, ...figures].join(";")];
}

export const ownTable: BrokerForm = {
  header: "Date;Type;Titre;ISIN;Quantité;Prix;Devise",
  rowsOf: tradeRow,
};
