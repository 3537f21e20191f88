/*
 * Runs the finance reader against an HTTP client that answers from memory, so a test states the
 * service's raw rows and checks the records that come out. The reader helper chooses the answer by
 * the path of the request, and what a test leaves out is answered with an empty list or a 404. The
 * tests go from quotes and exchange rates through instrument information and histories to
 * fundamentals, with an eye on units, missing values and mixed currencies.
 */
import { describe, expect, test } from "vitest";
import { FX_SNAPSHOT } from "../reference/currencies";
import { createFinanceReader } from "./financeReader";
import type { HttpClient } from "./httpClient";

type Row = Record<string, unknown>;

/**
 * A test gives just the parts it needs; the defaults in reader stand for a service that knows
 * nothing.
 */
interface ServiceData {
  quotes?: Row[];
  summary?: Row | null;
  /**
   * By the name of the series, such as annualTotalRevenue, with the values oldest first.
   */
  series?: Record<string, [day: string, value: number][]>;
  chart?: Row;
}

/** The finance data service with what it knows, in the form in which it answers. */
function reader({ quotes = [], summary = null, series = {}, chart }: ServiceData) {
  // Holds the symbols of each quote request, joined by commas, in the order of the requests.
  // Quotes are asked before exchange rates, so the first item belongs to the tickers.
  const asked: string[] = [];
  const http: HttpClient = async (address, { query = {} } = {}) => {
    const { pathname } = new URL(address);
    const ok = (data: unknown) => ({ status: 200, data, headers: {} });
    if (pathname.endsWith("/getcrumb")) return ok("crumb");
    if (pathname === "/v7/finance/quote") {
      asked.push(query.symbols ?? "");
      const symbols = query.symbols?.split(",") ?? [];
      // A symbol without a row is simply absent from a successful answer, which is not the same as
      // a refusal.
      const result = quotes.filter((row) => symbols.includes(String(row.symbol)));
      return ok({ quoteResponse: { result } });
    }
    if (pathname.startsWith("/v10/")) {
      // The one summary answers whatever symbol and modules are asked. A fund's second request
      // therefore gets the same object as the first, and a test puts the modules of both into it.
      return summary
        ? ok({ quoteSummary: { result: [summary] } })
        : { status: 404, data: { quoteSummary: { result: null } }, headers: {} };
    }
    if (pathname.startsWith("/v8/")) {
      return chart
        ? ok({ chart: { result: [chart] } })
        : { status: 404, data: { chart: { result: null } }, headers: {} };
    }
    // A path that none of the branches above takes ends here too, and is answered with status 200.
    const names = query.type?.split(",") ?? [];
    // Each series asked for is answered, even one without values, and its list opens with a null
    // that the mapping has to pass over.
    const result = names.map((name) => ({
      meta: { type: [name] },
      [name]: [
        null,
        ...(series[name] ?? []).map(([asOfDate, raw]) => ({ asOfDate, reportedValue: { raw } })),
      ],
    }));
    return ok({ timeseries: { result } });
  };
  // The array is shared, not copied: requests made after this line still show up in it.
  return Object.assign(createFinanceReader(http), { asked });
}

/**
 * The service counts time in seconds, Date.parse in milliseconds.
 */
const day = (text: string) => Date.parse(text) / 1000;

