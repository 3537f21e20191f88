/*
 * Serves made-up quarterly filings through the same filing routes that take any set of sources.
 * Each investor is a list of lines, and the holdings of a quarter are worked out from the
 * quarter's number, the line's place in the list and the sample price at the quarter's end.
 * Nothing is random, so the same clock gives the same filings. Quarters are listed first, and
 * their holdings are computed only when a quarter is read.
 */
import { addMonths, monthsBetween } from "../../src/core/format/calendar";
import type { Investor } from "../../src/core/market/investorRecords";
import { type FiledHolding, groupLines, quarterEnd } from "../filings/holdings";
import { type FilingSources, filingRoutes, type KnownQuarter } from "../filings/routes";
import type { Routes } from "../router";
import { findInstrument, INSTRUMENTS } from "./instruments";
import { dayOf, priceHistory } from "./prices";

const DAY_MS = 86_400_000;
/** Firms take nearly all the time that they are given. */
const DAYS_TO_FILE = 44;
/**
 * Quarter 0 of the count that drives sways and sales; moving it shifts every later quarter's
 * quantities. It has to be the last month of a quarter, since the loop adds three months at a
 * time.
 */
const FIRST_MONTH = "2023-12";
const PAGES = "https://www.kestrovane.example/sample/investors";

interface SampleLine {
  symbol: string;
  /**
   * In thousands: 21_000 stands for 21 million shares.
   */
  thousandShares: number;
  /** How much the quantity sways from quarter to quarter, as a fraction. */
  sway?: number;
  /** It is sold for some quarters, then bought anew. */
  comesAndGoes?: boolean;
  option?: "Put" | "Call";
}

interface SampleInvestor extends Investor {
  /**
   * A line's index feeds its sway and its sales, so inserting or reordering lines changes the
   * history of those that move.
   */
  lines: SampleLine[];
  /** Of convertible bonds, which have no share price. */
  bondsUsd?: number;
  /**
   * Keeps only this many of the latest quarters; when it is left out, all are kept.
   */
  quartersFiled?: number;
}

function investor(id: string, gerant: string, firm: string): Investor {
  return { id, gerant, structure: `${firm} (sample)`, site: `${PAGES}/${id}` };
}

const INVESTORS: SampleInvestor[] = [
  {
    ...investor("sample-patience", "Alix Exemple", "Patience Capital"),
    lines: [
      { symbol: "AAPL", thousandShares: 21_000, sway: 0.08 },
      { symbol: "MSFT", thousandShares: 9_500 },
      { symbol: "KO", thousandShares: 40_000 },
      { symbol: "AMZN", thousandShares: 10_400, sway: 0.1 },
      { symbol: "GOOGL", thousandShares: 6_100, sway: 0.2 },
      { symbol: "NVDA", thousandShares: 9_000, sway: 0.3 },
      { symbol: "TSLA", thousandShares: 1_400, comesAndGoes: true },
      { symbol: "NEM", thousandShares: 12_000, sway: 0.1 },
      { symbol: "CCJ", thousandShares: 4_300, sway: 0.2 },
      { symbol: "MRNA", thousandShares: 2_500, comesAndGoes: true },
      { symbol: "CDE", thousandShares: 9_000, sway: 0.4 },
      { symbol: "QQQ", thousandShares: 110 },
      { symbol: "URA", thousandShares: 900, comesAndGoes: true },
    ],
    bondsUsd: 900_000_000,
  },
  {
    ...investor("sample-contre", "Élise Exemple", "Contrepied Partners"),
    lines: [
      { symbol: "MSFT", thousandShares: 420, sway: 0.3 },
      { symbol: "KO", thousandShares: 2_600, sway: 0.2 },
      { symbol: "TSLA", thousandShares: 300, option: "Put", sway: 0.3 },
      { symbol: "NVDA", thousandShares: 400, option: "Call", comesAndGoes: true },
      { symbol: "NEM", thousandShares: 3_100 },
    ],
    bondsUsd: 540_000_000,
  },
  {
    ...investor("sample-essor", "Noé Exemple", "Essor Invest"),
    lines: [
      { symbol: "NVDA", thousandShares: 610, sway: 0.2 },
      { symbol: "GOOGL", thousandShares: 240 },
      { symbol: "MRNA", thousandShares: 700, sway: 0.5 },
    ],
    quartersFiled: 3,
  },
];

