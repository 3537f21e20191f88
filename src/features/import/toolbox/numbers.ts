import { CURRENCY_CODES } from "../../../core/reference/currencies";
import type { Cell } from "../records";

const SIGNS = /[€$£¥\s]/g;

/** "1.234,56", "1,234.56" and "1 234,56 €" are one amount; nothing for what can't be read. */
export function readLocaleNumber(cell: Cell): number | undefined {
  if (typeof cell === "number") return Number.isFinite(cell) ? cell : undefined;
  const text = typeof cell === "string" ? cell.replace(SIGNS, "").replace(/\u2212/g, "-") : "";
  const hasPointDecimals = text.lastIndexOf(".") > text.lastIndexOf(",");
  const digits = hasPointDecimals
    ? text.replaceAll(",", "")
    : text.replaceAll(".", "").replace(",", ".");
  return /^[-+]?(\d+\.?\d*|\.\d+)(e[-+]?\d+)?$/i.test(digits) ? Number(digits) : undefined;
}

/** Where commas and apostrophes only group thousands: "1,234.5" and "1'234.5". */
export function readPointNumber(cell: Cell): number | undefined {
  return readLocaleNumber(typeof cell === "string" ? cell.replace(/[,'’]/g, "") : cell);
}

/** The text of a currency that the application knows, or nothing. */
export function readCurrency(cell: Cell): string | undefined {
  const code = typeof cell === "string" ? cell.trim().toUpperCase() : "";
  return CURRENCY_CODES.includes(code) ? code : undefined;
}

/** Costs are positive whatever sign the file gives them; nothing when it gives none. */
export function sumOfCosts(costs: readonly (number | undefined)[]): number | undefined {
  const given = costs.filter((cost) => cost !== undefined);
  return given.length > 0 ? given.reduce((sum, cost) => sum + Math.abs(cost), 0) : undefined;
}

export const toCents = (amount: number) => Math.round(amount * 100) / 100;
