import { messageOf } from "../../format/messageOf";
import { derivePositionsFromJournal } from "../../journal/engine";
import { transactionStore } from "../../journal/transactionStore";
import { getFundamentalsCached } from "../../market/fundamentals";
import { fetchFxRates, fetchQuotes } from "../../market/marketData";
import { withAnsweredRates } from "../../reference/currencies";
import { storage } from "../../storage/storage";
import type { PortfolioActionContext } from "../actionContext";
import { withAnswer } from "../documents/quotesCache";
import { readEntries } from "../holdings/readJournal";
import type { ListedIsinActions } from "./listedIsins";
import type { SectorActions } from "./sectorActions";

export interface QuoteActions {
  /**
   * Asks the quotes of the held tickers, or of those of them that are listed. Anything but a
   * list counts as none, so that a button can call it. Never raises: see `error`.
   */
  refreshQuotes: (tickers?: unknown, options?: { background?: boolean }) => Promise<void>;
  clearQuotesCache: () => Promise<void>;
}

/** Quotes of lines that were just added or changed. Never raises: the change itself has succeeded. */
type FetchQuotesOf = (tickers: readonly string[], action: string) => Promise<void>;

export function createFetchQuotesOf({
  get,
  set,
  saveQuotes,
}: PortfolioActionContext): FetchQuotesOf {
  return async (tickers, action) => {
    if (get().isDemoMode || tickers.length === 0) return;
    try {
      const answer = await fetchQuotes(tickers);
      if (get().isDemoMode) return;
      set(withAnswer(get(), answer));
      await saveQuotes();
    } catch (error) {
      console.warn(`[${action}] cours non récupéré :`, error);
    }
    // The caller may have more to write, also when the vault has locked meanwhile.
    await storage.whenWritable();
  };
}

export function createQuoteActions(
  context: PortfolioActionContext,
  { discoverTickerSectors, findIsins }: SectorActions & ListedIsinActions,
): QuoteActions {
  const { get, set, whenLoaded, saveQuotes, clearQuotes } = context;

  /** Tickers that can have a quote: stored lines, then open holdings of the journal. */
  function heldTickers(): string[] {
    const quoted = get().positions.filter((line) => line.valorisationManuelle !== true);
    const holdings = derivePositionsFromJournal(readEntries(transactionStore.getState(), get()));
    return [...new Set([...quoted, ...holdings].map((held) => held.ticker))];
  }

  async function refreshFxRates(): Promise<void> {
    try {
      const fxRates = await fetchFxRates();
      if (get().isDemoMode) return;
      set({ fxRates: withAnsweredRates(get().fxRates, fxRates) });
      await saveQuotes();
    } catch (error) {
      console.warn("[refreshQuotes] taux de change seuls, aucun ticker :", error);
    }
  }

  /** The screens that come next need them; without them the refresh still succeeds. */
  async function prewarmFundamentals(tickers: string[]): Promise<void> {
    await getFundamentalsCached(tickers).catch((error) => {
      console.warn("[refreshQuotes] préchauffage des fondamentaux :", error);
    });
  }

  async function refresh(tickers: string[], isBackground: boolean): Promise<void> {
    const done = { loading: false, backgroundRefreshing: false };
    set({ [isBackground ? "backgroundRefreshing" : "loading"]: true, error: null });
    try {
      const [answer] = await Promise.all([
        fetchQuotes(tickers),
        isBackground || prewarmFundamentals(tickers),
        discoverTickerSectors(tickers),
      ]);
      if (get().isDemoMode) {
        set(done);
        return;
      }
      const quotesUnresolved = answer.unresolved?.length ?? 0;
      set({ ...withAnswer(get(), answer), ...done, quotesUnresolved });
      await saveQuotes();
    } catch (error) {
      console.error("[refreshQuotes]", error);
      const message = messageOf(error, "Erreur récupération cours");
      set(get().isDemoMode ? done : { ...done, error: message });
    }
  }

  return {
    refreshQuotes: async (tickers, options) => {
      try {
        await whenLoaded();
      } catch (error) {
        set({ error: (error as Error).message });
        return;
      }
      // At launch the journal may still be loading, and most holdings are in it.
      await transactionStore.getState().init();
      if (get().isDemoMode) return;
      const held = heldTickers();
      const wanted =
        Array.isArray(tickers) && tickers.length > 0
          ? held.filter((ticker) => tickers.includes(ticker))
          : held;
      const finding = findIsins();
      if (wanted.length === 0) await refreshFxRates();
      else await refresh(wanted, options?.background === true);
      await finding;
    },

    clearQuotesCache: async () => {
      await whenLoaded();
      await clearQuotes();
    },
  };
}
