/*
 * Splits a Saxo symbol at its first colon and turns code and market into a ticker, keeping the
 * bare code where none results.
 */
import { tickerOnMarket } from "../../../../core/reference/exchanges";

export interface MappedSymbol {
  ticker: string;
  isKnownMarket: boolean;
}

/** "AIR:xpar" is AIR.PA for the market data. */
export function mapSaxoSymbol(symbol: string): MappedSymbol {
  const [code = "", ...market] = symbol.split(":");
  const ticker = tickerOnMarket(code, market.join(":"));
  return { ticker: ticker ?? code, isKnownMarket: ticker !== undefined };
}
