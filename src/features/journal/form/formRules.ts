import { amountToText, parseAmount } from "../../../core/format/parseAmount";
import type { FxRates } from "../../../core/market/records";
import { eurRateOf, tickerCurrencyFromSuffix } from "../../../core/reference/currencies";
import type { ManualTxForm } from "./manualTxForm";

const SMALL_RATE = 0.01;

function hasPrice({ type }: ManualTxForm): boolean {
  return type === "BUY" || type === "SELL" || type === "DIVIDEND" || type === "DIVIDEND_DRIP";
}

function rateText(currency: string, fxRates: FxRates | null): string | null {
  const rate = eurRateOf(currency, fxRates);
  if (rate === null) return null;
  return rate === 1 ? "1" : amountToText(rate, rate < SMALL_RATE ? 6 : 4);
}

/** The product of the texts, when each reads as a number above 0. */
export function eurAmountOf(...texts: string[]): number | null {
  const numbers = texts.map(parseAmount);
  const areAllPositive = numbers.every((value) => value !== null && value > 0);
  return areAllPositive
    ? numbers.reduce<number>((product, value) => product * (value ?? 0), 1)
    : null;
}

/** What the account pays or receives: a purchase with its fee, a sale less it, a dividend net of tax. */
export function proposedAmountEur(form: ManualTxForm): number | null {
  const isTrade = form.type === "BUY" || form.type === "SELL";
  if (!isTrade) {
    const grossEur = eurAmountOf(form.amountLocal, form.fxRate);
    return grossEur && grossEur - (parseAmount(form.withholdingTaxEur) ?? 0);
  }
  const valueEur = eurAmountOf(form.quantity, form.priceLocal, form.fxRate);
  const feeEur = parseAmount(form.feeEur) ?? 0;
  return valueEur && (form.type === "BUY" ? valueEur + feeEur : valueEur - feeEur);
}

const AMOUNT_INPUTS: (keyof ManualTxForm)[] = [
  "type",
  "quantity",
  "priceLocal",
  "fxRate",
  "feeEur",
  "amountLocal",
  "withholdingTaxEur",
];

/**
 * The form after the user has changed some fields, with what follows from them: the
 * currency from the ticker, the rate from the currency, the amount from all. A field
 * whose inputs stay is left alone, so that opening an entry never changes it.
 */
export function changeForm(
  form: ManualTxForm,
  changes: Partial<ManualTxForm>,
  fxRates: FxRates | null,
): ManualTxForm {
  const next = { ...form, ...changes };
  const differs = (field: keyof ManualTxForm) => next[field] !== form[field];
  if (!hasPrice(next)) return next;

  if ((differs("ticker") || differs("type")) && changes.deviseInstrument === undefined) {
    next.deviseInstrument = tickerCurrencyFromSuffix(next.ticker) ?? next.deviseInstrument;
  }
  if (differs("deviseInstrument")) {
    next.fxRate = rateText(next.deviseInstrument, fxRates) ?? next.fxRate;
  }
  if (AMOUNT_INPUTS.some(differs) && changes.amountEur === undefined) {
    const amountEur = proposedAmountEur(next);
    if (amountEur !== null) next.amountEur = amountToText(amountEur, 2);
  }
  return next;
}
