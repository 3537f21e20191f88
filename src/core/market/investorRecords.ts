/** What the relay tells of large investors, from the filings that they owe every quarter. */

export interface Investor {
  id: string;
  gerant: string;
  structure: string;
  site: string;
}

/** A listed fund that the filed lines are compared with. */
export interface Benchmark {
  id: string;
  labelFr: string;
  labelEn: string;
}

export interface InvestorsAnswer {
  investisseurs: Investor[];
  benchmarks: Benchmark[];
  benchmarkDefaut: string;
}

/** The change of a line since the quarter before. */
export type HoldingStatus =
  | "nouvelle"
  | "renforcee"
  | "allegee"
  | "inchangee"
  /** It left the filing: its figures are those of the quarter before. */
  | "sortie"
  /** There is no quarter before to compare with. */
  | "inconnu";

/** Amounts are in US dollars, weights are fractions of 1. */
export interface FilingHolding {
  cusip: string;
  classe: string;
  /** "put" in any letter case, another text for a call, null for the security itself. */
  option: string | null;
  ticker: string | null;
  nom: string;
  valeur: number;
  quantite: number;
  /** "SH" when shares are counted; anything else is a principal amount. */
  typeQuantite: string;
  quantitePrecedente: number | null;
  valeurPrecedente: number | null;
  /** Among the securities held; null for an option and for what was sold. */
  poids: number | null;
  poidsDepose: number;
  lignesDeposees: number;
  statut: HoldingStatus;
}

export interface InvestorFiling {
  /** Last day of the quarter. */
  periode: string;
  periodes: string[];
  /** Largest first. */
  positions: FilingHolding[];
  totalActions: number;
  nbOptions: number;
  deposeLe: string;
  sourceUrl: string;
  /** Some tickers are still to be looked up: asked again, the answer knows more. */
  codesIncomplets?: boolean | undefined;
  /** The register can't be reached: since this instant, newer filings are unknown. */
  registreVuLe?: string | undefined;
}

export interface PerformancePoint {
  date: string;
  portefeuille: number;
  indice: number;
}

export interface InvestorPerformance {
  mesurable: boolean;
  raison?: string | undefined;
  points?: PerformancePoint[] | undefined;
  debut?: string | undefined;
  fin?: string | undefined;
  trimestres?: number | undefined;
  couvertureMin?: number | undefined;
  couvertureMax?: number | undefined;
  /** Older quarters were left out: too little of them can be priced. */
  tronquee?: boolean | undefined;
  couvertureDerniere?: number | undefined;
  seuil?: number | undefined;
  segmentsRetenus?: number | undefined;
  segmentsMin?: number | undefined;
}
