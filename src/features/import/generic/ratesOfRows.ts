import { sumOfCosts } from "../toolbox/numbers";

const ROUNDING = 0.01;

interface ForeignTrade {
  currency: string;
  quantity: number;
  priceLocal: number | undefined;
  amount: number | undefined;
  costs: readonly (number | undefined)[];
  /** Nothing where the file doesn't say it. */
  paidIn: string | undefined;
  /** One way round or the other. */
  given: number | undefined;
}

interface RateOfRow {
  fxRate: number;
  amountsIn?: string;
  givenRate?: number | undefined;
  amountIs?: "withCosts";
}

const bothWays = (rate: number | undefined) => (rate ? [rate, 1 / rate] : []);

/** The currency may be that of the price alone: an amount that the price doesn't give is in EUR. */
export function rateOfTrade(trade: ForeignTrade): RateOfRow {
  const { currency, quantity, priceLocal, amount, costs, paidIn, given } = trade;
  const value = quantity * (priceLocal ?? 0);
  const paid = Math.abs(amount ?? value);
  const margin = (sumOfCosts(costs) ?? 0) + paid * ROUNDING;
  const agrees = (rate: number) => Math.abs(value * rate - paid) <= margin;
  if (currency === "EUR") return { fxRate: 1 };
  const isInCurrency =
    paidIn && amount !== undefined ? paidIn === currency : value === 0 || agrees(1);
  if (isInCurrency) return { fxRate: 1, amountsIn: currency, givenRate: given };
  if (value === 0) return { fxRate: 1 };
  const told = bothWays(given).find(agrees);
  // A rate that comes from the amount can't tell whether the costs are in it: it is what was paid.
  return told ? { fxRate: told } : { fxRate: paid / value, amountIs: "withCosts" };
}

/**
 * Beside a dividend the price may be the share's. The file's own rate tells of euros, else the column's
 * header or what the file's trades have cost.
 */
export function rateOfDividend(dividend: ForeignTrade, isInEuros: boolean): RateOfRow {
  const { currency, given } = dividend;
  const rate = rateOfTrade(dividend);
  const isTold = currency === "EUR" || bothWays(given).includes(rate.fxRate);
  if (isTold) return rate;
  return isInEuros ? { fxRate: 1 } : { fxRate: 1, amountsIn: currency, givenRate: given };
}
