import type { Holdings } from "../core/portfolio/facts";
import { emptyPortfolio } from "../core/portfolio/state";

/** Accounts that hold nothing, but for what a case is about. */
export function holdings(parts: Partial<Holdings>): Holdings {
  return { ...emptyPortfolio(), fxRates: null, journal: [], ...parts };
}
