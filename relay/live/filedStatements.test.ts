/*
 * Checks how filed facts become yearly and quarterly statements, and how one source is chosen
 * among several. A small set of facts is read once when the module loads, and the three tests
 * share the result without changing it; the last one builds its candidates from it.
 */
import { expect, test } from "vitest";
import { chooseStatements, type PublishedStatements } from "../quotes/statements";
import { readFiledStatements } from "./filedStatements";

/**
 * A span is written end first, then "<" and the start; a balance has the end alone.
 */
type Row = [span: string, val: number, form?: string, filed?: string];

const item = (...rows: Row[]) => ({
  units: {
    USD: rows.map(([span, val, form = "10-K", filed = "2024-02-01"]) => {
      const [end, start] = span.split("<");
      return { end, ...(start && { start }), val, form, filed };
    }),
  },
});

const YEAR = "2023-12-31<2023-01-01";
/**
 * The 1 for 2023 must lose to Revenues, a name believed more, while the 50 for 2008 fills a year
 * that Revenues lacks.
 */
const filed = readFiledStatements({
  "us-gaap": {
    SalesRevenueNet: item([YEAR, 1], ["2008-12-31<2008-01-01", 50]),
    Revenues: item(
      [YEAR, 444, "10-K", "2025-02-01"], // restated a year later
      [YEAR, 400],
      ["2023-03-31<2023-01-01", 90, "10-Q"],
      ["2023-06-30<2023-04-01", 95, "10-Q"],
      ["2023-09-30<2023-07-01", 100, "10-Q"],
      ["2023-09-30<2023-01-01", 285, "10-Q"],
      ["2024-03-31<2023-04-01", 999, "10-Q"], // the twelve months before a quarter
    ),
    Assets: item(["2023-12-31", 1000], ["2023-09-30", 900, "10-Q"]),
    StockholdersEquity: item(["2023-12-31", 300]),
    NetCashProvidedByUsedInOperatingActivities: item(
      [YEAR, 80],
      ["2023-03-31<2023-01-01", 10, "10-Q"],
      ["2023-06-30<2023-01-01", 30, "10-Q"],
    ),
    PaymentsToAcquirePropertyPlantAndEquipment: item([YEAR, 25]),
  },
});

test("a company's years are read as they were first filed", () => {
  // Liabilities aren't filed here: 700 is 1000 less the equity of 300. Free cash flow is 80 less
  // 25.
  expect(filed.annual).toEqual({
    resultat: [
      { date: "2008-12-31", revenue: 50, operatingIncome: null, netIncome: null },
      { date: "2023-12-31", revenue: 400, operatingIncome: null, netIncome: null },
    ],
    bilan: [{ date: "2023-12-31", totalAssets: 1000, totalLiabilities: 700, equity: 300 }],
    tresorerie: [{ date: "2023-12-31", operatingCashFlow: 80, freeCashFlow: 55 }],
    devise: "USD",
    source: "edgar",
  });
});

test("a quarter that was only filed as part of a longer time is worked out", () => {
  const { resultat, tresorerie } = filed.quarterly;
  // 115 is the year's 400 less the 285 of its first nine months.
  expect(resultat.map(({ date, revenue }) => [date, revenue])).toEqual([
    ["2023-03-31", 90],
    ["2023-06-30", 95],
    ["2023-09-30", 100],
    ["2023-12-31", 115],
  ]);
  // The second is 30 less 10. The year's 80 gives no last quarter, as no nine months were filed.
  expect(tresorerie.map(({ operatingCashFlow }) => operatingCashFlow)).toEqual([10, 20]);
});

test("the source that was asked for answers, else the one that reaches furthest back", () => {
  const of = (source: string, years: number): PublishedStatements => ({
    ...filed.annual,
    ticker: "X",
    source,
    resultat: filed.annual.resultat.slice(0, years),
    bilan: [],
    tresorerie: [],
  });
  const both = [of("yahoo", 1), of("edgar", 2)];
  const sourcesDisponibles = ["yahoo", "edgar"];
  expect(chooseStatements(both, "auto")).toMatchObject({ source: "edgar", sourcesDisponibles });
  expect(chooseStatements(both, "yahoo")).toMatchObject({ source: "yahoo", sourcesDisponibles });
  // With no years to show, edgar is expected to drop out, though it was asked for.
  const one = [of("yahoo", 1), of("edgar", 0)];
  const alone = { source: "yahoo", sourcesDisponibles: ["yahoo"] };
  expect(chooseStatements(one, "edgar")).toMatchObject(alone);
});
