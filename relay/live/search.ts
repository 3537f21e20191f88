/*
 * Finds instruments for what somebody typed: an ISIN, a ticker with its market's code, or free
 * text, with a second try for bare numbers. Two helpers do the asking: `searchText` uses the
 * service's search, and `findSymbols` takes guessed symbols and keeps those that have a quote.
 * Both raise an error when no answer comes, so an empty list does mean that nothing was found. The
 * answer also tells which query was used in the end and how it was rewritten.
 */
import { runPool } from "../../src/core/format/async";
import type { FinanceReader } from "../../src/core/market/financeReader";
import type { SearchAnswer, SearchResult } from "../../src/core/market/records";
import {
  type Fields,
  fieldsOf,
  isUnknownSymbol,
  listOf,
  textOf,
} from "../../src/core/market/serviceValues";
import { tickerOnMarket } from "../../src/core/reference/exchanges";
import { isIsin } from "../../src/core/reference/tickerKinds";
import { HttpError } from "../router";
import type { SymbolsOfIsins } from "./openFigi";

const MAX_ROWS = 10;
const SEARCHES_AT_ONCE = 6;

interface SearchSources {
  reader: FinanceReader;
  /** The API host of the finance data service. */
  api: string;
  symbolsOfIsins: SymbolsOfIsins;
}

export async function searchInstruments(
  typed: string,
  sources: SearchSources,
): Promise<SearchAnswer> {
  // The kinds are tried from the strictest to the loosest, as an ISIN or a ticker with a code
  // would also pass as free text.
  const query = typed.trim();
  if (isIsin(query)) return searchIsin(query.toUpperCase(), sources);

  // "abc : xy" gives the ticker "ABC" and the code "xy", which is passed on as typed. Without a
  // symbol for that pair, the whole input is searched as text.
  const [, ticker, code] = /^([a-z0-9.-]+)\s*:\s*([a-z]{2,5})$/i.exec(query) ?? [];
  const symbol = ticker && code ? tickerOnMarket(ticker.toUpperCase(), code) : undefined;
  if (symbol) {
    return {
      results: await searchText(symbol, sources),
      query: symbol,
      rewrites: [{ reason: "bloomberg_to_yahoo", from: query, to: symbol }],
    };
  }

  const results = await searchText(query, sources);
  // The guesses are only for one to six digits that the search itself doesn't know; anything else
  // ends here, even with no results.
  if (results.length > 0 || !/^\d{1,6}$/.test(query)) return { results, query, rewrites: [] };
  const listed = await findSymbols(asianSymbols(query), sources);
  return {
    results: listed,
    query,
    rewrites: listed.map((row) => ({
      reason: "numeric_ticker_fallback",
      from: query,
      to: row.ticker,
    })),
  };
}

/**
 * Asks the search first, then tries the register's symbols and three suffixed forms of the ISIN in
 * one request of at most 13 symbols.
 */
async function searchIsin(isin: string, sources: SearchSources): Promise<SearchAnswer> {
  let rows = await searchText(isin, sources);
  if (rows.length === 0) {
    // Undefined means that the register gave no answer, an empty list that it knows no listing.
    // Only the first, with no rows either, is an error below; the second is an honest "nothing
    // found".
    const registered = (await sources.symbolsOfIsins([isin])).get(isin);
    const variants = [".LU", ".F", ".PA"].map((suffix) => isin + suffix);
    const symbols = [...(registered ?? []).slice(0, MAX_ROWS), ...variants];
    rows = await findSymbols(symbols, sources);
    if (rows.length === 0 && !registered) throw withoutAnswer();
  }
  const [first] = rows;
  // The rows don't carry the ISIN themselves. The first one names the query and the rewrite,
  // though all are returned.
  return {
    results: rows.map((row) => ({ ...row, isin })),
    query: first?.ticker ?? isin,
    rewrites: first ? [{ reason: "isin_to_yahoo", from: isin, to: first.ticker }] : [],
  };
}

/** By ISIN, all symbols under which it is listed, the search's own first. One without an answer is missing. */
export async function readListings(
  isins: readonly string[],
  searchSymbols: (isin: string) => Promise<string[]>,
  symbolsOfIsins: SymbolsOfIsins,
): Promise<Record<string, string[]>> {
  // Only ISINs that the register answered for are searched further; the others are missing from
  // the result.
  const registered = await symbolsOfIsins(isins);
  const listings = await runPool([...registered], SEARCHES_AT_ONCE, async ([isin, symbols]) => {
    // A failed search leaves the ISIN out altogether, so that a partial list can't be mistaken for
    // the full one.
    const found = await searchSymbols(isin).catch(() => null);
    if (!found) return [];
    // A set keeps the first place of a duplicate: A, B from the search and B, C from the register
    // give A, B, C.
    const listing: [string, string[]] = [isin, [...new Set([...found, ...symbols])]];
    return [listing];
  });
  return Object.fromEntries(listings.flat());
}

async function searchText(query: string, { reader, api }: SearchSources): Promise<SearchResult[]> {
  const answer = await reader.fetchPublicJson(`${api}/v1/finance/search`, {
    q: query,
    quotesCount: String(MAX_ROWS),
    newsCount: "0",
  });
  if (answer === null) throw withoutAnswer();
  const rows = listOf(fieldsOf(answer).quotes).map(fieldsOf);
  return rows.filter((row) => !isUnknownSymbol(row)).flatMap(toRow);
}

/** Those of the symbols that exist, in their order. */
async function findSymbols(symbols: string[], { reader }: SearchSources): Promise<SearchResult[]> {
  const rows = await reader.fetchQuoteRows(symbols);
  if (!rows) throw withoutAnswer();
  // Goes by the symbols and not by the rows, which keeps the caller's order of preference.
  return symbols.flatMap((symbol) => (rows[symbol] ? toRow(rows[symbol]) : []));
}

/** Not to be taken for "nothing found". */
function withoutAnswer(): HttpError {
  return new HttpError(502, "La recherche est restée sans réponse. Réessayez dans un instant.");
}

/**
 * Gives a list of one or none, so that `flatMap` drops rows without a symbol. Names are taken in
 * either spelling, long before short, and the ticker stands in when there is none.
 */
function toRow(fields: Fields): SearchResult[] {
  const ticker = textOf(fields.symbol);
  if (!ticker) return []; // a company without a listing
  return [
    {
      ticker,
      nom:
        [fields.longname, fields.longName, fields.shortname, fields.shortName]
          .map(textOf)
          .find(Boolean) ?? ticker,
      exchange: textOf(fields.exchange),
      type: textOf(fields.quoteType),
      industry: textOf(fields.industry),
    },
  ];
}

/** Shares that are known by a bare number: China with six digits, Hong Kong and Japan with four. */
function asianSymbols(digits: string): string[] {
  // "600519" gives 600519.SS and 600519.SZ, "700" gives 0700.HK, and "7203" gives both 7203.HK and
  // 7203.T. Five digits are tried in Hong Kong only.
  if (digits.length === 6) return [`${digits}.SS`, `${digits}.SZ`];
  const hongKong = `${digits.padStart(4, "0")}.HK`;
  return digits.length === 4 ? [hongKong, `${digits}.T`] : [hongKong];
}
