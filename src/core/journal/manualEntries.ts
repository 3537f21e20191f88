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

const PAYMENT_TYPES = { BUY: "CASH_DEPOSIT", SELL: "CASH_WITHDRAWAL" } as const;

/**
 * The deposit that pays for a purchase, or the withdrawal of what a sale has brought: the account's cash
 * doesn't move. By its id it is corrected and deleted with the trade.
 */
export function paymentFor(trade: TradeEntry): CashEntry {
  const { id, date, accountId, amountEur, onTopOf } = trade;
  const type = PAYMENT_TYPES[trade.type];
  return {
    id: id.replace(manualIdStart(trade.type), manualIdStart(type)),
    date,
    accountId,
    source: "manual",
    type,
    amountEur: -amountEur,
    ...(onTopOf && { onTopOf }),
  };
}

/** The payment that was entered with a trade, unless the user has changed it since. */
export function paymentOf(
  journal: ReadonlyMap<string, JournalEntry>,
  trade: JournalEntry,
): CashEntry | undefined {
  if (!isTrade(trade)) return undefined;
  const { id, type, accountId, amountEur } = paymentFor(trade);
  const payment = journal.get(id);
  const isPayment =
    payment?.type === type &&
    payment.accountId === accountId &&
    Math.abs(payment.amountEur - amountEur) < 0.005;
  return isPayment ? payment : undefined;
}

/** The other way round: the sale that a withdrawal was entered with. */
export function saleOf(
  journal: ReadonlyMap<string, JournalEntry>,
  { id }: JournalEntry,
): JournalEntry | undefined {
  const sale = journal.get(id.replace(manualIdStart("CASH_WITHDRAWAL"), manualIdStart("SELL")));
  return sale && paymentOf(journal, sale)?.id === id ? sale : undefined;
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
