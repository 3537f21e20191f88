/*
 * Derives a whole set of fundamentals and statements from one sample instrument and its price
 * history. The latest price gives the market value, which business() turns into revenue, margins,
 * equity and debt; both exported functions start from that step, so their figures agree. Whatever
 * the instrument table doesn't give is mostly drawn by trait(), which returns the same number for
 * the same instrument and name. Instruments that are not companies get null or empty company
 * figures. Days are compared as ISO text, which sorts in order of time.
 */
import type {
  AnalystConsensus,
  EtfProfile,
  Fundamentals,
  PaidDividend,
} from "../../src/core/market/fundamentalsRecord";
import type { PublishedStatements } from "../quotes/statements";
import { CURRENCIES, findInstrument, type SampleInstrument } from "./instruments";
import { dayOf, priceHistory } from "./prices";

const DAY_MS = 86_400_000;

/** A steady figure between two bounds that belongs to the instrument. */
function trait(instrument: SampleInstrument, name: string, low: number, high: number): number {
  // Hashes the trait's name with the symbol, so one instrument's traits differ from each other yet
  // stay the same from call to call. Renaming a trait changes its value.
  let hash = 0;
  for (const character of `${name}|${instrument.symbol}`) {
    // Math.imul and "| 0" keep the hash a signed 32-bit integer, which is why its absolute value
    // is taken below.
    hash = (Math.imul(hash, 31) + character.charCodeAt(0)) | 0;
  }
  // One of 1000 even steps; low can be reached, high cannot. A hash of -1234 gives 0.234, so
  // bounds of 0.07 and 0.24 yield about 0.11.
  return low + ((Math.abs(hash) % 1000) / 1000) * (high - low);
}

/**
 * The month is padded to two digits because these days are compared as text: "2025-05-15" must
 * sort before "2025-11-15".
 */
function paymentDay(year: number, month: number): string {
  return `${year}-${String(month).padStart(2, "0")}-15`;
}

/** Dividends paid up to today, newest first. */
function paidDividends(instrument: SampleInstrument, now: Date): PaidDividend[] {
  const today = dayOf(now.getTime());
  const history = priceHistory(instrument, now);
  const paid: PaidDividend[] = [];
  for (let year = 2016; year <= now.getUTCFullYear(); year += 1) {
    for (const month of instrument.dividendMonths) {
      const date = paymentDay(year, month);
      // The first price on or after the payment day, since the 15th may have no trading. It is
      // undefined when the history ends before that day.
      const price = history.find((point) => point.date >= date)?.prix;
      if (date > today || price === undefined) continue;
      // The yearly yield is split evenly over the payments: 4% in four months at a price of 100
      // pays 1 each time.
      const share = instrument.dividendYield / instrument.dividendMonths.length;
      paid.push({ date, amount: Number((price * share).toFixed(3)) });
    }
  }
  // Newest first holds only if the instrument lists its months in rising order.
  return paid.reverse();
}

/**
 * The first coming payment day, moved by dayOffset days, or null for an instrument without months.
 * The months must be in rising order, since the first match wins.
 */
function nextOf(months: number[], now: Date, dayOffset = 0): string | null {
  const year = now.getUTCFullYear();
  // Next year's days are included so that late in the year, when this year's have passed, there is
  // still a match.
  const days = [year, year + 1].flatMap((each) => months.map((month) => paymentDay(each, month)));
  // The offset is applied before the comparison with now. On 14 May an offset of -2 has already
  // passed for a payment on 15 May, so the following payment's date is returned.
  const next = days
    .map((day) => Date.parse(day) + dayOffset * DAY_MS)
    .find((instant) => instant > now.getTime());
  return next === undefined ? null : new Date(next).toISOString();
}

function consensus(instrument: SampleInstrument, price: number): AnalystConsensus {
  // A lower mean is a better rating: 1.7 reads "strong_buy", 2.1 "buy" and 2.8 "hold". The
  // distribution below follows the same mean.
  const mean = trait(instrument, "recommendation", 1.6, 3.1);
  const analysts = Math.round(trait(instrument, "analysts", 9, 42));
  // Each group is rounded by itself, so the groups need not add up to the number of analysts.
  const share = (part: number) => Math.round(analysts * part);
  // The other targets are fractions of this one: at a price of 100 and a factor of 1.1, the mean
  // is 110, the high 134.2 and the low 81.4.
  const target = price * trait(instrument, "target", 0.97, 1.28);
  return {
    recommendationMean: Number(mean.toFixed(2)),
    recommendationKey: mean < 1.8 ? "strong_buy" : mean < 2.5 ? "buy" : "hold",
    numberOfAnalysts: analysts,
    distribution: {
      strongBuy: share(mean < 2 ? 0.35 : 0.12),
      buy: share(mean < 2.5 ? 0.42 : 0.25),
      hold: share(mean < 2.5 ? 0.2 : 0.5),
      sell: share(mean < 2.5 ? 0.03 : 0.1),
      strongSell: share(mean < 2.5 ? 0 : 0.03),
    },
    period: "0m",
    targetMeanPrice: Number(target.toFixed(2)),
    targetMedianPrice: Number((target * 0.995).toFixed(2)),
    targetHighPrice: Number((target * 1.22).toFixed(2)),
    targetLowPrice: Number((target * 0.74).toFixed(2)),
  };
}

