import { useEffect, useState } from "react";
import { messageOf } from "../../../core/format/messageOf";
import { fetchFinancials } from "../../../core/market/marketData";
import type { FinancialsAnswer } from "../../../core/market/records";
import { useLatestRun } from "../../../ui/useLatestRun";

export type StatementsPeriod = "annual" | "quarterly";

/** Accounts are published four times a year at most. */
const KEPT_MS = 12 * 3_600_000;

const kept = new Map<string, { answer: Promise<FinancialsAnswer>; expiresAt: number }>();

/** Panels that ask the same share one request and its answer. A failure is asked again. */
function financialsOf(
  ticker: string,
  period: StatementsPeriod,
  source: string,
): Promise<FinancialsAnswer> {
  const key = `${ticker}|${period}|${source}`;
  const known = kept.get(key);
  if (known && known.expiresAt > Date.now()) return known.answer;
  const answer = fetchFinancials(ticker, period, source);
  kept.set(key, { answer, expiresAt: Date.now() + KEPT_MS });
  answer.catch(() => kept.delete(key));
  return answer;
}

interface FinancialsState {
  /** Of the last answer: it stays in sight while the next one comes. */
  data: FinancialsAnswer | null;
  loading: boolean;
  error: string | null;
}

export function useFinancials(
  ticker: string,
  period: StatementsPeriod,
  source = "auto",
): FinancialsState {
  const [state, setState] = useState<FinancialsState>({ data: null, loading: true, error: null });
  const startRun = useLatestRun();
  useEffect(() => {
    const isLatest = startRun();
    setState(({ data }) => ({ data, loading: true, error: null }));
    financialsOf(ticker, period, source).then(
      (data) => isLatest() && setState({ data, loading: false, error: null }),
      (failure) =>
        isLatest() && setState(({ data }) => ({ data, loading: false, error: messageOf(failure) })),
    );
  }, [ticker, period, source, startRun]);
  return state;
}
