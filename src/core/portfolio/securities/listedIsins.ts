import { isSameList } from "../../format/sameList";
import { isSecurityEntry, securityOf } from "../../journal/families";
import type { ToldSecurity } from "../../journal/reading/securityNames";
import type { ToldEntry } from "../../journal/records";
import { byId } from "../../journal/storedJournal";
import { transactionStore } from "../../journal/transactionStore";
import { fetchListings } from "../../market/marketData";
import { tickerCurrencyFromSuffix } from "../../reference/exchanges";
import {
  isinOf,
  isMarketSymbol,
  isSameSecurity,
  type SecurityName,
} from "../../reference/securities";
import { isManualTicker } from "../../reference/tickerKinds";
import { changeTogether } from "../../storage/changeTogether";
import type { PortfolioActionContext } from "../actionContext";
import { belongsInJournal, nameOfLine } from "../lines/lines";
import type { Position } from "../records";
import { changingNames } from "./changingNames";
import type { MarketSymbolActions } from "./marketSymbols";

/*
 * Brokers tell a security by its ISIN, and people type it under any of its listings. What they have
 * typed without an ISIN gets the one under which the market lists it.
 */

export interface ListedIsinActions {
  /**
   * Looks for the ISINs of what was typed without one, among these securities or those of the journal.
   * Never raises: where the market gives no answer, the next import or refresh asks again.
   */
  findIsins: (among?: readonly SecurityName[]) => Promise<void>;
}

/** A security that brokers tell by its ISIN. */
interface Listed {
  isin: string;
  name: string | undefined;
  /** All under which it is listed, the market's own first choice first. */
  symbols: readonly string[];
}

const lacksIsin = (named: SecurityName) =>
  isinOf(named) === undefined && !isManualTicker(named.ticker);

const isTypedWithoutIsin = (entry: ToldEntry): entry is ToldSecurity =>
  entry.source === "manual" && isSecurityEntry(entry) && lacksIsin(securityOf(entry));

/**
 * "TTE" in New York is another right than TTE.PA, though that has its ISIN there too. Typed by hand
 * and paid in euros, it is the share of Paris, unless that is called otherwise.
 */
export function isListedAs(named: SecurityName, { name, symbols }: Listed): boolean {
  const ticker = named.ticker.trim().toUpperCase();
  if (ticker.includes(".")) return symbols.includes(ticker);
  if (isMarketSymbol(named)) return symbols.includes(ticker) && !symbols[0]?.includes(".");
  return symbols.some(
    (symbol) =>
      symbol.startsWith(`${ticker}.`) &&
      tickerCurrencyFromSuffix(symbol) === named.devise &&
      isSameSecurity(named, { ticker: symbol, name }),
  );
}

/** A symbol of two ISINs proves nothing. */
function withIsin<Named extends object>(item: Named, named: SecurityName, all: readonly Listed[]) {
  const [only, another] = all.filter((listed) => isListedAs(named, listed));
  return only && !another ? { ...item, isin: only.isin } : item;
}

function withIsinsOfLines(lines: Position[], all: readonly Listed[]): Position[] {
  const named = lines.map((line) =>
    lacksIsin(line) ? withIsin(line, nameOfLine(line), all) : line,
  );
  return isSameList(named, lines) ? lines : named;
}

function withIsinsOfEntries(journal: ReadonlyMap<string, ToldEntry>, all: readonly Listed[]) {
  const entries = [...journal.values()];
  const named = entries.map((entry) =>
    isTypedWithoutIsin(entry) ? withIsin(entry, securityOf(entry), all) : entry,
  );
  return isSameList(named, entries) ? journal : byId(named);
}

/** A broker may go on calling a company by its former symbol: what the market calls it tells more. */
function withSymbols(known: Record<string, string>, all: readonly Listed[]) {
  const news = all.filter(({ isin }) => !Object.hasOwn(known, isin));
  if (news.length === 0) return known;
  const symbols = news.map(({ isin, symbols: [first = ""] }) => [isin, first]);
  return { ...known, ...Object.fromEntries(symbols) };
}

export function createListedIsinActions(
  { get, whenLoaded, portfolio }: PortfolioActionContext,
  { findMarketSymbols }: MarketSymbolActions,
): ListedIsinActions {
  async function findIsins(among?: readonly SecurityName[]): Promise<void> {
    await whenLoaded();
    await transactionStore.document.whenLoaded();
    const entries = [...transactionStore.getState().transactions.values()];
    const told = among ?? entries.filter(isSecurityEntry).map(securityOf);
    const names = new Map(told.map((named) => [isinOf(named) ?? "", named.name]));
    const isins = [...names.keys()].filter(Boolean);
    const isKnown = (isin: string) => Object.hasOwn(get().marketSymbols, isin);
    const isLineWithoutIsin = (line: Position) => belongsInJournal(line) && lacksIsin(line);
    const isTyped = get().positions.some(isLineWithoutIsin) || entries.some(isTypedWithoutIsin);
    // Any of them may be what was typed; without that, only the new ones have a symbol to tell.
    const asked = isTyped ? isins : isins.filter((isin) => !isKnown(isin));
    if (asked.length === 0) return;

    const listings = await fetchListings(asked);
    const all = Array.from(listings, ([isin, symbols]) => {
      return { isin, symbols, name: names.get(isin) };
    }).filter(({ symbols }) => symbols.length > 0);
    // What goes by its ISIN alone is searched for, as its kind matters too: by the import, unless the
    // market was out of reach then.
    const tickers = new Set(told.map(({ ticker }) => ticker));
    const nameless = all.filter(({ isin }) => tickers.has(isin));
    if (!among) await findMarketSymbols(nameless.map(({ isin }) => ({ ticker: isin })));
    const named = all.filter((listed) => !nameless.includes(listed));
    await changeTogether([
      changingNames(portfolio, ({ positions, marketSymbols }, { transactions }) => ({
        portfolio: {
          positions: withIsinsOfLines(positions, all),
          marketSymbols: withSymbols(marketSymbols, named),
        },
        transactions: withIsinsOfEntries(transactions, all),
      })),
    ]);
  }

  return {
    findIsins: (among) => findIsins(among).catch((error) => console.warn("[findIsins]", error)),
  };
}
