/*
 * Defines the stored documents behind the analyses: two maps, a list of instruments and a history
 * of themes. In each, `read` turns whatever was stored into typed data, and `write` takes off the
 * wrapping object so that the bare map or list is what gets stored. The actions give `change` a
 * function from the current data to the next, so an update builds on what the store holds and not
 * on a caller's older copy.
 */
import { isRecord } from "../../core/settings/storedValues";
import { createDocumentStore } from "../../core/storage/documentStore";
import type { AnalysisMap, Pepite, SectorAnalysis, StockAnalysis } from "./records";
import { migrateSectorAnalyses, migrateStockAnalyses } from "./stored";

/*
 * The four documents of the analyses. Each has the shared life of a document: a change waits
 * for the load, and nothing is written over what couldn't be read.
 */

const MAX_THEMES = 10;

/**
 * Besides the warning, the result serves as the `rewrite` flag of the two maps: it's true as soon
 * as one entry was dropped, and false for a count of 0.
 */
function warnDropped(kind: string, count: number): boolean {
  if (count > 0) console.warn(`[analysisStore.init] ${count} analyse(s) ${kind} illisible(s)`);
  return count > 0;
}

/**
 * The function may return null instead of a map; that null reaches the store's `change` as it is.
 */
interface MapActions<Analysis> {
  update: (change: (map: AnalysisMap<Analysis>) => AnalysisMap<Analysis> | null) => Promise<void>;
}

export const sectorAnalyses = createDocumentStore<
  { map: AnalysisMap<SectorAnalysis> },
  MapActions<SectorAnalysis>
>({
  key: "analyses",
  name: "analysisStore",
  whenWriteFails: "raise",
  // A function, so that each call gives a new object and no two states share one map.
  empty: () => ({ map: {} }),
  read: (stored) => {
    const { map, dropped } = migrateSectorAnalyses(stored);
    return { data: { map }, rewrite: warnDropped("sectorielle(s)", dropped) };
  },
  write: ({ map }) => map,
  actions: ({ change }) => ({
    update: (update) =>
      change(({ map }) => {
        // Only null skips the wrapping; an empty map is truthy and goes through as a real change,
        // which is how everything can be removed.
        const next = update(map);
        return next && { map: next };
      }),
  }),
});

export const stockAnalyses = createDocumentStore<
  { map: AnalysisMap<StockAnalysis> },
  MapActions<StockAnalysis>
>({
  key: "stock_analyses",
  name: "analysisStore",
  whenWriteFails: "raise",
  empty: () => ({ map: {} }),
  read: (stored) => {
    const { map, dropped } = migrateStockAnalyses(stored);
    return { data: { map }, rewrite: warnDropped("d'action", dropped) };
  },
  write: ({ map }) => map,
  actions: ({ change }) => ({
    update: (update) =>
      change(({ map }) => {
        const next = update(map);
        return next && { map: next };
      }),
  }),
});

interface PepiteActions {
  /**
   * Unlike the maps' `update`, this one has no null result: the function must return a full list.
   */
  update: (change: (pepites: Pepite[]) => Pepite[]) => Promise<void>;
}

/** Instruments that were found or marked, favourites included. */
export const pepiteList = createDocumentStore<{ pepites: Pepite[] }, PepiteActions>({
  key: "pepites",
  name: "analysisStore",
  whenWriteFails: "raise",
  empty: () => ({ pepites: [] }),
  // Anything but an array reads as an empty list, and entries that aren't records are left out
  // without a warning. The fields inside a record aren't checked here, so the cast is all that
  // vouches for them.
  read: (stored) => ({
    data: {
      pepites: Array.isArray(stored) ? (stored.filter(isRecord) as unknown as Pepite[]) : [],
    },
  }),
  write: ({ pepites }) => pepites,
  actions: ({ change }) => ({
    update: (update) => change(({ pepites }) => ({ pepites: update(pepites) })),
  }),
});

interface ThemeActions {
  remember: (theme: string) => Promise<void>;
}

export const themeHistory = createDocumentStore<{ themes: string[] }, ThemeActions>({
  key: "thematic_history",
  name: "analysisStore",
  whenWriteFails: "raise",
  empty: () => ({ themes: [] }),
  read: (stored) => ({
    data: {
      themes: Array.isArray(stored) ? stored.filter((theme) => typeof theme === "string") : [],
    },
  }),
  write: ({ themes }) => themes,
  actions: ({ change }) => ({
    remember: (theme) =>
      change(({ themes }) => {
        // Compares without regard to case, and the newest spelling wins: remembering "eau" in
        // ["Or", "Eau"] gives ["eau", "Or"]. The latest theme stands first, so the cut at
        // MAX_THEMES drops the one unused for longest.
        const others = themes.filter((known) => known.toLowerCase() !== theme.toLowerCase());
        return { themes: [theme, ...others].slice(0, MAX_THEMES) };
      }),
  }),
});

export const ANALYSIS_DOCUMENTS = [sectorAnalyses, pepiteList, stockAnalyses, themeHistory];
