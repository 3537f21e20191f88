import { exchangeOfMarketCode } from "../../core/reference/exchanges";

/** What the tax treaties let France credit, by the country of the exchange that a ticker names. */
export const TREATY_WITHHOLDING_RATES: Readonly<Record<string, number>> = {
  FR: 0,
  HK: 0.1,
  CN: 0.1,
  MY: 0.15,
};

export const DEFAULT_TREATY_RATE = 0.15;

export function exchangeCodeOfTicker(ticker: string): string | undefined {
  const colon = ticker.indexOf(":");
  return colon < 0
    ? undefined
    : ticker
        .slice(colon + 1)
        .toLowerCase()
        .trim() || undefined;
}

export function treatyRateFor(ticker: string): number {
  const exchange = exchangeOfMarketCode(exchangeCodeOfTicker(ticker) ?? "");
  return TREATY_WITHHOLDING_RATES[exchange?.shown.countryCode ?? ""] ?? DEFAULT_TREATY_RATE;
}

/** The part of a dividend's foreign tax that lowers the French one. */
export function foreignTaxCredit(withheldEur: number, grossEur: number, ticker: string): number {
  // A reversed dividend takes back what was credited for it.
  if (withheldEur < 0 && grossEur < 0) return -foreignTaxCredit(-withheldEur, -grossEur, ticker);
  if (withheldEur <= 0 || grossEur <= 0) return 0;
  return Math.min(withheldEur, grossEur * treatyRateFor(ticker));
}
