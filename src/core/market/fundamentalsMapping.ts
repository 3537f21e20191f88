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
} from "./serviceValues";
import { newestFirst, type PublishedRow } from "./statementSeries";

const HISTORY_YEARS = 3;
const TREND_QUARTERS = 4;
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
  fundSummary: Fields | null;
}

export function mapFundamentals(symbol: string, answers: FundamentalsAnswers): Fundamentals {
  const { summary, quoteRow, annualIncome, quarterlyIncome, shareCounts } = answers;
  const detail = fieldsOf(summary.summaryDetail);
  const financial = fieldsOf(summary.financialData);
  const statistics = fieldsOf(summary.defaultKeyStatistics);
  const price = fieldsOf(summary.price);
  const totalDebt = numberOf(financial.totalDebt);
  const ebitda = numberOf(financial.ebitda);
  return {
    ticker: symbol,
    currency: majorCurrency(price.currency),
    quoteType: textOf(price.quoteType),
    marketCap: numberOf(price.marketCap) ?? numberOf(detail.marketCap),
    enterpriseValue: numberOf(statistics.enterpriseValue),
    trailingPE: numberOf(detail.trailingPE),
    forwardPE: numberOf(detail.forwardPE),
    priceToBook: numberOf(statistics.priceToBook),
    priceToSales: numberOf(detail.priceToSalesTrailing12Months),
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
    fiftyTwoWeekHigh: numberOf(detail.fiftyTwoWeekHigh),
    fiftyTwoWeekLow: numberOf(detail.fiftyTwoWeekLow),
    analystConsensus: mapAnalystConsensus(financial, fieldsOf(summary.recommendationTrend)),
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

/** Newest first; one figure alone shows no course. */
export function recentValues(
  rows: readonly PublishedRow[],
  field: string,
  fallbackField?: string,
): number[] | null {
  const values = newestFirst(rows)
    .map((row) => row.figures[field])
    .filter((value) => value !== undefined)
    .slice(0, HISTORY_YEARS);
  if (values.length >= 2) return values;
  return fallbackField ? recentValues(rows, fallbackField) : null;
}

export function computeOperatingMarginTrend(
  quarters: readonly PublishedRow[],
): OperatingMarginTrend | null {
  const margins = newestFirst(quarters)
    .flatMap(({ figures: { TotalRevenue: revenue, OperatingIncome: income } }) =>
      revenue !== undefined && revenue > 0 && income !== undefined ? [income / revenue] : [],
    )
    .slice(0, TREND_QUARTERS);
  const [latestMargin] = margins;
  const oldestMargin = margins.at(-1);
  if (latestMargin === undefined || oldestMargin === undefined || margins.length < 2) return null;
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

function debtPaybackYears(totalDebt: number | null, ebitda: number | null): number | null {
  if (totalDebt === null || ebitda === null) return null;
  if (totalDebt === 0) return 0;
  return ebitda > 0 ? totalDebt / ebitda : null;
}

export function mapAnalystConsensus(
  financial: Fields,
  recommendationTrend: Fields,
): AnalystConsensus | null {
  const latest = fieldsOf(listOf(recommendationTrend.trend)[0]);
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
  const hasOpinions = opinions !== null || counted > 0;
  if (recommendationMean === null && !hasOpinions) return null;
  return {
    recommendationMean,
    recommendationKey: textOf(financial.recommendationKey),
    numberOfAnalysts: hasOpinions ? Math.max(opinions ?? 0, counted) : null,
    distribution,
    period: textOf(latest.period),
    targetMeanPrice: numberOf(financial.targetMeanPrice),
    targetMedianPrice: numberOf(financial.targetMedianPrice),
    targetHighPrice: numberOf(financial.targetHighPrice),
    targetLowPrice: numberOf(financial.targetLowPrice),
  };
}

export function mapDividendHistory(chart: Fields): PaidDividend[] {
  return Object.values(fieldsOf(fieldsOf(chart.events).dividends))
    .flatMap((entry) => {
      const date = dayOf(fieldsOf(entry).date);
      const amount = numberOf(fieldsOf(entry).amount);
      return date && amount !== null && amount > 0 ? [{ date, amount }] : [];
    })
    .sort((a, b) => (a.date < b.date ? 1 : -1));
}

function mapCalendarEvents(events: Fields): CalendarEvents {
  const instant = (epochSeconds: unknown) => {
    const seconds = numberOf(epochSeconds);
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
  const fee = numberOf(fieldsOf(profile.feesExpensesInvestment).annualReportExpenseRatio);
  return {
    family: textOf(profile.family),
    category: textOf(profile.categoryName),
    expenseRatio: fee !== null && fee > 0 ? fee : null,
    totalAssets: numberOf(detail.totalAssets),
    currency: textOf(detail.currency),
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
