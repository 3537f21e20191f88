/*
 * Starts the stored portfolio, settings and quotes, and gives the store its functions to wait for
 * them and save them. A start reads the portfolio first, then settings and quotes side by side,
 * and last asks for new quotes if those at hand are too old. Callers share one running start
 * through startUp, which is emptied when a document wasn't loaded. When the portfolio changes mode
 * after its first read, the quotes are swapped to match.
 */
import type { Settings } from "../../settings/records";
import { createDocumentLife } from "../../storage/documentLife";
import { storage } from "../../storage/storage";
import { documentsUnreachable } from "../accounts/refusals";
import { demoQuotes } from "../demo/demoSet";
import type { QuoteActions } from "../securities/quoteActions";
import type { SectorActions } from "../securities/sectorActions";
import type { PortfolioState, StoreAccess } from "../state";
import { areQuotesFresh, quotesAtStart } from "./quotesCache";
import { createQuotesDocument } from "./quotesDocument";
import { readPortfolio, storedPortfolio } from "./readDocument";
import { createSettingsDocument } from "./settingsDocument";

/**
 * A start also calls two actions of the store, discoverTickerSectors and refreshQuotes, which the
 * plain state lacks.
 */
interface StartAccess extends StoreAccess {
  get: () => PortfolioState & QuoteActions & SectorActions;
}

/** The portfolio's own document, and the order in which a start reads it with its two neighbours. */
export function createDocumentsLife({ get, set }: StartAccess) {
  let startUp: Promise<void> | null = null;
  // Set when the portfolio is read and looked at by start() after all the documents are loaded.
  let isMissingSectors = false;

  const portfolio = createDocumentLife<PortfolioState>({
    key: "portfolio",
    name: "portfolioStore",
    preserved: "les données enregistrées",
    unreadable: documentsUnreachable,
    readAgain: init,
    // isRepaired is passed on as rewrite, so that a portfolio changed by its migrations can be
    // told from one read as it was.
    read: (stored) => {
      const found = readPortfolio(stored);
      isMissingSectors = found.isMissingSectors;
      return { data: found.document, rewrite: found.isRepaired };
    },
    write: storedPortfolio,
    memory: {
      current: get,
      take: (change) => {
        // Has to be read before set(), which overwrites both. While hydrated is still false this
        // is the first read, and start() sees to the quotes itself.
        const { hydrated, isDemoMode: wasDemo } = get();
        set({ ...change, hydrated: true });
        // Another window began or ended the demonstration: the quotes aren't part of its document.
        const isOtherMode = hydrated && get().isDemoMode !== wasDemo;
        if (isOtherMode && !change.quotes) void takeQuotesOfMode(get().isDemoMode);
      },
      wasRead: () => get().hydrated,
    },
  });

  const settings = createSettingsDocument({ get, set }, init);
  const quotes = createQuotesDocument({ get, set }, init);

  async function takeQuotesOfMode(isDemoMode: boolean): Promise<void> {
    const stored = isDemoMode ? null : await storage.load("history").catch(() => null);
    // The mode may have changed again while the storage was answering; these quotes would then
    // belong to the wrong portfolio.
    if (get().isDemoMode !== isDemoMode) return;
    set(isDemoMode ? demoQuotes() : quotesAtStart(stored));
    if (!isDemoMode) refreshStaleQuotes();
  }

  /** A start that couldn't read everything is made again by the next to call. */
  function init(): Promise<void> {
    // Calls made during a start, or after a complete one, get the same promise.
    startUp ??= start().then((isComplete) => {
      if (!isComplete) startUp = null;
    });
    return startUp;
  }

  async function start(): Promise<boolean> {
    // Where the portfolio can't be read, its neighbours are left alone.
    for (const documents of [[portfolio], [settings, quotes]]) {
      await Promise.all(documents.map((document) => document.init()));
      if (documents.every((document) => document.isLoaded())) continue;
      set({ error: documentsUnreachable().message });
      return false;
    }
    // Takes back only the message that a failed start leaves; an error from elsewhere stays.
    if (get().error === documentsUnreachable().message) set({ error: null });
    if (isMissingSectors) {
      void get().discoverTickerSectors(get().positions.map(({ ticker }) => ticker));
    }
    refreshStaleQuotes();
    return true;
  }

  async function whenLoaded(): Promise<void> {
    // A loaded portfolio is enough here, without waiting for settings and quotes. init() also
    // resolves after an incomplete start, hence the second wait.
    if (!portfolio.isLoaded()) await init();
    await portfolio.whenLoaded();
  }

  function refreshStaleQuotes(): void {
    const { settings: chosen, lastUpdate, isRefreshDue } = get();
    // Only a missing setting becomes 15. A stored 0 stays 0, for which areQuotesFresh never finds
    // quotes fresh.
    const freshMinutes = chosen.quotesCacheFreshMinutes ?? 15;
    const isWanted =
      chosen.autoUpdateAuLancement && !areQuotesFresh(lastUpdate, freshMinutes, new Date());
    // A refresh that is due goes ahead even if the quotes are recent or the automatic update is
    // switched off.
    if (!isWanted && !isRefreshDue) return;
    whenDrawn(() => void get().refreshQuotes(undefined, { background: true }));
  }

  return {
    init,
    whenLoaded,
    whenStarted: init,
    savePortfolio: portfolio.change,
    portfolio: portfolio.document,
    saveSettings: (update: (stored: Settings) => Settings) =>
      settings.change((state) => ({ settings: update(state.settings) })),
    saveQuotes: quotes.save,
    clearQuotes: quotes.clear,
  };
}

/** A start's first figures would wait for the requests; a browser without idle times asks at once. */
function whenDrawn(run: () => void): void {
  // The typeof test is needed because naming an undeclared global would throw. With the timeout, a
  // busy page delays the run by about a second instead of indefinitely.
  if (typeof requestIdleCallback === "undefined") run();
  else requestIdleCallback(run, { timeout: 1_000 });
}
