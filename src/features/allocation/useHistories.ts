import { useEffect, useMemo, useState } from "react";
import { messageOf } from "../../core/format/messageOf";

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
  const tickers = useMemo(() => {
    const quoted = positions.filter(({ valorisationManuelle }) => !valorisationManuelle);
    return [...new Set(quoted.map(({ ticker }) => ticker))].sort();
  }, [positions]);
  const request = `${period} ${tickers.join(",")}`;
  const [fetched, setFetched] = useState<Fetched | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the request names them all
  useEffect(() => {
    if (tickers.length === 0) return;
    let isWanted = true;
    const unread: string[] = [];
    readHistories(tickers, period, (failed) => unread.push(...failed)).then(
      (histories) => isWanted && setFetched({ request, histories, unread }),
      (failure: unknown) => {
        const error = messageOf(failure);
        if (isWanted) setFetched({ request, error });
      },
    );
    return () => {
      isWanted = false;
    };
  }, [request]);

  const answer = fetched?.request === request ? fetched : undefined;
  return {
    histories: answer?.histories,
    unread: answer?.unread ?? [],
    error: answer?.error,
    loading: tickers.length > 0 && !answer,
  };
}
