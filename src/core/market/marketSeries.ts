import { relay } from "../../platform/relayClient";

export interface MarketHistory {
  /** Oldest first; `close` in the unit of the series. */
  series: { date: string; close: number }[];
}

/** Each field can be missing but the first three. */
export interface MetalUnderlying {
  /** An exchange-traded fund stands in where the metal itself has no tradable price. */
  type: "spot" | "proxy_etf";
  label: string;
  emoji: string;
  ticker?: string | null;
  asOf?: string | null;
  spot?: number | null;
  unit?: string | null;
  /** Changes and distances in percent. */
  var7j?: number | null;
  var30j?: number | null;
  vsMA50Pct?: number | null;
  vsMA200Pct?: number | null;
}

/** `type` is that of the series: "fx", "index", "commodity", "yield", "crypto" or "centralbank". */
export function fetchMarketHistory(
  type: string,
  symbol: string,
  period = "1mo",
): Promise<MarketHistory> {
  const path = `/marches/history/${type}/${encodeURIComponent(symbol)}`;
  return relay.get<MarketHistory>(path, { query: { period } });
}

/** The metal that drives the companies of a mining sector. */
export async function fetchMetalUnderlying(sector: string): Promise<MetalUnderlying | undefined> {
  const path = `/marches/metal/${encodeURIComponent(sector)}`;
  const answer = await relay.get<{ metal?: MetalUnderlying | null } | null>(path);
  return answer?.metal ?? undefined;
}
