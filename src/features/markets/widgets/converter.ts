import { getFormatLocale } from "../../../core/format/locale";
import { parseAmount } from "../../../core/format/parseAmount";
import type { CurrencyRow } from "../../../core/market/marketSnapshot";

/** A currency at 0 is one without a rate. */
export function withRate(rows: readonly CurrencyRow[]): CurrencyRow[] {
  return rows.filter(({ price }) => price !== null && price > 0);
}

interface Conversion {
  /** As typed. */
  amount: string;
  from: string;
  to: string;
}

/** Null without a readable amount or without the rate of a currency. */
export function convert(
  { amount, from, to }: Conversion,
  rows: readonly CurrencyRow[],
): number | null {
  const eurPer = (code: string) =>
    code === "EUR" ? 1 : withRate(rows).find((row) => row.code === code)?.price;
  const typed = parseAmount(amount);
  const fromRate = eurPer(from);
  const toRate = eurPer(to);
  return typed === null || !fromRate || !toRate ? null : (typed * fromRate) / toRate;
}

/** In the reader's language where the platform knows the currency. */
export function currencyDisplayName(code: string, fallback: string): string {
  try {
    const name = new Intl.DisplayNames(getFormatLocale(), { type: "currency" }).of(code);
    return name && name.toUpperCase() !== code.toUpperCase() ? name : fallback;
  } catch {
    return fallback;
  }
}
