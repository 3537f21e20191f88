import { tickerCurrencyFromSuffix } from "../../../core/reference/exchanges";
import { i18n } from "../../../i18n/i18n";

/** Where the file names securities by their ISIN, which no market quotes. */
export function isinNotice(broker: string): string {
  return i18n.t("brokerImport.namedByIsin", { broker });
}

export function foreignCurrencies(currencies: Iterable<string>): string[] {
  return [...new Set(currencies)].filter((code) => code !== "" && code !== "EUR").sort();
}

interface NamedByRow {
  ticker: string;
  isin?: string | undefined;
  instrumentName?: string | undefined;
}

/** The fields of an entry that name its security, without those that the row leaves out. */
export const namedSecurity = ({ ticker, isin, instrumentName }: NamedByRow) => ({
  ticker,
  ...(isin && { isin }),
  ...(instrumentName && { instrumentName }),
});

interface NamedInFile {
  symbol: string | undefined;
  isin: string | undefined;
  /** Of the security's own price. */
  currency: string | undefined;
}

/**
 * A bare symbol is an American listing for the market data: "MC" isn't the share of Paris there.
 * Where the symbol's market has another currency, the ISIN says which security is meant.
 */
export function tickerOfSecurity({ symbol, isin, currency }: NamedInFile): string | undefined {
  const isListing = currency === "USD" || (symbol && tickerCurrencyFromSuffix(symbol) === currency);
  return isListing ? (symbol ?? isin) : (isin ?? symbol);
}
