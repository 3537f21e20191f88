import type { FxRates, Quote, QuotesAnswer } from "../market/records";
import { FX_SNAPSHOT } from "../reference/currencies";
import { hasFields } from "../settings/storedRecords";
import { isRecord } from "../settings/storedValues";
import { buildFallbackQuotes } from "../valuation/valuation";
import type { Position } from "./records";
import type { QuotesCache } from "./state";

const MINUTE_MS = 60_000;

/** What the portfolio is valued with before any quote was fetched: cost prices and built-in rates. */
export function fallbackQuotes(positions: readonly Position[]): QuotesCache {
  return {
    quotes: buildFallbackQuotes(positions),
    fxRates: { ...FX_SNAPSHOT },
    lastUpdate: positions.length > 0 ? (FX_SNAPSHOT.timestamp ?? null) : null,
  };
}

/** Nothing worth storing: the next start makes it anew. */
export function isFallback({ lastUpdate }: QuotesCache): boolean {
  return lastUpdate === null || lastUpdate === FX_SNAPSHOT.timestamp;
}

const isQuote = hasFields<Quote>({ ticker: "text", prix: "amount", devise: "text" });
/** Each rate is looked at when it is needed. */
const isRates = hasFields<FxRates>({});

/** The stored quotes as a restore leaves them: those at hand may be of other securities. */
export function withRefreshDue(stored: unknown): Record<string, unknown> {
  return { ...(isRecord(stored) ? stored : {}), isRefreshDue: true };
}

export function quotesAtStart(stored: unknown, positions: readonly Position[]): QuotesCache {
  const isRefreshDue = isRecord(stored) && stored.isRefreshDue === true;
  return { ...knownQuotes(stored, positions), isRefreshDue };
}

function knownQuotes(stored: unknown, positions: readonly Position[]): QuotesCache {
  if (!isRecord(stored) || !isRecord(stored.quotes) || Object.keys(stored.quotes).length === 0) {
    return fallbackQuotes(positions);
  }
  const { quotes, fxRates, lastUpdate } = stored;
  const known = Object.entries(quotes).filter((entry): entry is [string, Quote] =>
    isQuote(entry[1]),
  );
  return {
    quotes: Object.fromEntries(known),
    fxRates: isRates(fxRates) ? fxRates : null,
    lastUpdate: typeof lastUpdate === "string" ? lastUpdate : null,
  };
}

/**
 * The quotes in use overlaid by an answer: what it lacks, or has no price for, keeps its last one.
 * A cost price that stood in for a quote is none, and goes.
 */
export function withAnswer(inUse: QuotesCache, answer: QuotesAnswer): QuotesCache {
  const last = Object.entries(inUse.quotes).filter(
    ([, { timestamp }]) => timestamp !== FX_SNAPSHOT.timestamp,
  );
  const priced = Object.entries(answer.quotes).filter(([, quote]) => quote.prix > 0);
  return {
    quotes: Object.fromEntries([...last, ...priced]),
    fxRates: { ...inUse.fxRates, ...answer.fxRates },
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
  const isFresh = freshMinutes > 0 && ageMinutes < freshMinutes;
  if (isFresh) {
    console.info(
      `[init] cache cours frais (${Math.round(ageMinutes)} min < ${freshMinutes} min) — skip auto-refresh`,
    );
  }
  return isFresh;
}
