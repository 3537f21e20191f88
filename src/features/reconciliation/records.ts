import type { ProgrammeFrequency } from "../../core/accounts/records";

export type RecurrenceFrequency = ProgrammeFrequency;

/** A line that comes back on a schedule. */
export interface RecurringTemplate {
  id: string;
  accountId: string;
  label: string;
  /** Positive for money in, negative for money out. */
  amount: number;
  frequency: RecurrenceFrequency;
  /** 1 to 31; without it the generated entry has no date. */
  dayOfMonth?: number;
  /** 1 to 12: the month of the year from which other rhythms than monthly are counted. */
  anchorMonth?: number;
  /** "YYYY-MM": the month from which the user added it. */
  startMonth?: string;
  createdAt: string;
}

export type EntrySource = "manual" | "template" | "loan";

export interface ReconciliationEntry {
  id: string;
  label: string;
  amount: number;
  /** "YYYY-MM-DD" */
  date?: string;
  /** The bank has booked it. */
  pointed: boolean;
  source: EntrySource;
  templateId?: string;
  liabilityId?: string;
  /** Shared by the two sides of a transfer between accounts. */
  transferId?: string;
  /** Of a transfer: the item on its other side, when that has no entries. */
  otherItemId?: string;
}

export interface ReconciliationMonth {
  accountId: string;
  /** "YYYY-MM" */
  month: string;
  openingBalance: number;
  entries: ReconciliationEntry[];
  /** As on the bank's statement; null until it is entered. */
  realBankBalance: number | null;
  updatedAt: string;
  lockedAt?: string;
}

export interface ReconciliationData {
  templates: RecurringTemplate[];
  months: ReconciliationMonth[];
  /** Stored records that this version can't read. */
  unreadable: { templates: readonly unknown[]; months: readonly unknown[] };
}
