/*
 * Gives a component the financial statements of a company and keeps each answer for twelve hours.
 */
import { fetchFinancials } from "../../../core/market/marketData";
import type { FinancialStatements } from "../../../core/market/records";
import { createKeptAnswers, useKeptAnswer } from "../../../ui/useKeptAnswer";

export type StatementsPeriod = "annual" | "quarterly";

/** Accounts are published four times a year at most. */
const financials = createKeptAnswers<FinancialStatements>({ keptMs: 12 * 3_600_000 });

export function useFinancials(ticker: string, period: StatementsPeriod, source = "auto") {
  // Whatever changes the answer must be in the key, or one period or source would be shown the
  // statements of another.
  return useKeptAnswer(financials, `${ticker}|${period}|${source}`, () =>
    fetchFinancials(ticker, period, source),
  );
}
