/*
 * Runs a batch of AI analyses from a component and keeps what the screen shows of it. launch turns
 * the targets into two queues, stocks and sectors, that run side by side and report through one
 * shared control; each report is merged into the React state. An abort flag in a ref is what stop
 * and the control's own stops set, and the queues read it before they start anything.
 */
import { useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { knownFigure, type ValuedPosition } from "../../../core/valuation/valuation";
import { analysisStore, stockAnalysisKey } from "../analysis/analysisStore";
import { useAiConfig } from "../config";
import { pacingOf } from "./pacing";
import { type BatchControl, type BatchItem, type BatchResult, runQueue } from "./runBatch";
import type { BatchTargets } from "./scope";

export interface BatchRun {
  view: "confirm" | "running" | "done";
  totals: { deep: number; sector: number };
  results: BatchResult[];
  current: { deep: string | null; sector: string | null };
  /** Nothing new starts any more; what was sent comes to its end. */
  isStopping: boolean;
  isQuotaSpent: boolean;
}

const IDLE: BatchRun = {
  view: "confirm",
  totals: { deep: 0, sector: 0 },
  results: [],
  current: { deep: null, sector: null },
  isStopping: false,
  isQuotaSpent: false,
};

export function useBatch(
  positions: readonly ValuedPosition[],
  sectorLabel: (id: string) => string,
) {
  const { t } = useTranslation();
  const { provider, apiKey } = useAiConfig();
  const [run, setRun] = useState(IDLE);
  // A ref and not state: the queues outlive the render that launched them, and must see the flag
  // as it is now and not as that render captured it.
  const isAborted = useRef(false);
  // The changes are computed from the latest state. Two queues report in turn, and a copy taken at
  // render time would drop results already added.
  const update = (changes: (run: BatchRun) => Partial<BatchRun>) =>
    setRun((current) => ({ ...current, ...changes(current) }));

  const toRequest = (line: ValuedPosition) => ({
    ticker: line.ticker,
    nom: line.nom,
    cours: knownFigure(line, "coursActuel"),
    devise: line.coursActuelDevise,
  });

  const stockItem = (position: ValuedPosition): BatchItem => ({
    kind: "deep",
    key: stockAnalysisKey(position, {}),
    label: position.nom,
    shortLabel: position.ticker,
    run: () => {
      const { otherTickers, compte, type, secteur } = position;
      const stock = { ...toRequest(position), otherTickers, compte, type, secteur };
      return analysisStore.getState().runAnalyseStock(stock, apiKey);
    },
  });

  const sectorItem = (id: string): BatchItem => ({
    kind: "sector",
    key: id,
    label: sectorLabel(id),
    shortLabel: sectorLabel(id),
    run: async () => {
      const held = positions.filter(({ secteur }) => secteur === id);
      // The sector may have no position left in the list this render holds; the item then gives an
      // error without sending a request.
      if (held.length === 0) return { error: t("batchAnalysis.noPositionInSector") };
      return analysisStore.getState().runAnalyseSecteur(id, held.map(toRequest), apiKey);
    },
  });

  async function launch(targets: BatchTargets): Promise<void> {
    // Must come before the queues start: a flag left from an earlier stop would make each worker
    // quit at once.
    isAborted.current = false;
    const totals = { deep: targets.positions.length, sector: targets.sectors.length };
    setRun({ ...IDLE, view: "running", totals });
    const control: BatchControl = {
      isAborted: () => isAborted.current,
      stopForToday: () => {
        // The flag serves both queues, so a daily quota met by a stock analysis also keeps further
        // sectors from starting.
        isAborted.current = true;
        update(() => ({ isStopping: true, isQuotaSpent: true }));
      },
      stopForStorage: () => {
        isAborted.current = true;
        update(() => ({ isStopping: true }));
      },
      onCurrent: (kind, label, seconds) => {
        // A null label clears the line when a queue ends. With seconds, as during the 60-second
        // rest, the label is wrapped in the retry text.
        const shown = label && seconds ? t("batchAnalysis.retryIn", { label, seconds }) : label;
        // Only the slot of this kind changes, so the stock and the sector under way can be shown
        // together.
        update(({ current }) => ({ current: { ...current, [kind]: shown } }));
      },
      onResult: (result) => update(({ results }) => ({ results: [...results, result] })),
      unknownError: t("batchAnalysis.unknownError"),
    };
    const pacing = pacingOf(provider);
    await Promise.all([
      runQueue(targets.positions.map(stockItem), pacing, control),
      runQueue(targets.sectors.map(sectorItem), pacing, control),
    ]);
    // Reached when both queues have ended, whether they ran dry or were stopped; the results
    // gathered so far stay.
    update(() => ({ view: "done" }));
  }

  /** What was sent already comes to its end: it has been paid for. */
  const stop = () => {
    // The view changes at once, but results still arriving are added afterwards. A worker that is
    // waiting notices the flag within a 200 ms slice, and an item resting before a retry is
    // recorded as failed with its last error.
    isAborted.current = true;
    update(() => ({ view: "done" }));
  };
  return { run, launch, stop };
}
