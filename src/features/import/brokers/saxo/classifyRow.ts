import { tickerCurrencyFromSuffix } from "../../../../core/reference/exchanges";
import { type DraftEntry, passedOver, type RowOutcome, refused } from "../../toolbox/collector";
import { tradeEntry } from "../../toolbox/trades";
import { booked, type SaxoFile, saxoText, securityOf, valuedOn } from "./bookedRow";
import type { DatedRow, SaxoRow } from "./saxoRow";
import { parseSaxoTradeEvent, type SaxoTradeEvent } from "./tradeEvent";

const orderReference = ({ orderId }: SaxoRow) => (orderId === "0" ? undefined : orderId);

/** What a row of the account's history becomes. The first rule that fits decides. */
export function classifySaxoRow(row: SaxoRow, file: SaxoFile): RowOutcome {
  const { date, type, event, amount } = row;
  if (!date) return refused(saxoText("errDateInvalid"));
  const dated = { ...row, date };
  if (type === "Transfert d'espèces") return cashTransfer(dated);
  if (type === "Opération") return trade(dated, file);
  if (amount === undefined) {
    return refused(saxoText("errAmountMissing", { type }));
  }
  if (type === "Opération sur titres") return corporateAction(dated, amount);
  if (type === "Montant de liquidités") return interest(dated, amount);
  if (type === "Correction de l'opération") return correction(dated, amount);
  return refused(saxoText("errTypeUnknown", { type, event }));
}

