import type { TradeEntry } from "../../../core/journal/records";
import type { ReadingNotes } from "../records";
import { sumOfCosts } from "./numbers";

/** A purchase or a sale as a row tells it. */
export type TradeDraft = Omit<TradeEntry, "id" | "accountId" | "source"> & ReadingNotes;

type Named = Pick<
  TradeEntry,
  | "type"
  | "date"
  | "ticker"
  | "quantity"
  | "deviseInstrument"
  | "isin"
  | "instrumentName"
  | "isListed"
  | "brokerReference"
>;

interface TradeOfFile extends Named {
  /** Nothing where the amount alone tells it. */
  priceLocal: number | undefined;
  /** Of the file's amounts for one unit of the price's currency. */
  fxRate?: number;
  /**
   * The row's amount, whatever its sign; nothing where the file gives none. Some files count the
   * costs in and some don't: the price tells, unless the file's own rule is known.
   */
  amount?: number | undefined;
  amountIs?: "withCosts" | "withoutCosts";
  costs?: readonly (number | undefined)[];
  /** The currency that amount and costs are in. */
  amountsIn?: string | undefined;
  givenRate?: number | undefined;
}

/** For amounts that the file gives in another currency than EUR. */
export const notedCurrency = (currency = "EUR", givenRate?: number) =>
  currency !== "EUR" && { amountsIn: currency, ...(givenRate && { givenRate }) };

/**
 * A purchase or a sale, the same for every broker: what left or reached the account, costs
 * included. They belong to the cost of the shares, and lower what a sale brought.
 */
export function tradeEntry({
  amount,
  amountIs,
  costs = [],
  amountsIn,
  givenRate,
  fxRate = 1,
  priceLocal: givenPrice,
  ...trade
}: TradeOfFile): TradeDraft {
  const feeEur = sumOfCosts(costs);
  const isPurchase = trade.type === "BUY";
  const fee = isPurchase ? (feeEur ?? 0) : -(feeEur ?? 0);
  const priceLocal =
    givenPrice ??
    (Math.abs(amount ?? 0) - (amountIs === "withoutCosts" ? 0 : fee)) / trade.quantity / fxRate;
  const value = trade.quantity * priceLocal * fxRate;
  const given = amount === undefined ? value : Math.abs(amount);
  const agreesWithPrice = Math.abs(given - value) < (feeEur ?? 0) / 2;
  const isValue =
    amount === undefined || (amountIs ? amountIs === "withoutCosts" : agreesWithPrice);
  const moved = isValue ? given + fee : given;
  return {
    ...trade,
    priceLocal,
    fxRate,
    amountEur: isPurchase ? -moved : moved,
    ...(feeEur !== undefined && { feeEur }),
    ...notedCurrency(amountsIn, givenRate),
  };
}
