import { isTrade } from "../families";
import type { ToldEntry, TradeEntry } from "../records";
import {
  centsOf,
  fieldOf,
  type IsSameSecurity,
  isExecutedApart,
  isSameMoney,
  isWithinHalfADay,
} from "./importedRows";

const HALF_A_CENT = 0.005;

/** A table may round the price: half of its last digit. */
function roundingOf({ priceLocal }: TradeEntry): number {
  const [, decimals = ""] = String(priceLocal).split(".");
  return 0.5 * 10 ** -Math.max(2, decimals.length);
}

/** What the price leaves open of the amount. */
const roundingEur = (trade: TradeEntry) =>
  HALF_A_CENT + trade.quantity * trade.fxRate * roundingOf(trade);

/** What was paid beside the price; nothing where the file leaves it out. */
function costsOf(trade: TradeEntry): number | undefined {
  const { type, quantity, priceLocal, fxRate, amountEur } = trade;
  const valueEur = (type === "BUY" ? -1 : 1) * quantity * priceLocal * fxRate;
  const costsEur = valueEur - amountEur;
  return costsEur > Math.max(2 * HALF_A_CENT, roundingEur(trade)) ? costsEur : undefined;
}

const rateOf = (entry: ToldEntry) => (entry as { fxRate?: number }).fxRate ?? 1;

/** No exchange rate makes amounts equal to the cent that two files have in two currencies. */
function isInOtherCurrency(one: ToldEntry, other: ToldEntry): boolean {
  const [ours, theirs] = [centsOf(one) ?? 0, centsOf(other) ?? 0];
  return (
    rateOf(one) !== rateOf(other) && (Math.abs(ours - theirs) <= 1 || isSameMoney(ours, theirs))
  );
}

function isSamePrice(one: TradeEntry, other: TradeEntry): boolean {
  if (one.deviseInstrument !== other.deviseInstrument) {
    return isSameMoney(one.priceLocal * one.fxRate, other.priceLocal * other.fxRate);
  }
  const rounding = Math.max(roundingOf(one), roundingOf(other)) + HALF_A_CENT / one.quantity;
  return Math.abs(one.priceLocal - other.priceLocal) <= rounding;
}

/** The same number of shares at the same price are one trade, whichever file names its costs. */
function isSameTrade(one: TradeEntry, other: TradeEntry): boolean {
  if (!isSamePrice(one, other)) return false;
  // A rate that comes from the amount holds the costs.
  const areCostsOpen =
    one.fxRate !== other.fxRate || (costsOf(one) === undefined) !== (costsOf(other) === undefined);
  const gapEur = Math.abs(one.amountEur - other.amountEur);
  return areCostsOpen || gapEur <= Math.max(roundingEur(one), roundingEur(other));
}

/** The same operation from two files that have other amounts. */
export function isToldOtherwise(
  one: ToldEntry,
  other: ToldEntry,
  isSameSecurity: IsSameSecurity,
): boolean {
  return (
    one.type === other.type &&
    isWithinHalfADay(one, other) &&
    !isExecutedApart(one, other) &&
    fieldOf(one, "quantity") === fieldOf(other, "quantity") &&
    (isTrade(one) && isTrade(other) ? isSameTrade(one, other) : isInOtherCurrency(one, other)) &&
    isSameSecurity(one, other)
  );
}

/** What another file says of the costs, where this one leaves them out. */
export function withCostsOf(known: ToldEntry, row: ToldEntry): ToldEntry {
  if (!isTrade(row) || !isTrade(known) || row.asRead?.amountEur !== undefined) return row;
  if ((row.feeEur ?? costsOf(row)) !== undefined) return row;
  const feeEur = known.feeEur ?? costsOf(known);
  return feeEur ? { ...row, amountEur: row.amountEur - feeEur, feeEur } : row;
}
