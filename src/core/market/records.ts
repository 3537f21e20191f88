import type { FxRates } from "../reference/currencies";
import type { SearchResult } from "../reference/localSearch";

export type { FxRates, SearchResult };

export interface Quote {
  ticker: string;
  /** Last price in major units of `devise`; 0 when unknown. */
  prix: number;
  devise: string;
  variation: number;
  /** 1.5 means +1.5 %. */
  variationPct: number;
  volume?: number;
  marketCap?: number;
  marketState: string;
  prixOuverture?: number;
  prixHaut?: number;
  prixBas?: number;
  prixCloturePrec?: number;
  timestamp: string;
}

export interface QuotesAnswer {
  quotes: Record<string, Quote>;
  fxRates: FxRates;
  timestamp: string;
  /** Tickers for which no quote was obtained; absent when there is none. */
  unresolved?: string[];
}

/**
 * Told the tickers of which a request for several got no answer. One that is only missing from
 * the answer is unknown to the service.
 */
export type FailureListener = (tickers: readonly string[]) => void;

export interface TickerInfo {
  ticker: string;
  nom: string | null;
  devise: string | null;
  bourse: string | null;
  type: string;
  secteur: string;
  yahooSector?: string | null;
  yahooIndustry?: string | null;
  yahooExchange?: string | null;
  isWarrant?: boolean;
  isReit?: boolean;
  isAdr?: boolean;
  isPreferred?: boolean;
}

/** One daily bar; prices in major units. */
export interface PriceHistoryPoint {
  date: string;
  prix: number;
  adjClose?: number;
  volume?: number;
}

export interface HistoryAnswer {
  ticker: string;
  history: PriceHistoryPoint[];
  lastUpdate: string;
}

export interface SearchRewrite {
  reason: string;
  from: string;
  to: string;
}

export interface SearchAnswer {
  results: SearchResult[];
  query: string;
  rewrites: SearchRewrite[];
}

export interface StockSplit {
  date: string;
  numerator: number;
  denominator: number;
  direction: "forward" | "reverse";
}

export interface SplitsAnswer {
  ticker: string;
  splits: StockSplit[];
}

export interface FinancialStatements {
  ticker: string;
  resultat: IncomeRow[];
  bilan: BalanceRow[];
  tresorerie: CashFlowRow[];
  /** Currency of publication, not converted. */
  devise: string;
  source: string;
  sourcesDisponibles: string[];
}

export interface IncomeRow {
  date: string;
  revenue: number | null;
  operatingIncome: number | null;
  netIncome: number | null;
}

export interface BalanceRow {
  date: string;
  totalAssets: number | null;
  totalLiabilities: number | null;
  equity: number | null;
}

export interface CashFlowRow {
  date: string;
  operatingCashFlow: number | null;
  freeCashFlow: number | null;
}
