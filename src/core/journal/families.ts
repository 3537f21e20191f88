import type { NamedSecurity } from "../reference/sameSecurity";
import type {
  CashEntry,
  CorrectionEntry,
  DividendEntry,
  FxConversionEntry,
  MergerEntry,
  SplitEntry,
  TradeEntry,
  Transaction,
} from "./records";

export const isTrade = (entry: Transaction): entry is TradeEntry =>
  entry.type === "BUY" || entry.type === "SELL";

export const isCashMovement = (entry: Transaction): entry is CashEntry =>
  entry.type === "CASH_DEPOSIT" ||
  entry.type === "CASH_WITHDRAWAL" ||
  entry.type === "INTEREST" ||
  entry.type === "FEE";

export const isDividend = (entry: Transaction): entry is DividendEntry =>
  entry.type === "DIVIDEND" || entry.type === "DIVIDEND_DRIP";

export const isCorporateAction = (entry: Transaction): entry is MergerEntry | SplitEntry =>
  entry.type === "MERGER" || isSplit(entry);

export const isSplit = (entry: Transaction): entry is SplitEntry =>
  entry.type === "SPLIT" || entry.type === "REVERSE_SPLIT";

export const isCorrection = (entry: Transaction): entry is CorrectionEntry =>
  entry.type === "CORRECTION";

export const isFxConversion = (entry: Transaction): entry is FxConversionEntry =>
  entry.type === "FX_CONVERSION";

/** An entry that concerns one security: a correction may also be about cash alone. */
export type SecurityEntry =
  TradeEntry | DividendEntry | MergerEntry | SplitEntry | (CorrectionEntry & { ticker: string });

export function securityOf(entry: SecurityEntry): NamedSecurity {
  const devise = "deviseInstrument" in entry ? entry.deviseInstrument : undefined;
  return { ticker: entry.ticker, devise, isin: entry.isin };
}

/** A plain dividend leaves the shares as they are, and so does a correction of cash alone. */
export function changesShares(entry: SecurityEntry): boolean {
  if (entry.type === "CORRECTION") return Boolean(entry.quantity);
  return isDividend(entry)
    ? entry.type === "DIVIDEND_DRIP" && Boolean(entry.drippedQuantity)
    : true;
}

export const isSecurityEntry = (entry: Transaction): entry is SecurityEntry =>
  isTrade(entry) ||
  isDividend(entry) ||
  isCorporateAction(entry) ||
  (isCorrection(entry) && !!entry.ticker);
