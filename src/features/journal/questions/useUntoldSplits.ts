/*
 * Runs the asynchronous search for untold splits and holds its latest result as state. A change of
 * entries, symbols or demo mode starts another search, and the former result stays visible until
 * the new one arrives.
 */
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import type { Transaction } from "../../../core/journal/records";
import type { UntoldSplit } from "../../../core/journal/untoldSplits";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { MarketSymbols } from "../../../core/reference/securities";
import { findUntoldSplits } from "./findUntoldSplits";

/**
 * One shared empty array, so that finding nothing twice is no change of state and causes no new
 * render downstream.
 */
const NONE: readonly UntoldSplit[] = [];

/** Nothing until the market has answered. What the demonstration holds is made up: no split is real there. */
export function useUntoldSplits(
  entries: readonly Transaction[],
  marketSymbols: MarketSymbols,
): readonly UntoldSplit[] {
  const isDemo = useStore(portfolioStore, (state) => state.isDemoMode);
  const [found, setFound] = useState(NONE);
  useEffect(() => {
    if (isDemo) return;
    // Cleared by the cleanup, so a slow answer for older entries cannot replace that of newer
    // ones.
    let isCurrent = true;
    void findUntoldSplits(entries, marketSymbols).then((splits) => {
      if (isCurrent) setFound(splits.length > 0 ? splits : NONE);
    });
    return () => {
      isCurrent = false;
    };
  }, [entries, marketSymbols, isDemo]);
  return isDemo ? NONE : found;
}
