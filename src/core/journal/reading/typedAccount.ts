import type { SecurityName } from "../../reference/securities";
import type { Shares } from "../records";

export interface AddedShares extends Shares {
  /** "YYYY-MM-DD" */
  day: string;
  /** They are all that their line holds, beside another line of the same security. */
  isLine?: true;
}

/** What was paid in for a line of the portfolio. */
export interface PaidIn {
  day: string;
  eur: number;
  /** As `TypedShares` name it. */
  line: string;
}

/** Shares that the user typed, or imported as a list: he held them on that day. */
export interface TypedShares extends SecurityName {
  /** Names the line of the portfolio on which they are kept. */
  line: string;
  /** "YYYY-MM-DD" */
  day: string;
  /** When it was said first how many there are, if that was before: a monthly list moves `day` alone. */
  since?: string | undefined;
  /** The day of the figures that it corrects: they held all that happened until then. */
  typedOn?: string | undefined;
  quantity: number;
  costEur: number;
  /** What it had cost when it was said first. */
  firstCostEur: number;
  /** Nobody has told what some of them have cost. */
  isCostUnknown?: boolean | undefined;
  /** What a unit of the shares that were held on an earlier day has cost, as the user has corrected it. */
  openingCost?: { date: string; unitEur: number; fxRate: number } | undefined;
  /** What of it came after that day: 10 shares typed on 1 June and 2 added in July are 12, 2 of them here. */
  added: readonly AddedShares[];
  devise: string;
  /** EUR value of one unit of `devise` in that cost. */
  fxRate: number;
  /** False for today's rate, where nobody knows that of the purchase. */
  isRateKnown: boolean;
  /** When he bought them, if he has said so. */
  boughtOn?: string | undefined;
  /** What he values himself: it counts beside the journal, unless that tells of the security. */
  isApart: boolean;
}

/** A line of the portfolio that holds no shares: it only lends its words to what the journal holds. */
export interface EmptyLine extends SecurityName {
  line: string;
}

export interface TypedAmount {
  eur: number;
  day: string;
  /** Entries that are part of it, though by their day they would come on top. */
  held?: readonly string[] | undefined;
}

/** What the user typed of an account. */
export interface TypedAccount {
  /** It has no cash of its own: see `spentOnFunds`. */
  isContract?: boolean;
  shares: readonly TypedShares[];
  emptyLines?: readonly EmptyLine[];
  cash?: TypedAmount | undefined;
  contributions?: TypedAmount | undefined;
  /** What came after these, or beside the journal where he typed none. */
  paidIn?: readonly PaidIn[] | undefined;
}
