import { SERVICE_HOSTS } from "../../core/market/serviceHosts";
import { getMetal } from "../../core/reference/metals";

export function quotePageOf(symbol: string): string {
  const quoted = getMetal(symbol)?.underlying ?? symbol;
  return `${SERVICE_HOSTS.site}/quote/${encodeURIComponent(quoted)}`;
}

/** The charting site names an exchange before the ticker, where our symbols name one after it. */
const CHART_EXCHANGES: Record<string, string> = {
  PA: "EURONEXT",
  AS: "EURONEXT",
  BR: "EURONEXT",
  LS: "EURONEXT",
  DE: "XETR",
  L: "LSE",
  MI: "MIL",
  MC: "BME",
  SW: "SIX",
  ST: "OMXSTO",
  CO: "OMXCOP",
  HE: "OMXHEX",
  OL: "OSL",
  TO: "TSX",
  V: "TSXV",
  HK: "HKEX",
  T: "TSE",
  AX: "ASX",
};

/** Nothing for a listing of which the charting site's name isn't known. */
export function chartPageOf(symbol: string): string | undefined {
  const [ticker = "", suffix] = symbol.split(".");
  const exchange = suffix && CHART_EXCHANGES[suffix];
  if (getMetal(symbol) || /[=^]/.test(symbol) || (suffix && !exchange)) return undefined;
  const name = exchange ? `${exchange}-${ticker}` : ticker.replace(/-USD$/, "USD");
  return `https://www.tradingview.com/symbols/${encodeURIComponent(name)}/`;
}
