/*
 * Gathers what the comparison needs from the favourites, the market data and the journal. The held
 * positions and the favourites that aren't held give the tickers, the tickers give the figures,
 * and the figures go into both the sources of the rows and the context of the columns. Each result
 * is memoized, because the filtering, the sorting and the memoized rows further on depend on
 * objects that stay the same while nothing has changed.
 */
import { useMemo } from "react";
import { useStore } from "zustand";
import { entriesOf } from "../../../core/journal/engine";
import { useFundamentals } from "../../../core/market/fundamentals";
import { useJournal } from "../../../core/portfolio/journal";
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
  /** Tickers whose figures nobody could read just now. */
  unread: readonly string[];
}

/** Everything that the table compares. The page keeps it, so that coming back to the tab costs nothing. */
export function useCompareData(positions: readonly ValuedPosition[]): CompareData {
  // The sources come first, since the context takes its figures from them: filters and cells then
  // never work with two different sets.
  const { sources, unread } = useCompareSources(positions);
  return { sources, context: useCompareContext(sources), unread };
}

function useCompareSources(positions: readonly ValuedPosition[]) {
  // Selects this one field, so other changes in the store don't cause a new render.
  const pepites = useStore(analysisStore, (state) => state.pepites);
  const followed = useMemo(() => {
    // Turned into positions without a quote, so that the rows can treat them like held ones.
    const nonHeldFavorites = favoritesNotInPortfolio(pepites, positions).map((favorite) => {
      const { ticker, nom, secteur } = favorite;
      const type = instrumentTypeOf({ ticker, secteur });
      return syntheticPositionWithoutQuote({ ticker, nom, secteur, type });
    });
    // Both favourites lists are made in one step from the same inputs, so they can't disagree for
    // a render.
    return { positions, nonHeldFavorites, favorites: favoriteTickerSet(pepites, positions) };
  }, [positions, pepites]);
  // Kept between renders, so that useFundamentals gets the same array while the positions and
  // favourites are the same. A security held in two accounts appears twice.
  const tickers = useMemo(
    () => [...positions, ...followed.nonHeldFavorites].map(({ ticker }) => ticker),
    [positions, followed],
  );
  const { data: fundamentals, failed: unread } = useFundamentals(tickers);
  // When figures arrive, only this outer object is new; the lists within keep their identity.
  const sources = useMemo(
    (): CompareSources => ({ ...followed, fundamentals }),
    [followed, fundamentals],
  );
  return { sources, unread };
}

/** The journal is read once for all rows, and not again when the columns change. */
function useCompareContext({ fundamentals }: CompareSources): CompareContext {
  const journal = useJournal();
  const growth = useMemo(() => dividendGrowth(entriesOf(journal)), [journal]);
  // A new context redraws the rows, so it changes only with the figures or the journal.
  return useMemo(() => ({ fundamentals, dividendGrowth: growth }), [fundamentals, growth]);
}
