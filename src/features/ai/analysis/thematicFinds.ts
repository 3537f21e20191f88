import { normalizeTicker } from "../../../core/format/text";
import type { QuotesAnswer } from "../../../core/market/records";
import type { Pepite } from "./records";

export type SuggestedInstrument = Partial<Pepite> & { ticker: string };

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
  const spellings = new Map<string, string>();
  for (const { ticker } of known) {
    const key = normalizeTicker(ticker);
    if (!spellings.has(key)) spellings.set(key, ticker);
  }
  const taken = new Map<string, SuggestedInstrument>();
  const dedupedTickers: string[] = [];
  for (const suggestion of suggestions) {
    const key = normalizeTicker(suggestion.ticker);
    if (!key || taken.has(key)) dedupedTickers.push(suggestion.ticker);
    else taken.set(key, { ...suggestion, ticker: spellings.get(key) ?? suggestion.ticker });
  }

  const candidates = [...taken.values()];
  if (candidates.length === 0) return { kept: [], droppedNonQuotable: [], dedupedTickers };
  const answer = await fetchQuotes(candidates.map(({ ticker }) => ticker)).catch(() => null);
  const isQuoted = ({ ticker }: SuggestedInstrument) =>
    !answer || (answer.quotes[ticker]?.prix ?? 0) > 0;
  return {
    kept: candidates.filter(isQuoted),
    droppedNonQuotable: candidates.filter((gem) => !isQuoted(gem)).map(({ ticker }) => ticker),
    dedupedTickers,
  };
}
