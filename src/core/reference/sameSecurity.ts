import { normalizeTicker, withoutAccents } from "../format/text";
import { tickerCurrencyFromSuffix } from "./exchanges";
import { isIsin } from "./tickerKinds";

/** What is known of a security wherever it is named. */
export interface NamedSecurity {
  ticker: string;
  devise?: string | undefined;
  isin?: string | undefined;
}

const hasSuffix = (ticker: string) => ticker.includes(".");

function currencyOf({ ticker, devise }: NamedSecurity): string | undefined {
  return devise || (hasSuffix(ticker) ? tickerCurrencyFromSuffix(ticker) : undefined);
}

/** A broker's file may give the ISIN in the place of a ticker. */
export function isinOf({ ticker, isin }: NamedSecurity): string | undefined {
  return (isin || (isIsin(ticker) ? ticker : undefined))?.toUpperCase();
}

/**
 * "TTE" in euros is "TTE.PA". But "SAN.PA" and "SAN.MC" are two companies, and so are
 * "AI" in dollars and "AI.PA". A currency that nobody knows tells nothing apart.
 */
export function isSameSecurity(one: NamedSecurity, other: NamedSecurity): boolean {
  const isin = isinOf(one);
  if (isin && isin === isinOf(other)) return true;
  if (normalizeTicker(one.ticker) !== normalizeTicker(other.ticker)) return false;
  if (hasSuffix(one.ticker) === hasSuffix(other.ticker)) {
    return one.ticker.trim().toLowerCase() === other.ticker.trim().toLowerCase();
  }
  const [currency, otherCurrency] = [currencyOf(one), currencyOf(other)];
  return !currency || !otherCurrency || currency === otherCurrency;
}

/** For names that brokers and markets write in their own ways; short words tell little. */
export function wordsOfName(name: string): string[] {
  const words = withoutAccents(name)
    .toLowerCase()
    .split(/[^a-z0-9]+/);
  return words.filter((word) => word.length > 2);
}

/** What is written alike comes first. */
export function findSecurity<Named extends NamedSecurity>(
  list: readonly Named[],
  wanted: NamedSecurity,
): Named | undefined {
  return (
    list.find(({ ticker }) => ticker === wanted.ticker) ??
    list.find((named) => isSameSecurity(named, wanted))
  );
}
