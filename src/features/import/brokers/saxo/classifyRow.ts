/*
 * Turns one row of the account's history into a booked entry, a doubt or a refusal. Share orders
 * are tried first, then corrections, corporate actions and, last, plain movements of cash. That
 * order matters: only a trade can do without an amount, so the check for it stands between the
 * orders and the rest. Entries are made by `booked`, with the order number as reference or,
 * failing that, a few values of the row as content that tells it apart.
 */
import { tickerCurrencyFromSuffix } from "../../../../core/reference/exchanges";
import { type DraftEntry, type RowOutcome, refused } from "../../toolbox/collector";
import { sharesReceived, sharesSent } from "../../toolbox/shares";
import { tradeEntry } from "../../toolbox/trades";
import {
  booked,
  inDoubt,
  orderReference,
  type SaxoFile,
  saxoText,
  securityOf,
  valuedOn,
} from "./bookedRow";
import { classifyCorporateAction, corporateActionOf } from "./corporateActions";
import type { DatedRow, SaxoRow } from "./saxoRow";
import { parseSaxoTradeEvent, type SaxoTradeEvent } from "./tradeEvent";

/** What a row of the account's history becomes. The first rule that fits decides. */
export function classifySaxoRow(row: SaxoRow, file: SaxoFile): RowOutcome {
  const { date, type, event, amount } = row;
  if (!date) return refused(saxoText("errDateInvalid"));
  const dated = { ...row, date };
  const order = parseSaxoTradeEvent(event);
  // Either the row's type or its event can show a correction. Without this test a cancelled
  // purchase would be booked as a second trade.
  const isCorrection =
    type === "Correction de l'opération" || order?.kind === "cancel" || order?.kind === "rebook";
  if (order && !isCorrection) return ofShares(dated, order, file);
  // An "@" marks the text of a trade. One that couldn't be parsed must stop here, or its amount
  // would be taken for a movement of cash.
  if (event.includes("@") && !isCorrection) {
    return inDoubt(dated, saxoText("errTradeUnparsable", { event }));
  }
  if (amount === undefined) {
    const text = saxoText("errAmountMissing", { type });
    // Where other rows have amounts, a missing one leaves the operation in doubt; where none has,
    // the row is refused.
    return file.fileHasBookedAmounts ? inDoubt(dated, text) : refused(text);
  }
  if (isCorrection) return correction(dated, amount, order);
  const action = corporateActionOf(row);
  if (action) return classifyCorporateAction(dated, action, amount);
  return cashMovement(dated, amount);
}

function ofShares(row: DatedRow, order: SaxoTradeEvent, file: SaxoFile): RowOutcome {
  if (order.kind === "transfer-in" || order.kind === "transfer-out") return transfer(row, order);
  return trade(row, order, file);
}

/** The instrument's own, as far as the row tells it. */
function currencyOf(row: SaxoRow, order: SaxoTradeEvent): string {
  // The ticker's suffix counts only on a known market. The order's own text comes before it, the
  // row's currency after it, and USD is the last resort.
  const ofMarket = row.isKnownMarket ? tickerCurrencyFromSuffix(row.ticker) : undefined;
  return order.currency ?? ofMarket ?? row.currency ?? "USD";
}

/** A bond's price is in percent of its nominal value, and that is its quantity. */
const isBond = ({ instrumentType = "" }: SaxoRow) => /bond|obligation/i.test(instrumentType);

/**
 * A bond quoted at 98.5 becomes 0.985, so that a nominal value of 10,000 is worth 9,850.
 */
const priceOf = (row: SaxoRow, { price }: SaxoTradeEvent) => (isBond(row) ? price / 100 : price);

function trade(row: DatedRow, order: SaxoTradeEvent, { fileHasBookedAmounts }: SaxoFile) {
  const { event, amount, fxRate } = row;
  if (amount === undefined && fileHasBookedAmounts) {
    return inDoubt(row, saxoText("warnPendingValuation", { event }));
  }
  const { quantity, kind } = order;
  const priceLocal = priceOf(row, order);
  const deviseInstrument = currencyOf(row, order);
  // Always positive, as `type` gives the direction. Without a booked amount it is worked out: 10
  // shares at 110 with a rate of 0.9 make 990.
  const value = Math.abs(amount ?? quantity * priceLocal * fxRate);
  return booked({
    kind,
    reference: orderReference(row),
    content: [row.date, row.symbol, quantity, value],
    entry: {
      ...valuedOn(row),
      ...tradeEntry({
        type: kind === "buy" ? "BUY" : "SELL",
        date: row.date,
        ...securityOf(row),
        quantity,
        priceLocal,
        deviseInstrument,
        fxRate,
        amount: value,
        amountIs: "withCosts",
      }),
      ...row.money,
    },
    warning: tradeWarning(row, order, value, deviseInstrument),
  });
}

