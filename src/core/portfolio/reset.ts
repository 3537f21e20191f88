/*
 * Empties the portfolio and the documents that the register marks for it, in one joint change. The
 * portfolio goes through `changing`, which also resets quotes, rates and the selected holder; the
 * other documents are replaced by null.
 */
import { i18n } from "../../i18n/i18n";
import { ALL_TITULAIRES } from "../accounts/records";
import { FX_SNAPSHOT } from "../reference/currencies";
import { changeTogether, changing } from "../storage/changeTogether";
import { replacingDocument } from "../storage/keepers";
import { DOCUMENTS, VAULT_DATA_KEYS } from "../storage/register";
import type { PortfolioActionContext } from "./actionContext";
import { emptyPortfolio } from "./state";

export interface ResetAction {
  /** Empties portfolio, quotes and journal; with `toutEffacer` also assets, loans and reconciliation. */
  resetPortfolio: (options?: { toutEffacer?: boolean }) => Promise<void>;
}

export function createResetAction(context: PortfolioActionContext): ResetAction {
  const { get, whenLoaded, portfolio } = context;
  return {
    resetPortfolio: async ({ toutEffacer } = {}) => {
      await whenLoaded();
      // Checked only after loading, as the demo flag is part of the stored document.
      if (get().isDemoMode) throw new Error(i18n.t("parametres.data.danger.resetBlockedDemo"));
      const emptied = VAULT_DATA_KEYS.filter((key) => {
        // A document marked "portfolio" is emptied in either case, one with another mark only with
        // `toutEffacer`, and one without a mark stays.
        const { reset } = DOCUMENTS[key];
        return key !== "portfolio" && (reset === "portfolio" || (toutEffacer && reset));
      });
      await changeTogether([
        ...emptied.map((key) => replacingDocument(key, null)),
        changing(portfolio, () => ({
          ...emptyPortfolio(),
          activeTitulaireId: ALL_TITULAIRES,
          quotes: {},
          fxRates: { ...FX_SNAPSHOT },
          lastUpdate: null,
          error: null,
        })),
      ]);
    },
  };
}
