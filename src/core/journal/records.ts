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

/** Some shares of one security, and what they cost. */
export interface Shares {
  quantity: number;
  costEur: number;
}

/** What the user typed of an account, as the journal shows it: nothing was bought or paid that day. */
export interface Opening {
  /** "YYYY-MM-DD": when it was typed as true. */
  day: string;
  /** Of what was typed a part is told: this is the rest, and was there on an earlier day. */
  heldOn?: string;
  /** What of the shares came after that day, and when. */
  added?: Shares & { purchases: readonly { day: string; costEur: number }[] };
  /** What of their cost was paid with money that the journal tells of. */
  paidEur?: number;
  /** Nobody has typed it: it offsets money that was told, and had gone before the account was typed. */
  isReckoned?: true;
  /** These were added to typed shares on that day, after something had happened to the others. */
  isAdded?: true;
  /** The lines of the portfolio on which the shares are kept. */
  lines?: readonly string[];
  /**
   * The typed cash, or contributions, of which the entry shows what nothing else tells. Where nobody
   * typed any, it is what there was before all that is told.
   */
  typedEur?: number;
  /** Nobody knows when the shares were bought: their cost is converted at the rate of that day. */
  isRateOfDay?: boolean;
}

/** Those that tell one row of a broker's file from another. */
export interface RowFields {
  date?: string;
  accountId?: string;
  ticker?: string;
  isin?: string;
  quantity?: number;
  priceLocal?: number;
  amountEur?: number;
}

/*
 * What the marks of an entry say, as `rank` or `isReceived`, who writes and who reads them stands in one
 * table of ARCHITECTURE.md, and which are made when the journal is read and never stored.
 */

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
  userEdited?: boolean;
  asRead?: RowFields;
  parserVersion?: string;
  rank?: number;
  timesTakenBack?: number;
  isOfPartialFile?: boolean;
  isWithoutPayments?: boolean;
  toldBy?: string;
  heldAt?: string;
  opening?: Opening;
  answers?: string;
  onTopOf?: string;
}

/**
 * "gone": the shares have left, and nobody tells for what. "takeover": money came for them, but perhaps
 * other shares too. "moneyBeside": more money came with other shares than a fraction of one is worth.
 * "money": nobody tells what it was for. "boughtSince": what was sold had another cost, if some of the
 * shares that were typed later had been bought in between. "side": of the two rows of an exchange nobody
 * knows which shares went. "cancelled": a broker takes back what nobody has told.
 */
export type Doubt =
  "gone" | "takeover" | "moneyBeside" | "money" | "boughtSince" | "side" | "cancelled";

interface InstrumentDetails {
  isin?: string;
  instrumentName?: string;
  instrumentType?: string;
  isListed?: boolean;
  isCostUnknown?: boolean;
  doubt?: Doubt;
  paidInEur?: number;
  toldAs?: string;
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
  taxEur?: number;
  isReceived?: boolean;
  /** The coin or bar in which the user counts the metal: `quantity` is in grams all the same. */
  metalPreset?: string;
  tradeOrderType?: string;
  openOrClose?: string;
  isPosition?: boolean;
  paidEur?: number;
  isOfAll?: boolean;
}

export interface CashEntry extends EntryBase {
  type: "CASH_DEPOSIT" | "CASH_WITHDRAWAL" | "INTEREST" | "FEE";
  amountEur: number;
  /** Of an amount that was booked in another currency than EUR. */
  deviseInstrument?: string;
  fxRate?: number;
  /** The fund in euros that the money came out of, or that has earned it: the account's cash stays as it is. */
  ticker?: string;
  isin?: string;
  instrumentName?: string;
  /** With shares from another broker: the account has it already, as the user has answered. */
  isReceived?: true;
}

/** One row of a tax on a dividend: less than nothing for what was withheld, more for what was given back. */
export interface TaxRow {
  /** In the dividend's currency. */
  amount: number;
  /** Of several equal ones of that day, which one it is: from 1. */
  rank: number;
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
  taxRows?: readonly TaxRow[];
  socialTaxEur?: number;
  advancedIncomeTaxEur?: number;
  untoldTax?: "kind" | "amount";
  amountPerShareLocal?: number;
  drippedQuantity?: number;
}

/** What shares had cost that have become others: these go on with it. */
export interface CarriedCost {
  /** By the average cost. */
  costEur: number;
  /** In `currency`, what part of that cost was paid in it. */
  local: { currency: string; costEur: number; costLocal: number } | undefined;
  /** Oldest first; their shares are those that came. */
  lots: readonly { date: string; quantity: number; costEur: number }[];
}

/**
 * Shares that became others, or money. Brokers tell what went and what came in two rows, and so they
 * are kept: which belong together is found when the journal is read, as each may stand in another file.
 */
export interface MergerEntry extends EntryBase, InstrumentDetails {
  type: "MERGER";
  ticker: string;
  /**
   * Negative for shares that went, positive for those that came. 0 for money alone, which may come
   * weeks later. Without it all that were held went.
   */
  quantity?: number;
  isSideUntold?: boolean;
  valueEur?: number;
  successorTicker?: string;
  /** Of shares that came: what the user says that they have cost, where nobody tells of their purchase. */
  costEur?: number;
  /** The money that moved with this very row. */
  amountEur?: number;
  /** The same for what went and for what came. */
  brokerCorporateActionId?: string;
  carried?: CarriedCost;
}

export interface SplitEntry extends EntryBase, InstrumentDetails {
  type: "SPLIT" | "REVERSE_SPLIT";
  ticker: string;
  /** Every `from` shares have become `to` shares. */
  ratio?: { from: number; to: number };
  splitDay?: string;
  addedShares?: number;
  isBonusIssue?: boolean;
  isOfShares?: boolean;
  untoldShares?: number;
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
  isSent?: boolean;
  isCapitalPaidBack?: boolean;
  /** Of money paid for shares that come later, what isn't their price. It is part of their cost. */
  feeEur?: number;
  isPurchaseTax?: boolean;
  /** Of shares that came without money: what the user says that they have cost. */
  costEur?: number;
  carried?: CarriedCost;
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
 * One entry, wherever it stands. `amountEur` is the signed cash effect on the account: positive
 * when money comes in.
 */
export type JournalEntry =
  | TradeEntry
  | CashEntry
  | DividendEntry
  | MergerEntry
  | SplitEntry
  | CorrectionEntry
  | FxConversionEntry;

/**
 * A row of a broker's file that tells something of an account, but nobody knows what. No figure counts it:
 * the user is asked.
 */
export interface UnreadRow {
  type: "UNREAD";
  /** As an entry's: the next file finds it again. */
  id: string;
  accountId: string;
  date: string;
  /** What the file says, and why that isn't enough. */
  reason: string;
  ticker?: string;
  isin?: string;
  instrumentName?: string;
  /** Of the security's price, where the row tells it. */
  deviseInstrument?: string;
  /** How many came, where no money moved: perhaps those of a split. */
  sharesAlone?: number;
}

/** The user has said of a question that there is nothing to enter. */
export interface Dismissal {
  type: "DISMISSED";
  /** Of the question. */
  id: string;
  accountId: string;
}

/*
 * Two journals that must not be taken for one another. `as` is never there: it only keeps the
 * compiler from letting an entry of one pass for one of the other.
 */

/** As a file, a screenshot or the user said it. This is what is stored. */
export type ToldEntry = JournalEntry & { readonly as?: "told" };

/** What it means together with all else that was said. Figures are computed from these alone. */
export type Transaction = JournalEntry & { readonly as?: "read" };
