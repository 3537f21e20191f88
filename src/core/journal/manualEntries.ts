import { i18n } from "../../i18n/i18n";
import { newId } from "../format/newId";
import { isTrade, namedAs } from "./families";
import type { CashEntry, JournalEntry, TradeEntry, TransactionType } from "./records";

export type MakeId = (type: TransactionType) => string;

export function manualTransactionId(type: TransactionType): string {
  return manualIdStart(type) + newId("tx");
}

function manualIdStart(type: TransactionType): string {
  return `manual:${type.toLowerCase()}:`;
}

/** What may be entered with a trade; the first one, unless somebody says more. */
const PAYMENT_TYPES = { BUY: ["CASH_DEPOSIT"], SELL: ["CASH_WITHDRAWAL", "FEE"] } as const;

/**
 * The deposit that pays for a purchase, or the withdrawal or fee that a sale has paid for: the account's cash
 * doesn't move. By its id it is corrected and deleted with the trade.
 */
export function paymentFor(
  trade: TradeEntry,
  type: CashEntry["type"] = PAYMENT_TYPES[trade.type][0],
): CashEntry {
  const { id, date, accountId, amountEur, onTopOf } = trade;
  return {
    id: id.replace(manualIdStart(trade.type), manualIdStart(type)),
    date,
    accountId,
    source: "manual",
    type,
    amountEur: -amountEur,
    ...(onTopOf !== undefined && { onTopOf }),
  };
}

/** The payment that was entered with a trade, unless the user has changed it since. */
export function paymentOf(
  journal: ReadonlyMap<string, JournalEntry>,
  trade: JournalEntry,
): CashEntry | undefined {
  if (!isTrade(trade)) return undefined;
  for (const type of PAYMENT_TYPES[trade.type]) {
    const { id, accountId, amountEur } = paymentFor(trade, type);
    const payment = journal.get(id);
    const isPayment =
      payment?.type === type &&
      payment.accountId === accountId &&
      Math.abs(payment.amountEur - amountEur) < 0.005;
    if (isPayment) return payment;
  }
  return undefined;
}

/** The id of the trade that a payment is entered with. */
export function tradeIdOf({ id, type }: Pick<JournalEntry, "id" | "type">): string {
  const tradeType = type === "CASH_DEPOSIT" ? "BUY" : "SELL";
  return id.replace(manualIdStart(type), manualIdStart(tradeType));
}

/**
 * That trade, unless the user has changed one of the two since. What paid for an added position is only proposed:
 * whoever has had the money there deletes the deposit alone.
 */
export function tradeOf(
  journal: ReadonlyMap<string, JournalEntry>,
  payment: JournalEntry,
): JournalEntry | undefined {
  const trade = journal.get(tradeIdOf(payment));
  if (!trade || (trade.type === "BUY" && trade.isPosition)) return undefined;
  return paymentOf(journal, trade)?.id === payment.id ? trade : undefined;
}

/** Late in the day: what a broker's file says of the same day comes before. */
export function dateOfManualEntry(day: string): string {
  return `${day}T23:59:39.000Z`;
}

export interface BuyWithDepositInput {
  accountId: string;
  /** "YYYY-MM-DD" */
  date: string;
  ticker: string;
  isin?: string | undefined;
  instrumentName?: string | undefined;
  isListed?: boolean | undefined;
  quantity: number;
  priceLocal: number;
  deviseInstrument: string;
  /** Euros for one unit of `deviseInstrument`. */
  fxRate: number;
  /** What was paid, where it is known to the cent; else it follows from quantity, price and rate. */
  paidEur?: number | undefined;
}

function paidFor({ quantity, priceLocal, fxRate, paidEur }: BuyWithDepositInput): number {
  return paidEur ?? quantity * priceLocal * fxRate;
}

function baseOf({ accountId, date }: BuyWithDepositInput) {
  return { date: dateOfManualEntry(date), accountId, source: "manual" } as const;
}

export function buildBuy(
  purchase: BuyWithDepositInput,
  makeId: MakeId = manualTransactionId,
): TradeEntry {
  const { quantity, priceLocal, deviseInstrument, fxRate } = purchase;
  return {
    id: makeId("BUY"),
    ...baseOf(purchase),
    type: "BUY",
    ...namedAs({ ...purchase, name: purchase.instrumentName }),
    quantity,
    priceLocal,
    deviseInstrument,
    fxRate,
    amountEur: -paidFor(purchase),
  };
}

export interface BuyWithDepositPair {
  deposit: CashEntry;
  buy: TradeEntry;
}

/**
 * A purchase and the deposit that paid for it: the account's cash doesn't move. Raises when
 * nothing was paid, since there is no deposit of nothing: `buildBuy` is enough for a free share.
 */
export function buildBuyWithDeposit(
  purchase: BuyWithDepositInput,
  makeId?: MakeId,
): BuyWithDepositPair {
  if (!(paidFor(purchase) > 0)) throw new Error(i18n.t("manualTx.validation.amountPositive"));
  const buy = buildBuy(purchase, makeId);
  const deposit = paymentFor(buy);
  return { deposit: makeId ? { ...deposit, id: makeId("CASH_DEPOSIT") } : deposit, buy };
}
