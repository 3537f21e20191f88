import { documentsUnreachable } from "../accounts/refusals";
import { normalizeSettings } from "../settings/normalize";
import { settingsAtStart } from "../settings/startup";
import { markVersionLaunched } from "../settings/whatsNew";
import { changeTogether } from "../storage/changeTogether";
import { createDocumentLife } from "../storage/documentLife";
import { storage } from "../storage/storage";
import type { QuoteActions } from "./quoteActions";
import { areQuotesFresh, isFallback, quotesAtStart } from "./quotesCache";
import { readPortfolio } from "./readDocument";
import type { PortfolioDocument } from "./records";
import type { SectorActions } from "./sectorActions";
import type { PortfolioState, QuotesCache } from "./state";

interface StoreAccess {
  get: () => PortfolioState & QuoteActions & SectorActions;
  set: (patch: Partial<PortfolioState>) => void;
}

/** The three documents of the portfolio store, and the order in which a start reads them. */
export function createDocumentsLife({ get, set }: StoreAccess) {
  let startUp: Promise<void> | null = null;
  let isMissingSectors = false;
  let areQuotesRead = false;

  const portfolio = createDocumentLife<PortfolioState>({
    key: "portfolio",
    name: "portfolioStore",
    preserved: "les données enregistrées",
    unreadable: documentsUnreachable,
    read: (stored) => {
      const found = readPortfolio(stored);
      isMissingSectors = found.isMissingSectors;
      return { data: found.document, rewrite: found.isRepaired };
    },
    write: storedPortfolio,
    memory: {
      current: get,
      take: (change) => set({ ...change, hydrated: true }),
      wasRead: () => get().hydrated,
    },
  });

  const settings = createDocumentLife<Pick<PortfolioState, "settings">>({
    key: "settings",
    name: "portfolioStore",
    preserved: "les clés API",
    unreadable: documentsUnreachable,
    read: (stored) => {
      if (get()._settingsLoaded) return { data: { settings: normalizeSettings(stored) } };
      markVersionLaunched(stored !== null);
      const { settings: found, rewrite } = settingsAtStart(stored);
      return { data: { settings: found }, rewrite };
    },
    write: (data) => data.settings,
    memory: {
      current: get,
      take: (change) => set({ ...change, _settingsLoaded: true }),
      wasRead: () => get()._settingsLoaded,
    },
  });

  const quotes = createDocumentLife<QuotesCache>({
    key: "history",
    name: "portfolioStore",
    preserved: "les derniers cours connus",
    read: (stored) => ({ data: quotesAtStart(stored, get().positions) }),
    write: (cache) => (isFallback(cache) ? null : storedQuotes(cache)),
    memory: {
      current: get,
      take: (change) => {
        areQuotesRead = true;
        set(change);
      },
      wasRead: () => areQuotesRead,
    },
  });

  /** A start that couldn't read everything is made again by the next to call. */
  function init(): Promise<void> {
    startUp ??= start().then((isComplete) => {
      if (!isComplete) startUp = null;
    });
    return startUp;
  }

  async function start(): Promise<boolean> {
    // Lines without quotes are valued at cost, so the quotes come after them.
    for (const document of [portfolio, settings, quotes]) {
      await document.init();
      if (document.isLoaded()) continue;
      set({ error: documentsUnreachable().message });
      return false;
    }
    if (isMissingSectors) {
      void get().discoverTickerSectors(get().positions.map(({ ticker }) => ticker));
    }
    refreshStaleQuotes();
    return true;
  }

  async function whenLoaded(): Promise<void> {
    if (!portfolio.isLoaded()) await init();
    await portfolio.whenLoaded();
  }

  async function saveQuotes(): Promise<void> {
    // An unread cache may hold the last known price of a security that is no longer quoted.
    if (!quotes.isLoaded()) return;
    // The vault may have locked during the request, which isn't a failure of the request.
    await storage.whenWritable();
    await quotes.change(() => ({}));
  }

  const clearQuotes = () => changeTogether([quotes.replacing(null)]);

  function refreshStaleQuotes(): void {
    const { settings: chosen, lastUpdate } = get();
    if (!chosen.autoUpdateAuLancement) return;
    const freshMinutes = chosen.quotesCacheFreshMinutes ?? 15;
    if (areQuotesFresh(lastUpdate, freshMinutes, new Date())) return;
    whenDrawn(() => void get().refreshQuotes(undefined, { background: true }));
  }

  return {
    init,
    whenLoaded,
    whenStarted: init,
    changePortfolio: portfolio.change,
    changingPortfolio: portfolio.changing,
    saveSettings: () => settings.change(() => ({})),
    saveQuotes,
    clearQuotes,
  };
}

/** What of the store's state belongs to the stored document. */
function storedPortfolio(state: PortfolioState): PortfolioDocument {
  const { positions, liquidites, apportsNets, accounts, titulaires } = state;
  const { customSectors, tickerSectors, marketSymbols, isDemoMode } = state;
  return {
    ...{ positions, liquidites, apportsNets, accounts, titulaires },
    ...{ customSectors, tickerSectors, marketSymbols, isDemoMode },
  };
}

function storedQuotes({ quotes, fxRates, lastUpdate }: QuotesCache): QuotesCache {
  return { quotes, fxRates, lastUpdate };
}

/** A start's first figures would wait for the requests; a browser without idle times asks at once. */
function whenDrawn(run: () => void): void {
  if (typeof requestIdleCallback === "undefined") run();
  else requestIdleCallback(run, { timeout: 1_000 });
}
