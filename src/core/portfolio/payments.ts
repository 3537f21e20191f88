import type { AddedContribution } from "../accounts/records";
import { findAccount, hasKnownContributions } from "../accounts/rules";
import { latestDay } from "../format/calendar";
import { roundCents } from "../format/numbers";
import { withAccount, withAmounts } from "./accounts/changedAccounts";
import type { LinePayment, Position } from "./records";
import type { PortfolioState } from "./state";

/*
 * A typed figure holds on its day. Dated payments lie on top of it and leave that day alone, so
 * that the next one, or a value of an earlier day, still knows what it comes on top of.
 */

/** Its price is the value of the whole line, as of a fund in euros. */
export const isOneSum = ({ valorisationManuelle, quantite }: Partial<Position>) =>
  valorisationManuelle === true && quantite === 1;

/** The days on which the line's figures were true. */
export const daysOfLine = (line: Position) => ({
  cost: line.asOf ?? "",
  value: (isOneSum(line) && line.coursManuelAsOf) || (line.asOf ?? ""),
});

export function withLinePayment(line: Position, payment: LinePayment): Position {
  return { ...line, versements: [...(line.versements ?? []), payment] };
}

/** A value that was read on a day, with what was paid in since. */
export function withValueOf(line: Position, day: string): Position {
  const valued = { ...line, coursManuelAsOf: day };
  const later = isOneSum(line) ? (line.versements ?? []).filter(({ date }) => date > day) : [];
  if (later.length === 0) return valued;
  const paid = later.reduce((sum, { montant }) => sum + montant, 0);
  return {
    ...valued,
    coursManuel: roundCents((line.coursManuel ?? 0) + paid),
    coursManuelDate: `${latestDay(later.map(({ date }) => date))}T00:00:00.000Z`,
  };
}

export type Contributions = Pick<PortfolioState, "accounts" | "liquidites" | "apportsNets">;

/**
 * Where the user says himself what he has paid in, an amount that is missing there would pass for a
 * gain, and be taxed as one. Where he said nothing it stays unknown.
 */
export function withAddedContribution(
  state: Contributions,
  accountId: string,
  payment: AddedContribution,
): Contributions {
  const account = findAccount(state.accounts, accountId);
  if (!account || !hasKnownContributions(account)) return state;
  const apportsNets = roundCents(account.apportsNets + payment.montantEur);
  const changed = withAmounts(state, accountId, { apportsNets });
  const accounts = withAccount(changed.accounts, accountId, (paid) => ({
    ...paid,
    apportsAjoutes: [...(paid.apportsAjoutes ?? []), payment],
  }));
  return { ...changed, accounts };
}
