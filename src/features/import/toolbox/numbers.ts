import { CURRENCY_CODES } from "../../../core/reference/currencies";
import type { Cell } from "../records";

const SIGNS = /[€$£¥\s'’]/g;

/** "1.234,56", "1,234.56", "1'234.56" and "1 234,56 €" are one amount; nothing for no number. */
export function readLocaleNumber(cell: Cell): number | undefined {
  if (typeof cell === "number") return Number.isFinite(cell) ? cell : undefined;
  const text = typeof cell === "string" ? cell.replace(SIGNS, "").replace(/\u2212/g, "-") : "";
  const hasPointDecimals = text.lastIndexOf(".") > text.lastIndexOf(",");
  const digits = hasPointDecimals
    ? text.replaceAll(",", "")
    : text.replaceAll(".", "").replace(",", ".");
  // Written so that a long row of digits is gone through once, whatever follows it.
  return /^[-+]?(\d+(\.\d*)?|\.\d+)(e[-+]?\d+)?$/i.test(digits) ? Number(digits) : undefined;
}

/** Where a unit may follow the figure: "702,95 EUR", "12,5 %". */
export function readLeadingNumber(cell: Cell): number | undefined {
  if (typeof cell !== "string") return readLocaleNumber(cell);
  return readLocaleNumber(/^[-+\u2212]?[\d.,]*/.exec(cell.replace(SIGNS, ""))?.[0]);
}

/** Where commas only group thousands: "1,234" is more than a thousand. */
export function readPointNumber(cell: Cell): number | undefined {
  return readLocaleNumber(typeof cell === "string" ? cell.replaceAll(",", "") : cell);
}

/** The text of a currency that the application knows, or nothing. */
export function readCurrency(cell: Cell, known = CURRENCY_CODES): string | undefined {
  const code = typeof cell === "string" ? cell.trim().toUpperCase() : "";
  return known.includes(code) ? code : undefined;
}

/** Files give a rate one way or the other: the right one makes the trade agree with what was paid. */
export function fittingRate(
  rates: readonly [number, ...number[]],
  localValue: number,
  total: number | undefined,
): number {
  if (total === undefined) return rates[0];
  const distance = (rate: number) => Math.abs(localValue * rate - Math.abs(total));
  return rates.reduce((best, rate) => (distance(rate) < distance(best) ? rate : best));
}

/** Costs are positive whatever sign the file gives them; nothing when it gives none. */
export function sumOfCosts(costs: readonly (number | undefined)[]): number | undefined {
  const given = costs.filter((cost) => cost !== undefined);
  return given.length > 0 ? given.reduce((sum, cost) => sum + Math.abs(cost), 0) : undefined;
}

/** Positive whatever the file's sign, but given back with a dividend that is taken back. */
export function taxWithheldOn(dividend: number, tax: number): number {
  return dividend < 0 ? -Math.abs(tax) : Math.abs(tax);
}

/** Prices in London are in pence, which brokers write "GBX" or "GBp". */
export function isPence(currency: Cell): boolean {
  return currency === "GBX" || currency === "GBp";
}

export const toCents = (amount: number) => Math.round(amount * 100) / 100;
