import type { SecurityName } from "../reference/securities";
import type {
  CashEntry,
  CorrectionEntry,
  DividendEntry,
  FxConversionEntry,
  JournalEntry,
  MergerEntry,
  SplitEntry,
  TradeEntry,
} from "./records";

export const isTrade = (entry: JournalEntry): entry is TradeEntry =>
  entry.type === "BUY" || entry.type === "SELL";

/** A fund in euros has no shares: so much money went into it, came out of it, or was earned there. */
export type MoneyEntry = (TradeEntry & { quantity: 0 }) | (CashEntry & { ticker: string });

export const isOfMoneyAlone = (entry: JournalEntry): entry is MoneyEntry =>
  isTrade(entry) ? entry.quantity === 0 : isCashMovement(entry) && entry.ticker !== undefined;

export const isDeposit = (entry: JournalEntry): entry is CashEntry => entry.type === "CASH_DEPOSIT";

export const isCashMovement = (entry: JournalEntry): entry is CashEntry =>
  entry.type === "CASH_DEPOSIT" ||
  entry.type === "CASH_WITHDRAWAL" ||
  entry.type === "INTEREST" ||
  entry.type === "FEE";

/** Booked in another currency than EUR: the account keeps some of it. */
export const isForeignCash = (entry: JournalEntry): entry is CashEntry =>
  isCashMovement(entry) && (entry.deviseInstrument ?? "EUR") !== "EUR";

export const isDividend = (entry: JournalEntry): entry is DividendEntry =>
  entry.type === "DIVIDEND" || entry.type === "DIVIDEND_DRIP";

export const isCorporateAction = (entry: JournalEntry): entry is MergerEntry | SplitEntry =>
  entry.type === "MERGER" || isSplit(entry);

export const isSplit = (entry: JournalEntry): entry is SplitEntry =>
  entry.type === "SPLIT" || entry.type === "REVERSE_SPLIT";

export const isMerger = (entry: JournalEntry): entry is MergerEntry => entry.type === "MERGER";

/** Shares that were added are a ratio too, with those that were held. */
export const hasKnownSize = ({ ratio, addedShares }: SplitEntry) => Boolean(ratio || addedShares);

/** After it none of the shares are left that were there before. */
export const isEmptying = (entry: JournalEntry) =>
  (entry.type === "MERGER" && entry.quantity === undefined) ||
  (entry.type === "SELL" && entry.isOfAll === true) ||
  (isSplit(entry) && !hasKnownSize(entry) && !entry.isBonusIssue);

export const isCorrection = (entry: JournalEntry): entry is CorrectionEntry =>
  entry.type === "CORRECTION";

export const isFxConversion = (entry: JournalEntry): entry is FxConversionEntry =>
  entry.type === "FX_CONVERSION";

/** An entry that concerns one security: a correction may also be about cash alone. */
export type SecurityEntry =
  TradeEntry | DividendEntry | MergerEntry | SplitEntry | (CorrectionEntry & { ticker: string });

export function securityOf(entry: SecurityEntry): SecurityName {
  const devise = "deviseInstrument" in entry ? entry.deviseInstrument : undefined;
  const { ticker, isin, instrumentName: name, isListed } = entry;
  return { ticker, isin, name, devise, isListed };
}

/** The other way round: what an entry says of a security that is called so. */
export const namedAs = ({ ticker, isin, name, isListed }: SecurityName) => ({
  ticker,
  ...(isin && { isin }),
  ...(name && { instrumentName: name }),
  ...(isListed && { isListed }),
});

/** What an entry calls its security, word for word: two that differ may be one security all the same. */
export const wordsFor = (entry: SecurityEntry) =>
  [entry.accountId, ...Object.values(securityOf(entry))].join("\n");

/** Nobody has told what its shares have cost: the user can open the entry and say it. */
export const lacksCost = (entry: JournalEntry) =>
  (isTrade(entry) || isCorrection(entry)) && entry.isCostUnknown === true;

/** A plain dividend leaves the shares as they are, and so does a correction of cash alone. */
export function changesShares(entry: SecurityEntry): boolean {
  if (entry.type === "CORRECTION") return Boolean(entry.quantity);
  if (entry.type === "MERGER") return entry.quantity !== 0;
  return isDividend(entry)
    ? entry.type === "DIVIDEND_DRIP" && Boolean(entry.drippedQuantity)
    : true;
}

export const isSecurityEntry = (entry: JournalEntry): entry is SecurityEntry =>
  (isTrade(entry) && entry.quantity !== 0) ||
  isDividend(entry) ||
  isCorporateAction(entry) ||
  (isCorrection(entry) && !!entry.ticker);