const TOP_HOLDINGS = ["NVDA", "AAPL", "MSFT", "AMZN", "GOOGL", "TSLA", "ASML.AS", "KO", "SAP.DE"];
/**
 * Fractions of the fund that add up to 1; keep the sum when changing one.
 */
const SECTOR_WEIGHTS: [string, number][] = [
  ["technology", 0.27],
  ["financial_services", 0.16],
  ["industrials", 0.11],
  ["consumer_cyclical", 0.1],
  ["healthcare", 0.1],
  ["communication_services", 0.08],
  ["consumer_defensive", 0.06],
  ["energy", 0.04],
  ["basic_materials", 0.03],
  ["utilities", 0.03],
  ["realestate", 0.02],
];

/**
 * Every fund has the same holdings and sectors; the fee and assets vary by instrument. Holding
 * weights fall with their place in the list: 0.05, 0.037, 0.0294 and so on.
 */
function fundProfile(instrument: SampleInstrument): EtfProfile {
  return {
    family: instrument.name.split(" ")[0] ?? null,
    category: "Global Large-Cap Blend Equity",
    expenseRatio: Number(trait(instrument, "fee", 0.0012, 0.0038).toFixed(4)),
    totalAssets: Math.round(trait(instrument, "assets", 0.4, 24) * 1e9),
    currency: instrument.currency,
    distributionYield: instrument.dividendYield,
    topHoldings: TOP_HOLDINGS.map((symbol, index) => ({
      symbol,
      name: findInstrument(symbol)?.name ?? null,
      percent: Number((0.05 / (1 + index * 0.35)).toFixed(4)),
    })),
    sectorWeightings: SECTOR_WEIGHTS.map(([sector, weight]) => ({ sector, weight })),
  };
}

/** What a company is worth in the currency of its accounts. */
function marketCapOf({ currency, accountsCurrency, sharesM }: SampleInstrument, price: number) {
  // A currency missing from the table counts as 1, as if it were the euro.
  const eurRate = (code: string) => (code === "EUR" ? 1 : (CURRENCIES[code] ?? 1));
  // Converts through the euro. If a dollar is worth 0.90 EUR, a share priced in USD with accounts
  // in EUR has its value multiplied by 0.90.
  return price * sharesM * 1e6 * (eurRate(currency) / eurRate(accountsCurrency));
}

/**
 * Amounts are yearly and in the currency of the market value passed in; growth and margins are
 * fractions.
 */
interface Business {
  revenue: number;
  growth: number;
  operatingMargin: number;
  netMargin: number;
  ebitda: number;
  equity: number;
  debt: number;
}

/** Statement figures that fit each other and the market value. */
function business(instrument: SampleInstrument, marketCap: number): Business {
  // No price-earnings ratio means a company that loses money, with a fixed margin of -35%.
  const netMargin = instrument.priceEarnings ? trait(instrument, "margin", 0.07, 0.24) : -0.35;
  const earnings = instrument.priceEarnings
    ? marketCap / instrument.priceEarnings
    : -marketCap * 0.08;
  // Works back from the market value: 1000 at a ratio of 20 earns 50, and a margin of 0.10 makes
  // the revenue 500. For a loss, earnings and margin are both negative, so revenue remains
  // positive.
  const revenue = earnings / netMargin;
  // Keeps the operating margin above the net one in both cases: 0.10 becomes 0.135, and -0.35
  // becomes -0.3325.
  const operatingMargin = netMargin > 0 ? netMargin * 1.35 : netMargin * 0.95;
  const equity = marketCap / trait(instrument, "book", 1.2, 7);
  return {
    revenue,
    netMargin,
    operatingMargin,
    equity,
    growth: trait(instrument, "growth", -0.03, 0.16),
    ebitda: revenue * (operatingMargin + 0.06),
    debt: equity * trait(instrument, "debt", 0.1, 1.3),
  };
}

