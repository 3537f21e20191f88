/*
 * Turns the raw answers of the finance data service about one instrument into a Fundamentals
 * record. mapFundamentals is the entry: it reads the loosely typed modules through the helpers of
 * serviceValues and leaves series, ratios, analysts, dividends, dates and funds to the functions
 * below it. Two currencies run through the code, that of the quote and that of the accounts, so
 * the market value is converted before it meets a figure of the accounts. What can't be computed
 * becomes null rather than zero or infinity. Nothing is kept between calls.
 */
import type {
  AnalystConsensus,
  CalendarEvents,
  EtfProfile,
  Fundamentals,
  OperatingMarginTrend,
  PaidDividend,
} from "./fundamentalsRecord";
import {
  dayOf,
  type Fields,
  fieldsOf,
  instantOf,
  listOf,
  majorCurrency,
  numberOf,
  textOf,
  unitsPerMajor,
} from "./serviceValues";
import { newestFirst, type PublishedRow } from "./statementSeries";

const HISTORY_YEARS = 3;
const TREND_QUARTERS = 4;
/**
 * Margins are fractions, so this is two percentage points.
 */
const STEADY_MARGIN_CHANGE = 0.02;
const LARGEST_HOLDINGS = 10;

/** What the service answered about one instrument. */
export interface FundamentalsAnswers {
  /** The modules of the quote summary. */
  summary: Fields;
  quoteRow: Fields;
  annualIncome: PublishedRow[];
  quarterlyIncome: PublishedRow[];
  shareCounts: PublishedRow[];
  /** The one series of a chart with its events. */
  chart: Fields;
  /**
   * Null leaves the record without an ETF profile.
   */
  fundSummary: Fields | null;
  /** What one unit of the quote's currency is worth in that of the accounts. */
  accountsRate: number | null;
}

/** A share is quoted in the money of its exchange; its company counts in its own. */
export function currenciesOf(summary: Fields): { quoted: string | null; accounts: string | null } {
  const quoted = majorCurrency(fieldsOf(summary.price).currency);
  const accounts = majorCurrency(fieldsOf(summary.financialData).financialCurrency);
  // Accounts without a currency of their own are taken to be in that of the quote.
  return { quoted, accounts: accounts ?? quoted };
}

