import { relay } from "../../platform/relayClient";

/** What every quoted row of the markets page has. */
interface QuotedRow {
  label: string;
  /** Asks for the history of the row. */
  ticker: string;
  /** Null while it can't be read. */
  price: number | null;
  /** Of the day, in percent. */
  changePercent: number | null;
}

/** `price` is what one unit costs in EUR. */
export interface CurrencyRow extends QuotedRow {
  code: string;
}

export interface IndexRow extends QuotedRow {
  id: string;
  /** A flag emoji. */
  country: string;
  region: string;
  marketState: string;
}

export interface CommodityRow extends QuotedRow {
  id: string;
  emoji: string;
  category: string;
  unit: string;
}

/** `price` is the yield, in percent. */
export interface YieldRow extends QuotedRow {
  id: string;
  country: string;
  timestamp: string | null;
}

export interface RiskRow extends QuotedRow {
  id: string;
  kind: string;
  emoji: string;
}

export const RATE_SERIES = [
  "fed_funds_upper",
  "fed_funds_lower",
  "ecb_deposit",
  "boe_bank_rate",
  "boj_policy",
  "snb_policy",
  "bund_10y",
  "oat_10y",
] as const;

export type RateSeries = (typeof RATE_SERIES)[number];

export interface RatePoint {
  value: number | null;
  date: string | null;
  /** The series couldn't be read: an indicative value stands in, without a history. */
  partial_fallback: boolean;
}

export interface CentralBankRates {
  data: Record<RateSeries, RatePoint>;
  /** None of them could be read. */
  static_fallback: boolean;
}

export interface MarketSnapshot {
  fx: CurrencyRow[];
  indices: IndexRow[];
  commodities: CommodityRow[];
  central_banks: CentralBankRates;
  yields: YieldRow[];
  risk?: RiskRow[];
  /** Age of the quotes when the relay answered. */
  cache_age_seconds: number;
}

export function fetchMarketSnapshot(): Promise<MarketSnapshot> {
  return relay.get<MarketSnapshot>("/marches/snapshot");
}
