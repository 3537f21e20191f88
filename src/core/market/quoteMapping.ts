/*
 * Turns a raw row of the finance data service into a quote in major currency units, and drops
 * optional figures that the service doesn't give.
 */
import { TROY_OUNCE_GRAMS } from "../reference/metals";
import type { Quote } from "./records";
import { type Fields, majorCurrency, numberOf, textOf, unitsPerMajor } from "./serviceValues";

/** Metals are held by the gram; their futures are quoted by the troy ounce, in dollars. */
export function mapQuote(row: Fields, ticker: string, isMetal = false): Quote {
  // One divisor serves all prices of the row: a metal at 3110.35 dollars per ounce becomes about
  // 100 per gram.
  const divisor = unitsPerMajor(row.currency) * (isMetal ? TROY_OUNCE_GRAMS : 1);
  // Null has to pass through, because `null / divisor` is 0 in JavaScript and would look like a
  // real price.
  const amount = (field: string) => {
    const value = numberOf(row[field]);
    return value === null ? null : value / divisor;
  };
  const previousClose = amount("regularMarketPreviousClose");
  // The previous close stands in for a missing last price. The percentage isn't divided, being
  // independent of the unit.
  return {
    ticker,
    prix: amount("regularMarketPrice") ?? previousClose ?? 0,
    devise: isMetal ? "USD" : (majorCurrency(row.currency) ?? "USD"),
    variation: amount("regularMarketChange") ?? 0,
    variationPct: numberOf(row.regularMarketChangePercent) ?? 0,
    marketState: textOf(row.marketState) ?? "CLOSED",
    ...withoutMissing({
      volume: isMetal ? null : numberOf(row.regularMarketVolume),
      marketCap: isMetal ? null : numberOf(row.marketCap),
      prixOuverture: amount("regularMarketOpen"),
      prixHaut: amount("regularMarketDayHigh"),
      prixBas: amount("regularMarketDayLow"),
      prixCloturePrec: previousClose,
    }),
    timestamp: new Date().toISOString(),
  };
}

/** For optional fields: what the service doesn't know is left out. */
export function withoutMissing<Name extends string>(
  fields: Record<Name, number | null>,
): Partial<Record<Name, number>> {
  // Only null is dropped; a volume of 0 stays.
  const known = Object.entries(fields).filter(([, value]) => value !== null);
  return Object.fromEntries(known) as Partial<Record<Name, number>>;
}
