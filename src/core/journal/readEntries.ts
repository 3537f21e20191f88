import { hasFields } from "../settings/storedRecords";
import type {
  CashEntry,
  CorrectionEntry,
  DividendEntry,
  FxConversionEntry,
  MergerEntry,
  SplitEntry,
  TradeEntry,
  Transaction,
  TransactionType,
} from "./records";

const isInstant = (value: unknown) => typeof value === "string" && !Number.isNaN(Date.parse(value));

const isBooked = hasFields<Transaction>({ id: "text", date: isInstant, accountId: "text" });
const isTrade = hasFields<TradeEntry>({ ticker: "text", quantity: "amount", amountEur: "amount" });
const isCash = hasFields<CashEntry>({ amountEur: "amount" });
const isDividend = hasFields<DividendEntry>({ ticker: "text", amountEur: "amount" });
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

export function isEntry(value: unknown): value is Transaction {
  return isBooked(value) && Object.hasOwn(CHECKS, value.type) && CHECKS[value.type](value);
}
