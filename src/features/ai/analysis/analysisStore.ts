/*
 * Runs the stock, sector and thematic analyses and gives the screens one store to read results,
 * progress and errors from. A run checks the key, gathers news if it can, asks the provider,
 * cleans the answer and hands it to the document store that owns it. Subscriptions at the end copy
 * each document's data back into this store, so results are changed through the documents and not
 * here. Runs don't reject on failure: they set the shared `error` and give an outcome, or 0 for a
 * thematic search. `init` has to load the documents before stored results show up.
 */
import { useMemo } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { messageOf } from "../../../core/format/messageOf";
import { ownValue } from "../../../core/format/ownValue";
import { fetchQuotes } from "../../../core/market/marketData";
import { guardDemoWrite } from "../../../core/portfolio/demo/demoGuards";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { Position } from "../../../core/portfolio/records";
import { assetClassOf } from "../../../core/reference/sectors";
import { type SecurityTickers, tickersOf } from "../../../core/reference/securities";
import { resolveExpertSettings } from "../../../core/settings/expert";
import { changeTogether } from "../../../core/storage/changeTogether";
import { replacingDocument } from "../../../core/storage/keepers";
import { isRecord } from "../../../core/storage/storedValues";
import { i18n } from "../../../i18n/i18n";
import {
  type AnalyzedSecurity,
  buildSectorContext,
  fetchStockNews,
  requestSectorAnalysis,
  requestStockAnalysis,
  requestThematicSearch,
} from "../client";
import { getAiRequestConfig, missingKeyMessage } from "../config";
import { translateAiError } from "../errors";
import type { NewsArticle } from "../news";
import { asText, readSectorAnalysis, readStockAnalysis, safeNews } from "./answers";
import {
  ANALYSIS_DOCUMENTS,
  pepiteList,
  sectorAnalyses,
  stockAnalyses,
  themeHistory,
} from "./documents";
import { type FavoriteActions, favoriteActions } from "./favoriteActions";
import { methodologyStore } from "./methodologyStore";
import type { AnalysisMap, Pepite, SectorAnalysis, StockAnalysis } from "./records";
import { keepNewestProviders, latestAnalysisOf } from "./stored";
import { filterThematicGems, type SuggestedInstrument } from "./thematicFinds";

/**
 * `compte` and the tickers make the storage key, while `type` and `secteur` settle the asset class
 * that is sent with the request.
 */
export type StockToAnalyze = AnalyzedSecurity &
  SecurityTickers &
  Pick<Position, "compte" | "type"> & { secteur?: string | undefined };

/** The error text that the user sees, or null when the run succeeded. */
export interface RunOutcome {
  error: string | null;
  /** The answer is there, but couldn't be written: another run would be paid for in vain. */
  isUnsaved?: boolean;
}

/**
 * Tells a failed write from a failed request: `fail` looks for this class to set `isUnsaved`.
 */
class UnsavedAnswer extends Error {}

/**
 * Wrap only the write in this. A request error that passed through here would be reported as an
 * answer that is there but unsaved.
 */
async function keepingAnswer(writing: Promise<void>): Promise<void> {
  try {
    await writing;
  } catch (failure) {
    throw new UnsavedAnswer(i18n.t("analysisStore.unsaved", { message: messageOf(failure) }));
  }
}

interface AnalysisState {
  /**
   * This map, the next one, the pepites and the theme history are copies of the documents. A value
   * set here directly isn't stored, and the next change of its document replaces it.
   */
  analysesParSecteur: AnalysisMap<SectorAnalysis>;
  analysesParTicker: AnalysisMap<StockAnalysis>;
  pepites: Pepite[];
  thematicHistory: string[];
  /** A sector run is under way. */
  loading: boolean;
  loadingSecteur: string | null;
  loadingTheme: string | null;
  /**
   * Holds the storage key, such as "PEA-AI.PA", and not the bare ticker, so the same share in two
   * accounts can be told apart.
   */
  loadingTicker: string | null;
  /**
   * Shared by all runs: a run clears it when it starts, so it shows the latest trouble only.
   */
  error: string | null;
}

interface AnalysisActions extends FavoriteActions {
  init: () => Promise<void>;
  runAnalyseStock: (
    position: StockToAnalyze,
    key: string,
    cachedNews?: NewsArticle[],
  ) => Promise<RunOutcome>;
  runAnalyseSecteur: (
    sectorId: string,
    positions: AnalyzedSecurity[],
    key: string,
  ) => Promise<RunOutcome>;
  /** Gives the number of new finds. */
  runThematicSearch: (theme: string, key: string) => Promise<number>;
  deleteStockAnalysis: (stockKey: string, providerId: string) => Promise<void>;
  deleteSectorAnalysis: (sectorId: string, providerId: string) => Promise<void>;
  /** Writes a sector's analyses once more, as after a failed save. */
  saveAnalyse: (sectorId: string) => Promise<void>;
  clearAnalyses: () => Promise<void>;
}

