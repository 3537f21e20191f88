/*
 * Turns a stored journal entry into the texts of the transaction form, and makes the blank form
 * for a new one. For a stored entry the blank defaults come first, then the fields that entries
 * share, then those of its own type. The filled form is then worked out again from its own texts,
 * and the result decides whether the euro amount counts as the user's own or as one that follows
 * price and rate. Figures go into the form through amountToText and are read back with
 * parseAmount.
 */
import { dayKey } from "../../../core/format/calendar";
import { roundCents, withoutBinaryTail } from "../../../core/format/numbers";
import { amountToText, parseAmount } from "../../../core/format/parseAmount";
import {
  isCashMovement,
  isDividend,
  isOfMoneyAlone,
  isSplit,
  isTrade,
} from "../../../core/journal/families";
import { isAtRateOfTyping } from "../../../core/journal/lacksExchangeRate";
import type { JournalEntry } from "../../../core/journal/records";
import { sizeOfPiece } from "../../../core/reference/metalPresets";
import { foreignTaxOf, heldBackFrom, reckonedDividendEur } from "./dividendForm";
import type { ManualTxForm } from "./formFields";
import { reckonedAmountEur } from "./reckonedAmount";

/**
 * Makes a new object with the day of the call: one constant for the whole module would keep the
 * day on which the app was loaded. The rate of 1 belongs to the currency EUR, and the proposed
 * rate equals it, so a new form starts with nothing marked as the user's own.
 */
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
    isOfMoney: "",
    metalPreset: "",
    quantity: "",
    priceLocal: "",
    proposedPrice: "",
    deviseInstrument: "EUR",
    fxRate: "1",
    proposedFxRate: "1",
    amountEur: "",
    feeEur: "",
    isPaidElsewhere: "",
    amountLocal: "",
    withholdingTaxEur: "",
    foreignTaxEur: "",
    ownAmounts: "",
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

/** Shares that come into the account, and no money for them. */
export const bringsSharesAlone = ({ type, quantity, amountEur, reason }: ManualTxForm) =>
  type === "CORRECTION" &&
  reason !== "capital" &&
  (parseAmount(quantity) ?? 0) > 0 &&
  parseAmount(amountEur) === 0;

const text = (value: string | undefined) => value ?? "";
/**
 * The ticker itself stays in its own field; here it is repeated only for a listed security, and
 * any other leaves the field blank.
 */
const listedTicker = ({ isListed, ticker }: { isListed?: boolean; ticker?: string }) =>
  isListed ? text(ticker) : "";
/**
 * For types that tell the direction by themselves: a withdrawal stored as -250 is shown as 250.
 */
const withoutSign = (amount: number) => amountToText(Math.abs(amount));

/** The form that shows a stored entry. */
export function transactionToFormState(entry: JournalEntry): ManualTxForm {
  // Until isReckoned says otherwise, the euro amount of a stored entry counts as the user's own
  // and no rate as proposed. The defaults of a new entry say the opposite, so they are overwritten
  // here.
  const empty = { ...emptyManualTxForm(), proposedFxRate: "", ownAmounts: "amountEur" };
  // Later spreads win, so a field that neither function returns keeps its blank default. The
  // amount has to be in cents before isReckoned compares it with this form.
  const form = { ...empty, ...sharedFields(entry), ...ownFields(inCents(entry)) };
  return isReckoned(entry, form) ? { ...form, proposedFxRate: form.fxRate, ownAmounts: "" } : form;
}

/** Its euros come from price and rate: they follow the day, and what else is corrected. */
function isReckoned(entry: JournalEntry, form: ManualTxForm): boolean {
  // This has to come before the look at the source: such a trade counts as reckoned even when it
  // was imported.
  if (isTrade(entry) && isAtRateOfTyping(entry)) return true;
  // An imported amount stays as it was given, even if price and rate happen to lead to the same
  // cents.
  if (entry.source === "broker_import") return false;
  const reckonedEur = isDividend(entry) ? reckonedDividendEur(form) : reckonedAmountEur(form);
  // The margin lies just above half a cent, so rounding to cents passes and a difference of a
  // whole cent doesn't. A purchase of 3 at 33.335 with rate 1 and no fee gives 100.005: a stored
  // 100.01 still counts as reckoned, 100.02 doesn't.
  return reckonedEur !== null && Math.abs(reckonedEur - (parseAmount(form.amountEur) ?? 0)) < 0.006;
}

/** What is left of a figure that the user typed was reckoned: no broker has given it to the cent. */
function inCents(entry: JournalEntry): JournalEntry {
  // Only opening entries are rounded, and in a copy, so that the journal's own entry stays as it
  // is. Among them a missing amount becomes 0.
  return entry.opening && "amountEur" in entry
    ? ({ ...entry, amountEur: roundCents(entry.amountEur ?? 0) } as JournalEntry)
    : entry;
}

function sharedFields(entry: JournalEntry): Partial<ManualTxForm> {
  const { type, accountId, date, notes } = entry;
  // The form knows days only: what follows the first ten characters of the stored date is cut off.
  return { type, accountId, date: date.slice(0, 10), notes: text(notes) };
}

/**
 * The checks narrow the entry's type from branch to branch, so their order matters: security is
 * built only after the types that may lack a ticker have returned, and the last return takes what
 * no branch has claimed.
 */
function ownFields(entry: JournalEntry): Partial<ManualTxForm> {
  if (isCashMovement(entry)) {
    const { type, amountEur } = entry;
    // Interest can be earned or owed, so its sign has to stay visible. The other movements lose
    // theirs, because the type already tells the direction.
    return {
      ticker: text(entry.ticker),
      isin: text(entry.isin),
      instrumentName: text(entry.instrumentName),
      isOfMoney: isOfMoneyAlone(entry) ? "yes" : "",
      amountEur: type === "INTEREST" ? amountToText(amountEur) : withoutSign(amountEur),
    };
  }
  if (entry.type === "FX_CONVERSION") {
    const { fromAmount, fromDevise, toAmount, toDevise } = entry;
    const amounts = { fromAmount: amountToText(fromAmount), toAmount: amountToText(toAmount) };
    return { ...amounts, fromDevise, toDevise };
  }
  if (entry.type === "CORRECTION") {
    // Amounts keep their sign, since a correction can go either way. Capital paid back is stored
    // as a flag of its own and takes precedence over the stored reason.
    return {
      ticker: text(entry.ticker),
      isin: text(entry.isin),
      instrumentName: text(entry.instrumentName),
      instrumentType: text(entry.instrumentType),
      listedTicker: listedTicker(entry),
      quantity: amountToText(entry.quantity),
      costEur: amountToText(entry.costEur),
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
    // The journal counts in units and the form in pieces. With a piece of 5 units, 10 units at 60
    // become 2 pieces at 300: both come to 600, so the amount needs no change.
    const pieceSize = sizeOfPiece(entry.metalPreset);
    // The spread for an unknown cost has to stay last, or the price and amount set above it would
    // win.
    return {
      ...security,
      isOfMoney: isOfMoneyAlone(entry) ? "yes" : "",
      metalPreset: text(entry.metalPreset),
      quantity: amountToText(withoutBinaryTail(entry.quantity / pieceSize)),
      priceLocal: amountToText(withoutBinaryTail(entry.priceLocal * pieceSize)),
      deviseInstrument: entry.deviseInstrument,
      fxRate: amountToText(entry.fxRate),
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
      withholdingTaxEur: amountToText(heldBackFrom(entry)),
      foreignTaxEur: amountToText(foreignTaxOf(entry)),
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