function cashTransfer(row: DatedRow): RowOutcome {
  const { date, event, amount } = row;
  const isDeposit = event.startsWith("Dépôt");
  if (!isDeposit && !event.startsWith("Retrait")) {
    return refused(saxoText("errCashTransferEvent", { event }));
  }
  if (amount === undefined) return refused(saxoText("errMinimalFormat"));
  const amountEur = isDeposit ? Math.abs(amount) : -Math.abs(amount);
  return booked({
    kind: isDeposit ? "cash-deposit" : "cash-withdrawal",
    reference: orderReference(row),
    content: [date, amount],
    entry: { type: isDeposit ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL", ...valuedOn(row), amountEur },
  });
}

function trade(row: DatedRow, { fileHasBookedAmounts }: SaxoFile): RowOutcome {
  const { event, amount, fxRate, ticker } = row;
  const order = parseSaxoTradeEvent(event);
  if (!order) return refused(saxoText("errTradeUnparsable", { event }));
  if (amount === undefined && fileHasBookedAmounts) {
    return passedOver(saxoText("warnPendingValuation", { event }));
  }
  const { quantity, price } = order;
  const marketCurrency = row.isKnownMarket ? tickerCurrencyFromSuffix(ticker) : undefined;
  const deviseInstrument = order.currency ?? marketCurrency ?? row.currency ?? "USD";
  const value = Math.abs(amount ?? quantity * price * fxRate);
  const isPurchase = order.verb === "Acheter";
  return booked({
    kind: isPurchase ? "buy" : "sell",
    reference: orderReference(row),
    content: [row.date, row.symbol, quantity, value],
    entry: {
      ...valuedOn(row),
      ...tradeEntry({
        type: isPurchase ? "BUY" : "SELL",
        date: row.date,
        ...securityOf(row),
        quantity,
        priceLocal: price,
        deviseInstrument,
        fxRate,
        amount: value,
        amountIs: "withCosts",
      }),
    },
    warning: tradeWarning(row, order, value, deviseInstrument),
  });
}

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

interface CorporateAction {
  event: RegExp;
  type: "DIVIDEND" | "DIVIDEND_DRIP" | "MERGER" | "SPLIT" | "REVERSE_SPLIT";
  kind: string;
  warning?: string;
  ratio?: { from: number; to: number };
  isBonusIssue?: true;
}

/** The first that fits the event decides. */
const CORPORATE_ACTIONS: readonly CorporateAction[] = [
  { event: /^dividende/, type: "DIVIDEND", kind: "dividend" },
  {
    event: /^réinvestissement/,
    type: "DIVIDEND_DRIP",
    kind: "dividend-drip",
    warning: "warnDripNoQty",
  },
  { event: /^fusion/, type: "MERGER", kind: "merger", warning: "warnMerger" },
  // How many shares were given is looked up afterwards.
  {
    event: /^[ée]mission/,
    type: "SPLIT",
    kind: "bonus-shares",
    warning: "warnBonusShares",
    isBonusIssue: true,
  },
  {
    event: /^regroupement/,
    type: "REVERSE_SPLIT",
    kind: "reverse-split",
    warning: "warnReverseSplit",
  },
  {
    event: /^scission|distribution de bsa/,
    type: "SPLIT",
    kind: "corp-distribution",
    warning: "warnSpinoff",
    // Shareholders keep their shares of a company that gives away a part of itself.
    ratio: { from: 1, to: 1 },
  },
];

const corporateActionOf = (event: string) =>
  CORPORATE_ACTIONS.find((action) => action.event.test(event.toLowerCase()));

export const isSpinoff = ({ type, event }: SaxoRow) =>
  type === "Opération sur titres" && corporateActionOf(event)?.kind === "corp-distribution";

function corporateAction(row: DatedRow, amount: number): RowOutcome {
  const { date, event, symbol, fxRate } = row;
  const action = corporateActionOf(event);
  if (!action) return refused(saxoText("errCorpActionUnknown", { event }));
  const { type, kind, warning, ratio, isBonusIssue } = action;
  const isDividend = type === "DIVIDEND" || type === "DIVIDEND_DRIP";
  const cash = amount !== 0 && { amountEur: amount };
  let entry: DraftEntry;
  if (isDividend) {
    // A dividend taken back stays negative.
    const amountLocal = fxRate > 0 ? amount / fxRate : amount;
    const deviseInstrument = row.currency ?? "EUR";
    const amounts = { amountEur: amount, amountLocal, deviseInstrument, fxRate };
    entry = { type, ...valuedOn(row), ...securityOf(row), ...amounts };
  } else if (type === "MERGER") {
    entry = { type, ...valuedOn(row), ...securityOf(row), ...cash };
  } else {
    const size = { ...(ratio && { ratio }), ...(isBonusIssue && { isBonusIssue }) };
    entry = { type, date, ...securityOf(row), ...cash, ...size };
  }
  return booked({
    kind,
    reference: orderReference(row),
    content: isDividend ? [date, symbol, amount] : [date, symbol],
    entry,
    warning: warning && saxoText(warning, { symbol }),
  });
}

function interest(row: DatedRow, amount: number): RowOutcome {
  const { date, event } = row;
  const isCancelled = /^annuler/i.test(event);
  if (!isCancelled && !/^intérêts/i.test(event)) {
    return refused(saxoText("errCashMovementUnknown", { event }));
  }
  return booked({
    kind: isCancelled ? "correction-cancel-interest" : "interest",
    reference: orderReference(row),
    content: [date, amount],
    entry: isCancelled
      ? { type: "CORRECTION", date, amountEur: amount, reason: "cancel_interest" }
      : { type: "INTEREST", date, amountEur: amount },
  });
}

function correction(row: DatedRow, amount: number): RowOutcome {
  const { date, event, symbol, ticker } = row;
  const reason = event.startsWith("Cancel")
    ? "cancel"
    : event.startsWith("Rebook")
      ? "rebook"
      : "other";
  const order = parseSaxoTradeEvent(event);
  return booked({
    kind: `correction-${reason}`,
    reference: orderReference(row),
    content: [date, symbol, amount],
    entry: {
      type: "CORRECTION",
      date,
      amountEur: amount,
      reason,
      ...(order && { quantity: order.signedQuantity, ...(ticker && { ticker }) }),
    },
  });
}
