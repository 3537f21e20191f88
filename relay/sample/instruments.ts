import { readFileSync } from "node:fs";
import Papa from "papaparse";
import { FX_SNAPSHOT } from "../../src/core/reference/currencies";
import { EXCHANGES } from "../../src/core/reference/exchangeTable";

export interface SampleInstrument {
  /** The symbol that the finance data service would use. */
  symbol: string;
  name: string;
  isin: string | null;
  /** Short exchange code, as a search shows it. */
  exchange: string | null;
  /** EURONEXT, NASDAQ… as a position stores it. */
  market: string | null;
  currency: string;
  /** In which the company counts. */
  accountsCurrency: string;
  kind: "EQUITY" | "ETF" | "MUTUALFUND" | "CRYPTOCURRENCY" | "METAL" | "CURRENCY";
  sector: string;
  industry: string | null;
  /** Price on the first trading day of 2026; of a gram for a metal, of a pound for copper. */
  price: number;
  /** Yearly trend and yearly volatility of the price, as fractions. */
  trend: number;
  volatility: number;
  /** Yearly dividend as a fraction of the price, and the months that pay it. */
  dividendYield: number;
  dividendMonths: number[];
  /** Shares outstanding, in millions. */
  sharesM: number;
  priceEarnings: number | null;
  splits: { date: string; from: number; to: number }[];
}

/** The columns of the table; shares that the demonstration holds come close to its prices in 2026. */
type Row = Record<keyof SampleInstrument, string>;

function readInstrument(row: Row): SampleInstrument {
  const exchange = EXCHANGES.find(({ serviceCode }) => serviceCode && serviceCode === row.exchange);
  return {
    symbol: row.symbol,
    name: row.name,
    isin: row.isin || null,
    exchange: row.exchange || null,
    market: exchange?.group ?? null,
    currency: row.currency,
    accountsCurrency: row.accountsCurrency || row.currency,
    kind: row.kind as SampleInstrument["kind"],
    sector: row.sector,
    industry: row.industry || null,
    price: Number(row.price),
    trend: Number(row.trend),
    volatility: Number(row.volatility),
    dividendYield: Number(row.dividendYield),
    dividendMonths: row.dividendMonths.split(" ").filter(Boolean).map(Number),
    sharesM: Number(row.sharesM),
    priceEarnings: Number(row.priceEarnings) || null,
    splits: [...row.splits.matchAll(/(\S+) (\d+):(\d+)/g)].map(([, date = "", from, to]) => ({
      date,
      from: Number(from),
      to: Number(to),
    })),
  };
}

const table = readFileSync(new URL("./instruments.csv", import.meta.url), "utf8");

export const INSTRUMENTS: readonly SampleInstrument[] = Papa.parse<Row>(table, {
  header: true,
  skipEmptyLines: true,
}).data.map(readInstrument);

const { timestamp: _, EUR: __, builtIn: ___, ...rates } = FX_SNAPSHOT;
/** EUR value of one unit, with a small yearly movement around it. */
export const CURRENCIES = { ...rates, RUB: 0.0108, TWD: 0.0272 } as Record<string, number>;

const bySymbol = new Map(INSTRUMENTS.map((instrument) => [instrument.symbol, instrument]));

export function findInstrument(symbol: string): SampleInstrument | undefined {
  return bySymbol.get(symbol);
}
