import { expect } from "vitest";
import { taxSummary } from "../features/taxSummary/taxSummary";
import { currentHoldings } from "./holdings";
import { toldAccount } from "./tellApplication";
import { isCrypto, isPayment, type Operation, truthOf } from "./trueHistory";

const YEARS = [2024, 2025];

interface YearOfTaxes {
  gainEur: number;
  dividendsEur: number;
}

/** What somebody declares of his shares who was told all since a day: crypto-assets have other forms. */
function trueTaxes(history: readonly Operation[], from: string): YearOfTaxes[] {
  const { gains } = truthOf(history);
  return YEARS.map((year) => {
    const declared = history.filter(
      (operation) =>
        operation.day >= from &&
        operation.day.startsWith(String(year)) &&
        !isPayment(operation) &&
        !isCrypto(operation.security),
    );
    const dividends = declared.filter(({ type }) => type === "DIVIDEND");
    return {
      gainEur: declared.reduce((sum, { id }) => sum + (gains.get(id) ?? 0), 0),
      dividendsEur: dividends.reduce((sum, { amountEur }) => sum + amountEur, 0),
    };
  });
}

export function expectAnnualBoxes(history: readonly Operation[], from: string, story: string) {
  const accountId = toldAccount();
  const { journal, accounts, positions } = currentHoldings();
  const shown = YEARS.map((year) => {
    const summary = taxSummary(journal, accounts, { year, accountId, securities: positions });
    const { totalRealizedGainEur: gainEur, totalDividendsGrossEur: dividendsEur } = summary;
    return { gainEur, dividendsEur };
  });
  const near = trueTaxes(history, from).map(({ gainEur, dividendsEur }) => ({
    gainEur: expect.closeTo(gainEur, 1),
    dividendsEur: expect.closeTo(dividendsEur, 1),
  }));
  expect(shown, story).toEqual(near);
}
