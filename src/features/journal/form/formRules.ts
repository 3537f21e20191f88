import { dayKey } from "../../../core/format/calendar";
import { amountToText, parseAmount } from "../../../core/format/parseAmount";
import type { FxRates } from "../../../core/market/records";
import { eurRateOf } from "../../../core/reference/currencies";
import { tickerCurrencyFromSuffix } from "../../../core/reference/exchanges";
import type { ManualTxForm } from "./manualTxForm";

/** Four decimals of a crown are too few: an amount of 10,000 € would be wrong by 5. */
const SMALL_RATE = 0.5;

function hasPrice({ type }: ManualTxForm): boolean {
  return type === "BUY" || type === "SELL" || type === "DIVIDEND" || type === "DIVIDEND_DRIP";
}

function rateText(rate: number | null): string {
  if (rate === null) return "";
  return rate === 1 ? "1" : amountToText(rate, rate < SMALL_RATE ? 6 : 4);
}

/** Today's rate. That of an earlier day isn't known yet: see `waitsForRate`. */
function proposeRate(form: ManualTxForm, fxRates: FxRates | null, today: string): void {
  const { deviseInstrument: currency, date } = form;
  const isKnown = currency === "EUR" || date >= today;
  form.fxRate = form.proposedFxRate = rateText(isKnown ? eurRateOf(currency, fxRates) : null);
}

/** The rate of the day has yet to come from the history of the currency, or from the user. */
export function waitsForRate(form: ManualTxForm): boolean {
  return hasPrice(form) && form.fxRate === "" && form.proposedFxRate === "" && form.date !== "";
}

/** The form with what a currency was worth on its day, unless the user was faster. */
export function withRateOfDay(form: ManualTxForm, rate: number): ManualTxForm {
  if (!waitsForRate(form)) return form;
  const fxRate = rateText(rate);
  const typedAmount = form.amountEur && { amountEur: form.amountEur };
  return changeForm(form, { fxRate, proposedFxRate: fxRate, ...typedAmount }, null);
}

/** The product of the texts, when each reads as a number above 0. */
function eurAmountOf(...texts: string[]): number | null {
  const numbers = texts.map(parseAmount);
  const areAllPositive = numbers.every((value) => value !== null && value > 0);
  return areAllPositive
    ? numbers.reduce<number>((product, value) => product * (value ?? 0), 1)
    : null;
}

/** What the account pays or receives: a purchase with its fee, a sale less it, a dividend net of tax. */
function proposedAmountEur(form: ManualTxForm): number | null {
  const isTrade = form.type === "BUY" || form.type === "SELL";
  if (!isTrade) {
    const grossEur = eurAmountOf(form.amountLocal, form.fxRate);
    const taxesEur = [form.withholdingTaxEur, form.frenchTaxesEur].map(parseAmount);
    return grossEur && taxesEur.reduce<number>((net, taxEur) => net - (taxEur ?? 0), grossEur);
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
  today: string = dayKey(new Date()),
): ManualTxForm {
  const next = { ...form, ...changes };
  const differs = (field: keyof ManualTxForm) => next[field] !== form[field];
  // Another ratio is no longer the market's.
  const isOtherSplit = differs("ticker") || differs("ratioFrom") || differs("ratioTo");
  if (isOtherSplit && changes.splitDay === undefined) next.splitDay = "";
  if (!hasPrice(next)) return next;

  if ((differs("ticker") || differs("type")) && changes.deviseInstrument === undefined) {
    next.deviseInstrument = tickerCurrencyFromSuffix(next.ticker) ?? next.deviseInstrument;
  }
  const isProposed = form.fxRate === form.proposedFxRate;
  const isOtherDay = isProposed && (differs("date") || differs("type"));
  if (differs("deviseInstrument") || isOtherDay) proposeRate(next, fxRates, today);
  if (AMOUNT_INPUTS.some(differs) && changes.amountEur === undefined) {
    const amountEur = proposedAmountEur(next);
    if (amountEur !== null) next.amountEur = amountToText(amountEur, 2);
    else if (waitsForRate(next)) next.amountEur = "";
  }
  return next;
}
