import type { Settings } from "../settings/records";
import type { ChangeableDocument } from "../storage/changeTogether";
import type { PortfolioState, StoreAccess } from "./state";

/**
 * What every action of the portfolio store is built on, those for accounts and the
 * demonstration included. An action that waits for something takes the state again
 * afterwards: lines may have been added or edited meanwhile.
 */
export interface PortfolioActionContext extends StoreAccess {
  /** Waits for a running load; raises when the portfolio document couldn't be loaded. */
  whenLoaded: () => Promise<void>;
  /** Waits for the end of the start-up load, whatever its outcome. */
  whenStarted: () => Promise<void>;
  /**
   * Changes the portfolio document: the update gets the state as it is once earlier changes
   * are written. Memory follows when the write succeeded; else this raises.
   */
  savePortfolio: (
    update: (state: PortfolioState) => Partial<PortfolioState> | null,
  ) => Promise<void>;
  /** For a part of a larger change: see `changeTogether`. */
  portfolio: ChangeableDocument<PortfolioState>;
  saveSettings: (update: (stored: Settings) => Settings) => Promise<void>;
  /** Keeps the quotes in use for the next start. */
  saveQuotes: () => Promise<void>;
  /** Values the portfolio at cost until quotes are asked again. */
  clearQuotes: () => Promise<void>;
}
