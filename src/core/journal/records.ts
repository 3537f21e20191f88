export type TransactionType =
  | "BUY"
  | "SELL"
  | "CASH_DEPOSIT"
  | "CASH_WITHDRAWAL"
  | "INTEREST"
  | "FEE"
  | "DIVIDEND"
  | "DIVIDEND_DRIP"
  | "MERGER"
  | "SPLIT"
  | "REVERSE_SPLIT"
  | "CORRECTION"
  | "FX_CONVERSION";

/**
 * Days ("YYYY-MM-DD") on which the user had typed what an opening entry stands for: it holds
 * all that happened up to them. An entry that merely pays for shares has none.
 */
export interface OpeningDays {
  shares?: string;
  cash?: string;
  contributions?: string;
  /** Nobody knows when the shares were bought: their cost is converted at the rate of that day. */
  isRateOfDay?: boolean;
  /** All the shares as they were typed, where what was told since doesn't lead to them. */
  typed?: TradeEntry;
}

/** Those that tell one row of a broker's file from another. */
export interface RowFields {
  date?: string;
  accountId?: string;
  ticker?: string;
  isin?: string;
  quantity?: number;
  amountEur?: number;
}

interface EntryBase {
  id: string;
  /** Booking instant, ISO 8601 in UTC. */
  date: string;
  /** Execution instant, when the broker gives it apart; it then places the entry in the journal's order. */
  executionDate?: string;
  valueDate?: string;
  accountId: string;
  source: "manual" | "broker_import" | "demo";
  notes?: string;
  brokerReference?: string;
  /** Edited by the user: an import never overwrites the entry. */
  userEdited?: boolean;
  /** What the broker's file says where the user has corrected it: so its row is known again. */
  asRead?: RowFields;
  parserVersion?: string;
  /** Part of what the user kept by hand when the account's journal began. */
  opening?: OpeningDays;
  /** "YYYY-MM-DD": comes on top of figures that were typed up to this day, though it is older. */
  onTopOf?: string;
}

interface InstrumentDetails {
  isin?: string;
  instrumentName?: string;
  instrumentType?: string;
  /** What the broker's files call the security, where the user's own entries call it otherwise. */
  brokerTicker?: string;
}

export interface TradeEntry extends EntryBase, InstrumentDetails {
  type: "BUY" | "SELL";
  ticker: string;
  quantity: number;
  priceLocal: number;
  deviseInstrument: string;
  /** EUR value of one unit of `deviseInstrument`. */
  fxRate: number;
  /** Purchase: minus the whole debit, fee included. Sale: the credit after the fee. */
  amountEur: number;
  feeEur?: number;
  tradeOrderType?: string;
  openOrClose?: string;
}

export interface CashEntry extends EntryBase {
  type: "CASH_DEPOSIT" | "CASH_WITHDRAWAL" | "INTEREST" | "FEE";
  amountEur: number;
  /** Of an amount that was booked in another currency than EUR. */
  deviseInstrument?: string;
  fxRate?: number;
}

export interface DividendEntry extends EntryBase, InstrumentDetails {
  type: "DIVIDEND" | "DIVIDEND_DRIP";
  ticker: string;
  amountLocal: number;
  deviseInstrument: string;
  fxRate: number;
  /** Net of the taxes below. */
  amountEur: number;
  withholdingTaxEur?: number;
  socialTaxEur?: number;
  advancedIncomeTaxEur?: number;
  amountPerShareLocal?: number;
  drippedQuantity?: number;
}

export interface MergerEntry extends EntryBase, InstrumentDetails {
  type: "MERGER";
  ticker: string;
  successorTicker?: string;
  amountEur?: number;
  brokerCorporateActionId?: string;
}

export interface SplitEntry extends EntryBase, InstrumentDetails {
  type: "SPLIT" | "REVERSE_SPLIT";
  ticker: string;
  /** Every `from` shares have become `to` shares. */
  ratio?: { from: number; to: number };
  amountEur?: number;
  brokerCorporateActionId?: string;
}

export interface CorrectionEntry extends EntryBase, InstrumentDetails {
  type: "CORRECTION";
  amountEur: number;
  reason: "cancel" | "rebook" | "cancel_interest" | "other";
  ticker?: string;
  /** Positive adds shares, negative removes them. */
  quantity?: number;
}

export interface FxConversionEntry extends EntryBase {
  type: "FX_CONVERSION";
  fromAmount: number;
  fromDevise: string;
  toAmount: number;
  toDevise: string;
  rate: number;
}

/**
 * One journal entry. `amountEur` is the signed cash effect on the account:
 * positive when money comes in.
 */
export type Transaction =
  | TradeEntry
  | CashEntry
  | DividendEntry
  | MergerEntry
  | SplitEntry
  | CorrectionEntry
  | FxConversionEntry;
