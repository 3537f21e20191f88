import { useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { messageOf } from "../../core/format/messageOf";
import { ownValue } from "../../core/format/ownValue";
import { type Fundamentals, useFundamentals } from "../../core/market/fundamentals";
import { fetchHistory } from "../../core/market/marketData";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { resolveExpertSettings } from "../../core/settings/expert";
import { endingAtDemoPrice } from "../../core/valuation/demoHistory";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { RelayError } from "../../platform/relayClient";
import { useLatestRun } from "../../ui/useLatestRun";
import { type AveragedPoint, latestAverages, withMovingAverages } from "../scoring/movingAverages";
import { assessShare, type ShareAssessment } from "../scoring/shareAssessment";

export type PriceHistory =
  | { status: "loading" }
  | { status: "loaded"; points: AveragedPoint[] }
  | { status: "failed"; error: string };

/** Daily closes with their averages. Shorter periods are cut out of what was asked. */
export function usePriceHistory(
  ticker: string,
  isAsked: boolean,
  period: "2y" | "10y" = "2y",
): PriceHistory {
  const [history, setHistory] = useState<PriceHistory>({ status: "loading" });
  const startRun = useLatestRun();
  useEffect(() => {
    if (!isAsked) return;
    const isLatest = startRun();
    setHistory({ status: "loading" });
    fetchHistory(ticker, period).then(
      ({ history }) =>
        isLatest() &&
        setHistory({
          status: "loaded",
          points: withMovingAverages(endingAtDemoPrice(ticker, history)),
        }),
      (failure) => {
        if (!isLatest()) return;
        // Nobody has prices of a ticker that doesn't exist: that is an answer.
        const isUnknown = failure instanceof RelayError && failure.status === 404;
        setHistory(
          isUnknown
            ? { status: "loaded", points: [] }
            : { status: "failed", error: messageOf(failure) },
        );
      },
    );
  }, [ticker, isAsked, period, startRun]);
  return history;
}

export interface KnownFundamentals {
  record: Fundamentals | undefined;
  /** Nothing is known yet, and an answer may still come. */
  loading: boolean;
  /** The service didn't answer, which says nothing of the company. */
  failed: boolean;
}

export function useFundamentalsOf(ticker: string, isAsked: boolean): KnownFundamentals {
  const { data, loading, failed } = useFundamentals(isAsked ? [ticker] : []);
  const record = ownValue(data, ticker);
  return { record, loading: loading && !record, failed: failed.includes(ticker) && !record };
}

/** What the rules say of a share; null until all that it rests on has come. */
export function useShareAssessment(
  line: ValuedPosition,
  { record, loading }: KnownFundamentals,
  history: PriceHistory,
): ShareAssessment | null {
  const { i18n } = useTranslation();
  const expertSettings = useStore(portfolioStore, (state) => state.settings.expertSettings);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the texts are in the language of the moment
  return useMemo(() => {
    if (loading || history.status === "loading") return null;
    const averages = latestAverages(history.status === "loaded" ? history.points : []);
    return assessShare(line, record, averages, resolveExpertSettings(expertSettings));
  }, [line, record, loading, history, expertSettings, i18n.language]);
}
