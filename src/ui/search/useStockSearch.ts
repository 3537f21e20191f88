import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { messageOf } from "../../core/format/messageOf";
import { searchTickers } from "../../core/market/marketData";
import type { SearchResult, SearchRewrite } from "../../core/market/records";
import { sortPreferPea } from "../../core/market/searchRows";

const SHORTEST_QUERY = 2;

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

/** Searches once typing has rested; an answer to an older query never replaces a newer one. */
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
  const [query, setQuery] = useState(initialQuery);
  const [state, setState] = useState(CLOSED);
  const update = (change: Partial<StockSearchState>) =>
    setState((current) => ({ ...current, ...change }));

  // biome-ignore lint/correctness/useExhaustiveDependencies: metals are found and named in the interface's language
  useEffect(() => {
    if (!isSearchable(query)) {
      update({ rows: [], rewrites: [], searching: false, error: null });
      return;
    }
    let isLatest = true;
    update({ searching: true, error: null });
    const timer = setTimeout(async () => {
      const outcome = await searchTickers(query).then(
        ({ results, rewrites }) => ({
          rows: sortPreferPea(results, preferPEA),
          rewrites,
          highlighted: 0,
          open: true,
        }),
        (failure: unknown) => ({
          rows: [],
          rewrites: [],
          error: messageOf(failure, t("discovery.stockSearch.searchError")),
        }),
      );
      if (isLatest) update({ ...outcome, searching: false });
    }, debounceMs);
    return () => {
      isLatest = false;
      clearTimeout(timer);
    };
  }, [query, debounceMs, preferPEA, i18n.language]);

  const reset = () => {
    setQuery("");
    update({ rows: [], open: false });
  };
  return { query, setQuery, ...state, update, reset };
}
