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
  /** Of several equal rows in one file, which one it is; nothing for the first. */
  rank?: number;
  /**
   * The broker has told such a row of that day before, and has taken it back: so many times. It is another
   * operation than the first.
   */
  timesTakenBack?: number;
  /** Other rows of its file were left out: together they don't tell all that happened. */
  isOfPartialFile?: boolean;
  /** Its file wouldn't tell what was paid into the account: that it tells nothing of it proves nothing. */
  isWithoutPayments?: boolean;
  /**
   * Of two entries that one row means, the id of that row: it is what can be corrected. It is made when
   * the journal is read, and never stored.
   */
  toldBy?: string;
  /**
   * Of what the user has entered in the place of a broker's row, the importer of that one. It is made when
   * the journal is read, and never stored.
   */
  heldAt?: string;
  /** Of what the user typed. It is made when the journal is read, and never stored. */
  opening?: Opening;
  /** What the user has entered for a row that nobody could read: the id of that one. */
  answers?: string;
  /**
   * "YYYY-MM-DD": no part of the figures that were typed up to this day. 10 shares typed on 1 June
   * and 2 bought later on that day are 12, also once a broker's file tells of the 2.
   */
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
  /** The ticker comes from the market's search: a bare "ML" is then a share of New York, not Michelin. */
  isListed?: boolean;
  /** Nobody has told what the shares have cost: what is sold of them has no known gain. */
  isCostUnknown?: boolean;
  /** What only the user can say of it. It is made when the journal is read, and never stored. */
  doubt?: Doubt;
  /**
   * What was paid for shares that came into the account without money, and less than nothing for those
   * that left it. It is made when the journal is read, and never stored.
   */
  paidInEur?: number;
  /** What was said in the place of `ticker`. It is made when the journal is read, and never stored. */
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
  /**
   * A tax on the purchase that the broker has charged in a row of its own: part of what the shares have
   * cost. It is made when the journal is read, and never stored.
   */
  taxEur?: number;
  /** They came from another broker: the account has paid nothing. `amountEur` is what they once cost. */
  isReceived?: boolean;
  /** The coin or bar in which the user counts the metal: `quantity` is in grams all the same. */
  metalPreset?: string;
  tradeOrderType?: string;
  openOrClose?: string;
  /** The user has added a position to his account: it stays without the journal, too. */
  isPosition?: boolean;
  /**
   * Of what shares cost or brought, the part that moved with this very entry: other rows tell the rest,
   * as with shares that were paid for before they came.
   */
  paidEur?: number;
  /** All that were held were sold, whatever is told of them later. It is made when the journal is read. */
  isOfAll?: boolean;
}

export interface CashEntry extends EntryBase {
  type: "CASH_DEPOSIT" | "CASH_WITHDRAWAL" | "INTEREST" | "FEE";
  amountEur: number;
  /** Of an amount that was booked in another currency than EUR. */
  deviseInstrument?: string;
  fxRate?: number;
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
  /** What `withholdingTaxEur` is made of, where the rows may stand in several files. */
  taxRows?: readonly TaxRow[];
  socialTaxEur?: number;
  advancedIncomeTaxEur?: number;
  /**
   * What the file leaves open. "kind": `withholdingTaxEur` is foreign tax and French levies in one sum.
   * "amount": only what was received is known, and perhaps something was withheld.
   */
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
  /** The file doesn't say whether they went or came: `quantity` is positive then. */
  isSideUntold?: boolean;
  /** What the file says that they were worth: it tells money for a fraction of a share from more. */
  valueEur?: number;
  successorTicker?: string;
  /** Of shares that came: what the user says that they have cost, where nobody tells of their purchase. */
  costEur?: number;
  /** The money that moved with this very row. */
  amountEur?: number;
  /** The same for what went and for what came. */
  brokerCorporateActionId?: string;
  /** Of shares that came. It is made when the journal is read, and never stored. */
  carried?: CarriedCost;
}

export interface SplitEntry extends EntryBase, InstrumentDetails {
  type: "SPLIT" | "REVERSE_SPLIT";
  ticker: string;
  /** Every `from` shares have become `to` shares. */
  ratio?: { from: number; to: number };
  /** "YYYY-MM-DD": the market's own day of the split that the ratio comes from. */
  splitDay?: string;
  /** How many shares the broker has added, or taken away: 10 added to 10 that are held make two of each. */
  addedShares?: number;
  /** New shares beside those that were held: these stay, though nobody may know how many came. */
  isBonusIssue?: boolean;
  /**
   * The ratio is that of the shares that a broker took and gave. Made when the journal is read, and
   * never stored.
   */
  isOfShares?: boolean;
  /** Shares that it has changed, and whose purchase nobody has told. Made when the journal is read, too. */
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
  /** They went to another broker, who perhaps tells that they have arrived. */
  isSent?: boolean;
  /** The company has paid back a part of what its shares had cost: no income, they cost less since. */
  isCapitalPaidBack?: boolean;
  /** Of money paid for shares that come later, what isn't their price. It is part of their cost. */
  feeEur?: number;
  /** A tax on a purchase, of which the security's own row says nothing. */
  isPurchaseTax?: boolean;
  /** Of shares that came without money: what the user says that they have cost. */
  costEur?: number;
  /** The same where another account tells it. It is made when the journal is read, and never stored. */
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

/** As a file, a screenshot or the user said it, word for word. This is what is stored. */
export type ToldEntry = JournalEntry & { readonly as?: "told" };

/** What it means together with all else that was said. Figures are computed from these alone. */
export type Transaction = JournalEntry & { readonly as?: "read" };
