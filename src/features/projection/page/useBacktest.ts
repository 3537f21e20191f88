/*
 * Fetches the price histories that a backtest needs and computes its results from them. A change
 * of the choices gives a new key; after a short wait the fetch runs, and its answer is stored
 * under that key beside the answer for the other subject. Results are derived from the stored
 * answer, so choices that need no other prices take effect without a request. Failures come back
 * as an error key in the answer and do not throw.
 */
import { useEffect, useMemo, useState } from "react";
import { fetchHistory, fetchHistoryBatch } from "../../../core/market/marketData";
import type { PriceHistoryPoint } from "../../../core/market/records";
import { useJournal } from "../../../core/portfolio/journal";
import { useLatestRun } from "../../../ui/useLatestRun";
import { collectActiveAccountTrades } from "../activeAccountTrades";
import type { Histories } from "../engine/histories";
import {
  assetResults,
  type BacktestResults,
  basketResults,
  replayResults,
} from "./backtestResults";
import type { Projection } from "./useProjection";

const BACKTEST_HISTORY_PERIOD = "10y";
/**
 * Each new key restarts this wait, so typing a ticker does not send a request per letter.
 */
const WAIT_MS = 400;

export const BACKTEST_PRESETS = [
  { ticker: "IVV", label: "S&P 500 (ETF IVV)" },
  { ticker: "CAC.PA", label: "CAC 40 (ETF CAC.PA)" },
  { ticker: "QQQ", label: "Nasdaq-100 (ETF QQQ)" },
  { ticker: "CW8.PA", label: "MSCI World (ETF CW8)" },
] as const;

/**
 * The casts keep both values in BacktestChoices; otherwise the type would be a plain string.
 */
export const INITIAL_BACKTEST = {
  subject: "actif" as "actif" | "portefeuille",
  ticker: "IVV",
  label: "S&P 500 (ETF IVV)",
  /** "" for none. */
  benchmark: "CW8.PA",
  years: 10,
  amount: 10_000,
  method: "buyhold" as "buyhold" | "replay",
};
export type BacktestChoices = typeof INITIAL_BACKTEST;

interface Fetched {
  /**
   * The choices that the answer belongs to; compared with the present key to tell whether a fetch
   * is due.
   */
  key: string;
  histories: Histories;
  benchmark: PriceHistoryPoint[] | undefined;
  /** A catalogue key below `projection.backtest`. */
  error?: string;
}

/** Without a network no other reason needs looking for. */
const reasonOf = (error: string) => (navigator.onLine ? error : "errorOffline");

/**
 * A change of price needs two points; a missing history counts as none.
 */
const isUsable = (history: readonly PriceHistoryPoint[] | undefined) => (history?.length ?? 0) > 1;

async function fetchAll(
  { subject, ticker, benchmark }: BacktestChoices,
  basket: readonly string[],
): Promise<Omit<Fetched, "key">> {
  const none = { histories: new Map(), benchmark: undefined };
  if (subject === "portefeuille" && basket.length === 0) return { ...none, error: "errorNoLines" };
  try {
    if (subject === "actif") {
      const { history } = await fetchHistory(ticker.trim(), BACKTEST_HISTORY_PERIOD);
      if (!isUsable(history)) return { ...none, error: reasonOf("errorNotEnoughData") };
      return { histories: new Map([[ticker, history]]), benchmark: undefined };
    }
    // Both requests run side by side, and if either rejects the whole answer becomes
    // errorFetchFailed. Without a benchmark the second place is simply undefined.
    const [found, reference] = await Promise.all([
      fetchHistoryBatch(basket, BACKTEST_HISTORY_PERIOD),
      benchmark ? fetchHistory(benchmark, BACKTEST_HISTORY_PERIOD) : undefined,
    ]);
    // One usable history is enough to go on. The error is added only when no line has one, and a
    // benchmark that is too short is dropped without an error.
    const histories = new Map(Object.entries(found));
    return {
      histories,
      benchmark: isUsable(reference?.history) ? reference?.history : undefined,
      ...(![...histories.values()].some(isUsable) && { error: reasonOf("errorPortfolioHistory") }),
    };
  } catch {
    return { ...none, error: reasonOf("errorFetchFailed") };
  }
}

/** Fetches what the choices need, and replays it. Older answers never replace newer ones. */
export function useBacktest({ positions, accounts }: Projection, choices: BacktestChoices) {
  const journal = useJournal();
  const [fetched, setFetched] = useState<Partial<Record<BacktestChoices["subject"], Fetched>>>({});
  const [isLoading, setIsLoading] = useState(false);
  const startRun = useLatestRun();

  const held = useMemo(
    () =>
      positions
        .filter(({ horsPortefeuille, valeurTotaleEUR }) => !horsPortefeuille && valeurTotaleEUR > 0)
        .map(({ ticker, valeurTotaleEUR }) => ({ ticker, valeurEUR: valeurTotaleEUR })),
    [positions],
  );
  const trades = useMemo(
    () => collectActiveAccountTrades([...journal.values()], accounts),
    [journal, accounts],
  );
  // Euros for one unit of the quoted currency: a price of 100 worth 92 EUR gives 0.92. A position
  // lacking either price gets no entry, which also avoids dividing by zero.
  const priceFactors = useMemo(
    () =>
      new Map(
        positions.flatMap(({ ticker, coursActuel, coursActuelEUR }) =>
          coursActuel && coursActuelEUR ? [[ticker, coursActuelEUR / coursActuel] as const] : [],
        ),
      ),
    [positions],
  );

  const { subject, ticker, benchmark, amount } = choices;
  // Sorted and without duplicates, so the same holdings in another order keep the same key and
  // cause no new fetch.
  const basket = useMemo(() => [...new Set(held.map((line) => line.ticker))].sort(), [held]);
  // Years, amount and method are left out because they change only the calculation. For a single
  // asset the benchmark is left out too, as fetchAll does not request it then.
  const wanted = subject === "actif" ? ticker.trim().toUpperCase() : `${benchmark}|${basket}`;
  const key = `${subject}|${wanted}`;
  const known = fetched[subject];

  async function run(): Promise<void> {
    const isLatest = startRun();
    setIsLoading(true);
    const answer = await fetchAll(choices, basket);
    // An overtaken run stops before touching any state; the loading flag then belongs to the newer
    // run, which clears it.
    if (!isLatest()) return;
    // A failed answer is stored with its key as well, so the effect does not repeat it by itself;
    // calling run again does.
    setFetched((current) => ({ ...current, [subject]: { ...answer, key } }));
    setIsLoading(false);
  }
  const isKnown = known?.key === key;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key tells all that a run depends on
  useEffect(() => {
    if (isKnown || (subject === "actif" && !ticker.trim())) return;
    const timer = setTimeout(run, WAIT_MS);
    return () => clearTimeout(timer);
  }, [key, isKnown]);

  // Without trades there is nothing to replay, so the method falls back while the user's choice
  // stays untouched.
  const method = trades.length > 0 ? choices.method : "buyhold";
  const { years } = choices;
  const results = useMemo((): BacktestResults => {
    // Until a new answer arrives, this is still the former one for the same subject.
    const sources = known ?? { histories: new Map(), benchmark: undefined };
    if (subject === "actif") return assetResults(sources, ticker, years, amount);
    if (method === "replay") return replayResults(sources, trades, priceFactors, years);
    return basketResults(sources, held, years, amount);
  }, [known, subject, ticker, amount, method, years, held, trades, priceFactors]);

  return {
    results,
    method,
    isLoading,
    run,
    error: known?.error,
    hasTrades: trades.length > 0,
    basketSize: held.length,
  };
}
