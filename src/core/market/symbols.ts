import { ownValue } from "../format/ownValue";
import { TICKER_ALIASES } from "../reference/exchanges";

type Symbols = Readonly<Record<string, string>>;

let readUserSymbols: () => Symbols = () => ({});

/** The portfolio says where the symbols are that the user or an import found; the relay has none. */
export function readMarketSymbolsFrom(read: () => Symbols): void {
  readUserSymbols = read;
}

function symbolIn(symbols: Symbols, ticker: string): string | undefined {
  return ownValue(symbols, ticker);
}

/** The symbol under which the finance data service knows one of our tickers. */
export function toDataServiceTicker(ticker: string): string {
  const symbol = symbolIn(readUserSymbols(), ticker) ?? ticker;
  return symbolIn(TICKER_ALIASES, symbol) ?? symbol;
}

/** Pairs with the dollar have two names, and the service answers under either: EUR=X is USDEUR=X. */
export function isSameSymbol(a: string, b: string): boolean {
  const fullName = (symbol: string) => symbol.replace(/^([A-Z]{3}=X)$/, "USD$1");
  return fullName(a) === fullName(b);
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
