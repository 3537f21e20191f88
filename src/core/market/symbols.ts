import { TICKER_ALIASES } from "../reference/exchanges";

/** The symbol under which the finance data service knows one of our tickers. */
export function toDataServiceTicker(ticker: string): string {
  return Object.hasOwn(TICKER_ALIASES, ticker) ? (TICKER_ALIASES[ticker] ?? ticker) : ticker;
}

export interface SymbolMap {
  /** What to ask for, each symbol once. */
  symbols: string[];
  /** Files an answer keyed by symbol under our own tickers: several can share one symbol. */
  byTicker<Row, Filed>(
    answer: Record<string, Row>,
    file: (row: Row, ticker: string) => Filed,
  ): Record<string, Filed>;
}

export function mapSymbols(
  tickers: readonly string[],
  toSymbol: (ticker: string) => string = toDataServiceTicker,
): SymbolMap {
  const tickersOfSymbol = new Map<string, Set<string>>();
  for (const ticker of tickers) {
    const symbol = toSymbol(ticker);
    tickersOfSymbol.set(symbol, (tickersOfSymbol.get(symbol) ?? new Set()).add(ticker));
  }
  return {
    symbols: [...tickersOfSymbol.keys()],
    byTicker: (answer, file) =>
      Object.fromEntries(
        Object.entries(answer).flatMap(([symbol, row]) =>
          [...(tickersOfSymbol.get(symbol) ?? [symbol])].map((ticker) => [
            ticker,
            file(row, ticker),
          ]),
        ),
      ),
  };
}
