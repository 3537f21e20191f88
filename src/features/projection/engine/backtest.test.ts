/*
 * Checks the backtests with short price histories whose results can be worked out by hand. The
 * first tests call the engine directly; the last group goes through basketResults and
 * replayResults, which also choose the period shown.
 */
import { describe, expect, it, test } from "vitest";
import type { PriceHistoryPoint } from "../../../core/market/records";
import { basketResults, replayResults } from "../page/backtestResults";
import { backtestPortfolioBuyHold, backtestPortfolioReplay, backtestSingleAsset } from "./backtest";
import { shortestFullYearsSpan, trimHistoryToYears } from "./histories";

/**
 * Builds price points from a map of days. A lone number gives a point without adjClose, which is
 * how a history with missing adjusted prices is made.
 */
const history = (prices: Record<string, number | [prix: number, adjClose: number]>) =>
  Object.entries(prices).map(([date, price]) => {
    const [prix, adjClose] = Array.isArray(price) ? price : [price];
    return { date, prix, ...(adjClose && { adjClose }) } as PriceHistoryPoint;
  });

test("a sum in one security grows with its reinvested dividends, where all days have them", () => {
  const whole = history({ "2016-01-01": [10, 8], "2021-01-01": [12, 6], "2026-01-01": [10, 16] });
  const result = backtestSingleAsset(whole, 10_000);
  // Adjusted prices count here: 16 / 8 doubles the sum, and the fall from 8 to 6 is -0.25. The
  // plain prices would show no growth at all.
  expect(result).toMatchObject({ valeurFinale: 20_000, performancePct: 100, totalReturn: true });
  expect(result?.maxDrawdown).toBeCloseTo(-0.25);
  expect(result?.cagr).toBeCloseTo(2 ** (1 / 10) - 1, 4);
  // One day without an adjusted price is enough to put the whole series on plain prices: 10,000 ×
  // 15 / 10.
  const partly = [...whole, ...history({ "2026-02-01": 15 })];
  expect(backtestSingleAsset(partly, 10_000)).toMatchObject({
    valeurFinale: 15_000,
    totalReturn: false,
  });
  // The price of 0 is not usable, and the single point left gives no result.
  expect(backtestSingleAsset(history({ "2020-01-01": 0, "2021-01-01": 5 }), 100)).toBeNull();
});

it("keeps today's weights from the day on which every line has a price", () => {
  const histories = new Map([
    ["A", history({ "2016-01-01": 5, "2019-01-01": 10, "2020-01-01": 20 })],
    ["B", history({ "2019-01-02": 10, "2019-06-01": 5 })],
  ]);
  const holdings = ["A", "B", "C"].map((ticker) => ({ ticker, valeurEUR: 100 }));
  const result = backtestPortfolioBuyHold(holdings, histories, 1_000);
  expect(result).toMatchObject({
    fenetreDepuis: "2019-01-02",
    holdingsUsed: 2,
    holdingsTotal: 3,
    valeurFinale: 1_250,
  });
  // A starts from its price of the day before, 10. Each line gets 500: B halves to 250 for a total
  // of 750, then A doubles to 1,000 for 1,250.
  expect(result?.serie.map(({ valeur }) => valeur)).toEqual([1_000, 750, 1_250]);
});

it("replays purchases and sales at their dates", () => {
  const trade = (date: string, type: "BUY" | "SELL", quantity: number, amountEur: number) => ({
    ticker: "A",
    date,
    type,
    quantity,
    amountEur,
  });
  // Given out of order on purpose: the replay has to sort by date, or the sale would come first.
  const trades = [trade("2020-02-01", "SELL", 4, 600), trade("2020-01-01", "BUY", 10, -1_000)];
  const histories = new Map([["A", history({ "2020-01-02": 100, "2020-03-01": 200 })]]);
  const result = backtestPortfolioReplay(trades, histories, new Map([["A", 0.5]]));
  // At the factor 0.5, ten shares at 100 are worth 500, on 1 January too, before the first known
  // price. Six are left after the sale: 6 × 50 = 300, then 6 × 100 = 600.
  expect(result?.serie.map(({ valeur }) => valeur)).toEqual([500, 500, 300, 600]);
  expect(result?.serieInvesti.map(({ valeur }) => valeur)).toEqual([1_000, 1_000, 400, 400]);
  expect(result).toMatchObject({ plusValue: 200, performancePct: 50, tickersUsed: 1 });
  expect(backtestPortfolioReplay(trades, histories, new Map())).toBeNull();
});

test("histories are cut to whole years, and never to a single point", () => {
  const three = history({ "2020-01-01": 1, "2022-06-01": 2, "2023-01-01": 3 });
  // A cut to 0.1 years would leave one point, so the whole history is kept.
  expect([5, 1, 0.1].map((years) => trimHistoryToYears(three, years).length)).toEqual([3, 2, 3]);
  expect(shortestFullYearsSpan([three, [], null])).toBe(3);
});

describe("what the tab shows", () => {
  const index = history({ "2016-06-01": 50, "2025-11-30": 100, "2026-06-01": 110 });
  const young = history({ "2025-12-01": 10, "2026-06-01": 12 });

  it("compares a portfolio with an index over the same months", () => {
    const sources = { histories: new Map([["A", young]]), benchmark: index };
    const {
      basket,
      index: compared,
      comparison,
    } = basketResults(sources, [{ ticker: "A", valeurEUR: 100 }], 10, 1_000);
    expect(basket?.performancePct).toBeCloseTo(20);
    // The index has no price on 1 December, so that of the day before, 100, opens the comparison:
    // 100 to 110 is 10%, against 20% for the portfolio.
    expect(compared?.serie[0]?.date).toBe("2025-12-01");
    expect(compared?.performancePct).toBeCloseTo(10);
    expect(comparison?.surperformancePct).toBeCloseTo(10);
    // The other way round the portfolio starts with the younger index.
    const swapped = { histories: new Map([["A", index]]), benchmark: young };
    const late = basketResults(swapped, [{ ticker: "A", valeurEUR: 100 }], 10, 1_000);
    expect(late.basket).toMatchObject({ fenetreDepuis: "2025-12-01" });
    expect(late.comparison?.surperformancePct).toBeCloseTo(-10);
  });

  it("replays old purchases at their own prices, however short the view", () => {
    const trades = [
      { ticker: "A", date: "2016-06-01", type: "BUY", quantity: 10, amountEur: -500 } as const,
    ];
    const sources = { histories: new Map([["A", index]]), benchmark: undefined };
    const shown = (years: number) => replayResults(sources, trades, new Map([["A", 1]]), years);
    expect(shown(99)).toMatchObject({ maxYears: 10, years: 10 });
    expect(shown(99).replay?.serie.map(({ valeur }) => valeur)).toEqual([500, 1_000, 1_100]);
    // The short view only hides the first day. The purchase still counts at its 500 €, so the gain
    // is 1,100 - 500 = 600.
    expect(shown(1).replay).toMatchObject({ totalInvestiNet: 500, plusValue: 600 });
    expect(shown(1).replay?.serie.map(({ valeur }) => valeur)).toEqual([1_000, 1_100]);
  });
});
