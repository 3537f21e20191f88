import { dayKey } from "../../../core/format/calendar";
import { amountToText } from "../../../core/format/parseAmount";
import type { FxRates } from "../../../core/market/records";
import { eurRateOf } from "../../../core/reference/currencies";
import { tickerCurrencyFromSuffix } from "../../../core/reference/exchanges";
import { withThirdAmount } from "./dividendForm";
import type { ManualTxForm } from "./formFields";
import { reckonedAmountEur, reckonedPrice } from "./reckonedAmount";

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

/** Shares from another broker came without a price, and so without its rate. */
const isRateUntold = ({ type, deviseInstrument, fxRate, priceLocal, amountEur }: ManualTxForm) =>
  type === "BUY" &&
  deviseInstrument !== "EUR" &&
  fxRate === "1" &&
  priceLocal === "" &&
  amountEur !== "";

const AMOUNT_INPUTS: (keyof ManualTxForm)[] = [
  "type",
  "quantity",
  "priceLocal",
  "fxRate",
  "feeEur",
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
  if (differs("deviseInstrument") || isOtherDay || isRateUntold(next)) {
    proposeRate(next, fxRates, today);
  }
  const isPaid = next.type === "DIVIDEND" || next.type === "DIVIDEND_DRIP";
  return isPaid ? withThirdAmount(next, form, changes) : withAmount(next, form, changes);
}

/** The euros that the user has typed stay until he changes what they are made of. */
function withAmount(
  next: ManualTxForm,
  form: ManualTxForm,
  changes: Partial<ManualTxForm>,
): ManualTxForm {
  if (changes.amountEur !== undefined) next.ownAmounts = changes.amountEur.trim() && "amountEur";
  const isPriceTyped = next.priceLocal !== "" && next.priceLocal !== next.proposedPrice;
  if (!isPriceTyped && changes.priceLocal === undefined) {
    const priceLocal = reckonedPrice(next);
    return { ...next, priceLocal, proposedPrice: priceLocal };
  }
  if (changes.amountEur !== undefined) return next;
  const changed = AMOUNT_INPUTS.filter((field) => next[field] !== form[field]);
  const isOfOtherDay =
    next.deviseInstrument === form.deviseInstrument &&
    changes.fxRate === undefined &&
    changed.every((field) => field === "fxRate");
  // Who copies the amount of his statement finds the fee below it, and has counted it already.
  const isFeeAlone = changed.every((field) => field === "feeEur");
  const isKept = form.ownAmounts !== "" && (isOfOtherDay || isFeeAlone);
  if (changed.length === 0 || isKept) return next;
  const reckonedEur = reckonedAmountEur(next);
  if (reckonedEur === null && !waitsForRate(next)) return next;
  return { ...next, amountEur: amountToText(reckonedEur, 2), ownAmounts: "" };
}
