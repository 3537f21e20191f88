import { i18n } from "../../i18n/i18n";
import { ALL_TITULAIRES } from "../accounts/records";
import { discardKeptAside } from "../demo/keptAside";
import { transactionStore } from "../journal/transactionStore";
import { FX_SNAPSHOT } from "../reference/currencies";
import { keeperOf } from "../storage/keepers";
import type { DataKey } from "../storage/keys";
import { storage } from "../storage/storage";
import type { PortfolioActionContext } from "./actionContext";
import { emptyPortfolio } from "./state";

export interface ResetAction {
  /** Empties portfolio, quotes and journal; with `toutEffacer` also assets, loans and reconciliation. */
  resetPortfolio: (options?: { toutEffacer?: boolean }) => Promise<void>;
}

const DOCUMENTS_BESIDE_THE_PORTFOLIO: DataKey[] = ["wealth_items", "liabilities", "reconciliation"];

async function emptyDocument(key: DataKey): Promise<void> {
  const keeper = keeperOf(key);
  if (keeper) await keeper.clearAll();
  else await storage.clear(key);
}

export function createResetAction(context: PortfolioActionContext): ResetAction {
  const { get, set, whenLoaded, savePortfolio, clearStoredQuotes } = context;
  return {
    resetPortfolio: async ({ toutEffacer } = {}) => {
      await whenLoaded();
      if (get().isDemoMode) throw new Error(i18n.t("parametres.data.danger.resetBlockedDemo"));
      set({
        ...emptyPortfolio(),
        activeTitulaireId: ALL_TITULAIRES,
        quotes: {},
        fxRates: { ...FX_SNAPSHOT },
        lastUpdate: null,
        error: null,
      });
      await savePortfolio();
      await clearStoredQuotes();
      await discardKeptAside();
      await transactionStore.getState().clearAll();
      if (toutEffacer !== true) return;
      for (const key of DOCUMENTS_BESIDE_THE_PORTFOLIO) await emptyDocument(key);
    },
  };
}
