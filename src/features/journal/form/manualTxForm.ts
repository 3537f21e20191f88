import { dayKey } from "../../../core/format/calendar";
import { roundCents } from "../../../core/format/numbers";
import { amountToText } from "../../../core/format/parseAmount";
import { isCashMovement, isDividend, isSplit, isTrade } from "../../../core/journal/families";
import { isAtRateOfOtherDay } from "../../../core/journal/lacksExchangeRate";
import type { CorrectionEntry, JournalEntry, TransactionType } from "../../../core/journal/records";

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
  quantity: string;
  priceLocal: string;
  deviseInstrument: string;
  /** Euros for one unit of `deviseInstrument`. */
  fxRate: string;
  /** The rate that was filled in by itself: it follows currency and day, a typed one doesn't. */
  proposedFxRate: string;
  amountEur: string;
  feeEur: string;
  amountLocal: string;
  withholdingTaxEur: string;
  /** French taxes that the broker withheld: kept, and not shown. */
  frenchTaxesEur: string;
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

export function emptyManualTxForm(now: Date = new Date()): ManualTxForm {
  return {
    type: "BUY",
    date: dayKey(now),
    accountId: "",
    notes: "",
    ticker: "",
    isin: "",
    instrumentName: "",
    instrumentType: "",
    listedTicker: "",
    quantity: "",
    priceLocal: "",
    deviseInstrument: "EUR",
    fxRate: "1",
    proposedFxRate: "1",
    amountEur: "",
    feeEur: "",
    amountLocal: "",
    withholdingTaxEur: "",
    frenchTaxesEur: "",
    drippedQuantity: "",
    successorTicker: "",
    successorQuantity: "",
    costEur: "",
    ratioFrom: "",
    ratioTo: "",
    splitDay: "",
    reason: "cancel",
    fromAmount: "",
    fromDevise: "USD",
    toAmount: "",
    toDevise: "EUR",
  };
}

const text = (value: string | undefined) => value ?? "";
const listedTicker = ({ isListed, ticker }: { isListed?: boolean; ticker?: string }) =>
  isListed ? text(ticker) : "";
const withoutSign = (amount: number) => amountToText(Math.abs(amount));

/** The form that shows a stored entry. */
export function transactionToFormState(entry: JournalEntry): ManualTxForm {
  const empty = { ...emptyManualTxForm(), proposedFxRate: "" };
  return { ...empty, ...sharedFields(entry), ...ownFields(inCents(entry)) };
}

/** What is left of a figure that the user typed was reckoned: no broker has given it to the cent. */
function inCents(entry: JournalEntry): JournalEntry {
  return entry.opening && "amountEur" in entry
    ? ({ ...entry, amountEur: roundCents(entry.amountEur ?? 0) } as JournalEntry)
    : entry;
}

function sharedFields(entry: JournalEntry): Partial<ManualTxForm> {
  const { type, accountId, date, notes } = entry;
  return { type, accountId, date: date.slice(0, 10), notes: text(notes) };
}

function ownFields(entry: JournalEntry): Partial<ManualTxForm> {
  if (isCashMovement(entry)) {
    const isSigned = entry.type === "INTEREST";
    return { amountEur: isSigned ? amountToText(entry.amountEur) : withoutSign(entry.amountEur) };
  }
  if (entry.type === "FX_CONVERSION") {
    const { fromAmount, fromDevise, toAmount, toDevise } = entry;
    const amounts = { fromAmount: amountToText(fromAmount), toAmount: amountToText(toAmount) };
    return { ...amounts, fromDevise, toDevise };
  }
  if (entry.type === "CORRECTION") {
    return {
      ticker: text(entry.ticker),
      listedTicker: listedTicker(entry),
      quantity: amountToText(entry.quantity),
      amountEur: amountToText(entry.amountEur),
      reason: entry.isCapitalPaidBack ? "capital" : entry.reason,
    };
  }
  const security = {
    ticker: entry.ticker,
    isin: text(entry.isin),
    instrumentName: text(entry.instrumentName),
    instrumentType: text(entry.instrumentType),
    listedTicker: listedTicker(entry),
  };
  if (isTrade(entry)) {
    return {
      ...security,
      quantity: amountToText(entry.quantity),
      priceLocal: amountToText(entry.priceLocal),
      deviseInstrument: entry.deviseInstrument,
      fxRate: amountToText(entry.fxRate),
      // The rate follows the day of the purchase once the user knows it.
      ...(isAtRateOfOtherDay(entry) && { proposedFxRate: amountToText(entry.fxRate) }),
      amountEur: withoutSign(entry.amountEur),
      feeEur: amountToText(entry.feeEur),
      // A cost of zero would be an answer.
      ...(entry.isCostUnknown && { priceLocal: "", amountEur: "" }),
    };
  }
  if (isDividend(entry)) {
    return {
      ...security,
      amountLocal: amountToText(entry.amountLocal),
      deviseInstrument: entry.deviseInstrument,
      fxRate: amountToText(entry.fxRate),
      amountEur: amountToText(entry.amountEur),
      withholdingTaxEur: amountToText(entry.withholdingTaxEur),
      frenchTaxesEur: amountToText((entry.socialTaxEur ?? 0) + (entry.advancedIncomeTaxEur ?? 0)),
      drippedQuantity: amountToText(entry.drippedQuantity),
    };
  }
  if (isSplit(entry)) {
    const { ratio, splitDay } = entry;
    const sides = { ratioFrom: amountToText(ratio?.from), ratioTo: amountToText(ratio?.to) };
    return { ...security, ...sides, splitDay: text(splitDay) };
  }
  const { quantity, successorTicker, amountEur, costEur } = entry;
  return {
    ...security,
    quantity: amountToText(quantity),
    costEur: amountToText(costEur),
    successorTicker: text(successorTicker),
    amountEur: amountToText(amountEur),
  };
}
