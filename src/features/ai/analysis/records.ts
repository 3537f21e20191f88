import type { MetalUnderlying } from "../../../core/market/marketSeries";
import type { Confidence, Verdict } from "../../scoring/verdicts";
import type { NewsArticle } from "../news";

/** An axis of a fund's analysis. */
export interface FundAxis {
  /** 0 to 10. */
  note: number;
  tagline: string;
  rationale: string;
}

/** Fields beside these are kept as the provider gave them. */
export interface StockAnalysis {
  verdict: Verdict;
  confiance: Confidence;
  synthese: string;
  points_cles: string[];
  risques: string[];
  catalyseur_court_terme?: string;
  catalyseur_long_terme?: string;
  recommandation_action?: string;
  axes?: Partial<Record<"cost" | "exposure" | "ai_etf", FundAxis>>;
  assetClass?: "etf" | "action";
  news?: NewsArticle[];
  /** The metal behind a mining company, as it stood then. */
  metal_underlying?: MetalUnderlying;
  provider: string;
  date: string;
}

export interface SectorAnalysisLine {
  ticker: string;
  signal: Verdict;
  justification: string;
  catalyseur_court_terme?: string;
  risque_principal?: string;
}

export interface SectorAnalysis {
  secteur: string;
  date: string;
  provider: string;
  analyses: SectorAnalysisLine[];
  nouvelles_pepites?: unknown[];
  source_news?: NewsArticle[];
  fresh_count?: number;
}

/** An instrument that was found or marked; a favourite of the whole application when `favorite`. */
export interface Pepite {
  ticker: string;
  nom: string;
  secteur: string;
  cours_estime: string;
  raison: string;
  potentiel: string;
  date_detection: string;
  origine: "thematique" | "manuel";
  theme?: string;
  source_news?: NewsArticle[];
  favorite?: boolean;
  ignored?: boolean;
  /** Already in the portfolio. */
  added?: boolean;
}

/** The results of one stock or sector, by the provider that produced them. */
export type ByProvider<Analysis> = Record<string, Analysis>;
export type AnalysisMap<Analysis> = Record<string, ByProvider<Analysis>>;
