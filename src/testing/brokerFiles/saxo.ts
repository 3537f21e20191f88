/*
 * Builds the semicolon-separated rows of thirteen columns that the plain export has, the last four
 * naming the security. `saxoDetailed` takes the header and the functions for rows and actions from
 * here, so a change of columns or order numbers reaches the workbook too. Moves are told in the
 * plain file alone.
 */
import { type CorporateAction, isPayment, type Move } from "../trueOperations";
import { EUR_PER_USD } from "../trueSecurities";
import {
  type Booked,
  type BrokerForm,
  comma,
  type FileOptions,
  fullName,
  localPrice,
  symbolOnly,
} from "./form";

/** By its symbol with its place; a split as an event of unknown size. */
function saxoRow(operation: Booked, { withoutIsin }: FileOptions): string[] {
  const { id, day, type, amountEur } = operation;
  const amount = comma(amountEur);
  // Euros for one unit of the currency; payments are in euros, so theirs is 1.
  const rate = isPayment(operation) || operation.security.currency === "EUR" ? 1 : EUR_PER_USD;
  const row = (kind: string, event: string, order: string, named: string) =>
    `1000001;1000001EUR;${day};${day};${kind};${event};${amount};${comma(rate)};${order};${named}`;
  if (isPayment(operation)) {
    const event = operation.type === "CASH_DEPOSIT" ? "Dépôt" : "Retrait";
    return [row("Transfert d'espèces", event, "", ";EUR;;")];
  }
  const { security } = operation;
  // Operations with an even id use the listing in `formerly`, or else in `elsewhere`, if the
  // security has one. One security can thus appear under two symbols, which its ISIN alone ties
  // together.
  const { isin, currency, elsewhere, formerly } = security;
  // Who sees no ISIN can't know that a share of two places is one.
  const { symbol, place } = (!withoutIsin && id % 2 === 0 && (formerly ?? elsewhere)) || security;
  const listing = `${symbolOnly(symbol)}:${place}`;
  const named = `${withoutIsin ? "" : isin};${currency};${listing};${fullName(security)}`;
  if (operation.type === "DIVIDEND") {
    return [row("Opération sur titres", "Dividende en espèces", "", named)];
  }
  if (operation.type === "SPLIT") {
    // 4 for 1 counts as an issue, 1 for 5 as a regrouping. The ratio isn't told.
    const event = operation.to > operation.from ? "Émission de titres" : "Regroupement de titres";
    return operation.held.saxo ? [row("Opération sur titres", event, "", named)] : [];
  }
  const { quantity, order } = operation;
  const price = `${comma(localPrice(operation), 4)} ${currency}`;
  const event =
    type === "BUY" ? `Acheter ${quantity} @ ${price}` : `Vendre -${quantity} @ ${price}`;
  // `operationRows` of the workbook computes the same order number; the two must stay equal.
  return [row("Opération", event, String(5_000_000_000 + order), named)];
}

/** At the price of that day, which says nothing of what they had cost. */
function saxoMove({ id, day, type, security, quantity }: Move): string[] {
  const shares = type === "ARRIVAL" ? `entrant ${quantity}` : `sortant -${quantity}`;
  const event = `Transfert ${shares} @ 123,45 ${security.currency}`;
  const listing = `${symbolOnly(security.symbol)}:${security.place}`;
  const named = `${security.isin};${security.currency};${listing};${fullName(security)}`;
  // Moves count from six billion, apart from the orders that count from five. No money is booked,
  // hence the 0 and the rate of 1.
  return [`1000001;1000001EUR;${day};${day};Opération;${event};0;1;${6_000_000_000 + id};${named}`];
}

/** Without a number of shares: the detailed file has it. */
function saxoAction(action: CorporateAction): string[] {
  if (action.type === "ANNOUNCEMENT") return [];
  const { day, amountEur, security } = action;
  // Compared as objects: an exchange into the very same security is told as a division, one into
  // another as a merger.
  const isOfOne = action.type === "EXCHANGE" && action.successor === security;
  const event = isOfOne ? "Division d'actions" : "Fusion";
  const listing = `${symbolOnly(security.symbol)}:${security.place}`;
  const named = `${security.isin};${security.currency};${listing};${fullName(security)}`;
  const told = `Opération sur titres;${event};${comma(amountEur)}`;
  return [`1000001;1000001EUR;${day};${day};${told};1;;${named}`];
}

export const saxo: BrokerForm = {
  header:
    "ID client;Compte ID;Date d'opération;Date de valeur;Type;Événement;Montant comptabilisé;Taux de change;Ordre ID;Code ISIN de l'instrument;Devise de l'instrument;Symbole;Instrument",
  rowsOf: saxoRow,
  movesOf: saxoMove,
  actionsOf: saxoAction,
  tells: ["SPLIT", "EXCHANGE", "TAKEOVER", "DIVIDEND_TAX"],
  isNewestFirst: true,
};
