/** What the finance data service knows of an instrument beyond its quote; null where it knows nothing. */
export interface Fundamentals {
  ticker: string;
  /** That of the quote: of the market value, the dividends and the price targets. */
  currency: string | null;
  /** That of the company's accounts: of cash, debt, earnings and their histories. */
  accountsCurrency: string | null;
  quoteType: string | null;
  marketCap: number | null;
  /** For ratios with figures of the accounts; null while no exchange rate is known. */
  marketCapInAccountsCurrency: number | null;
  /** In the currency of the accounts. */
  enterpriseValue: number | null;
  trailingPE: number | null;
  forwardPE: number | null;
  priceToBook: number | null;
  priceToSales: number | null;
  pegRatio: number | null;
  totalCash: number | null;
  totalDebt: number | null;
  /** In percent: 150 means that debt is 1.5 times equity. */
  debtToEquity: number | null;
  currentRatio: number | null;
  quickRatio: number | null;
  ebitda: number | null;
  totalRevenue: number | null;
  freeCashFlow: number | null;
  /** Margins, returns and growth are fractions: 0.12 is 12 %. */
  profitMargins: number | null;
  operatingMargins: number | null;
  returnOnEquity: number | null;
  revenueGrowth: number | null;
  earningsGrowth: number | null;
  earningsQuarterlyGrowth: number | null;
  operatingMarginTrend: OperatingMarginTrend | null;
  /** Yearly histories: 2 or 3 figures, newest first. */
  revenueHistory3y: number[] | null;
  ebitdaHistory3y: number[] | null;
  debtPaybackYears: number | null;
  /** A fraction: 0.025 is 2.5 %. */
  dividendYield: number | null;
  dividendRate: number | null;
  /** In percent: 2.5 is 2.5 %. */
  fiveYearAvgDividendYield: number | null;
  fiftyTwoWeekHigh: number | null;
  fiftyTwoWeekLow: number | null;
  analystConsensus: AnalystConsensus | null;
  averageVolume: number | null;
  beta: number | null;
  firstTradeDate: string | null;
  sharesOutstanding: number | null;
  sharesOutstandingHistory: number[] | null;
  /** Newest first. */
  dividendHistory: PaidDividend[];
  calendarEvents: CalendarEvents;
  etfProfile: EtfProfile | null;
  timestamp: string;
}

export interface OperatingMarginTrend {
  direction: "improving" | "declining" | "stable";
  latestMargin: number;
  deltaQ4Q1: number;
  quartersCount: number;
}

export interface AnalystConsensus {
  /** 1 for strong buy to 5 for strong sell. */
  recommendationMean: number | null;
  recommendationKey: string | null;
  numberOfAnalysts: number | null;
  distribution: {
    strongBuy: number;
    buy: number;
    hold: number;
    sell: number;
    strongSell: number;
  };
  period: string | null;
  targetMeanPrice: number | null;
  targetMedianPrice: number | null;
  targetHighPrice: number | null;
  targetLowPrice: number | null;
}

export interface PaidDividend {
  date: string;
  /** Per share. */
  amount: number;
}

export interface CalendarEvents {
  exDividendDate: string | null;
  dividendDate: string | null;
  earningsDates: string[];
}

export interface EtfProfile {
  family: string | null;
  category: string | null;
  expenseRatio: number | null;
  totalAssets: number | null;
  currency: string | null;
  distributionYield: number | null;
  topHoldings: { symbol: string; name: string | null; percent: number }[];
  sectorWeightings: { sector: string; weight: number }[];
}
