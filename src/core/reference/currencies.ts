/** Currency code to the value of one unit in EUR, with the instant of the rates. */
export type FxRates = {
  timestamp?: string;
  /** Codes of the currencies for which a built-in rate stands in, with a blank between them. */
  builtIn?: string;
} & { [currency: string]: number | string | undefined };

export const CURRENCY_SYMBOLS: Readonly<Record<string, string>> = {
  EUR: "€",
  USD: "$",
  CAD: "C$",
  AUD: "A$",
  HKD: "HK$",
  CNY: "¥",
  GBP: "£",
  ZAR: "R",
  NOK: "kr",
  MYR: "RM",
  CNH: "CN¥",
  CHF: "CHF",
  JPY: "¥",
  SEK: "SEK",
  DKK: "DKK",
  SGD: "S$",
  PLN: "zł",
  CZK: "Kč",
  HUF: "Ft",
  RON: "lei",
};

/** In the order of the currency choosers of accounts, assets and loans. */
export const CURRENCY_CODES: readonly string[] = Object.keys(CURRENCY_SYMBOLS);

/** In the order of the journal's entry form. */
export const TX_CURRENCIES = [
  "EUR",
  "USD",
  "CHF",
  "GBP",
  "CAD",
  "AUD",
  "HKD",
  "CNY",
  "CNH",
  "NOK",
  "ZAR",
  "MYR",
] as const;

/** What one unit of a currency is worth in EUR, or null when no rate is known for it. */
export function eurRateOf(currency: string, fxRates: FxRates | null | undefined): number | null {
  if (currency === "EUR") return 1;
  const rate = Number(fxRates?.[currency]);
  return rate > 0 && Number.isFinite(rate) ? rate : null;
}

/** An amount whose rate isn't known stays as it is. */
export function convertToEur(
  amount: number,
  currency: string,
  fxRates: FxRates | null | undefined,
): number {
  return amount * (eurRateOf(currency, fxRates) ?? 1);
}

/** Built-in rates, in use until the market gives its own: the value in EUR of one unit. */
export const FX_SNAPSHOT: Readonly<FxRates> = {
  timestamp: "2026-05-09T21:30:00.000Z",
  EUR: 1,
  USD: 0.857,
  CAD: 0.628,
  AUD: 0.61,
  HKD: 0.11,
  CNY: 0.123,
  GBP: 1.17,
  ZAR: 0.049,
  NOK: 0.086,
  MYR: 0.2,
  CNH: 0.123,
  CHF: 1.06,
  JPY: 0.0061,
  SEK: 0.088,
  DKK: 0.134,
  SGD: 0.685,
  PLN: 0.235,
  CZK: 0.041,
  HUF: 0.0026,
  RON: 0.197,
};

export function isBuiltInRate(currency: string, fxRates: FxRates | null | undefined): boolean {
  if (currency === "EUR" || !fxRates || fxRates[currency] === undefined) return false;
  // Stored rates without that field hold them among the market's.
  if (fxRates.builtIn === undefined) return fxRates[currency] === FX_SNAPSHOT[currency];
  return fxRates.builtIn.split(" ").includes(currency);
}

/** What the market has given: nothing else may say what a purchase has cost. */
export function marketRates(fxRates: FxRates | null | undefined): FxRates {
  const given = Object.entries(fxRates ?? {}).filter(
    ([name]) => name !== "builtIn" && !isBuiltInRate(name, fxRates),
  );
  return Object.fromEntries(given);
}

/** The rates in use with those of an answer. The last that the market gave is better than a built-in one. */
export function withAnsweredRates(inUse: FxRates | null, answer: FxRates): FxRates {
  const given = marketRates(answer);
  const before = inUse ?? FX_SNAPSHOT;
  const isGiven = Object.keys(given).some((name) => name !== "EUR" && name !== "timestamp");
  if (!isGiven) return before;
  const builtIn = Object.keys(before).filter(
    (currency) => !(currency in given) && isBuiltInRate(currency, before),
  );
  return { ...before, ...given, timestamp: answer.timestamp ?? "", builtIn: builtIn.join(" ") };
}