describe("quotes", () => {
  test("come in major units, metals by the gram", async () => {
    const { fetchQuotesNative } = reader({
      quotes: [
        {
          symbol: "VOD.L",
          currency: "GBp",
          regularMarketPrice: 1234.5,
          marketCap: 5e9,
          regularMarketChange: 12,
          regularMarketChangePercent: 0.98,
          regularMarketOpen: 1200,
        },
        {
          symbol: "GC=F",
          currency: "USD",
          regularMarketPrice: { raw: 2488.28 },
          regularMarketVolume: 900,
          marketCap: 1,
        },
      ],
    });
    // The gold price comes from the row of GC=F, though the quote bears the ticker that was asked.
    // UNKNOWN has no row and is left out without an error.
    const { quotes } = await fetchQuotesNative(["VOD.L", "XAU.GRAM", "UNKNOWN"]);
    expect(Object.keys(quotes).sort()).toEqual(["VOD.L", "XAU.GRAM"]);
    // Percentage and market capitalisation are not divided by 100, unlike the prices of a share
    // quoted in pence.
    expect(quotes["VOD.L"]).toMatchObject({ devise: "GBP", variationPct: 0.98, marketCap: 5e9 });
    // 1234.5 pence are 12.345 pounds; the change of 12 and the opening at 1200 become 0.12 and 12
    // in the same way.
    expect(quotes["VOD.L"]?.prix).toBeCloseTo(12.345);
    expect(quotes["VOD.L"]?.variation).toBeCloseTo(0.12);
    expect(quotes["VOD.L"]?.prixOuverture).toBeCloseTo(12);
    expect(quotes["XAU.GRAM"]).toMatchObject({ ticker: "XAU.GRAM", devise: "USD" });
    // 2488.28 for a troy ounce of about 31.1035 grams makes 80 for one gram.
    expect(quotes["XAU.GRAM"]?.prix).toBeCloseTo(80);
    // The row has both figures, but they belong to the future and not to a gram of metal. The keys
    // themselves must be absent.
    expect(quotes["XAU.GRAM"]).not.toHaveProperty("volume");
    expect(quotes["XAU.GRAM"]).not.toHaveProperty("marketCap");
  });

  test("fall back on the previous close, then on 0", async () => {
    const { fetchQuotesNative } = reader({
      quotes: [
        { symbol: "A", regularMarketPreviousClose: 7 },
        { symbol: "B", regularMarketPrice: "n/a" },
      ],
    });
    const { quotes } = await fetchQuotesNative(["A", "B"]);
    // A has no price, so its previous close of 7 serves. The price of B is no number and there is
    // no close either, which leaves 0.
    expect([quotes.A?.prix, quotes.B?.prix]).toEqual([7, 0]);
  });

  test("tickers that share a symbol each get the answer", async () => {
    const { fetchQuotesNative, asked } = reader({
      quotes: [{ symbol: "HSLV.TO", regularMarketPrice: 3 }],
    });
    const { quotes } = await fetchQuotesNative(["HSLV", "HSLV.V"]);
    // Both tickers lead to one symbol, and it is asked for once.
    expect(asked[0]).toBe("HSLV.TO");
    expect(quotes).toMatchObject({ HSLV: { ticker: "HSLV" }, "HSLV.V": { ticker: "HSLV.V" } });
  });

  test("raise when none came, so that the caller can ask elsewhere", async () => {
    // The service does answer here, with no rows. The message shows that the error is the one for
    // missing quotes and not the one for a refusal.
    await expect(reader({}).fetchQuotesNative(["TTE.PA"])).rejects.toThrow("aucun cours");
  });
});

test("exchange rates: what the service doesn't give comes from the built-in ones", async () => {
  const { fetchFxRatesNative } = reader({
    quotes: [
      { symbol: "USDEUR=X", regularMarketPrice: 0.9 },
      { symbol: "ILSEUR=X", regularMarketPrice: 0.25 },
      { symbol: "GBPEUR=X", regularMarketPrice: 0 },
    ],
  });
  const rates = await fetchFxRatesNative();
  expect(rates).toMatchObject({ EUR: 1, USD: 0.9, ILS: 0.25 });
  // GBP was answered with 0, which is no usable rate, and NOK not at all: both take the built-in
  // value.
  expect([rates.GBP, rates.NOK]).toEqual([FX_SNAPSHOT.GBP, FX_SNAPSHOT.NOK]);
  // This one is asked for as well, but nothing steps in when the answer lacks it.
  expect(rates.RUB).toBeUndefined();
  // With no rate answered at all, the reader still resolves instead of raising.
  expect(await reader({}).fetchFxRatesNative()).toMatchObject({ EUR: 1, USD: FX_SNAPSHOT.USD });
});

