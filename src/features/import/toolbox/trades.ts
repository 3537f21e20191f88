import type { TradeEntry } from "../../../core/journal/records";
import type { DraftEntry } from "./collector";
import { sumOfCosts } from "./numbers";

type Named = Pick<
  TradeEntry,
  | "type"
  | "date"
  | "ticker"
  | "quantity"
  | "priceLocal"
  | "deviseInstrument"
  | "isin"
  | "instrumentName"
  | "brokerReference"
>;

interface TradeOfFile extends Named {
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
  formerAmounts?: number[];
}

/** For amounts that the file gives in another currency than EUR, and without a rate. */
export const notedCurrency = (currency = "EUR") => currency !== "EUR" && { amountsIn: currency };

/**
 * A purchase or a sale, the same for every broker: what left or reached the account, costs
 * included. They belong to the cost of the shares, and lower what a sale brought.
 */
export function tradeEntry({
  amount,
  amountIs,
  costs = [],
  amountsIn,
  formerAmounts,
  fxRate = 1,
  ...trade
}: TradeOfFile): DraftEntry {
  const feeEur = sumOfCosts(costs);
  const isPurchase = trade.type === "BUY";
  const value = trade.quantity * trade.priceLocal * fxRate;
  const withCosts = (sum: number) => (isPurchase ? sum + (feeEur ?? 0) : sum - (feeEur ?? 0));
  const given = amount === undefined ? value : Math.abs(amount);
  const agreesWithPrice = Math.abs(given - value) < (feeEur ?? 0) / 2;
  const isValue =
    amount === undefined || (amountIs ? amountIs === "withoutCosts" : agreesWithPrice);
  const moved = isValue ? withCosts(given) : given;
  return {
    ...trade,
    fxRate,
    amountEur: isPurchase ? -moved : moved,
    ...(feeEur !== undefined && { feeEur }),
    ...notedCurrency(amountsIn),
    ...(formerAmounts && { formerAmounts }),
  };
}
