/*
 * Fetches the news of an instrument and works out how many articles an analysis hasn't seen. The
 * hook loads on mount, again when ticker or name changes, and whenever `refresh` is called. Its
 * articles and fetch time then go into `newSourcesSince`, which leaves the comparison to
 * `countNewerNews`.
 */
import { useCallback, useEffect, useState } from "react";
import { useLatestRun } from "../../../ui/useLatestRun";
import { fetchStockNews } from "../../ai/client";
import { countNewerNews } from "../../ai/fallback";
import type { NewsArticle } from "../../ai/news";

export interface InstrumentNews {
  articles: readonly NewsArticle[];
  loading: boolean;
  /** When the articles came. */
  fetchedAt: string | undefined;
  refresh: () => void;
}

/** What was published lately on an instrument. */
export function useInstrumentNews(ticker: string, nom: string): InstrumentNews {
  const [articles, setArticles] = useState<readonly NewsArticle[]>([]);
  const [fetchedAt, setFetchedAt] = useState<string>();
  const [loading, setLoading] = useState(true);
  const startRun = useLatestRun();
  const refresh = useCallback(() => {
    // Runs can overlap, so each one checks that it is still the latest before touching the state.
    // An outdated answer changes nothing, not even `loading`, which the newer run will end. A
    // failure keeps the articles and fetch time of before.
    const isLatest = startRun();
    setLoading(true);
    fetchStockNews(ticker, nom).then(
      (found) => {
        if (!isLatest()) return;
        setArticles(found);
        setFetchedAt(new Date().toISOString());
        setLoading(false);
      },
      (error) => {
        console.warn("[refreshNews] échec", error);
        if (isLatest()) setLoading(false);
      },
    );
  }, [ticker, nom, startRun]);
  useEffect(refresh, [refresh]);
  return { articles, loading, fetchedAt, refresh };
}

const HOUR_MS = 3_600_000;

function isAnalysisFresh(date: string, now = Date.now()): boolean {
  // A date ahead of the clock gives a negative difference and is fresh; an unreadable one gives
  // NaN and isn't.
  return now - Date.parse(date) < HOUR_MS;
}

interface DatedAnalysis {
  date: string;
}

/** How many articles an analysis couldn't know yet; one of the last hour knows all that matters. */
export function newSourcesSince(
  analysis: DatedAnalysis | undefined,
  analysed: readonly NewsArticle[] | undefined,
  { articles, fetchedAt }: Pick<InstrumentNews, "articles" | "fetchedAt">,
  isStrict = false,
): number {
  if (!analysis || isAnalysisFresh(analysis.date)) return 0;
  return countNewerNews(articles, analysed ?? [], analysis.date, fetchedAt, isStrict);
}