export function mapFundamentals(symbol: string, answers: FundamentalsAnswers): Fundamentals {
  const { summary, quoteRow, annualIncome, quarterlyIncome, shareCounts } = answers;
  const detail = fieldsOf(summary.summaryDetail);
  const financial = fieldsOf(summary.financialData);
  const statistics = fieldsOf(summary.defaultKeyStatistics);
  const price = fieldsOf(summary.price);
  const { quoted, accounts } = currenciesOf(summary);
  const totalDebt = numberOf(financial.totalDebt);
  const ebitda = numberOf(financial.ebitda);
  const marketCap = numberOf(price.marketCap) ?? numberOf(detail.marketCap);
  // Null without a rate, and then the ratios computed from it are null too.
  const marketCapInAccountsCurrency = product(marketCap, answers.accountsRate);
  // Turns a price written in a minor unit into the major one: at 100 units per major, 250 pence
  // become 2.5.
  const inMajorUnits = (amount: unknown) =>
    ratioOf(numberOf(amount), unitsPerMajor(price.currency));
  return {
    ticker: symbol,
    currency: quoted,
    accountsCurrency: accounts,
    quoteType: textOf(price.quoteType),
    marketCap,
    marketCapInAccountsCurrency,
    ...valueRatios(summary, marketCapInAccountsCurrency),
    trailingPE: numberOf(detail.trailingPE),
    forwardPE: numberOf(detail.forwardPE),
    pegRatio: numberOf(statistics.pegRatio),
    totalCash: numberOf(financial.totalCash),
    totalDebt,
    debtToEquity: numberOf(financial.debtToEquity),
    currentRatio: numberOf(financial.currentRatio),
    quickRatio: numberOf(financial.quickRatio),
    ebitda,
    totalRevenue: numberOf(financial.totalRevenue),
    freeCashFlow: numberOf(financial.freeCashflow),
    profitMargins: numberOf(statistics.profitMargins),
    operatingMargins: numberOf(financial.operatingMargins),
    returnOnEquity: numberOf(financial.returnOnEquity),
    revenueGrowth: numberOf(financial.revenueGrowth),
    earningsGrowth: numberOf(financial.earningsGrowth),
    earningsQuarterlyGrowth: numberOf(statistics.earningsQuarterlyGrowth),
    operatingMarginTrend: computeOperatingMarginTrend(quarterlyIncome),
    revenueHistory3y: recentValues(annualIncome, "TotalRevenue"),
    ebitdaHistory3y: recentValues(annualIncome, "EBITDA", "OperatingIncome"),
    debtPaybackYears: debtPaybackYears(totalDebt, ebitda),
    dividendYield: numberOf(detail.dividendYield),
    dividendRate: numberOf(detail.dividendRate),
    fiveYearAvgDividendYield: numberOf(detail.fiveYearAvgDividendYield),
    fiftyTwoWeekHigh: inMajorUnits(detail.fiftyTwoWeekHigh),
    fiftyTwoWeekLow: inMajorUnits(detail.fiftyTwoWeekLow),
    analystConsensus: mapAnalystConsensus(summary),
    averageVolume: numberOf(detail.averageVolume),
    beta: numberOf(detail.beta) ?? numberOf(statistics.beta),
    firstTradeDate: instantOf(numberOf(quoteRow.firstTradeDateMilliseconds)),
    sharesOutstanding: numberOf(statistics.sharesOutstanding),
    sharesOutstandingHistory: recentValues(shareCounts, "OrdinarySharesNumber"),
    dividendHistory: mapDividendHistory(answers.chart),
    calendarEvents: mapCalendarEvents(fieldsOf(summary.calendarEvents)),
    etfProfile: answers.fundSummary ? mapEtfProfile(answers.fundSummary, detail) : null,
    timestamp: new Date().toISOString(),
  };
}

type ValueRatios = Pick<Fundamentals, "enterpriseValue" | "priceToBook" | "priceToSales">;

/**
 * The service divides a price by figures of the accounts as both are written: pence by pounds,
 * dollars by Taiwan dollars. There we divide ourselves.
 */
function valueRatios(summary: Fields, marketCap: number | null): ValueRatios {
  const financial = fieldsOf(summary.financialData);
  const statistics = fieldsOf(summary.defaultKeyStatistics);
  // The currency is read as written, not in its major form, so that a quote in pence counts as
  // different from accounts in pounds. If the accounts name no currency, the major form of the
  // quote's stands in, and a quote in pence still takes the second path.
  const quotedIn = textOf(fieldsOf(summary.price).currency);
  const accountsIn = textOf(financial.financialCurrency) ?? majorCurrency(quotedIn);
  if (quotedIn === accountsIn) {
    return {
      enterpriseValue: numberOf(statistics.enterpriseValue),
      priceToBook: numberOf(statistics.priceToBook),
      priceToSales: numberOf(fieldsOf(summary.summaryDetail).priceToSalesTrailing12Months),
    };
  }
  const [cash, debt] = [numberOf(financial.totalCash), numberOf(financial.totalDebt)];
  const debtToEquity = numberOf(financial.debtToEquity);
  // Equity isn't read from the service but derived from debt and the debt to equity ratio, which
  // is in percent: a debt of 300 at 150 gives 300 * 100 / 150 = 200. With a market value of 500,
  // price to book is then 2.5. A ratio of zero or below gives no equity, and so no price to book.
  const equity = ratioOf(product(debt, 100), debtToEquity);
  const isKnown = marketCap !== null && debt !== null && cash !== null;
  return {
    enterpriseValue: isKnown ? marketCap + debt - cash : null,
    priceToBook: ratioOf(marketCap, equity),
    priceToSales: ratioOf(marketCap, numberOf(financial.totalRevenue)),
  };
}