/** Where the analyses of a line are kept: under its ticker, or the one that it had before. */
export function stockAnalysisKey(
  line: SecurityTickers & Pick<Position, "compte">,
  analyses: AnalysisMap<StockAnalysis>,
): string {
  // For a line in PEA, each ticker that `tickersOf` gives becomes a key such as "PEA-AI.PA". The
  // first key that already holds analyses wins, so a renamed security keeps its old ones; when
  // none does, the current ticker is used.
  const keys = tickersOf(line).map((ticker) => `${line.compte}-${ticker}`);
  return keys.find((key) => Object.hasOwn(analyses, key)) ?? `${line.compte}-${line.ticker}`;
}

/**
 * Set by `init` when at least one document hasn't been loaded.
 */
const UNREACHABLE =
  "Le backend KVN n'est pas accessible. Tes analyses et favoris restent intacts sur disque — redémarre l'application.";

/**
 * How many providers are kept for one stock or sector. It is read at each filing, so a lowered
 * setting trims an entry only when its next answer comes in.
 */
function analysisDepth(): number {
  const { expertSettings } = portfolioStore.getState().settings;
  return resolveExpertSettings(expertSettings).historySettings.analysisDepth;
}

/**
 * Gives a new map and leaves the old one as it was. A second answer from the same provider
 * replaces its first; one from another provider is added, and beyond the depth the oldest goes.
 * With a depth of 2, a third provider pushes out the one with the earliest date.
 */
function fileUnderProvider<Analysis extends { provider: string; date: string }>(
  map: AnalysisMap<Analysis>,
  key: string,
  analysis: Analysis,
): AnalysisMap<Analysis> {
  const byProvider = { ...ownValue(map, key), [analysis.provider]: analysis };
  return { ...map, [key]: keepNewestProviders(byProvider, analysisDepth()) };
}

/**
 * Gives null when this provider has nothing there, so that callers can tell "no change" from a new
 * map. The key itself goes with its last provider, so no empty entry is left behind.
 */
function withoutProvider<Analysis>(
  map: AnalysisMap<Analysis>,
  key: string,
  providerId: string,
): AnalysisMap<Analysis> | null {
  const { [providerId]: removed, ...others } = ownValue(map, key) ?? {};
  if (!removed) return null;
  const { [key]: _, ...rest } = map;
  return Object.keys(others).length > 0 ? { ...rest, [key]: others } : rest;
}

/** An analysis without news is better than none. */
async function optionalNews(fetchNews: () => Promise<NewsArticle[]>): Promise<NewsArticle[]> {
  try {
    // The `await` must stay inside the `try`: returning the bare promise would let its rejection
    // escape to the run and end it.
    return safeNews(await fetchNews());
  } catch (error) {
    console.warn("[analysisStore] Actualités indisponibles", error);
    return [];
  }
}

