import type { Refusal } from "../format/refusal";

export type AccountType = "pea" | "pea-pme" | "av" | "per" | "cto" | "pee" | "metaux" | "crypto";

/** The two envelopes that the portfolio knew before accounts existed. */
export type Envelope = "PEA" | "CTO";

export type CashByEnvelope = Record<Envelope, number>;

/** "YYYY-MM-DD": when the user typed an amount, or changed it last. Missing for one that he never typed. */
interface AccountAmountDays {
  liquiditesAsOf?: string;
  apportsNetsAsOf?: string;
}

/**
 * What came on top of typed contributions: they hold it, and keep their own day. Beside a journal it
 * is noted without any, so that nobody takes the line for all that the account held on that day.
 */
export interface AddedContribution {
  /** "YYYY-MM-DD" */
  date: string;
  montantEur: number;
  /** The line of the portfolio that it has paid for. */
  ligne: string;
  /** What the contributions held of that line's cost already: it isn't a part of the amount. */
  alreadyPaidEur?: number;
}

/** Cash and contributions as the user typed them. */
export interface TypedAmounts extends AccountAmountDays {
  /** Cash in EUR. */
  liquidites: number;
  /** Deposits minus withdrawals, in EUR. */
  apportsNets: number;
  apportsAjoutes?: AddedContribution[];
  /** The entries of the journal that `apportsNets` holds, though by their day they would come on top. */
  apportsCompris?: readonly string[];
}

export interface Account extends TypedAmounts {
  id: string;
  type: AccountType;
  label: string;
  currency: string;
  /** When the account was made here, or the day on which it was opened: see `openingDayOf`. */
  createdAt: string;
  ownerId?: string;
  broker?: string;
  /**
   * Shares have come whose cost nobody has told, so that more was paid in than `apportsNets` says. The
   * journal tells it: it isn't stored.
   */
  hasUnknownCosts?: boolean;
  archivedAt?: string;
  /** What the user had typed: an archived account keeps the figures that were shown last instead. */
  typedBeforeArchive?: TypedAmounts;
  tauxImpositionMoyenPct?: number;
  versementsProgrammes?: ScheduledContribution[];
  echeancesVersement?: ContributionInstalment[];
}

/** A holder of accounts; the default one has the id "moi". */
export interface Titulaire {
  id: string;
  nom: string;
  createdAt: string;
}

export type ProgrammeFrequency = "monthly" | "bimonthly" | "quarterly" | "semiannual" | "annual";

export interface ScheduledContribution {
  id: string;
  createdAt: string;
  /** Amount of one instalment, in the account's currency. */
  montant: number;
  frequency: ProgrammeFrequency;
  /** 1 to 31; a shorter month uses its last day. */
  dayOfMonth: number;
  /** "YYYY-MM" */
  startMonth: string;
  endMonth?: string;
  repartition: ProgrammeShare[];
  suspendu?: true;
  /** "YYYY-MM-DD": instalments up to this day are never proposed. */
  proposerApres?: string;
}

export interface ProgrammeShare {
  ticker: string;
  /** What the line was called when the programme was saved: it may be deleted since. */
  nom?: string | undefined;
  partPct: number;
}

export interface ContributionInstalment {
  programmeId: string;
  date: string;
  statut: "confirmee" | "ignoree" | "partielle";
  /** Tickers already recorded, for "partielle" only. */
  lignesVersees?: string[];
  traiteeLe: string;
}

/** The answer of an action that the user can be refused. */
export type AccountActionResult<Made = unknown> = ({ ok: true } & Made) | Refusal;

export const PEA_DEFAULT_ACCOUNT_ID = "pea-default";
export const CTO_DEFAULT_ACCOUNT_ID = "cto-default";
export const DEFAULT_TITULAIRE_ID = "moi";
/** The holder filter that shows the whole household. */
export const ALL_TITULAIRES = "all";
export const EMPTY_CASH: Readonly<CashByEnvelope> = { PEA: 0, CTO: 0 };