test.each([
  {
    name: "a fund",
    row: { quoteType: "MUTUALFUND", longName: "Some Gold Fund" },
    info: { type: "ACTION", secteur: "fonds_geres" },
  },
  {
    name: "an ETF on gold mines",
    row: { quoteType: "ETF", shortName: "World Gold Miners" },
    info: { type: "ETF", secteur: "or", nom: "World Gold Miners" },
  },
  {
    name: "a British bank",
    row: { quoteType: "EQUITY", currency: "GBp", fullExchangeName: "LSE" },
    profile: { sector: "Financial Services", industry: "Banks - Diversified" },
    info: { devise: "GBP", bourse: "LSE", secteur: "finance", yahooSector: "Financial Services" },
  },
  {
    name: "a gold mine, by its industry",
    row: { fullExchangeName: "Toronto Venture Exchange" },
    profile: { sector: "Basic Materials", industry: "Gold" },
    info: { bourse: "TSXV", secteur: "or" },
  },
])("instrument information: $name", async ({ row, profile = {}, info }) => {
  // The rows name no symbol of their own, so each case is asked as X.
  const { fetchTickerInfoNative } = reader({
    quotes: [{ symbol: "X", ...row }],
    summary: { assetProfile: profile },
  });
  expect(await fetchTickerInfoNative("X")).toMatchObject({ ticker: "X", ...info });
});

test("an instrument that the service doesn't know has no information", async () => {
  // Each of the three depends on another answer: information on the quote row, fundamentals on the
  // summary, and a history on the chart.
  expect(await reader({}).fetchTickerInfoNative("X")).toBeNull();
  expect(await reader({}).fetchFundamentalsNative("X")).toBeNull();
  expect(await reader({}).fetchHistoryNative("X")).toEqual([]);
});

// Case matters in these codes: GBp is a penny, while GBP is the pound.
test.each(["GBp", "GBX", "ILa", "ILA", "ZAc"])("a hundredth is quoted: %s", async (currency) => {
  const { fetchQuotesNative } = reader({
    quotes: [{ symbol: "X", currency, regularMarketPrice: 250 }],
  });
  const { quotes } = await fetchQuotesNative(["X"]);
  expect(quotes.X?.prix).toBe(2.5);
  expect(quotes.X?.devise).toMatch(/^(GBP|ILS|ZAR)$/);
});

test("a history is in major units, without the days that have no close", async () => {
  const { fetchHistoryNative } = reader({
    chart: {
      meta: { currency: "GBp" },
      timestamp: [day("2026-03-02T08:00Z"), day("2026-03-03T08:00Z"), day("2026-03-04T08:00Z")],
      indicators: {
        quote: [{ close: [250, null, 300], volume: [10, null, null] }],
        adjclose: [{ adjclose: [240, null, 300] }],
      },
    },
  });
  // The second day has no close and goes, yet the third keeps its own figures: 300 pence become 3.
  // Its volume is null, so the point has none.
  expect(await fetchHistoryNative("VOD.L", "5d")).toEqual([
    { date: "2026-03-02", prix: 2.5, adjClose: 2.4, volume: 10 },
    { date: "2026-03-04", prix: 3, adjClose: 3 },
  ]);
});