export function sampleFundamentals(instrument: SampleInstrument, now: Date): Fundamentals {
  const history = priceHistory(instrument, now);
  // 252 trading days are about one year; the 52-week high and low come from this slice.
  const lastYear = history.slice(-252).map((point) => point.prix);
  const price = lastYear.at(-1) ?? instrument.price;
  const isCompany = instrument.kind === "EQUITY";
  const isFund = instrument.kind === "ETF";
  // In the currency of the share price. Ratios against statement figures use the converted value
  // below instead, or they would mix currencies.
  const marketCap = price * instrument.sharesM * 1e6;
  const marketCapInAccounts = marketCapOf(instrument, price);
  // Null for anything but a company, and the fields built on it are then null too.
  const company = isCompany ? business(instrument, marketCapInAccounts) : null;
  const earned = instrument.priceEarnings;
  // Three years, newest first, going back by the growth rate: 100 with a growth of 0.10 gives 100,
  // 90.9 and 82.6.
  const yearly = (value: number | undefined) =>
    company && value !== undefined
      ? [value, value / (1 + company.growth), value / (1 + company.growth) ** 2]
      : null;
  // Rounds to the given digits and passes a missing value on as null; a zero stays a zero.
  const of = (value: number | undefined | null, digits = 4) =>
    value === undefined || value === null ? null : Number(value.toFixed(digits));
  const dividends = paidDividends(instrument, now);
  return {
    ticker: instrument.symbol,
    currency: instrument.currency,
    accountsCurrency: instrument.accountsCurrency,
    quoteType: instrument.kind === "METAL" ? "FUTURE" : instrument.kind,
    marketCap: marketCap > 0 ? Math.round(marketCap) : null,
    marketCapInAccountsCurrency: marketCapInAccounts > 0 ? Math.round(marketCapInAccounts) : null,
    enterpriseValue: company ? Math.round(marketCapInAccounts + company.debt * 0.7) : null,
    trailingPE: earned,
    forwardPE: earned ? of(earned * 0.92, 1) : null,
    priceToBook: company ? of(marketCapInAccounts / company.equity, 2) : null,
    priceToSales: company ? of(marketCapInAccounts / company.revenue, 2) : null,
    pegRatio:
      earned && company && company.growth > 0.01 ? of(earned / (company.growth * 100), 2) : null,
    totalCash: company ? Math.round(company.debt * 0.3) : null,
    totalDebt: company ? Math.round(company.debt) : null,
    debtToEquity: company ? of((company.debt / company.equity) * 100, 1) : null,
    currentRatio: company ? of(trait(instrument, "current", 0.8, 2.2), 2) : null,
    quickRatio: company ? of(trait(instrument, "quick", 0.5, 1.6), 2) : null,
    ebitda: company ? Math.round(company.ebitda) : null,
    totalRevenue: company ? Math.round(company.revenue) : null,
    freeCashFlow: company ? Math.round(company.ebitda * 0.45) : null,
    profitMargins: of(company?.netMargin),
    operatingMargins: of(company?.operatingMargin),
    returnOnEquity: company ? of((company.revenue * company.netMargin) / company.equity) : null,
    revenueGrowth: of(company?.growth),
    earningsGrowth: company ? of(company.growth * 1.3) : null,
    earningsQuarterlyGrowth: company ? of(company.growth * 1.1) : null,
    operatingMarginTrend: company
      ? {
          direction: "stable",
          latestMargin: Number(company.operatingMargin.toFixed(4)),
          deltaQ4Q1: 0.004,
          quartersCount: 4,
        }
      : null,
    revenueHistory3y: yearly(company?.revenue)?.map(Math.round) ?? null,
    ebitdaHistory3y: yearly(company?.ebitda)?.map(Math.round) ?? null,
    debtPaybackYears: company && company.ebitda > 0 ? of(company.debt / company.ebitda, 2) : null,
    dividendYield: instrument.dividendYield || null,
    dividendRate: instrument.dividendYield ? of(instrument.dividendYield * price, 2) : null,
    fiveYearAvgDividendYield: instrument.dividendYield
      ? of(instrument.dividendYield * 98, 2)
      : null,
    fiftyTwoWeekHigh: Math.max(...lastYear),
    fiftyTwoWeekLow: Math.min(...lastYear),
    analystConsensus: isCompany ? consensus(instrument, price) : null,
    averageVolume: Math.round(instrument.sharesM * 2000) || null,
    beta: isCompany || isFund ? of(instrument.volatility * 4, 2) : null,
    firstTradeDate: "2000-01-03T00:00:00.000Z",
    sharesOutstanding: isCompany ? instrument.sharesM * 1e6 : null,
    sharesOutstandingHistory: isCompany
      ? [1, 1.005, 1.012].map((factor) => Math.round(instrument.sharesM * factor * 1e6))
      : null,
    dividendHistory: dividends,
    calendarEvents: {
      exDividendDate: nextOf(instrument.dividendMonths, now, -2),
      dividendDate: nextOf(instrument.dividendMonths, now),
      earningsDates: isCompany ? [nextOf([2, 4, 7, 10], now, 8)].filter((day) => day !== null) : [],
    },
    etfProfile: isFund ? fundProfile(instrument) : null,
    timestamp: now.toISOString(),
  };
}

