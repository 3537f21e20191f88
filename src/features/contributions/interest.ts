/*
 * Books interest, or a loss if the amount is negative, on a stored line. The amount is first
 * brought into the currency of the line, then said of it as a payment marked as interest. The
 * account isn't touched, so its contributions stay as they were.
 */
import { positionAccountId } from "../../core/accounts/rules";
import { amountToText, parseAmount } from "../../core/format/parseAmount";
import type { Refusal } from "../../core/format/refusal";
import { findLine } from "../../core/portfolio/lines/lines";
import { withSaid } from "../../core/portfolio/lines/saidOfLine";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { LinePayment, Position } from "../../core/portfolio/records";
import { changeTogether } from "../../core/storage/changeTogether";
import { positiveAmount } from "./contribution";
import { inCurrencyOfLine } from "./recordVersements";
import type { MoneyOfFund } from "./withdrawal";

/** What a fund in euros has earned makes it worth more, and nothing was paid in for it. */
export async function recordInterest(
  line: Position,
  { montant: typed, date }: MoneyOfFund,
): Promise<{ ok: true } | Refusal> {
  const earned = parseAmount(typed) ?? 0;
  // The conversion works on amounts above zero, so the sign is taken off here and put back
  // afterwards: -12.50 travels as 12.50.
  const form = { montant: amountToText(Math.abs(earned)), devise: "EUR", prixPart: "", date };
  const paid = await inCurrencyOfLine({ line, form });
  // Only a refusal has an ok field; a converted payment comes back without one.
  if ("ok" in paid) return paid;
  const montant = Math.sign(earned) * (positiveAmount(paid.form.montant) ?? 0);
  const payment: LinePayment = { date, montant, isInterest: true };
  const name = { ...line, compteId: positionAccountId(line) };
  const recording = portfolioStore.changing(({ positions }) => {
    // Looks the line up when the change runs, so that the payment is added to the stored figures
    // and not to the copy the caller holds.
    const stored = findLine(positions, name);
    return stored
      ? { positions: positions.map((one) => (one === stored ? withSaid(one, payment) : one)) }
      : null;
  });
  await changeTogether([recording]);
  return { ok: true };
}