describe("fundamentals", () => {
  // Gives the values consecutive year ends from 2023 on: years(11, 12) is 11 for 2023-12-31 and 12
  // for 2024-12-31. The quarterly series use the same dates, which is enough to pair revenue with
  // income.
  const years = (...values: number[]) =>
    values.map((value, index): [string, number] => [`${2023 + index}-12-31`, value]);

  test("histories, trend, consensus, dividends and events", async () => {
    // The data has gaps on purpose: a ratio of "Infinity", an empty beta in one module with a real
    // one in another, a quarter without revenue, a dividend of 0 and an earnings date without a
    // value.
    const { fetchFundamentalsNative } = reader({
      quotes: [{ symbol: "X", firstTradeDateMilliseconds: Date.parse("2001-05-06T07:00Z") }],
      summary: {
        price: { currency: "GBp", quoteType: "EQUITY" },
        summaryDetail: { marketCap: { raw: 5 }, trailingPE: "Infinity", beta: {} },
        defaultKeyStatistics: { beta: { raw: 1.2 } },
        financialData: {
          totalDebt: { raw: 30 },
          ebitda: { raw: 10 },
          recommendationKey: "buy",
          recommendationMean: { raw: 2.1 },
          numberOfAnalystOpinions: { raw: 4 },
        },
        recommendationTrend: { trend: [{ period: "0m", buy: 5, hold: 2 }, { period: "-1m" }] },
        calendarEvents: {
          exDividendDate: { raw: day("2026-06-01T00:00Z") },
          earnings: { earningsDate: [{ raw: day("2026-07-23T00:00Z") }, {}] },
        },
      },
      series: {
        annualTotalRevenue: years(100, 110, 120, 130),
        annualOperatingIncome: years(11, 12),
        annualEBITDA: years(20),
        annualOrdinarySharesNumber: years(5),
        quarterlyTotalRevenue: years(100, 100, 0),
        quarterlyOperatingIncome: years(10, 13, 50),
      },
      chart: {
        events: {
          dividends: {
            1: { date: day("2025-06-01T07:00Z"), amount: 1 },
            2: { date: day("2026-01-05T07:00Z"), amount: 1.5 },
            3: { date: day("2026-02-05T07:00Z"), amount: 0 },
          },
        },
      },
    });
    const found = await fetchFundamentalsNative("X");
    // Debt of 30 over 10 of EBITDA takes 3 years. EBITDA has a single year, so the two years of
    // operating income fill its history, while a single share count makes none. The quarter
    // without revenue drops out, and the margin rises from 10/100 to 13/100 over the two that
    // remain. The analysts are the 5 and 2 of the trend, not the 4 given elsewhere. Histories and
    // dividends run newest first.
    expect(found).toMatchObject({
      ticker: "X",
      currency: "GBP",
      marketCap: 5,
      trailingPE: null,
      beta: 1.2,
      debtPaybackYears: 3,
      firstTradeDate: "2001-05-06T07:00:00.000Z",
      etfProfile: null,
      revenueHistory3y: [130, 120, 110],
      ebitdaHistory3y: [12, 11],
      sharesOutstandingHistory: null,
      operatingMarginTrend: { direction: "improving", latestMargin: 0.13, quartersCount: 2 },
      analystConsensus: { numberOfAnalysts: 7, period: "0m", targetMeanPrice: null },
      dividendHistory: [
        { date: "2026-01-05", amount: 1.5 },
        { date: "2025-06-01", amount: 1 },
      ],
      calendarEvents: {
        exDividendDate: "2026-06-01T00:00:00.000Z",
        dividendDate: null,
        earningsDates: ["2026-07-23T00:00:00.000Z"],
      },
    });
  });

  // The 99s mark ratios that the service worked out itself: they may come through only where price
  // and accounts share a currency. Equity follows from the debt: 2000 at 50 percent makes 4000.
  const company = {
    price: { quoteType: "EQUITY", marketCap: 1000 },
    summaryDetail: { priceToSalesTrailing12Months: 99 },
    defaultKeyStatistics: { priceToBook: 99, enterpriseValue: 99 },
    financialData: {
      totalCash: 1000,
      totalDebt: 2000,
      debtToEquity: 50,
      totalRevenue: 8000,
      targetMeanPrice: 1500,
      recommendationMean: 2,
    },
  };

  // In the first case 1000 dollars at 32 are 32,000 in the currency of the accounts. Over equity
  // of 4000 that is 8, over revenue of 8000 it is 4, and with 2000 of debt less 1000 of cash the
  // enterprise value is 33,000. Pence need no rate, since the capitalisation is already in pounds:
  // 1000 over 4000 is 0.25.
  test.each([
    {
      name: "a Taiwanese company in New York",
      quoted: "USD",
      accounts: "TWD",
      figures: {
        accountsCurrency: "TWD",
        marketCapInAccountsCurrency: 32_000,
        enterpriseValue: 33_000,
      },
      ratios: { priceToBook: 8, priceToSales: 4 },
      target: 1500,
    },
    {
      name: "an English one in pence",
      quoted: "GBp",
      accounts: "GBP",
      figures: {
        accountsCurrency: "GBP",
        marketCapInAccountsCurrency: 1000,
        enterpriseValue: 2000,
      },
      ratios: { priceToBook: 0.25, priceToSales: 0.125 },
      target: 15,
    },
    {
      name: "one whose rate nobody tells",
      quoted: "EUR",
      accounts: "XXX",
      figures: {
        accountsCurrency: "XXX",
        marketCapInAccountsCurrency: null,
        enterpriseValue: null,
      },
      ratios: { priceToBook: null, priceToSales: null },
      target: 1500,
    },
    {
      name: "one that counts in the money of its exchange",
      quoted: "USD",
      accounts: "USD",
      figures: { accountsCurrency: "USD", marketCapInAccountsCurrency: 1000, enterpriseValue: 99 },
      ratios: { priceToBook: 99, priceToSales: 99 },
      target: 1500,
    },
  ])(
    "$name: no ratio mixes two currencies",
    async ({ quoted, accounts, figures, ratios, target }) => {
      // This is the one pair with a rate, so the company with accounts in XXX gets null instead of
      // a ratio built on a guess.
      const { fetchFundamentalsNative } = reader({
        quotes: [{ symbol: "USDTWD=X", regularMarketPrice: 32 }],
        summary: {
          ...company,
          price: { ...company.price, currency: quoted },
          financialData: { ...company.financialData, financialCurrency: accounts },
        },
      });
      // The capitalisation stays in the currency of the quote whatever the accounts use. The
      // target is a price, so 1500 pence become 15 pounds.
      expect(await fetchFundamentalsNative("X")).toMatchObject({
        ...figures,
        ...ratios,
        marketCap: 1000,
        analystConsensus: { targetMeanPrice: target },
      });
    },
  );

  test("a fund has a profile, its sectors by weight", async () => {
    // Weights come both as plain numbers and wrapped in raw, and the list includes a zero and an
    // empty entry.
    const { fetchFundamentalsNative } = reader({
      summary: {
        price: { quoteType: "ETF" },
        summaryDetail: { yield: { raw: 0 } },
        fundProfile: { feesExpensesInvestment: { annualReportExpenseRatio: { raw: 0 } } },
        topHoldings: {
          holdings: [{ holdingName: "Some Corp", holdingPercent: { raw: 0.05 } }],
          sectorWeightings: [{ energy: { raw: 0.1 } }, { technology: 0.3 }, { utilities: 0 }, {}],
        },
      },
    });
    const found = await fetchFundamentalsNative("X");
    expect(found?.analystConsensus).toBeNull();
    // An expense ratio of 0 counts as not known, but a yield of 0 is kept. The holding has no
    // symbol, so its name fills both fields. Sectors without weight are dropped, and the rest are
    // sorted with the heaviest first.
    expect(found?.etfProfile).toMatchObject({
      expenseRatio: null,
      distributionYield: 0,
      topHoldings: [{ symbol: "Some Corp", name: "Some Corp", percent: 0.05 }],
      sectorWeightings: [
        { sector: "technology", weight: 0.3 },
        { sector: "energy", weight: 0.1 },
      ],
    });
  });
});