/** Every AI result, the runs that make them, and the favourites of the whole application. */
export const analysisStore = createStore<AnalysisState & AnalysisActions>()((set) => {
  // Every failed run ends here. An error without a message gets the fallback, then the text is
  // translated, logged and put in the store. Nothing is thrown again, so callers must look at the
  // outcome.
  function fail(tag: string, failure: unknown, fallback: string): RunOutcome {
    const message = messageOf(failure, "") || fallback;
    const error = translateAiError(message);
    console.error(`[${tag}]`, error);
    set({ error });
    // Spreading `false` adds nothing, so `isUnsaved` is absent, not false, after an ordinary
    // failure.
    return { error, ...(failure instanceof UnsavedAnswer && { isUnsaved: true }) };
  }

  // Gives the refusal text, or null to go on. Runs call it before they set a loading mark or ask
  // for anything, so there is nothing to clean up after a refusal.
  function refuseWithoutKey(key: string): string | null {
    if (key) return null;
    const error = missingKeyMessage();
    set({ error });
    return error;
  }

  return {
    analysesParSecteur: {},
    analysesParTicker: {},
    pepites: [],
    thematicHistory: [],
    loading: false,
    loadingSecteur: null,
    loadingTheme: null,
    loadingTicker: null,
    error: null,

    init: async () => {
      for (const document of ANALYSIS_DOCUMENTS) await document.getState().init();
      // One document that failed to load is enough to stop here, and the methodology isn't loaded
      // then.
      if (ANALYSIS_DOCUMENTS.some((document) => !document.getState().hydrated)) {
        set({ error: UNREACHABLE });
        return;
      }
      await methodologyStore.getState().init();
    },

    runAnalyseStock: async (position, key, cachedNews = []) => {
      const refusal = refuseWithoutKey(key);
      if (refusal) return { error: refusal };
      const { ticker, nom, cours, devise, type, secteur } = position;
      // Settled once, before the waiting starts, so the loading mark and the filed answer share
      // one key.
      const stockKey = stockAnalysisKey(position, stockAnalyses.getState().map);
      set({ loadingTicker: stockKey, error: null });
      try {
        // News handed in by the caller saves a fetch; an empty list counts as none.
        const news =
          cachedNews.length > 0
            ? cachedNews
            : await optionalNews(() => fetchStockNews(ticker, nom));
        const { success, analyse, error } = await requestStockAnalysis({
          ticker,
          nom,
          cours,
          devise,
          news,
          model: getAiRequestConfig().model,
          assetClass: assetClassOf({ type, secteur }),
          secteur,
        });
        // A provider can refuse in a normal response. Throwing sends that case down the same path
        // as a network failure.
        if (!success || !analyse) throw new Error(error || "Échec analyse de l'action");
        // `news` comes first so that news inside the answer, when there is any, takes precedence
        // over what was fetched.
        const analysis = { news, ...readStockAnalysis(analyse, ticker) };
        // The change is a function of the map at the time of writing, not of the map read before
        // the request, so an answer filed in the meantime isn't lost.
        await keepingAnswer(
          stockAnalyses.getState().keep((map) => fileUnderProvider(map, stockKey, analysis)),
        );
        return { error: null };
      } catch (failure) {
        return fail("runAnalyseStock", failure, "Erreur analyse action");
      } finally {
        // Runs after success and failure alike; otherwise a failed run would look as if it were
        // still going.
        set({ loadingTicker: null });
      }
    },

    runAnalyseSecteur: async (sectorId, positions, key) => {
      const refusal = refuseWithoutKey(key);
      if (refusal) return { error: refusal };
      set({ loading: true, loadingSecteur: sectorId, error: null });
      try {
        // Building the context is part of the optional step, so a failure there leaves an empty
        // list and the run goes on.
        const news = await optionalNews(
          async () => (await buildSectorContext(sectorId)).articles ?? [],
        );
        const { success, analyse, error } = await requestSectorAnalysis({
          secteur: sectorId,
          positions,
          news,
          model: getAiRequestConfig().model,
        });
        if (!success || !analyse) throw new Error(error || "Échec analyse");
        // As with stocks, sources that came with the answer replace the fetched ones.
        const analysis = { source_news: news, ...readSectorAnalysis(analyse, sectorId) };
        await keepingAnswer(
          sectorAnalyses.getState().keep((map) => fileUnderProvider(map, sectorId, analysis)),
        );
        return { error: null };
      } catch (failure) {
        return fail("runAnalyseSecteur", failure, "Erreur analyse");
      } finally {
        set({ loading: false, loadingSecteur: null });
      }
    },

    // Gives 0 for a refusal, for a failure and for a search without new finds; `error` in the
    // store tells them apart.
    runThematicSearch: async (typedTheme, key) => {
      if (refuseWithoutKey(key)) return 0;
      const theme = typedTheme.trim();
      // Counted after trimming: " ab " has two characters left and is turned down before any
      // request.
      if (theme.length < 3) {
        set({ error: i18n.t("analysisStore.themeTooShort") });
        return 0;
      }
      set({ loadingTheme: theme, error: null });
      try {
        const news = await optionalNews(
          async () => (await buildSectorContext("thematic", theme)).articles ?? [],
        );
        const answer = await requestThematicSearch({
          theme,
          news,
          model: getAiRequestConfig().model,
          customMethodology: methodologyStore.getState().getThematicCustom() || undefined,
        });
        // `pepites` has to be a list, since `keepFinds` filters it; an empty list is a valid
        // answer with no finds.
        if (!answer.success || !Array.isArray(answer.pepites)) {
          throw new Error(answer.error || "Échec recherche thématique");
        }
        const found = await keepFinds(theme, answer.pepites, {
          date: answer.date ?? new Date().toISOString(),
          news: answer.source_news ? safeNews(answer.source_news) : news,
        });
        // Comes after the finds are kept, so a failed search doesn't enter the history.
        await themeHistory.getState().remember(theme);
        return found;
      } catch (failure) {
        fail("runThematicSearch", failure, "Erreur recherche thématique");
        return 0;
      } finally {
        set({ loadingTheme: null });
      }
    },

    deleteStockAnalysis: async (stockKey, providerId) => {
      if (guardDemoWrite()) return;
      await stockAnalyses.getState().update((map) => withoutProvider(map, stockKey, providerId));
    },
    deleteSectorAnalysis: async (sectorId, providerId) => {
      if (guardDemoWrite()) return;
      await sectorAnalyses.getState().update((map) => withoutProvider(map, sectorId, providerId));
    },

    // The copy has the same content, but a map that isn't null makes `update` go ahead with a
    // change. A sector without analyses gives null.
    saveAnalyse: (sectorId) =>
      sectorAnalyses.getState().update((map) => (ownValue(map, sectorId) ? { ...map } : null)),

    ...favoriteActions,

    clearAnalyses: async () => {
      if (guardDemoWrite()) return;
      // Favourites live in the pepites document and go with it. The theme history isn't in this
      // list and stays.
      await changeTogether([
        replacingDocument("analyses", null),
        replacingDocument("stock_analyses", null),
        replacingDocument("pepites", null),
        // Retired documents: nobody reads them, but they may still hold answers.
        replacingDocument("comparisons", []),
        replacingDocument("chart_analyses", {}),
        replacingDocument("arbitrages", []),
      ]);
    },
  };
});

