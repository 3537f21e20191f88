import type { CorrectionEntry, TransactionType } from "../../../core/journal/records";

/** What the user types for a journal entry: texts as they stand in the fields. */
export interface ManualTxForm {
  type: TransactionType;
  /** "YYYY-MM-DD" */
  date: string;
  accountId: string;
  notes: string;
  ticker: string;
  isin: string;
  instrumentName: string;
  instrumentType: string;
  /** The ticker where the market's search gave it without a suffix: it is the American share. */
  listedTicker: string;
  /** "yes" for a fund that has no shares, as one in euros: its amount says all. */
  isOfMoney: "" | "yes";
  /** The coin or bar that is counted; empty for grams, and for anything but metal. */
  metalPreset: string;
  quantity: string;
  priceLocal: string;
  /** The price that was reckoned from the amount: it follows that, a typed one doesn't. */
  proposedPrice: string;
  deviseInstrument: string;
  /** Euros for one unit of `deviseInstrument`. */
  fxRate: string;
  /** The rate that was filled in by itself: it follows currency and day, a typed one doesn't. */
  proposedFxRate: string;
  amountEur: string;
  feeEur: string;
  /** Whether the money of a trade came from another account, or went there; empty for what is proposed. */
  isPaidElsewhere: "" | "yes" | "no";
  /** Of a dividend before tax. */
  amountLocal: string;
  /** All that was held back from a dividend, French levies included. */
  withholdingTaxEur: string;
  /** What of it was foreign tax, where nothing else tells. */
  foreignTaxEur: string;
  /** Which amounts the user has typed, by field: they stay, and the others follow from them. */
  ownAmounts: string;
  drippedQuantity: string;
  successorTicker: string;
  successorQuantity: string;
  /** What shares had cost that came for others. */
  costEur: string;
  ratioFrom: string;
  ratioTo: string;
  /** The market's own day of the split that the ratio was taken over from. */
  splitDay: string;
  reason: CorrectionEntry["reason"] | "capital";
  fromAmount: string;
  fromDevise: string;
  toAmount: string;
  toDevise: string;
}
