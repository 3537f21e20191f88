import type { Account, CashByEnvelope, Envelope, Titulaire } from "../accounts/records";
import type { Sector } from "../reference/sectors";

export type InstrumentType = "ACTION" | "ETF" | "SCPI" | "OBLIGATION" | "METAL" | "CRYPTO";

/** One stored position line. Holdings rebuilt from the journal are not stored. */
export interface Position {
  ticker: string;
  nom: string;
  /** Units held; grams for a metal. */
  quantite: number;
  /** Unit cost price in `devise`. */
  prixRevient: number;
  /** The same in EUR, at the exchange rates of the purchases, where the journal that knew them stayed on another device. */
  prixRevientEurHistorique?: number;
  stopLoss: number | null;
  devise: string;
  type: InstrumentType;
  compte: Envelope;
  bourse?: string;
  secteur?: string;
  compteId?: string;
  dateAchat?: string;
  createdAt?: string;
  /** "YYYY-MM-DD": when quantity and cost were typed, or changed last. */
  asOf?: string;
  notes?: string;
  isin?: string;
  id?: string;
  /** Valued by hand: no quote is fetched for the line. */
  valorisationManuelle?: boolean;
  coursManuel?: number;
  coursManuelDate?: string;
  libelle?: string;
  metalUnit?: { presetId: string; count: number };
  isWarrant?: boolean;
  isReit?: boolean;
  isAdr?: boolean;
  isPreferred?: boolean;
}

/** The stored document "portfolio". */
export interface PortfolioDocument {
  positions: Position[];
  liquidites: CashByEnvelope;
  apportsNets: CashByEnvelope;
  accounts: Account[];
  titulaires: Titulaire[];
  customSectors: Sector[];
  tickerSectors: Record<string, string>;
  /** What to ask the market for, by a ticker of the journal that is an ISIN or a name. */
  marketSymbols: Record<string, string>;
  /** By the same tickers, what the market says they are: "EQUITY", "ETF" or "MUTUALFUND". */
  marketKinds: Record<string, string>;
  isDemoMode: boolean;
  /** Stored records that this version can't read: they go back into their lists. */
  unreadable: UnreadableRecords;
}

export type UnreadableRecords = Partial<
  Record<"positions" | "accounts" | "titulaires" | "customSectors", readonly unknown[]>
>;
