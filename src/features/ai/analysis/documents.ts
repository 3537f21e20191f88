/*
 * Defines how the sector analyses, stock analyses, found instruments and themes are read from
 * storage, changed and written back. Data that can't be understood is set aside on reading and
 * joined again on writing, except in the theme history, which drops it. Sector and stock analyses
 * share one factory and differ in key and migration. `update` is for edits by the user, and `keep`
 * for paid answers that must survive a failed write in memory.
 */
import { createDocumentStore } from "../../../core/storage/documentStore";
import type { DataKey } from "../../../core/storage/keys";
import { hasFields, readRecords, withoutWrongFields } from "../../../core/storage/storedRecords";
import type { AnalysisMap, Pepite, SectorAnalysis, StockAnalysis } from "./records";
import {
  migrateSectorAnalyses,
  migrateStockAnalyses,
  type UnreadableAnalysis,
  withUnreadable,
} from "./stored";

/*
 * The four documents of the analyses. Each has the shared life of a document: a change waits
 * for the load, and nothing is written over what couldn't be read.
 */

const MAX_THEMES = 10;

interface MapActions<Analysis> {
  /**
   * The change may give null to say that there is nothing to do.
   */
  update: (change: (map: AnalysisMap<Analysis>) => AnalysisMap<Analysis> | null) => Promise<void>;
  /** Takes in an answer, which stays in memory when it can't be written. */
  keep: (change: (map: AnalysisMap<Analysis>) => AnalysisMap<Analysis>) => Promise<void>;
}

interface AnalysisMapData<Analysis> {
  map: AnalysisMap<Analysis>;
  /**
   * Travels with the map from load to save. Without it, the first save would erase the entries
   * that couldn't be read.
   */
  unreadable: readonly UnreadableAnalysis[];
}

function createAnalysisMap<Analysis>(
  key: DataKey,
  migrate: (stored: unknown) => AnalysisMapData<Analysis>,
) {
  return createDocumentStore<AnalysisMapData<Analysis>, MapActions<Analysis>>({
    key,
    name: "analysisStore",
    empty: () => ({ map: {}, unreadable: [] }),
    read: (stored) => ({ data: migrate(stored) }),
    // Puts unreadable entries back in their place: a stock with a good gemini and a bad groq
    // analysis is written with both.
    write: ({ map, unreadable }) => withUnreadable(map, unreadable),
    actions: ({ change, keep }) => ({
      update: (update) =>
        change(({ map }) => {
          // Callers see and return the map alone, so an edit can't touch the unreadable entries. A
          // null is passed on as it is.
          const next = update(map);
          return next && { map: next };
        }),
      keep: (update) => keep(({ map }) => ({ map: update(map) })),
    }),
  });
}

export const sectorAnalyses = createAnalysisMap<SectorAnalysis>("analyses", migrateSectorAnalyses);

export const stockAnalyses = createAnalysisMap<StockAnalysis>(
  "stock_analyses",
  migrateStockAnalyses,
);

interface PepiteActions {
  update: (change: (pepites: Pepite[]) => Pepite[]) => Promise<void>;
  /** Takes in what a search has found, which stays in memory when it can't be written. */
  keep: (change: (pepites: Pepite[]) => Pepite[]) => Promise<void>;
}

/**
 * The least that an instrument needs. A stored record that fails this is set aside as unreadable
 * and isn't shown.
 */
const isPepite = hasFields<Pepite>({ ticker: "text", nom: "text" });

/**
 * Checked after `isPepite` has let the record through, so one bad optional field doesn't cost the
 * whole instrument.
 */
const knownFields = withoutWrongFields<Pepite>({
  secteur: "text",
  cours_estime: "text",
  raison: "text",
  potentiel: "text",
  date_detection: "text",
  theme: "text",
  source_news: Array.isArray,
});

/**
 * Spread before the stored fields, so each text is empty only where the record has no usable one.
 */
const NO_TEXTS = { secteur: "", cours_estime: "", raison: "", potentiel: "", date_detection: "" };

/** Screens search and compare these texts. */
const usablePepite = (stored: Pepite): Pepite => ({ ...NO_TEXTS, ...knownFields(stored) });

/** Instruments that were found or marked, favourites included. */
export const pepiteList = createDocumentStore<
  { pepites: Pepite[]; unreadable: readonly unknown[] },
  PepiteActions
>({
  key: "pepites",
  name: "analysisStore",
  empty: () => ({ pepites: [], unreadable: [] }),
  read: (stored) => {
    const { records: pepites, unreadable } = readRecords(stored, isPepite, "analysisStore");
    return { data: { pepites: pepites.map(usablePepite), unreadable } };
  },
  // Unreadable records go to the end of the list, behind the ones in use, instead of being lost at
  // the next save.
  write: ({ pepites, unreadable }) => [...pepites, ...unreadable],
  actions: ({ change, keep }) => ({
    update: (update) => change(({ pepites }) => ({ pepites: update(pepites) })),
    keep: (update) => keep(({ pepites }) => ({ pepites: update(pepites) })),
  }),
});

interface ThemeActions {
  remember: (theme: string) => Promise<void>;
}

export const themeHistory = createDocumentStore<{ themes: string[] }, ThemeActions>({
  key: "thematic_history",
  name: "analysisStore",
  empty: () => ({ themes: [] }),
  // Anything but a list starts an empty history, and entries that aren't text are dropped for good
  // at the next write.
  read: (stored) => ({
    data: {
      themes: Array.isArray(stored) ? stored.filter((theme) => typeof theme === "string") : [],
    },
  }),
  write: ({ themes }) => themes,
  actions: ({ change }) => ({
    remember: (theme) =>
      change(({ themes }) => {
        // Compared without regard to case: "Robots" after ["robots", "eau"] gives ["Robots",
        // "eau"], the new spelling in front.
        const others = themes.filter((known) => known.toLowerCase() !== theme.toLowerCase());
        // An eleventh theme pushes out the one that was searched for longest ago.
        return { themes: [theme, ...others].slice(0, MAX_THEMES) };
      }),
  }),
});

/**
 * `analysisStore.init` loads these one after the other and checks that each is hydrated, so a new
 * document has to be listed here to be loaded with them.
 */
export const ANALYSIS_DOCUMENTS = [sectorAnalyses, pepiteList, stockAnalyses, themeHistory];
