import { i18n } from "../../i18n/i18n";
import { newId } from "../format/newId";
import { namedAs } from "./families";
import type { CashEntry, JournalEntry, TradeEntry, TransactionType } from "./records";

export type MakeId = (type: TransactionType) => string;

export function manualTransactionId(type: TransactionType): string {
  return manualIdStart(type) + newId("tx");
}

const DEPOSIT_ID = manualIdStart("CASH_DEPOSIT");
const PURCHASE_ID = manualIdStart("BUY");

function manualIdStart(type: TransactionType): string {
  return `manual:${type.toLowerCase()}:`;
}

/** For a purchase and the deposit that pays for it: they are corrected and deleted together. */
function pairIds(): MakeId {
  const pairId = newId("tx");
  return (type) => manualIdStart(type) + pairId;
}

/** The deposit that was entered with a purchase to pay for it, unless the user has changed it since. */
export function paymentOf(
  journal: ReadonlyMap<string, JournalEntry>,
  purchase: JournalEntry,
): CashEntry | undefined {
  const { id, accountId, type } = purchase;
  if (type !== "BUY") return undefined;
  const deposit = journal.get(id.replace(PURCHASE_ID, DEPOSIT_ID));
  const isPayment =
    deposit?.type === "CASH_DEPOSIT" &&
    deposit.accountId === accountId &&
    Math.abs(deposit.amountEur + purchase.amountEur) < 0.005;
  return isPayment ? deposit : undefined;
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
  const amountEur = paidFor(purchase);
  if (!(amountEur > 0)) throw new Error(i18n.t("manualTx.validation.amountPositive"));
  const idOf = makeId ?? pairIds();
  return {
    deposit: { id: idOf("CASH_DEPOSIT"), ...baseOf(purchase), type: "CASH_DEPOSIT", amountEur },
    buy: buildBuy(purchase, idOf),
  };
}
