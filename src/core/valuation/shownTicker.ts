import { ownValue } from "../format/ownValue";
import { replayJournal } from "../journal/engine";
import { securitiesOfJournal } from "../journal/journalSecurities";
import type { Transaction } from "../journal/records";
import { type MarketSymbols, symbolOf } from "../reference/securities";
import { isIsin, isManualTicker } from "../reference/tickerKinds";

interface Named {
  ticker: string;
  nom: string;
  /** Where the market knows the security by another name than the journal. */
  marketSymbol?: string | undefined;
}

/** Beside a security's name. A ticker that was made up for a fund tells nothing. */
export function symbolOrIsin({ ticker, marketSymbol }: Omit<Named, "nom">): string | undefined {
  return marketSymbol ?? (isManualTicker(ticker) ? undefined : ticker);
}

/** What lists, headings and documents call a security. A bare ISIN tells people less than its name. */
export function shownTicker(named: Named): string {
  const symbol = symbolOrIsin(named);
  return symbol && !isIsin(symbol) ? symbol : named.nom || named.ticker;
}

/** The same for the tickers of a journal, whose entries may lack the name that another one or a line has. */
export function journalTickerNamer(
  entries: readonly Transaction[],
  lines: readonly { ticker: string; nom?: string }[],
  marketSymbols: MarketSymbols,
): (ticker: string) => string {
  const names = new Map<string, string>();
  for (const { ticker, nom } of lines) if (nom) names.set(ticker, nom);
  const symbols = new Map<string, string>();
  for (const security of securitiesOfJournal(replayJournal(entries)).values()) {
    const { ticker, name } = security;
    if (name && !names.has(ticker)) names.set(ticker, name);
    const symbol = symbolOf(security, marketSymbols);
    if (symbol) symbols.set(ticker, symbol);
  }
  return (ticker) => {
    const marketSymbol = symbols.get(ticker) ?? ownValue(marketSymbols, ticker);
    return shownTicker({ ticker, nom: names.get(ticker) ?? "", marketSymbol });
  };
}
