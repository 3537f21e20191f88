/*
 * Fetches a company's published figures for about six years in one request and spreads them over
 * three statements: income, balance sheet and cash flow. The three lists of names decide both what
 * is asked and which dates each statement shows.
 */
import type { FinanceReader } from "../../src/core/market/financeReader";
import type { PublishedRow } from "../../src/core/market/statementSeries";
import type { PublishedStatements } from "../quotes/statements";

const INCOME = ["TotalRevenue", "OperatingIncome", "NetIncome"];
const BALANCE = ["TotalAssets", "TotalLiabilitiesNetMinorityInterest", "StockholdersEquity"];
const CASH_FLOW = ["OperatingCashFlow", "FreeCashFlow"];
const YEARS = 6;

/** As published, in the company's own currency; oldest first, the way that charts are read. */
export async function readStatements(
  reader: FinanceReader,
  symbol: string,
  period: string,
): Promise<PublishedStatements> {
  // Whatever isn't "quarterly" is read as annual. The prefix is for the request only, as in
  // "annualNetIncome"; the rows are read by the bare names.
  const prefix = period === "quarterly" ? "quarterly" : "annual";
  const since = new Date();
  since.setFullYear(since.getFullYear() - YEARS);
  const series = [...INCOME, ...BALANCE, ...CASH_FLOW].map((figure) => prefix + figure);
  const published = await reader.fetchPublishedRows(symbol, series, since);
  const rows = published.toSorted((a, b) => a.date.localeCompare(b.date));
  // A date enters a statement as soon as one of its figures is there. One with `TotalAssets` alone
  // shows up in the balance sheet and nowhere else.
  const rowsWith = (figures: string[]) =>
    rows.filter((row) => figures.some((figure) => row.figures[figure] !== undefined));
  // A missing figure becomes null, while a real 0 stays 0.
  const figure = (row: PublishedRow, name: string) => row.figures[name] ?? null;
  // One currency stands for all rows, that of the oldest row that names one.
  return {
    ticker: symbol,
    resultat: rowsWith(INCOME).map((row) => ({
      date: row.date,
      revenue: figure(row, "TotalRevenue"),
      operatingIncome: figure(row, "OperatingIncome"),
      netIncome: figure(row, "NetIncome"),
    })),
    bilan: rowsWith(BALANCE).map((row) => ({
      date: row.date,
      totalAssets: figure(row, "TotalAssets"),
      totalLiabilities: figure(row, "TotalLiabilitiesNetMinorityInterest"),
      equity: figure(row, "StockholdersEquity"),
    })),
    tresorerie: rowsWith(CASH_FLOW).map((row) => ({
      date: row.date,
      operatingCashFlow: figure(row, "OperatingCashFlow"),
      freeCashFlow: figure(row, "FreeCashFlow"),
    })),
    devise: rows.find((row) => row.currency)?.currency ?? "",
    source: "yahoo",
  };
}
