import { documentsUnreachable } from "../accounts/refusals";
import { messageOf } from "../format/messageOf";
import { normalizeSettings } from "../settings/normalize";
import type { Settings } from "../settings/records";
import { settingsAtStart } from "../settings/startup";
import { markVersionLaunched } from "../settings/whatsNew";
import { createChangeWriter } from "../storage/changeWriter";
import type { DataKey } from "../storage/keys";
import { storage } from "../storage/storage";
import type { QuoteActions } from "./quoteActions";
import { areQuotesFresh, quotesAtStart } from "./quotesCache";
import { readPortfolio } from "./readDocument";
import type { PortfolioDocument } from "./records";
import type { SectorActions } from "./sectorActions";
import type { PortfolioState } from "./state";

interface StoreAccess {
  get: () => PortfolioState & QuoteActions & SectorActions;
  set: (patch: Partial<PortfolioState>) => void;
}

/** Loads and writes the three documents of the portfolio store: "portfolio", "settings" and "history". */
export function createDocumentsLife({ get, set }: StoreAccess) {
  let startUp: Promise<void> | null = null;
  let runningLoad: Promise<void> | null = null;
  let isQuotesCacheRead = false;
  const writeCounts = new Map<DataKey, number>();
  const writesOf = (key: DataKey) => writeCounts.get(key) ?? 0;
  // Another window's versions that couldn't be read yet: writing now would erase them.
  const unreadVersions = new Map<DataKey, () => Promise<void>>();

  /** One load at a time, in the order in which they were asked for. */
  function runLoad(load: () => Promise<void>): Promise<void> {
    const turn = runningLoad ? runningLoad.then(load, load) : load();
    runningLoad = turn;
    const forget = () => {
      if (runningLoad === turn) runningLoad = null;
    };
    turn.then(forget, forget);
    return turn;
  }

  function init(): Promise<void> {
    startUp ??= runLoad(loadAtStart);
    return startUp;
  }

  async function whenSettled(): Promise<void> {
    while (runningLoad) await runningLoad.catch(() => {});
  }

  /** The first to need the documents starts their load. */
  async function whenStarted(): Promise<void> {
    void init().catch(() => {});
    await whenSettled();
  }

  async function whenLoaded(): Promise<void> {
    await (get().hydrated ? whenSettled() : whenStarted());
    if (!get().hydrated) throw documentsUnreachable();
    await readUnreadVersions();
    if (unreadVersions.has("portfolio")) throw documentsUnreachable();
  }

  async function readUnreadVersions(): Promise<void> {
    await Promise.allSettled([...unreadVersions.values()].map(runLoad));
  }

  async function write(key: DataKey, value: unknown): Promise<void> {
    if (unreadVersions.has(key)) {
      void readUnreadVersions();
      throw documentsUnreachable();
    }
    writeCounts.set(key, writesOf(key) + 1);
    await storage.save(key, value);
  }

  function currentPortfolio(): PortfolioDocument {
    const state = get();
    return {
      positions: state.positions,
      liquidites: state.liquidites,
      apportsNets: state.apportsNets,
      accounts: state.accounts,
      titulaires: state.titulaires,
      customSectors: state.customSectors,
      tickerSectors: state.tickerSectors,
      marketSymbols: state.marketSymbols,
      isDemoMode: state.isDemoMode,
    };
  }

  const portfolioWriter = createChangeWriter({
    // The holder in view is never stored, but returns with the holders that a change took away.
    current: () => ({ document: currentPortfolio(), activeTitulaireId: get().activeTitulaireId }),
    write: async ({ document }) => {
      if (!get().hydrated) throw documentsUnreachable();
      await write("portfolio", document);
    },
    takeBack: ({ document, activeTitulaireId }) => set({ ...document, activeTitulaireId }),
  });

  function changePortfolio(patch: Partial<PortfolioState>): Promise<void> {
    return portfolioWriter.change(() => set(patch));
  }

  async function savePortfolio(): Promise<void> {
    portfolioWriter.forgetChanges();
    await portfolioWriter.save();
  }

  async function saveSettings(): Promise<void> {
    await write("settings", get().settings);
  }

  async function saveQuotes(): Promise<void> {
    // An unread cache may hold the last known price of a security that is no longer quoted.
    if (!isQuotesCacheRead) return;
    // The vault may have locked during the request, which isn't a failure of the request.
    await storage.whenWritable();
    const { quotes, fxRates, lastUpdate } = get();
    await write("history", { quotes, fxRates, lastUpdate });
  }

  async function clearStoredQuotes(): Promise<void> {
    isQuotesCacheRead = true;
    await write("history", { quotes: {}, fxRates: null, lastUpdate: null });
  }

  async function loadAtStart(): Promise<void> {
    try {
      const isReachable =
        (await loadPart("portfolio", "pour préserver les données enregistrées", startPortfolio)) &&
        (await loadPart("settings", "pour préserver les clés API", startSettings));
      if (!isReachable) return;
      startQuotes(await storage.load("history"));
    } catch (error) {
      set({ error: messageOf(error) });
      throw error;
    }
    refreshStaleQuotes();
  }

  /** False when the document can't be read: the load stops there and leaves it alone. */
  async function loadPart(
    key: DataKey,
    purpose: string,
    start: (stored: unknown) => Promise<void>,
  ): Promise<boolean> {
    let stored: unknown;
    try {
      stored = await storage.load(key);
    } catch (error) {
      console.error(
        `[portfolioStore.init] Chargement de « ${key} » échoué — abandon de l'init ${purpose}.`,
        error,
      );
      set({ error: documentsUnreachable().message });
      return false;
    }
    await start(stored);
    return true;
  }

  async function startPortfolio(stored: unknown): Promise<void> {
    const { document, isRepaired, isMissingSectors } = readPortfolio(stored);
    set({ ...document, hydrated: true });
    if (isRepaired) await savePortfolio();
    if (isMissingSectors) {
      void get().discoverTickerSectors(document.positions.map((line) => line.ticker));
    }
  }

  async function startSettings(stored: unknown): Promise<void> {
    const { settings, rewrite } = settingsAtStart(stored);
    markVersionLaunched(stored !== null);
    if (rewrite) await write("settings", settings);
    putSettingsInPlace(settings);
  }

  function putSettingsInPlace(settings: Settings): void {
    set({ settings, _settingsLoaded: true });
  }

  function startQuotes(stored: unknown): void {
    isQuotesCacheRead = true;
    set(quotesAtStart(stored, get().positions));
  }

  function refreshStaleQuotes(): void {
    const { settings, lastUpdate } = get();
    if (!settings.autoUpdateAuLancement) return;
    const freshMinutes = settings.quotesCacheFreshMinutes ?? 15;
    if (areQuotesFresh(lastUpdate, freshMinutes, new Date())) return;
    whenDrawn(() => void get().refreshQuotes(undefined, { background: true }));
  }

  /**
   * Another window wrote the document: its version is taken over before this window
   * writes again, so that neither loses what the other entered.
   */
  function followOtherWindows(
    key: DataKey,
    isLoaded: () => boolean,
    use: (stored: unknown) => void,
  ) {
    storage.onForeignChange(key, () => {
      if (!isLoaded()) return;
      const takeOver = async () => {
        const writesBefore = writesOf(key);
        const stored = await storage.load(key);
        unreadVersions.delete(key);
        if (stored !== null && writesOf(key) === writesBefore) use(stored);
      };
      runLoad(takeOver).catch((error) => {
        unreadVersions.set(key, takeOver);
        console.error(`[portfolioStore] « ${key} » d'une autre fenêtre illisible :`, error);
      });
    });
  }

  followOtherWindows(
    "portfolio",
    () => get().hydrated,
    (stored) => {
      portfolioWriter.forgetChanges();
      set(readPortfolio(stored).document);
    },
  );
  followOtherWindows(
    "settings",
    () => get()._settingsLoaded,
    (stored) => putSettingsInPlace(normalizeSettings(stored)),
  );
  followOtherWindows("history", () => isQuotesCacheRead, startQuotes);

  return {
    init,
    whenLoaded,
    whenStarted,
    changePortfolio,
    savePortfolio,
    saveSettings,
    saveQuotes,
    clearStoredQuotes,
  };
}

/** A start's first figures would wait for the requests; a browser without idle times asks at once. */
function whenDrawn(run: () => void): void {
  if (typeof requestIdleCallback === "undefined") run();
  else requestIdleCallback(run, { timeout: 1_000 });
}
