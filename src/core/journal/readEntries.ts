/*
 * Decides whether a stored value can be taken as a journal entry, and holds the kinds that its
 * further fields must have. isEntry asks for what every entry needs, then for what its type can't
 * do without. usableEntry works on a value already taken for an entry and applies one table of
 * fields, whatever the type.
 */
import { hasFields, withoutWrongFields } from "../storage/storedRecords";
import { isRecord } from "../storage/storedValues";
import type {
  CashEntry,
  CorrectionEntry,
  DividendEntry,
  FxConversionEntry,
  MergerEntry,
  SplitEntry,
  TaxRow,
  ToldEntry,
  TradeEntry,
  TransactionType,
} from "./records";

/**
 * A day alone such as "2026-03-05" passes as well; an empty string doesn't, as Date.parse makes
 * NaN of it.
 */
const isInstant = (value: unknown) => typeof value === "string" && !Number.isNaN(Date.parse(value));

const isBooked = hasFields<ToldEntry>({ id: "text", date: isInstant, accountId: "text" });
const isTrade = hasFields<TradeEntry>({ ticker: "text", quantity: "amount", amountEur: "amount" });
const isCash = hasFields<CashEntry>({ amountEur: "amount" });
const isDividend = hasFields<DividendEntry>({ ticker: "text", amountEur: "amount" });
/**
 * The ticker is enough: a split without its ratio, or a merger without a quantity, is still an
 * entry.
 */
const isCorporateAction = hasFields<MergerEntry | SplitEntry>({ ticker: "text" });

/** What the entries of each type can't do without. */
const CHECKS: Record<TransactionType, (value: unknown) => boolean> = {
  BUY: isTrade,
  SELL: isTrade,
  CASH_DEPOSIT: isCash,
  CASH_WITHDRAWAL: isCash,
  INTEREST: isCash,
  FEE: isCash,
  DIVIDEND: isDividend,
  DIVIDEND_DRIP: isDividend,
  MERGER: isCorporateAction,
  SPLIT: isCorporateAction,
  REVERSE_SPLIT: isCorporateAction,
  CORRECTION: hasFields<CorrectionEntry>({ amountEur: "amount" }),
  FX_CONVERSION: hasFields<FxConversionEntry>({ fromAmount: "amount", toAmount: "amount" }),
};

const isTaxRow = hasFields<TaxRow>({ amount: "amount", rank: "amount" });

/** The fields of all types: none has one of these names with another kind. */
const usableFields = withoutWrongFields<ToldEntry>({
  executionDate: isInstant,
  valueDate: "text",
  notes: "text",
  brokerReference: "text",
  userEdited: "yes or no",
  asRead: isRecord,
  parserVersion: "text",
  rank: "amount",
  timesTakenBack: "amount",
  isOfPartialFile: "yes or no",
  isWithoutPayments: "yes or no",
  isCostUnknown: "yes or no",
  isReceived: "yes or no",
  isSent: "yes or no",
  isCapitalPaidBack: "yes or no",
  isPurchaseTax: "yes or no",
  splitDay: "text",
  addedShares: "amount",
  isBonusIssue: "yes or no",
  isSideUntold: "yes or no",
  onTopOf: "text",
  answers: "text",
  ticker: "text",
  isin: "text",
  instrumentName: "text",
  instrumentType: "text",
  isListed: "yes or no",
  successorTicker: "text",
  valueEur: "amount",
  costEur: "amount",
  brokerCorporateActionId: "text",
  deviseInstrument: "text",
  fromDevise: "text",
  toDevise: "text",
  metalPreset: "text",
  tradeOrderType: "text",
  openOrClose: "text",
  isPosition: "yes or no",
  quantity: "amount",
  priceLocal: "amount",
  fxRate: "amount",
  feeEur: "amount",
  paidEur: "amount",
  amountEur: "amount",
  amountLocal: "amount",
  amountPerShareLocal: "amount",
  withholdingTaxEur: "amount",
  socialTaxEur: "amount",
  advancedIncomeTaxEur: "amount",
  // One wrong row makes the whole list wrong, so that no part of the taxes passes for all of them;
  // an empty list is accepted.
  taxRows: (value: unknown) => Array.isArray(value) && value.every(isTaxRow),
  untoldTax: (value: unknown) => value === "kind" || value === "amount",
  drippedQuantity: "amount",
  ratio: hasFields<NonNullable<SplitEntry["ratio"]>>({ from: "amount", to: "amount" }),
});

export const usableEntry = (stored: ToldEntry): ToldEntry => usableFields(stored);

export function isEntry(value: unknown): value is ToldEntry {
  // The order matters: the type is read only once the value has the common fields, and its check
  // is called only if the table itself has that type. With a plain lookup, a type of "toString"
  // would find the inherited method, whose text is truthy, and pass as an entry.
  return isBooked(value) && Object.hasOwn(CHECKS, value.type) && CHECKS[value.type](value);
}
