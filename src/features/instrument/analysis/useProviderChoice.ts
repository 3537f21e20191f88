import { useState } from "react";
import { useStore } from "zustand";
import { ownValue } from "../../../core/format/ownValue";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { analysisStore, stockAnalysisKey } from "../../ai/analysis/analysisStore";
import type { AnalysisMap, StockAnalysis } from "../../ai/analysis/records";
import { latestAnalysisOf } from "../../ai/analysis/stored";

const NONE = {};

/** By their provider; the very same record as long as none is added or removed. */
export function analysesOf<Analysis>(
  analyses: AnalysisMap<Analysis>,
  key: string,
): Readonly<Record<string, Analysis>> {
  return ownValue(analyses, key) ?? NONE;
}

/** The analyses of one thing, and the one on show: the chosen provider's, else the newest. */
export function useProviderChoice<Analysis extends { date: string }>(
  analyses: AnalysisMap<Analysis>,
  key: string,
) {
  const [chosen, setChosen] = useState<string>();
  const byProvider = analysesOf(analyses, key);
  const shown = (chosen && byProvider[chosen]) || latestAnalysisOf(analyses, key);
  return { byProvider, shown, choose: setChosen };
}

/** Says also what an AI has found: a fund where it was asked of a share, or the metal behind one. */
export function useLatestAnalysis(
  line: Pick<ValuedPosition, "compte" | "ticker" | "otherTickers">,
): StockAnalysis | undefined {
  return useStore(analysisStore, ({ analysesParTicker }) =>
    latestAnalysisOf(analysesParTicker, stockAnalysisKey(line, analysesParTicker)),
  );
}
