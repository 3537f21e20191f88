import { CURRENCY_CODES } from "../../../../core/reference/currencies";
import { isPence, readCurrency, readLocaleNumber } from "../../toolbox/numbers";

const SAXO_TRADE_CURRENCIES = CURRENCY_CODES;
const TRADE_EVENT =
  /^(Acheter|Vendre|Cancel|Rebook) (-?[\d,. ]+) @ ([\d,. ]+?)(?: ([A-Za-z]{3,4}))?$/;

export interface SaxoTradeEvent {
  verb: string;
  signedQuantity: number;
  quantity: number;
  price: number;
  /** Nothing when the event names none. */
  currency: string | undefined;
}

/** "Acheter 1 000 @ 12,50 EUR". The event's blanks are single ones. */
export function parseSaxoTradeEvent(event: string): SaxoTradeEvent | undefined {
  const [, verb, quantityText, priceText, unit] = TRADE_EVENT.exec(event) ?? [];
  const signedQuantity = readLocaleNumber(quantityText);
  const price = readLocaleNumber(priceText);
  const currency = isPence(unit) ? "GBP" : readCurrency(unit, SAXO_TRADE_CURRENCIES);
  if (!verb || signedQuantity === undefined || price === undefined) return undefined;
  if (unit && !currency) return undefined;
  return {
    verb,
    signedQuantity,
    quantity: Math.abs(signedQuantity),
    currency,
    price: isPence(unit) ? price / 100 : price,
  };
}