function product(value: number | null, factor: number | null): number | null {
  return value === null || factor === null ? null : value * factor;
}

/**
 * A divisor of zero or below gives null: a ratio to negative equity or to no revenue would
 * mislead.
 */
function ratioOf(value: number | null, divisor: number | null): number | null {
  return value === null || divisor === null || divisor <= 0 ? null : value / divisor;
}

/** Newest first; one figure alone shows no course. */
export function recentValues(
  rows: readonly PublishedRow[],
  field: string,
  fallbackField?: string,
): number[] | null {
  // Gaps are removed before the cut, so an older year takes the place of a missing one: 5,
  // missing, 4, 3, 2 gives 5, 4, 3. The figures needn't be from consecutive years.
  const values = newestFirst(rows)
    .map((row) => row.figures[field])
    .filter((value) => value !== undefined)
    .slice(0, HISTORY_YEARS);
  // The fallback replaces the whole series, so figures of two fields are never mixed. The inner
  // call gets no fallback of its own, which ends the recursion.
  if (values.length >= 2) return values;
  return fallbackField ? recentValues(rows, fallbackField) : null;
}

export function computeOperatingMarginTrend(
  quarters: readonly PublishedRow[],
): OperatingMarginTrend | null {
  // A quarter counts only with an income and a revenue above zero. Others are skipped before the
  // cut, so the four margins may reach back further than four quarters.
  const margins = newestFirst(quarters)
    .flatMap(({ figures: { TotalRevenue: revenue, OperatingIncome: income } }) =>
      revenue !== undefined && revenue > 0 && income !== undefined ? [income / revenue] : [],
    )
    .slice(0, TREND_QUARTERS);
  const [latestMargin] = margins;
  const oldestMargin = margins.at(-1);
  if (latestMargin === undefined || oldestMargin === undefined || margins.length < 2) return null;
  // Newest minus oldest; the quarters between don't matter. Margins of 0.20 now and 0.17 at the
  // start give 0.03, above the threshold, so "improving". A change equal to the threshold is still
  // "stable".
  const change = latestMargin - oldestMargin;
  return {
    direction:
      change > STEADY_MARGIN_CHANGE
        ? "improving"
        : change < -STEADY_MARGIN_CHANGE
          ? "declining"
          : "stable",
    latestMargin,
    deltaQ4Q1: change,
    quartersCount: margins.length,
  };
}

/**
 * Without debt the answer is 0 even when earnings are negative, but both figures must be known. A
 * debt of 600 at an EBITDA of 200 gives 3 years; with EBITDA at zero or below, debt is never paid
 * back, hence null.
 */
function debtPaybackYears(totalDebt: number | null, ebitda: number | null): number | null {
  if (totalDebt === null || ebitda === null) return null;
  if (totalDebt === 0) return 0;
  return ebitda > 0 ? totalDebt / ebitda : null;
}

function mapAnalystConsensus(summary: Fields): AnalystConsensus | null {
  const financial = fieldsOf(summary.financialData);
  // Only the first entry of the trend is used, for the distribution and for its period.
  const latest = fieldsOf(listOf(fieldsOf(summary.recommendationTrend).trend)[0]);
  // Targets are written as the price is: in pence for a share in London.
  const perMajor = unitsPerMajor(fieldsOf(summary.price).currency);
  const target = (amount: unknown) => ratioOf(numberOf(amount), perMajor);
  const count = (opinion: string) => numberOf(latest[opinion]) ?? 0;
  const distribution = {
    strongBuy: count("strongBuy"),
    buy: count("buy"),
    hold: count("hold"),
    sell: count("sell"),
    strongSell: count("strongSell"),
  };
  const counted = Object.values(distribution).reduce((sum, opinions) => sum + opinions, 0);
  const opinions = numberOf(financial.numberOfAnalystOpinions);
  const recommendationMean = numberOf(financial.recommendationMean);
  // The service may give a number of analysts, a distribution or both, and the larger count wins:
  // 12 stated against 15 distributed gives 15. With neither, the number is null rather than 0, and
  // without a mean as well there is no consensus at all.
  const hasOpinions = opinions !== null || counted > 0;
  if (recommendationMean === null && !hasOpinions) return null;
  return {
    recommendationMean,
    recommendationKey: textOf(financial.recommendationKey),
    numberOfAnalysts: hasOpinions ? Math.max(opinions ?? 0, counted) : null,
    distribution,
    period: textOf(latest.period),
    targetMeanPrice: target(financial.targetMeanPrice),
    targetMedianPrice: target(financial.targetMedianPrice),
    targetHighPrice: target(financial.targetHighPrice),
    targetLowPrice: target(financial.targetLowPrice),
  };
}

