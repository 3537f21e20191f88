import { exchangeFromTickerSuffix } from "./exchanges";

export type PeaEligibility = boolean | "unsure";

interface PeaCandidate {
  /** Its suffix tells the exchange where that isn't given. */
  ticker?: string | null | undefined;
  /** An exchange group, or nothing when the exchange isn't recognised. */
  bourse?: string | null | undefined;
  devise?: string | null | undefined;
  type?: string | null | undefined;
}

const PEA_INELIGIBLE_EXCHANGES = ["NASDAQ", "NYSE", "TSX", "TSXV", "ASX", "HKEX", "LSE"];
const PEA_ELIGIBLE_EXCHANGES = ["EURONEXT"];
const PEA_CURRENCIES = ["EUR", "NOK"];
/** Of countries of the European Economic Area, whose companies a PEA may hold. */
const UNSURE_CURRENCIES = ["SEK", "DKK", "PLN", "CZK", "HUF", "RON"];

/** Whether a PEA or a PEA-PME may hold the security. */
export function peaEligibility({
  ticker,
  bourse: knownExchange,
  devise,
  type,
}: PeaCandidate): PeaEligibility {
  // Importers make tickers of names, and a European one may be typed bare: no dot tells nothing.
  const bourse =
    knownExchange || (ticker?.includes(".") ? exchangeFromTickerSuffix(ticker) : undefined);
  if (bourse && PEA_INELIGIBLE_EXCHANGES.includes(bourse)) return false;
  if (devise && UNSURE_CURRENCIES.includes(devise)) return "unsure";
  if (devise && !PEA_CURRENCIES.includes(devise)) return false;
  if (type === "ETF" || (bourse && PEA_ELIGIBLE_EXCHANGES.includes(bourse))) return true;
  return "unsure";
}
