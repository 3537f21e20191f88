import type { PortfolioState } from "./state";

/**
 * What every action of the portfolio store is built on, those for accounts and the
 * demonstration included. An action that waits for something takes the state again
 * afterwards: lines may have been added or edited meanwhile.
 */
export interface PortfolioActionContext {
  get: () => PortfolioState;
  set: (patch: Partial<PortfolioState>) => void;
  /** Waits for a running load; raises when the portfolio document couldn't be loaded. */
  whenLoaded: () => Promise<void>;
  /** Waits for the end of the start-up load, whatever its outcome. */
  whenStarted: () => Promise<void>;
  /** Writes the document from the state of the moment; raises when the write fails. */
  savePortfolio: () => Promise<void>;
  saveSettings: () => Promise<void>;
  /** Keeps the quotes in use for the next start. */
  saveQuotes: () => Promise<void>;
  clearStoredQuotes: () => Promise<void>;
}
