import { amountToText, parseAmount } from "../../../core/format/parseAmount";
import type { ManualTxForm } from "./formFields";
import { withoutStatementSigns } from "./statementSigns";

/** The product of the texts, when each reads as a number above 0. */
function eurAmountOf(...texts: string[]): number | null {
  const numbers = texts.map(parseAmount);
  const areAllPositive = numbers.every((value) => value !== null && value > 0);
  return areAllPositive
    ? numbers.reduce<number>((product, value) => product * (value ?? 0), 1)
    : null;
}

/** What the account pays for a purchase with its fee, or receives for a sale less it. */
export function reckonedAmountEur(form: ManualTxForm): number | null {
  const { type, quantity, priceLocal, fxRate, feeEur } = withoutStatementSigns(form);
  // A share that was given costs nothing.
  const isGiven = type === "BUY" && parseAmount(priceLocal) === 0;
  const valueEur = isGiven ? 0 : eurAmountOf(quantity, priceLocal, fxRate);
  const fee = parseAmount(feeEur) ?? 0;
  if (valueEur === null) return null;
  return type === "BUY" ? valueEur + fee : valueEur - fee;
}

/** What follows from the amount for all shares, and from the other of their number and the price of one. */
function reckonedFrom(form: ManualTxForm, known: "quantity" | "priceLocal"): string {
  const { type, fxRate, amountEur, feeEur, [known]: other } = withoutStatementSigns(form);
  const [amount, fee] = [parseAmount(amountEur), parseAmount(feeEur) ?? 0];
  const worthOfOne = eurAmountOf(other, fxRate);
  if (amount === null || worthOfOne === null) return "";
  const valueEur = type === "BUY" ? amount - fee : amount + fee;
  return valueEur < 0 ? "" : amountToText(Number((valueEur / worthOfOne).toPrecision(9)));
}

/** What each share has cost or brought, where only the amount for all of them is told. */
export const reckonedPrice = (form: ManualTxForm) => reckonedFrom(form, "quantity");

/** Of a contract's fund so many units were bought or sold as the money was worth: another amount is of others. */
export function withUnitsOfAmount(
  form: ManualTxForm,
  changes: Partial<ManualTxForm>,
): Partial<ManualTxForm> {
  if (changes.amountEur === undefined) return changes;
  const quantity = reckonedFrom({ ...form, ...changes }, "priceLocal");
  return quantity ? { ...changes, quantity } : changes;
}
