import type { ToldEntry } from "../core/journal/records";
import { byId, emptyJournal } from "../core/journal/storedJournal";
import { transactionStore } from "../core/journal/transactionStore";
import type { Holdings, Typed } from "../core/portfolio/facts";
import { readHoldings } from "../core/portfolio/holdings/readJournal";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { emptyPortfolio } from "../core/portfolio/state";

/** What accounts hold of which nothing is said, but for what a case is about. */
export function holdings({
  told = [],
  ...typed
}: Partial<Typed> & { told?: readonly ToldEntry[] }): Holdings {
  const portfolio = { ...emptyPortfolio(), fxRates: null, ...typed };
  return readHoldings({ ...emptyJournal(), transactions: byId(told) }, portfolio);
}

/** What the screens show at this moment. */
export const currentHoldings = (): Holdings =>
  readHoldings(transactionStore.getState(), portfolioStore.getState());
