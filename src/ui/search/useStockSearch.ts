/*
 * Holds the state of a ticker search and runs the request behind it. A change of query starts a
 * timer, the timer starts the request, and the answer is merged into one state object that the
 * caller can also change through update. Cleaning up the effect cancels the timer and marks a
 * running request as outdated.
 */
import { useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { messageOf } from "../../core/format/messageOf";
import { searchTickers } from "../../core/market/marketData";
import type { SearchResult, SearchRewrite } from "../../core/market/records";
import { sortPreferPea } from "../../core/market/searchRows";

const SHORTEST_QUERY = 2;

/**
 * Spaces around the query don't count: " a " is too short.
 */
export function isSearchable(query: string): boolean {
  return query.trim().length >= SHORTEST_QUERY;
}

interface StockSearchState {
  rows: SearchResult[];
  rewrites: SearchRewrite[];
  searching: boolean;
  error: string | null;
  open: boolean;
  highlighted: number;
}

const CLOSED: StockSearchState = {
  rows: [],
  rewrites: [],
  searching: false,
  error: null,
  open: false,
  highlighted: 0,
};

/**
 * Searches once typing has rested; an answer to an older query never replaces a newer one. A name
 * that wasn't typed loses its last words until something is found: brokers add words of their own.
 */
export function useStockSearch({
  initialQuery,
  debounceMs,
  preferPEA,
}: {
  initialQuery: string;
  debounceMs: number;
  preferPEA: boolean;
}) {
  const { t, i18n } = useTranslation();
  const [query, changeQuery] = useState(initialQuery);
  // A ref, so the delayed callback reads the current value and a change doesn't restart the
  // search.
  const isTyped = useRef(false);
  const [state, setState] = useState(CLOSED);
  const update = (change: Partial<StockSearchState>) =>
    setState((current) => ({ ...current, ...change }));

  // biome-ignore lint/correctness/useExhaustiveDependencies: metals are found and named in the interface's language
  useEffect(() => {
    if (!isSearchable(query)) {
      update({ rows: [], rewrites: [], searching: false, error: null });
      return;
    }
    // Belongs to this run of the effect alone. Clearing the timer can't stop a request already
    // sent, so its answer is checked against this flag.
    let isLatest = true;
    update({ searching: true, error: null });
    const timer = setTimeout(async () => {
      const outcome = await searchTickers(query).then(
        ({ results, rewrites }) => ({
          rows: sortPreferPea(results, preferPEA),
          rewrites,
          highlighted: 0,
          open: isTyped.current || results.length > 0,
        }),
        (failure: unknown) => ({
          rows: [],
          rewrites: [],
          error: messageOf(failure, t("discovery.stockSearch.searchError")),
        }),
      );
      if (!isLatest) return;
      // A failure carries no open flag, so the panel stays as it was.
      update({ ...outcome, searching: false });
      // "Apple Inc Reg" becomes "Apple Inc", then "Apple"; a single word becomes empty, which ends
      // the retries. Each shorter query runs the effect again.
      const shorter = query.trim().replace(/\s*\S+$/, "");
      // Only a successful outcome has "open", so a failed request isn't retried with fewer words.
      const foundNothing = "open" in outcome && outcome.rows.length === 0;
      if (foundNothing && !isTyped.current && shorter) changeQuery(shorter);
    }, debounceMs);
    return () => {
      isLatest = false;
      clearTimeout(timer);
    };
  }, [query, debounceMs, preferPEA, i18n.language]);

  const setQuery = (typed: string) => {
    isTyped.current = true;
    changeQuery(typed);
  };
  // The emptied query makes the effect clear rewrites and error; rows and panel go at once.
  const reset = () => {
    setQuery("");
    update({ rows: [], open: false });
  };
  return { query, setQuery, ...state, update, reset };
}
