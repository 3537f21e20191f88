import { createStore } from "zustand/vanilla";
import { isRecord } from "../../core/storage/storedValues";

export interface NewsArticle {
  titre: string;
  url: string;
  extrait: string;
  source: string;
  date: string;
}

export interface NewsContext {
  articles?: NewsArticle[];
  /** Provenance to the number of articles taken from it. */
  sources_stats?: Record<string, number>;
}

interface NewsSourceStats {
  countsByProvenance: Record<string, number>;
  fetchEvents: number;
  lastFetchAt: string | null;
  recordFetch: (counts: unknown) => void;
}

/** Where the gathered news came from since the application was opened. */
export const newsSourceStatsStore = createStore<NewsSourceStats>()((set) => ({
  countsByProvenance: {},
  fetchEvents: 0,
  lastFetchAt: null,
  recordFetch: (counts) => {
    if (!isRecord(counts)) return;
    const kept = Object.entries(counts).filter(
      (entry): entry is [string, number] => typeof entry[1] === "number" && entry[1] > 0,
    );
    if (kept.length === 0) return;
    set(({ countsByProvenance, fetchEvents }) => {
      const sums = { ...countsByProvenance };
      for (const [name, count] of kept) sums[name] = (sums[name] ?? 0) + count;
      return {
        countsByProvenance: sums,
        fetchEvents: fetchEvents + 1,
        lastFetchAt: new Date().toISOString(),
      };
    });
  },
}));

const NEWS_CATEGORIES = {
  "yahoo-search": /^yahoo-search$/,
  "google-news": /^google-news/,
  "bing-news": /^bing-news$/,
  hackernews: /^hackernews$/,
  reddit: /^reddit($|-r-)/,
  "html-source": /^html-/,
} as const;

export type NewsCategory = keyof typeof NEWS_CATEGORIES;

export function summarizeNewsSources(countsByProvenance: Record<string, number>) {
  const entries = Object.entries(countsByProvenance);
  const sum = (counted: typeof entries) => counted.reduce((total, [, count]) => total + count, 0);
  const byCategory = Object.fromEntries(
    Object.entries(NEWS_CATEGORIES).map(([category, pattern]) => [
      category,
      sum(entries.filter(([name]) => pattern.test(name))),
    ]),
  ) as Record<NewsCategory, number>;
  return { byCategory, total: sum(entries) };
}
