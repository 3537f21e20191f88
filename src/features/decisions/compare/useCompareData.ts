import { useMemo } from "react";
import { useStore } from "zustand";
import { transactionStore } from "../../../core/journal/transactionStore";
import { useFundamentals } from "../../../core/market/fundamentals";
import { syntheticPositionWithoutQuote } from "../../../core/valuation/researchPositions";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { analysisStore } from "../../ai/analysis/analysisStore";
import { favoritesNotInPortfolio, favoriteTickerSet } from "../../ai/analysis/favorites";
import { dividendGrowth } from "../../income/dividendGrowth";
import { instrumentTypeOf } from "../research";
import type { CompareContext } from "./columns";
import type { CompareSources } from "./rows";

export interface CompareData {
  sources: CompareSources;
  context: CompareContext;
}

/** Everything that the table compares. The page keeps it, so that coming back to the tab costs nothing. */
export function useCompareData(positions: readonly ValuedPosition[]): CompareData {
  const sources = useCompareSources(positions);
  return { sources, context: useCompareContext(sources) };
}

function useCompareSources(positions: readonly ValuedPosition[]): CompareSources {
  const pepites = useStore(analysisStore, (state) => state.pepites);
  const followed = useMemo(() => {
    const nonHeldFavorites = favoritesNotInPortfolio(pepites, positions).map((favorite) => {
      const { ticker, nom, secteur } = favorite;
      const type = instrumentTypeOf({ ticker, secteur });
      return syntheticPositionWithoutQuote({ ticker, nom, secteur, type });
    });
    return { positions, nonHeldFavorites, favorites: favoriteTickerSet(pepites, positions) };
  }, [positions, pepites]);
  const tickers = useMemo(
    () => [...positions, ...followed.nonHeldFavorites].map(({ ticker }) => ticker),
    [positions, followed],
  );
  const { data: fundamentals } = useFundamentals(tickers);
  return useMemo(() => ({ ...followed, fundamentals }), [followed, fundamentals]);
}

/** The journal is read once for all rows, and not again when the columns change. */
function useCompareContext({ fundamentals }: CompareSources): CompareContext {
  const journal = useStore(transactionStore, (state) => state.transactions);
  const growth = useMemo(() => dividendGrowth(journal.values()), [journal]);
  return useMemo(() => ({ fundamentals, dividendGrowth: growth }), [fundamentals, growth]);
}