/**
 * Turns raw suggestions into stored instruments and gives the number added. Duplicates are looked
 * for twice: in `filterThematicGems` before the quotes come in, and again against the list at the
 * time of writing.
 */
async function keepFinds(
  theme: string,
  suggestions: unknown[],
  origin: { date: string; news: NewsArticle[] },
): Promise<number> {
  // Entries that aren't records are dropped, and a missing or oddly shaped field becomes text, so
  // the filter can compare tickers without checking them.
  const readable = suggestions.filter(isRecord).map(
    (suggestion): SuggestedInstrument => ({
      ...suggestion,
      ticker: asText(suggestion.ticker),
      nom: asText(suggestion.nom),
      cours_estime: asText(suggestion.cours_estime),
      raison: asText(suggestion.raison),
      potentiel: asText(suggestion.potentiel),
    }),
  );
  const known = pepiteList.getState().pepites;
  const { kept, droppedNonQuotable, dedupedTickers } = await filterThematicGems(
    readable,
    known,
    fetchQuotes,
  );
  if (droppedNonQuotable.length + dedupedTickers.length > 0) {
    console.info("[runThematique] écartées :", droppedNonQuotable, "doublons :", dedupedTickers);
  }
  // Set inside the change, which may run only once storage can be written. Read it after the write
  // has been awaited, or it may still be 0.
  let added = 0;
  const writing = pepiteList.getState().keep((pepites) => {
    // The list may have grown during the wait for quotes, so `known` from above can't be relied on
    // here.
    const tickers = new Set(pepites.map(({ ticker }) => ticker));
    // Field order matters: the empty texts are defaults that a suggestion overrides, while date,
    // origin, theme and news come last and override whatever the model sent under those names.
    const finds = kept
      .filter(({ ticker }) => !tickers.has(ticker))
      .map(
        (gem): Pepite => ({
          nom: "",
          cours_estime: "",
          raison: "",
          potentiel: "",
          ...gem,
          secteur: gem.secteur || "juniors_tech",
          date_detection: origin.date,
          origine: "thematique",
          theme,
          source_news: origin.news,
        }),
      );
    added = finds.length;
    return [...pepites, ...finds];
  });
  await keepingAnswer(writing);
  return added;
}

// One store to read from, whichever document a result lies in.
sectorAnalyses.subscribe(({ map }) => analysisStore.setState({ analysesParSecteur: map }));
// Each change hands over the whole map, so a deleted analysis disappears here as well.
stockAnalyses.subscribe(({ map }) => analysisStore.setState({ analysesParTicker: map }));
pepiteList.subscribe(({ pepites }) => analysisStore.setState({ pepites }));
themeHistory.subscribe(({ themes }) => analysisStore.setState({ thematicHistory: themes }));

/**
 * Gives the newest analysis of each sector, whichever provider made it. The result stays the same
 * object until the map changes, so components that depend on it don't recompute at every render.
 */
export function useLatestSectorAnalyses(): Record<string, SectorAnalysis> {
  const map = useStore(analysisStore, (state) => state.analysesParSecteur);
  return useMemo(() => {
    const latest = Object.keys(map).map((id) => [id, latestAnalysisOf(map, id)]);
    // A sector for which no latest analysis is found is left out, so callers don't meet an
    // undefined value under a listed key.
    return Object.fromEntries(latest.filter(([, analysis]) => analysis));
  }, [map]);
}
