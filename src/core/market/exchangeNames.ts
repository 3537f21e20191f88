/*
 * Finds the exchange group that belongs to an exchange's full name; the first pattern that fits
 * wins, and an unknown or missing name gives null.
 */
import type { ExchangeGroup } from "../reference/exchangeTable";

/** In this order: "Toronto Venture" is also a Toronto. */
const GROUPS: readonly (readonly [name: RegExp, group: ExchangeGroup])[] = [
  [/toronto venture|^tsxv$/, "TSXV"],
  [/toronto|^tor$|^tsx$/, "TSX"],
  [/nasdaq/, "NASDAQ"],
  [/nyse/, "NYSE"],
  [/asx|australian/, "ASX"],
  [/hkex|hong kong/, "HKEX"],
  [/paris|euronext/, "EURONEXT"],
  [/lse|london/, "LSE"],
];

export function exchangeFromName(fullName: string | null): ExchangeGroup | null {
  // The patterns are in lower case.
  const name = fullName?.toLowerCase() ?? "";
  return GROUPS.find(([pattern]) => pattern.test(name))?.[1] ?? null;
}
