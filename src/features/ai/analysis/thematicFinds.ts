/*
 * Sifts the instruments that a model suggests. Each becomes a pair of ticker and currency, doubles
 * are set aside, and the rest are checked with a single call for quotes.
 */
import { ownValue } from "../../../core/format/ownValue";
import type { QuotesAnswer } from "../../../core/market/records";
import { tickerCurrencyFromSuffix } from "../../../core/reference/exchanges";
import { findSecurity, type SecurityName } from "../../../core/reference/securities";
import type { Pepite } from "./records";

export type SuggestedInstrument = Partial<Pepite> & { ticker: string };

/** Its price is a text, such as "58,20 EUR". A ticker without suffix is an American one to a model. */
export function securityOfFind({ ticker, cours_estime = "" }: SuggestedInstrument): SecurityName {
  // The sign "€" decides first, then the first word of three capitals: "58,20 EUR" gives EUR.
  // Without either, the ticker's suffix decides.
  const currency = cours_estime.includes("€") ? "EUR" : /\b[A-Z]{3}\b/.exec(cours_estime)?.[0];
  return { ticker, devise: currency ?? tickerCurrencyFromSuffix(ticker) };
}

interface Filtered {
  kept: SuggestedInstrument[];
  droppedNonQuotable: string[];
  dedupedTickers: string[];
}

/** Suggestions of a model without doubles and without instruments that no market quotes. */
export async function filterThematicGems(
  suggestions: readonly SuggestedInstrument[],
  known: readonly Pepite[],
  fetchQuotes: (tickers: string[]) => Promise<Pick<QuotesAnswer, "quotes">>,
): Promise<Filtered> {
  const knownSecurities = known.map(securityOfFind);
  const taken: SecurityName[] = [];
  const candidates: SuggestedInstrument[] = [];
  const dedupedTickers: string[] = [];
  for (const suggestion of suggestions) {
    const security = securityOfFind(suggestion);
    // Doubles are sought among these suggestions only; one that matches a known find is kept.
    // Blank tickers are reported with the doubles.
    if (!suggestion.ticker.trim() || findSecurity(taken, security)) {
      dedupedTickers.push(suggestion.ticker);
      continue;
    }
    taken.push(security);
    // Takes over the spelling of the known find, so that both carry the same ticker.
    const ticker = findSecurity(knownSecurities, security)?.ticker ?? suggestion.ticker;
    candidates.push({ ...suggestion, ticker });
  }

  if (candidates.length === 0) return { kept: [], droppedNonQuotable: [], dedupedTickers };
  // A failed call becomes null, and isQuoted then lets every candidate through: an outage drops
  // nothing. With an answer, a price that is missing or zero does.
  const answer = await fetchQuotes(candidates.map(({ ticker }) => ticker)).catch(() => null);
  const isQuoted = ({ ticker }: SuggestedInstrument) =>
    !answer || (ownValue(answer.quotes, ticker)?.prix ?? 0) > 0;
  return {
    kept: candidates.filter(isQuoted),
    droppedNonQuotable: candidates.filter((gem) => !isQuoted(gem)).map(({ ticker }) => ticker),
    dedupedTickers,
  };
}
