/*
 * Reads the text of a trade into its kind, quantity, price and currency. One pattern built from
 * the verbs cuts the text up, the verb then decides how commas are read, and a text that fails at
 * any step gives undefined instead of a half-read trade.
 */
import { CURRENCY_CODES } from "../../../../core/reference/currencies";
import { isPence, readCurrency, readLocaleNumber } from "../../toolbox/numbers";

const SAXO_TRADE_CURRENCIES = CURRENCY_CODES;

export type SaxoTradeKind = "buy" | "sell" | "transfer-in" | "transfer-out" | "cancel" | "rebook";

const VERBS = new Map<string, SaxoTradeKind>([
  ["acheter", "buy"],
  ["buy", "buy"],
  ["vendre", "sell"],
  ["sell", "sell"],
  ["transfert entrant", "transfer-in"],
  ["transfer in", "transfer-in"],
  ["transfert sortant", "transfer-out"],
  ["transfer out", "transfer-out"],
  ["cancel", "cancel"],
  ["rebook", "rebook"],
]);
/**
 * The blank after "transfer" keeps the French "transfert entrant" out.
 */
const ENGLISH = /^(buy|sell|transfer )/i;

const TRADE_EVENT = new RegExp(
  `^(${[...VERBS.keys()].join("|")}) (-?[\\d,. ]+) @ ([\\d,. ]+?)(?: ([A-Za-z]{3,4}))?$`,
  "i",
);

export interface SaxoTradeEvent {
  kind: SaxoTradeKind;
  signedQuantity: number;
  quantity: number;
  price: number;
  /** Nothing when the event names none. */
  currency: string | undefined;
}

/** "1,000" are a thousand in English, and one in French. */
const withoutGrouping = (text = "") =>
  /^-?[1-9]\d{0,2}(,\d{3})+(\.\d+)?$/.test(text) ? text.replaceAll(",", "") : text;

/** "Acheter 1 000 @ 12,50 EUR". The event's blanks are single ones. */
export function parseSaxoTradeEvent(event: string): SaxoTradeEvent | undefined {
  const [, verb = "", quantityText, priceText, unit] = TRADE_EVENT.exec(event) ?? [];
  const kind = VERBS.get(verb.toLowerCase());
  const read = (text: string | undefined) =>
    readLocaleNumber(ENGLISH.test(verb) ? withoutGrouping(text) : text);
  const signedQuantity = read(quantityText);
  const price = read(priceText);
  // Pence count as pounds, and the price is divided by 100 below: 250 in pence becomes 2.5 GBP.
  const currency = isPence(unit) ? "GBP" : readCurrency(unit, SAXO_TRADE_CURRENCIES);
  if (!kind || signedQuantity === undefined || price === undefined) return undefined;
  // A unit that is no known currency refuses the trade, whereas a missing one only leaves the
  // currency undefined.
  if (unit && !currency) return undefined;
  return {
    kind,
    signedQuantity,
    quantity: Math.abs(signedQuantity),
    currency,
    price: isPence(unit) ? price / 100 : price,
  };
}
