import type { FxRates, Quote, QuotesAnswer } from "../../market/records";
import { FX_SNAPSHOT, withAnsweredRates } from "../../reference/currencies";
import { hasFields } from "../../storage/storedRecords";
import { isRecord } from "../../storage/storedValues";
import type { QuotesCache } from "../state";

const MINUTE_MS = 60_000;

/** Before any quote was fetched. */
function withoutQuotes(): QuotesCache {
  return { quotes: {}, fxRates: { ...FX_SNAPSHOT }, lastUpdate: null };
}

const isQuote = hasFields<Quote>({ ticker: "text", prix: "amount", devise: "text" });
/** Each rate is looked at when it is needed. */
const isRates = hasFields<FxRates>({});

/** The stored quotes as a restore leaves them: those at hand may be of other securities. */
export function withRefreshDue(stored: unknown): Record<string, unknown> {
  return { ...(isRecord(stored) ? stored : {}), isRefreshDue: true };
}

/** Whether an answer of the market is worth keeping: quotes, or the rates alone. */
export function hasAnswer({ lastUpdate, fxRates }: QuotesCache): boolean {
  return lastUpdate !== null || (fxRates !== null && fxRates.timestamp !== FX_SNAPSHOT.timestamp);
}

export function quotesAtStart(stored: unknown): QuotesCache {
  const isRefreshDue = isRecord(stored) && stored.isRefreshDue === true;
  return { ...knownQuotes(stored), isRefreshDue };
}

function knownQuotes(stored: unknown): QuotesCache {
  if (!isRecord(stored) || !isRecord(stored.quotes)) return withoutQuotes();
  const { quotes, fxRates, lastUpdate } = stored;
  const known = Object.entries(quotes).filter(
    (entry): entry is [string, Quote] =>
      // Stored quotes of the day of the built-in rates were made of what was paid.
      isQuote(entry[1]) && entry[1].timestamp !== FX_SNAPSHOT.timestamp,
  );
  if (known.length === 0) {
    // Who holds no securities may have accounts and loans in other currencies all the same.
    return {
      ...withoutQuotes(),
      ...(isRates(fxRates) && { fxRates: withAnsweredRates(null, fxRates) }),
    };
  }
  return {
    quotes: Object.fromEntries(known),
    fxRates: isRates(fxRates) ? fxRates : null,
    lastUpdate: typeof lastUpdate === "string" ? lastUpdate : null,
  };
}

/** The quotes in use overlaid by an answer: what it lacks, or has no price for, keeps its last one. */
export function withAnswer(inUse: QuotesCache, answer: QuotesAnswer): QuotesCache {
  const priced = Object.entries(answer.quotes).filter(([, quote]) => quote.prix > 0);
  return {
    quotes: { ...inUse.quotes, ...Object.fromEntries(priced) },
    fxRates: withAnsweredRates(inUse.fxRates, answer.fxRates),
    lastUpdate: answer.timestamp,
    isRefreshDue: false,
  };
}

export function areQuotesFresh(
  lastUpdate: string | null,
  freshMinutes: number,
  now: Date,
): boolean {
  const ageMinutes = lastUpdate ? (now.getTime() - Date.parse(lastUpdate)) / MINUTE_MS : Number.NaN;
  // Quotes from the future: the clock was set back, and nobody knows how old they are.
  const isFresh = freshMinutes > 0 && ageMinutes >= 0 && ageMinutes < freshMinutes;
  if (isFresh) {
    console.info(
      `[init] cache cours frais (${Math.round(ageMinutes)} min < ${freshMinutes} min) — skip auto-refresh`,
    );
  }
  return isFresh;
}