/** Made-up investors whose lines follow the sample prices. */
export function sampleFilingRoutes(clock: () => Date): Routes {
  const sources: FilingSources = {
    investors: INVESTORS.map(({ id, gerant, structure, site }) => ({
      id,
      gerant,
      structure,
      site,
    })),
    quartersOf: async (id) => {
      const found = INVESTORS.find((known) => known.id === id);
      // An unknown id gets an empty list, not an error.
      return { quarters: found ? quartersOf(found, clock()) : [] };
    },
    // A number that belongs to no sample instrument, such as the bond's, maps to null, so every
    // number asked for has an entry.
    tickersOf: async (cusips) => ({
      tickers: new Map(cusips.map((cusip) => [cusip, tickerByCusip.get(cusip) ?? null])),
      isComplete: true,
    }),
    splitsOf: async () => [], // quantities of all quarters are in today's shares
    pricesOf: async (tickers) => ({
      prices: new Map(
        tickers.flatMap((ticker) => {
          const instrument = findInstrument(ticker);
          // Unknown tickers are left out of the map altogether.
          return instrument ? [[ticker, priceHistory(instrument, clock())] as const] : [];
        }),
      ),
      isComplete: true,
    }),
    clock,
  };
  return filingRoutes(sources);
}

/** The number within an American or Canadian ISIN. */
const cusipOf = (isin: string) => isin.slice(2, 11);

/**
 * Other ISINs are skipped, because their characters 3 to 11 are not a CUSIP.
 */
const tickerByCusip = new Map(
  INSTRUMENTS.flatMap(({ isin, symbol }) =>
    isin && /^(US|CA)/.test(isin) ? [[cusipOf(isin), symbol] as const] : [],
  ),
);

/**
 * Walks forward from the first quarter and puts each one in front, so the result is newest first
 * and the final slice keeps the latest.
 */
function quartersOf(filer: SampleInvestor, now: Date): KnownQuarter[] {
  const quarters: KnownQuarter[] = [];
  const today = dayOf(now.getTime());
  for (let month = FIRST_MONTH; ; month = addMonths(month, 3)) {
    const period = quarterEnd(month, 0);
    // A period ending 2023-12-31 is filed on 2024-02-13, and stays hidden until that day.
    const filedOn = dayOf(Date.parse(period) + DAYS_TO_FILE * DAY_MS);
    // The only way out of the loop: filing days rise with each step, so the first one in the
    // future ends it.
    if (filedOn > today) break;
    quarters.unshift({
      period,
      filedOn,
      sourceUrl: `${PAGES}/${filer.id}/${period}`,
      read: async () => holdingsOf(filer, period, now),
    });
  }
  return quarters.slice(0, filer.quartersFiled);
}

function holdingsOf(filer: SampleInvestor, period: string, now: Date): FiledHolding[] {
  // December 2023 is 0, and June 2024 is 6 / 3 = 2.
  const quarter = monthsBetween(FIRST_MONTH, period.slice(0, 7)) / 3;
  const lines = filer.lines.flatMap((line, index) => {
    const { symbol, thousandShares, sway = 0, comesAndGoes = false, option = null } = line;
    const instrument = findInstrument(symbol);
    // Sold in one quarter out of five. A line at index 6 is missing when the quarter is 4, 9 and
    // so on.
    const isSold = comesAndGoes && (quarter + index) % 5 === 0;
    if (!instrument?.isin || isSold) return [];
    // The last price on or before the period's end, as that day may have no trading; 0 when the
    // history starts later.
    const price = priceHistory(instrument, now).findLast(({ date }) => date <= period)?.prix ?? 0;
    // Rounding comes before the factor of 1000, so quantities are whole thousands. With 21,000
    // thousand shares, a sway of 0.08 and index 0, quarter 0 gives 21,000,000 and quarter 1 gives
    // 22,414,000.
    const quantity = Math.round(thousandShares * (1 + sway * Math.sin(quarter + index))) * 1000;
    return {
      cusip: cusipOf(instrument.isin),
      issuer: instrument.name.toUpperCase(),
      titleOfClass: instrument.kind === "ETF" ? "ETF" : "COM",
      option,
      valueUsd: Math.round(price * quantity),
      quantity,
      quantityType: "SH",
    };
  });
  const { bondsUsd } = filer;
  // Without bondsUsd this is undefined and no bond is added. The quantity is a principal amount
  // rather than shares: 900,000,000 of value gives 750,000,000.
  const bond = bondsUsd && {
    cusip: "000000AA0",
    issuer: "SAMPLE HOLDINGS INC",
    titleOfClass: "NOTE 1.250% 3/1",
    option: null,
    valueUsd: bondsUsd,
    quantity: bondsUsd / 1.2,
    quantityType: "PRN",
  };
  return groupLines(bond ? [...lines, bond] : lines);
}
