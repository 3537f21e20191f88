import type { Account, CashByEnvelope, Envelope, Titulaire } from "../accounts/records";
import type { Sector } from "../reference/sectors";

export type InstrumentType = "ACTION" | "ETF" | "SCPI" | "OBLIGATION" | "METAL" | "CRYPTO";

/**
 * What came on top of a line's typed figures: they hold it, and keep their own day. 10 shares typed
 * on 1 June and 2 bought in July are 12 on the line, still of 1 June, with a payment of 2 parts.
 */
export interface LinePayment {
  /** "YYYY-MM-DD" */
  date: string;
  /** In the line's currency. */
  montant: number;
  /** Units that were bought; none on a line that is followed as one sum. */
  parts?: number;
}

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
  /**
   * "YYYY-MM-DD": quantity and cost are what the user held on this day. A line of no shares only
   * lends its words to what the journal holds.
   */
  asOf?: string;
  versements?: LinePayment[];
  /** EUR value of one unit of `devise` when the shares were bought, or typed if that day isn't known. */
  eurRate?: number;
  /** Typed when the account had a journal: what that tells of as paid in doesn't hold its cost. */
  isPaidOnTop?: boolean;
  /** The ticker comes from the market's search: a bare "ML" is then a share of New York, not Michelin. */
  isListed?: boolean;
  notes?: string;
  isin?: string;
  id?: string;
  /** Valued by hand: no quote is fetched for the line. */
  valorisationManuelle?: boolean;
  coursManuel?: number;
  coursManuelDate?: string;
  /** "YYYY-MM-DD": the day of a value that was typed apart from quantity and cost. */
  coursManuelAsOf?: string;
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
  /** By the same tickers, what the market says they are: "EQUITY", "ETF", "MUTUALFUND", or `NO_SYMBOL`. */
  marketKinds: Record<string, string>;
  isDemoMode: boolean;
  /** Stored records that this version can't read: they go back into their lists. */
  unreadable: UnreadableRecords;
}

export type UnreadableRecords = Partial<
  Record<"positions" | "accounts" | "titulaires" | "customSectors", readonly unknown[]>
>;
