import type { Account, CashByEnvelope, Envelope, Titulaire } from "../accounts/records";
import type { Sector } from "../reference/sectors";

export type InstrumentType = "ACTION" | "ETF" | "SCPI" | "OBLIGATION" | "METAL" | "CRYPTO";

/** What the user or a statement says of a line, and on which day ("YYYY-MM-DD") it was true. */
export interface SaidFigures {
  date: string;
  quantite?: number;
  prixRevient?: number;
  /** EUR value of one unit of the line's currency in that cost. */
  eurRate?: number;
  coursManuel?: number;
  /** Of a corrected opening: the day of the figures that it was a part of. */
  typedOn?: string;
}

/** Money that was paid into a line, or taken out of it. */
export interface LinePayment {
  /** "YYYY-MM-DD" */
  date: string;
  /** In the line's currency; below zero for a withdrawal, as are its units. */
  montant: number;
  /** Units that were bought; none on a line that is followed as one sum. */
  parts?: number;
  /** What one of them cost. */
  prixPart?: number;
  /** EUR value of one unit of the line's currency on that day. */
  eurRate?: number;
  /** The day of a later figure that didn't hold it, as the user says: it comes on top of that. */
  onTopOf?: string;
  /** The fund has earned it, or lost it as a fee: its value changes, and what it has cost doesn't. */
  isInterest?: true;
  /** The entry of the journal that tells of it: nobody has paid it in, it came from the account's cash. */
  entry?: string;
}

export type SaidOfLine = SaidFigures | LinePayment;

/**
 * What a unit of an opening has cost, where the user has corrected nothing else of it: the figures
 * that it was a part of go on holding.
 */
export interface OpeningCost {
  /** "YYYY-MM-DD": of the shares that were held then. */
  date: string;
  /** The day of those figures. */
  typedOn: string;
  unitEur: number;
  /** EUR value of one unit of the line's currency in it. */
  fxRate: number;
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
  /** Nobody has told what some of the units have cost: the figures above don't count them. */
  isCostUnknown?: boolean;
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
   * What quantity, cost, value and their days come from, in the order in which it was said: see
   * `saidOfLine`. Where they don't fit it, they hold.
   */
  said?: readonly SaidOfLine[];
  /**
   * "YYYY-MM-DD": on this day the user held the quantity, but for what was paid in since. A line of
   * no shares only lends its words to what the journal holds.
   */
  asOf?: string;
  /** The payments among it, for the journal and for codes. */
  versements?: readonly LinePayment[];
  openingCost?: OpeningCost;
  /** EUR value of one unit of `devise` when the shares were bought, or typed if that day isn't known. */
  eurRate?: number;
  /** The ticker comes from the market's search: a bare "ML" is then a share of New York, not Michelin. */
  isListed?: boolean;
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
  /**
   * Where the user has chosen another source of prices, what to ask for instead. It tells nothing of which
   * security it is.
   */
  priceSymbols: Record<string, string>;
  /** By the same tickers, what the market says they are: "EQUITY", "ETF", "MUTUALFUND", or `NO_SYMBOL`. */
  marketKinds: Record<string, string>;
  isDemoMode: boolean;
  /** Stored records that this version can't read: they go back into their lists. */
  unreadable: UnreadableRecords;
}

type UnreadableRecords = Partial<
  Record<"positions" | "accounts" | "titulaires" | "customSectors", readonly unknown[]>
>;
