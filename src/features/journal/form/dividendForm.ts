import { roundCents, sum } from "../../../core/format/numbers";
import { amountToText, parseAmount } from "../../../core/format/parseAmount";
import { securityOf } from "../../../core/journal/families";
import { toleranceOf } from "../../../core/journal/reading/taxHeldBack";
import type { DividendEntry } from "../../../core/journal/records";
import { type DividendTaxes, splitHeldBack } from "../../../core/tax/dividendTaxes";
import type { ManualTxForm } from "./formFields";
import { withoutStatementSigns } from "./statementSigns";

/*
 * What a dividend was before tax, what was held back and what came in: any two tell the third.
 */

type DividendAmount = "amountEur" | "withholdingTaxEur" | "amountLocal";

/** The first one that the user hasn't typed follows from the others. */
const AMOUNTS: readonly DividendAmount[] = ["amountEur", "withholdingTaxEur", "amountLocal"];

/** In EUR, as far as the form tells them. */
function amountsOf(form: ManualTxForm) {
  const { amountEur, withholdingTaxEur, amountLocal, fxRate } = withoutStatementSigns(form);
  const [gross, rate] = [parseAmount(amountLocal), parseAmount(fxRate)];
  const grossEur = gross && rate && gross * rate > 0 ? gross * rate : null;
  return {
    rate,
    grossEur,
    receivedEur: parseAmount(amountEur),
    heldEur: parseAmount(withholdingTaxEur),
    toleranceEur: toleranceOf(grossEur ?? 0, form.deviseInstrument),
  };
}

/** What is missing between gross and received must have been held back. */
function missingEur(form: ManualTxForm): number | null {
  const { grossEur, receivedEur, toleranceEur } = amountsOf(form);
  if (grossEur === null || receivedEur === null) return null;
  const missing = grossEur - receivedEur;
  return missing > toleranceEur ? roundCents(missing) : null;
}

/** What comes in of the gross amount. */
export function reckonedDividendEur(form: ManualTxForm): number | null {
  const { grossEur, heldEur } = amountsOf(form);
  return grossEur && grossEur - (heldEur ?? 0);
}

/** Nothing where the others don't tell it yet. */
function figureOf(amount: DividendAmount, form: ManualTxForm): string | undefined {
  const { grossEur, receivedEur, heldEur, rate } = amountsOf(form);
  switch (amount) {
    case "amountEur":
      // At the rate of another day it would be wrong.
      if (rate === null) return "";
      return grossEur ? amountToText(reckonedDividendEur(form), 2) : undefined;
    case "withholdingTaxEur":
      return grossEur && receivedEur ? amountToText(missingEur(form), 2) : undefined;
    case "amountLocal":
      return receivedEur && heldEur && rate
        ? amountToText((receivedEur + heldEur) / rate, 2)
        : undefined;
  }
}

/** The form with what follows from the amounts that the user has typed. */
export function withThirdAmount(
  next: ManualTxForm,
  form: ManualTxForm,
  changes: Partial<ManualTxForm>,
): ManualTxForm {
  const inputs = [...AMOUNTS, "fxRate", "type"] as const;
  // Both must be known: the one that he has emptied follows as soon as he has left it.
  const isMissing = next.amountEur === "" || next.amountLocal === "";
  if (!isMissing && inputs.every((field) => next[field] === form[field])) return next;
  const own = new Set(next.ownAmounts.split(" ").filter(Boolean));
  for (const amount of AMOUNTS) {
    if (changes[amount]?.trim()) own.add(amount);
    else if (changes[amount] !== undefined) own.delete(amount);
  }
  const ownAmounts = [...own].join(" ");
  // What he has just emptied stays empty under his hands.
  const third = AMOUNTS.find((amount) => !own.has(amount) && changes[amount] === undefined);
  const figure = third && figureOf(third, next);
  return { ...next, ownAmounts, ...(third && figure !== undefined && { [third]: figure }) };
}

/** Only who has typed them all can contradict himself. */
export function doAmountsAddUp(form: ManualTxForm): boolean {
  const isTyped = (amount: DividendAmount) => form.ownAmounts.split(" ").includes(amount);
  const { grossEur, receivedEur, heldEur, toleranceEur } = amountsOf(form);
  if (!isTyped("amountEur") || !isTyped("amountLocal")) return true;
  if (grossEur === null || receivedEur === null) return true;
  return Math.abs(grossEur - (heldEur ?? 0) - receivedEur) <= toleranceEur + 0.005;
}

/** What was held back, as the tax return tells it apart. */
export function taxesOfForm(form: ManualTxForm): DividendTaxes {
  const { heldEur = null, receivedEur } = amountsOf(form);
  const taxEur = heldEur ?? missingEur(form);
  if (taxEur === null) return {};
  const { ticker, isin, deviseInstrument: devise, listedTicker, date } = form;
  return splitHeldBack({
    day: date,
    security: { ticker, isin, devise, isListed: listedTicker !== "" },
    heldEur: taxEur,
    grossEur: (receivedEur ?? 0) + taxEur,
    foreignEur: parseAmount(withoutStatementSigns(form).foreignTaxEur) ?? undefined,
  });
}

/** All taxes of an entry; nothing where none is told. */
export function heldBackFrom(entry: DividendEntry): number | undefined {
  const { withholdingTaxEur, socialTaxEur, advancedIncomeTaxEur } = entry;
  const taxes = [withholdingTaxEur, socialTaxEur, advancedIncomeTaxEur].filter(
    (taxEur) => taxEur !== undefined,
  );
  return taxes.length > 0 ? roundCents(sum(taxes)) : undefined;
}

/** What of them was foreign, where only the user could tell it. */
export function foreignTaxOf(entry: DividendEntry): number | undefined {
  const heldEur = heldBackFrom(entry);
  if (heldEur === undefined || entry.untoldTax) return undefined;
  const { date, amountEur, withholdingTaxEur = 0 } = entry;
  const held = { day: date, security: securityOf(entry), heldEur, grossEur: amountEur + heldEur };
  return splitHeldBack(held).untoldTax ? withholdingTaxEur : undefined;
}
