/*
 * Keeps the fundamentals of tickers in memory and hands them to screens, through an async function
 * and a React hook. A call first takes fresh records from one module map, then joins the requests
 * under way in a second map, and fetches just the rest. Answers go into the first map; an entry
 * leaves the second once its request settles, so a failed ticker is asked for again. The hook
 * calls the function for each new set of tickers and ignores answers for a set it has left.
 */
import { useEffect, useState } from "react";
import { messageOf } from "../format/messageOf";
import { ownValue } from "../format/ownValue";
import type { Fundamentals } from "./fundamentalsRecord";
import { fetchFundamentals } from "./marketData";
import type { FailureListener } from "./records";
import { toDataServiceTicker } from "./symbols";

export type { Fundamentals } from "./fundamentalsRecord";

type FundamentalsByTicker = Record<string, Fundamentals>;

const KEPT_MS = 30 * 60_000;

const kept = new Map<string, { record: Fundamentals; symbol: string; expiresAt: number }>();
/**
 * A promise resolves to undefined when the service answered without a record, and rejects when the
 * ticker failed.
 */
const requested = new Map<string, Promise<Fundamentals | undefined>>();

function freshRecord(ticker: string): Fundamentals | undefined {
  const entry = kept.get(ticker);
  // The user may have corrected the symbol of the ticker since.
  const isCurrent = entry?.symbol === toDataServiceTicker(ticker) && entry.expiresAt > Date.now();
  return isCurrent ? entry.record : undefined;
}

function freshRecords(tickers: readonly string[]): FundamentalsByTicker {
  const found: FundamentalsByTicker = {};
  for (const ticker of tickers) {
    const record = freshRecord(ticker);
    if (record) found[ticker] = record;
  }
  return found;
}

/** Screens that need the same tickers at once share one request, and its records for 30 minutes. */
export async function getFundamentalsCached(
  tickers: readonly string[],
  onFailed?: FailureListener,
): Promise<FundamentalsByTicker> {
  const found = freshRecords(tickers);
  const missing = [...new Set(tickers)].filter((ticker) => !ownValue(found, ticker));
  // The promises are collected before this call waits or adds its own tickers, because an entry is
  // dropped from the map as soon as it settles.
  const awaited = missing.flatMap((ticker) => {
    const outcome = requested.get(ticker);
    return outcome ? [{ ticker, outcome }] : [];
  });
  const toFetch = missing.filter((ticker) => !requested.has(ticker));

  let failure: { reason: unknown } | null = null;
  if (toFetch.length > 0) {
    try {
      Object.assign(found, await requestFundamentals(toFetch, onFailed));
    } catch (reason) {
      failure = { reason };
      onFailed?.(toFetch);
    }
  }
  // These requests run already, so waiting in turn doesn't hold them up; a rejection becomes a
  // report and an absent record.
  for (const { ticker, outcome } of awaited) {
    const record = await outcome.catch(() => void onFailed?.([ticker]));
    if (record) found[ticker] = record;
  }
  if (failure && Object.keys(found).length === 0) throw failure.reason;
  return found;
}

async function requestFundamentals(
  tickers: readonly string[],
  onFailed: FailureListener | undefined,
): Promise<FundamentalsByTicker> {
  const failed = new Set<string>();
  // The listener has to be called before the request resolves, since the outcomes below look into
  // this set at that moment.
  const request = fetchFundamentals(tickers, (missed) => {
    for (const ticker of missed) failed.add(ticker);
    onFailed?.(missed);
  });
  // Nothing is awaited before this loop ends, so another call of the same moment finds these
  // tickers registered.
  for (const ticker of tickers) {
    const outcome = request.then((records) => {
      if (failed.has(ticker)) throw new Error(`No answer about ${ticker}`);
      return ownValue(records, ticker);
    });
    requested.set(ticker, outcome);
    const forget = () => requested.delete(ticker);
    // Passing it twice also handles a rejection, which would go unhandled if no other caller waits
    // for this ticker.
    outcome.then(forget, forget);
  }
  const records = await request;
  const expiresAt = Date.now() + KEPT_MS;
  for (const [ticker, record] of Object.entries(records)) {
    kept.set(ticker, { record, symbol: toDataServiceTicker(ticker), expiresAt });
  }
  return records;
}

interface FundamentalsState {
  data: FundamentalsByTicker;
  loading: boolean;
  error: string | null;
  /** Of these nobody knows whether the service has figures. */
  failed: readonly string[];
}

export function useFundamentals(tickers: readonly string[]): FundamentalsState {
  const [state, setState] = useState<FundamentalsState>(() => ({
    data: freshRecords(tickers),
    loading: tickers.length > 0,
    error: null,
    failed: [],
  }));
  // An array made anew at each render would restart the effect; this text changes only with the
  // tickers themselves. A ticker must not contain a comma.
  const key = tickers.toSorted().join(",");

  useEffect(() => {
    // Splitting an empty text would give one empty ticker instead of none.
    const asked = key ? key.split(",") : [];
    if (asked.length === 0) {
      setState({ data: {}, loading: false, error: null, failed: [] });
      return;
    }
    let isCurrent = true;
    // While loading, records of tickers still asked for stay visible, even expired ones; those of
    // other tickers go.
    setState(({ data }) => ({
      data: { ...pick(data, asked), ...freshRecords(asked) },
      loading: true,
      error: null,
      failed: [],
    }));
    const failed: string[] = [];
    getFundamentalsCached(asked, (missed) => failed.push(...missed)).then(
      (found) => {
        if (!isCurrent) return;
        setState(({ data }) => ({
          data: { ...data, ...found },
          loading: false,
          error: null,
          failed,
        }));
      },
      (failure: unknown) => {
        const error = messageOf(failure);
        if (isCurrent) setState(({ data }) => ({ data, loading: false, error, failed }));
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [key]);

  return state;
}

function pick(records: FundamentalsByTicker, tickers: readonly string[]): FundamentalsByTicker {
  return Object.fromEntries(Object.entries(records).filter(([ticker]) => tickers.includes(ticker)));
}