/** The company's own filings, where it has some, reach further back. */
export function sampleFinancials(
  instrument: SampleInstrument,
  period: string,
  now: Date,
): PublishedStatements[] {
  // A dot marks an exchange suffix: AAPL gets both sources, TTE.PA only the first.
  const isListedInUsa = instrument.kind === "EQUITY" && !instrument.symbol.includes(".");
  const sources = isListedInUsa ? (["yahoo", "edgar"] as const) : (["yahoo"] as const);
  return sources.map((source) => statementsOf(instrument, period, now, source));
}

const PERIODS_PUBLISHED = {
  yahoo: { annual: 4, quarterly: 5 },
  edgar: { annual: 15, quarterly: 20 },
};

function statementsOf(
  instrument: SampleInstrument,
  period: string,
  now: Date,
  source: keyof typeof PERIODS_PUBLISHED,
): PublishedStatements {
  // Any period other than "quarterly" is treated as annual.
  const isQuarterly = period === "quarterly";
  const price = priceHistory(instrument, now).at(-1)?.prix ?? instrument.price;
  const marketCapInAccounts = marketCapOf(instrument, price);
  const figures = instrument.kind === "EQUITY" ? business(instrument, marketCapInAccounts) : null;
  // Without company figures there are no periods, so all three statements come out empty and the
  // fallback inside the loop isn't reached.
  const periods = figures ? publicationDays(isQuarterly, now, PERIODS_PUBLISHED[source]) : [];
  const rows = periods.map((date, age) => {
    const { revenue, growth, operatingMargin, netMargin, ebitda, equity, debt } =
      figures ?? business(instrument, 0);
    const years = isQuarterly ? age / 4 : age;
    // Revenue, income and cash flows cover a span, so a quarter gets a fourth of the year. With a
    // growth of 0.10, the quarter of age 4 is one year back: 1 / 1.1 / 4 is about 0.227.
    const scale = 1 / (1 + growth) ** years / (isQuarterly ? 4 : 1);
    // Balance sheet amounts are a state on one day, so they shrink with age but are not divided by
    // four.
    const balance = 1 / (1 + growth) ** years;
    return {
      resultat: {
        date,
        revenue: Math.round(revenue * scale),
        operatingIncome: Math.round(revenue * operatingMargin * scale),
        netIncome: Math.round(revenue * netMargin * scale),
      },
      bilan: {
        date,
        totalAssets: Math.round((equity + debt * 1.8) * balance),
        totalLiabilities: Math.round(debt * 1.8 * balance),
        equity: Math.round(equity * balance),
      },
      tresorerie: {
        date,
        operatingCashFlow: Math.round(ebitda * 0.8 * scale),
        freeCashFlow: Math.round(ebitda * 0.45 * scale),
      },
    };
  });
  // The three lists below are cut from the same rows, so their dates match one to one.
  rows.reverse(); // oldest first, the way that charts are read
  return {
    ticker: instrument.symbol,
    resultat: rows.map((row) => row.resultat),
    bilan: rows.map((row) => row.bilan),
    tresorerie: rows.map((row) => row.tresorerie),
    devise: instrument.accountsCurrency,
    source,
  };
}

/** The closing days of the published periods, newest first. */
function publicationDays(
  isQuarterly: boolean,
  now: Date,
  counts: { annual: number; quarterly: number },
): string[] {
  const year = now.getUTCFullYear();
  const yearsBack = (count: number) => Array.from({ length: count }, (_, age) => year - age);
  // In 2026 the newest annual closing is 2025-12-31, from the first day of the year on.
  if (!isQuarterly) return yearsBack(counts.annual).map((each) => `${each - 1}-12-31`);
  // Two years more than needed, because closings that aren't published yet are dropped afterwards.
  // Array.from cuts a fractional length, so 5 quarters read 3 years.
  const closings = yearsBack(counts.quarterly / 4 + 2).flatMap((each) =>
    ["12-31", "09-30", "06-30", "03-31"].map((day) => `${each}-${day}`),
  );
  // A quarter appears 45 days after its close: on 2026-02-10 the limit is 2025-12-27, so the
  // newest is 2025-09-30.
  const published = dayOf(now.getTime() - 45 * DAY_MS);
  return closings.filter((day) => day <= published).slice(0, counts.quarterly);
}
