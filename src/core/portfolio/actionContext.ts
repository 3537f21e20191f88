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
  /** Makes a change and writes the document. When the write fails the change is taken back and this raises. */
  changePortfolio: (patch: Partial<PortfolioState>) => Promise<void>;
  /** Writes a document that was replaced as a whole, which stays in memory when the write fails; that raises too. */
  savePortfolio: () => Promise<void>;
  saveSettings: () => Promise<void>;
  /** Keeps the quotes in use for the next start. */
  saveQuotes: () => Promise<void>;
  clearStoredQuotes: () => Promise<void>;
}
