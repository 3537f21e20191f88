/*
 * Tells whether an account would look the same under two sets of facts. figuresOf reduces each set
 * to a flat list of numbers for one account, and showTheSame compares the two lists place by
 * place, so the order of the figures matters.
 */
import { positionsOfAccount } from "../../core/accounts/rules";
import { deriveAccountsFromJournal } from "../../core/portfolio/derivedAccounts";
import { type Facts, holdingsIf } from "../../core/portfolio/facts";
import { deriveEffectivePositions } from "../../core/valuation/effectivePositions";

/** Cash, contributions, and what is held at which cost and value. */
function figuresOf(facts: Facts, accountId: string): number[] {
  // Narrowed to one account, so that changes elsewhere don't count as a difference.
  const holdings = {
    ...holdingsIf(facts, accountId),
    accounts: facts.accounts.filter(({ id }) => id === accountId),
    positions: positionsOfAccount(facts.positions, accountId),
  };
  return [
    ...deriveAccountsFromJournal(holdings).flatMap(({ liquidites, apportsNets }) => [
      liquidites,
      apportsNets,
    ]),
    ...deriveEffectivePositions(holdings).flatMap((line) => [
      line.quantite,
      line.quantite * line.prixRevient,
      line.valorisationManuelle ? (line.coursManuel ?? 0) : 0,
    ]),
  ];
}

const HALF_A_CENT = 0.005;

/** Whether an account would show the same, were other things said of it. */
export function showTheSame(before: Facts, after: Facts, accountId: string): boolean {
  const figures = figuresOf(after, accountId);
  const former = figuresOf(before, accountId);
  // A line added or gone changes the length, which settles it before any figure is compared.
  // Differences under half a cent are taken for rounding.
  return (
    figures.length === former.length &&
    figures.every((figure, index) => Math.abs(figure - (former[index] ?? 0)) < HALF_A_CENT)
  );
}
