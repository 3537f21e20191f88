/*
 * Loads the price histories for a list of positions and reports them with their loading and error
 * state. A string made of everything the answer depends on identifies a request: it starts the
 * effect, is stored with the result, and decides at render whether that result still applies.
 */
import { useEffect, useMemo, useState } from "react";
import { useStore } from "zustand";
import { messageOf } from "../../core/format/messageOf";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { endingAtDemoPrice } from "../../core/valuation/demoHistory";
import type { ValuedPosition } from "../../core/valuation/valuation";
import type { Histories } from "./history";
import { readHistories } from "./keptHistories";

interface Fetched {
  request: string;
  histories?: Histories;
  /** Tickers whose history nobody could read just now. */
  unread?: readonly string[];
  error?: string;
}

/** The price histories of the lines' securities; asked for again only when those change. */
export function useHistories(positions: readonly ValuedPosition[], period: string) {
  // Sorted and without duplicates, so that another order of the same positions makes no new
  // request.
  const tickers = useMemo(() => {
    const quoted = positions.filter(({ valorisationManuelle }) => !valorisationManuelle);
    return [...new Set(quoted.map(({ ticker }) => ticker))].sort();
  }, [positions]);
  const isDemoMode = useStore(portfolioStore, (state) => state.isDemoMode);
  const request = `${isDemoMode} ${period} ${tickers.join(",")}`;
  const [fetched, setFetched] = useState<Fetched | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the request names them all
  useEffect(() => {
    if (tickers.length === 0) return;
    // The cleanup clears this flag, so a late answer to an earlier request cannot overwrite a
    // newer one.
    let isWanted = true;
    const unread: string[] = [];
    readHistories(tickers, period, (failed) => unread.push(...failed)).then(
      (found) => {
        const histories = Object.fromEntries(
          Object.entries(found).map(([ticker, history]) => [
            ticker,
            endingAtDemoPrice(ticker, history),
          ]),
        );
        if (isWanted) setFetched({ request, histories, unread });
      },
      (failure: unknown) => {
        const error = messageOf(failure);
        if (isWanted) setFetched({ request, error });
      },
    );
    return () => {
      isWanted = false;
    };
  }, [request]);

  // The stored result may belong to the previous request. It then counts as none, and loading is
  // true from the first render with the new request.
  const answer = fetched?.request === request ? fetched : undefined;
  return {
    histories: answer?.histories,
    unread: answer?.unread ?? [],
    error: answer?.error,
    loading: tickers.length > 0 && !answer,
  };
}