export function mapDividendHistory(chart: Fields): PaidDividend[] {
  // Amounts are written in the unit of the chart's own currency, so that is read here and not the
  // one of the quote summary.
  const perMajor = unitsPerMajor(fieldsOf(chart.meta).currency);
  // The dividends come as an object, of which only the values matter. Entries without a date or a
  // positive amount are dropped. The sort compares dates as text, which puts the newest first as
  // long as dayOf writes the year before month and day.
  return Object.values(fieldsOf(fieldsOf(chart.events).dividends))
    .flatMap((entry) => {
      const date = dayOf(fieldsOf(entry).date);
      const amount = numberOf(fieldsOf(entry).amount);
      return date && amount !== null && amount > 0 ? [{ date, amount: amount / perMajor }] : [];
    })
    .sort((a, b) => (a.date < b.date ? 1 : -1));
}

function mapCalendarEvents(events: Fields): CalendarEvents {
  const instant = (epochSeconds: unknown) => {
    const seconds = numberOf(epochSeconds);
    // The calendar counts in seconds, instantOf in milliseconds. Null is passed on by hand,
    // because null * 1000 is 0 in JavaScript and would become a date in 1970.
    return instantOf(seconds === null ? null : seconds * 1000);
  };
  return {
    exDividendDate: instant(events.exDividendDate),
    dividendDate: instant(events.dividendDate),
    earningsDates: listOf(fieldsOf(events.earnings).earningsDate)
      .map(instant)
      .filter((date) => date !== null),
  };
}

export function mapEtfProfile(fund: Fields, detail: Fields): EtfProfile {
  const profile = fieldsOf(fund.fundProfile);
  const top = fieldsOf(fund.topHoldings);
  // A fee of 0 is treated as unknown, not as a free fund.
  const fee = numberOf(fieldsOf(profile.feesExpensesInvestment).annualReportExpenseRatio);
  // Holdings keep the order of the service, and the first ten are taken; one without a symbol
  // shows its name, or "?" if that is missing too. Each sector entry is an object whose first key
  // is the sector, so { energy: 0.3 } becomes sector "energy" with weight 0.3. Sectors without a
  // weight above zero are left out, and the heaviest comes first.
  return {
    family: textOf(profile.family),
    category: textOf(profile.categoryName),
    expenseRatio: fee !== null && fee > 0 ? fee : null,
    totalAssets: numberOf(detail.totalAssets),
    currency: majorCurrency(detail.currency),
    distributionYield: numberOf(detail.yield),
    topHoldings: listOf(top.holdings)
      .slice(0, LARGEST_HOLDINGS)
      .map(fieldsOf)
      .map((holding) => ({
        symbol: textOf(holding.symbol) || textOf(holding.holdingName) || "?",
        name: textOf(holding.holdingName),
        percent: numberOf(holding.holdingPercent) ?? 0,
      })),
    sectorWeightings: listOf(top.sectorWeightings)
      .flatMap((entry) => Object.entries(fieldsOf(entry)).slice(0, 1))
      .map(([sector, weight]) => ({ sector, weight: numberOf(weight) ?? 0 }))
      .filter(({ weight }) => weight > 0)
      .sort((a, b) => b.weight - a.weight),
  };
}
