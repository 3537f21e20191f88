/** What the tax treaties let France credit, by the exchange that a ticker names after its colon. */
export const TREATY_WITHHOLDING_RATES: ReadonlyMap<string, number> = new Map([
  ["xhkg", 0.1],
  ["xssc", 0.1],
  ["xshg", 0.1],
  ["xshe", 0.1],
  ["xpar", 0],
  ["xkls", 0.15],
]);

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
  return TREATY_WITHHOLDING_RATES.get(exchangeCodeOfTicker(ticker) ?? "") ?? DEFAULT_TREATY_RATE;
}

/** The part of a dividend's foreign tax that lowers the French one. */
export function foreignTaxCredit(withheldEur: number, grossEur: number, ticker: string): number {
  // A reversed dividend takes back what was credited for it.
  if (withheldEur < 0 && grossEur < 0) return -foreignTaxCredit(-withheldEur, -grossEur, ticker);
  if (withheldEur <= 0 || grossEur <= 0) return 0;
  return Math.min(withheldEur, grossEur * treatyRateFor(ticker));
}