/**
 * One warning at most, the most basic doubt first: which security, which market, then the amount,
 * and last the currency. A currency in the order's text settles only that last question.
 */
function tradeWarning(
  { symbol, event, amount, isKnownMarket, isNamedByIsin }: SaxoRow,
  order: SaxoTradeEvent,
  value: number,
  currency: string,
): string | undefined {
  if (isNamedByIsin) return saxoText("warnNamedByIsin", { symbol });
  if (!isKnownMarket) {
    return saxoText("warnUnknownMarket", { symbol });
  }
  if (amount === undefined) {
    return saxoText("warnAmountInferred", { value: value.toFixed(2), currency });
  }
  if (order.currency) return undefined;
  return saxoText("warnCurrencyInferred", { event, currency });
}

/** Shares from another broker, or to one. The price is that of the day: it says nothing of their cost. */
function transfer(row: DatedRow, order: SaxoTradeEvent): RowOutcome {
  // The price is left out of the entry and of the content. Only shares that come in get a
  // currency.
  const { quantity, kind } = order;
  const shares = { ...valuedOn(row), ...securityOf(row), quantity };
  return booked({
    kind,
    reference: orderReference(row),
    content: [row.date, row.symbol, quantity],
    entry:
      kind === "transfer-in" ? sharesReceived(shares, currencyOf(row, order)) : sharesSent(shares),
  });
}

function correction(row: DatedRow, amount: number, order: SaxoTradeEvent | undefined): RowOutcome {
  const { date, event, symbol, money } = row;
  // An event that starts with neither word gives no match, and the reason becomes "other".
  const [start] = /^(cancel|rebook)/.exec(event.toLowerCase()) ?? [];
  const reason = (start as "cancel" | "rebook" | undefined) ?? "other";
  // An empty ticker adds no fields when spread. Security and signed quantity are kept only if the
  // event was parsed as an order; otherwise the correction is of money alone.
  const security = row.ticker && securityOf(row);
  return booked({
    kind: `correction-${reason}`,
    reference: orderReference(row),
    content: [date, symbol, amount],
    entry: {
      type: "CORRECTION",
      date,
      amountEur: amount,
      ...money,
      reason,
      ...(order && { quantity: order.signedQuantity, ...security }),
    },
  });
}

type CashKind =
  "cash-deposit" | "cash-withdrawal" | "fee" | "interest" | "correction-cancel-interest";

/**
 * The first match decides, against the event in small letters. "interest fee" is a fee because
 * that pattern stands before the one for interest.
 */
const CASH_MOVEMENTS: readonly (readonly [event: RegExp, kind: CashKind])[] = [
  [/^(dépôt|deposit)/, "cash-deposit"],
  [/^(retrait|withdrawal)/, "cash-withdrawal"],
  [/^frais|\bfees?\b/, "fee"],
  [/^annuler|^cancel.* interest/, "correction-cancel-interest"],
  [/^(intérêts?|interest)\b/, "interest"],
];

function cashMovement(row: DatedRow, amount: number): RowOutcome {
  const { date, event, money } = row;
  const kind = CASH_MOVEMENTS.find(([pattern]) => pattern.test(event.toLowerCase()))?.[1];
  if (!kind) {
    const text = row.ticker ? "errCorpActionUnknown" : "errCashMovementUnknown";
    return inDoubt(row, saxoText(text, { event }));
  }
  // The kind sets the sign of deposits and withdrawals: a withdrawal booked as 500 or as -500
  // gives -500. Fees and interest keep the row's sign, so a fee paid back stays positive.
  const paid = Math.abs(amount);
  const entries: Record<CashKind, DraftEntry> = {
    "cash-deposit": { type: "CASH_DEPOSIT", ...valuedOn(row), amountEur: paid },
    "cash-withdrawal": { type: "CASH_WITHDRAWAL", ...valuedOn(row), amountEur: -paid },
    fee: { type: "FEE", date, amountEur: amount },
    interest: { type: "INTEREST", date, amountEur: amount },
    "correction-cancel-interest": {
      type: "CORRECTION",
      date,
      amountEur: amount,
      reason: "cancel_interest",
    },
  };
  return booked({
    kind,
    reference: orderReference(row),
    content: [date, amount],
    entry: { ...entries[kind], ...money },
  });
}
