import { ownValue } from "../format/ownValue";
import {
  EXCHANGES,
  type Exchange,
  type ExchangeGroup,
  type ExchangeRow,
  US_DEFAULT,
} from "./exchangeTable";
import { isIsin, isManualTicker } from "./tickerKinds";

interface ResolvedExchange extends ExchangeRow {
  resolvedFrom: "exchange" | "tickerSuffix";
}

/** Keyed by the exchange code that the finance data service gives with a quote. */
const EXCHANGES_BY_CODE: Readonly<Record<string, ExchangeRow>> = Object.fromEntries(
  EXCHANGES.filter(({ serviceCode }) => serviceCode).map((row) => [row.serviceCode, row.shown]),
);

/** The first exchange of a suffix stands for it. */
const EXCHANGES_BY_SUFFIX = new Map(
  EXCHANGES.filter(({ suffix }) => suffix)
    .reverse()
    .map((exchange) => [exchange.suffix, exchange]),
);

const EXCHANGES_BY_MARKET_CODE = new Map(
  EXCHANGES.flatMap((exchange) => exchange.marketCodes.map((code) => [code, exchange] as const)),
);

const US_DEFAULT_EXCHANGE = US_DEFAULT.shown;

/** "MC.PA" is listed in Paris. A bare ticker tells none, and neither does one that begins with its dot. */
function exchangeOfSuffix(ticker: string): Exchange | undefined {
  const dot = ticker.lastIndexOf(".");
  return dot > 0 ? EXCHANGES_BY_SUFFIX.get(ticker.slice(dot).toUpperCase()) : undefined;
}

/** The market to show beside an instrument. */
export function resolveExchange(instrument: {
  exchange?: string | null | undefined;
  ticker?: string | null | undefined;
}): ResolvedExchange | undefined {
  const code = instrument.exchange?.trim().toUpperCase() ?? "";
  const byCode = ownValue(EXCHANGES_BY_CODE, code);
  if (byCode) return { ...byCode, resolvedFrom: "exchange" };

  const ticker = instrument.ticker?.trim() ?? "";
  const bySuffix = exchangeOfSuffix(ticker);
  if (bySuffix) return { ...bySuffix.shown, resolvedFrom: "tickerSuffix" };

  if (/^[A-Z]{1,5}$/i.test(ticker)) return { ...US_DEFAULT_EXCHANGE, resolvedFrom: "tickerSuffix" };
  return undefined;
}

/** Where a ticker is listed as far as its writing tells: without a suffix, in the United States. */
export function listingOf(ticker: string | null | undefined): Exchange | undefined {
  const symbol = ticker?.trim();
  if (!symbol || isIsin(symbol) || isManualTicker(symbol)) return undefined;
  return symbol.includes(".") ? exchangeOfSuffix(symbol) : US_DEFAULT;
}

export function exchangeFromTickerSuffix(
  ticker: string | null | undefined,
): ExchangeGroup | undefined {
  return listingOf(ticker)?.group ?? undefined;
}

/** A guess for forms and imports; nothing when the ticker doesn't tell. */
export function tickerCurrencyFromSuffix(ticker: string): string | undefined {
  return listingOf(ticker)?.currency;
}

/** Paris is "xpar" to one broker, "FP" to a terminal. */
export function exchangeOfMarketCode(code: string): Exchange | undefined {
  return EXCHANGES_BY_MARKET_CODE.get(code.trim().toUpperCase());
}

/** Journals of former imports name a market after a colon: "700:xhkg". */
export function countryOfListing(ticker: string): string | undefined {
  const [, code] = ticker.split(":");
  const exchange = code ? exchangeOfMarketCode(code) : listingOf(ticker);
  return exchange?.shown.countryCode;
}

/** The ticker of what a market lists under a code of its own: 700 in Hong Kong is 0700.HK. */
export function tickerOnMarket(code: string, market: string): string | undefined {
  const exchange = exchangeOfMarketCode(market);
  if (!exchange) return undefined;
  const isNumbered = exchange.suffix === ".HK" && /^\d+$/.test(code);
  return (isNumbered ? code.replace(/^0+(?=\d)/, "").padStart(4, "0") : code) + exchange.suffix;
}

/** Tickers that the finance data service knows under another symbol. */
export const TICKER_ALIASES: Readonly<Record<string, string>> = {
  "AMUNDI-WORLD": "DCAM.PA",
  "AMUNDI-ASIA": "PAASI.PA",
  "VANECK-URANIUM": "NUCL.PA",
  NXE: "NXE.TO",
  DNN: "DML.TO",
  ATHA: "SASK.V",
  SYH: "SYH.V",
  STUD: "STUD.V",
  HSLV: "HSLV.TO",
  "HSLV.V": "HSLV.TO",
  "2899.HK": "601899.SS",
  "601899": "601899.SS",
};
