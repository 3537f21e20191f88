/*
 * Checks the yearly gains and dividends that the tax summary shows against those worked out from
 * the true history. The application must have been told the history before, as the account and
 * holdings are read from its current state. expectTold compares the overall figures first and then
 * the years, with every operation taken as known.
 */
import { expect } from "vitest";
import { taxSummary } from "../features/taxSummary/taxSummary";
import { currentHoldings } from "./holdings";
import { expectShown, toldAccount } from "./tellApplication";
import { isCrypto, isPayment, type Operation, truthOf } from "./trueHistory";

const YEARS = [2024, 2025];

interface YearOfTaxes {
  gainEur: number;
  dividendsEur: number;
}

type IsKnown = (operation: Operation) => boolean;

/** What somebody declares of the operations that he knows. Crypto-assets have other forms. */
function trueTaxes(history: readonly Operation[], isKnown: IsKnown): YearOfTaxes[] {
  // Gains come from the whole history, before any filter, because the cost of a sale in 2025 can
  // stem from a purchase in 2024.
  const { gains } = truthOf(history);
  return YEARS.map((year) => {
    const declared = history.filter(
      (operation) =>
        isKnown(operation) &&
        operation.day.startsWith(String(year)) &&
        !isPayment(operation) &&
        !isCrypto(operation.security),
    );
    return {
      gainEur: declared.reduce((sum, { id }) => sum + (gains.get(id) ?? 0), 0),
      dividendsEur: declared.reduce(
        (sum, one) => (one.type === "DIVIDEND" ? sum + one.amountEur + one.taxEur : sum),
        0,
      ),
    };
  });
}

/** But for the sales that the summary itself calls inflated. */
export function expectAnnualBoxes(
  history: readonly Operation[],
  isKnown: IsKnown,
  story: string,
): void {
  const accountId = toldAccount();
  const { journal, accounts, positions } = currentHoldings();
  const shown = YEARS.map((year) => {
    const summary = taxSummary(journal, accounts, { year, accountId, securities: positions });
    // A Set compares by identity, so a sale that both lists hold as one object is subtracted once.
    const inflated = new Set([...summary.oversoldSales, ...summary.salesWithoutCost]);
    const unknownEur = [...inflated].reduce((sum, { gainEur }) => sum + gainEur, 0);
    return {
      gainEur: summary.totalRealizedGainEur - unknownEur,
      dividendsEur: summary.totalDividendsGrossEur,
    };
  });
  // With a precision of 1, closeTo accepts a difference below 0.05, which leaves room for rounded
  // cents in the files.
  const near = trueTaxes(history, isKnown).map(({ gainEur, dividendsEur }) => ({
    gainEur: expect.closeTo(gainEur, 1),
    dividendsEur: expect.closeTo(dividendsEur, 1),
  }));
  expect(shown, story).toEqual(near);
}

/** What is held, paid and declared, once the application was told all of a history in these steps. */
export function expectTold(history: readonly Operation[], steps: readonly string[]): void {
  const { shares, gains, ...money } = truthOf(history);
  const held = [...shares].map(([{ symbol }, { quantity }]) => `${quantity} ${symbol}`);
  const story = [...steps, `true: ${held.join(", ")}`, ""].join("\n");
  expectShown(
    {
      ...money,
      shares: [...shares.values()].map(({ quantity, costEur }) => [quantity, costEur]),
      gains: [...gains.values()],
    },
    story,
  );
  expectAnnualBoxes(history, () => true, story);
}
