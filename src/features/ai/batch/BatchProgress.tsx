/*
 * Shows a batch while it runs and after it has ended, from the run that the dialog passes in.
 * Neither view keeps state of its own: a stop goes out through onStop and comes back as
 * isStopping. Both draw their results with the same line, but the running view merges errors and
 * shows five at most, while the done view lists each result.
 */
import { useTranslation } from "react-i18next";
import { Button } from "../../../ui/Button";
import { DialogFrame } from "../../../ui/DialogFrame";
import { Notice } from "../../../ui/Notice";
import { RichText } from "../../../ui/RichText";
import { useAiConfig } from "../config";
import { pacingOf } from "./pacing";
import { type BatchKind, type BatchResult, mergeBatchErrors } from "./runBatch";
import type { BatchRun } from "./useBatch";

const TEXTS = "batchAnalysis";
/**
 * Typed by BatchKind, so a new kind without an emoji doesn't compile.
 */
const EMOJI: Record<BatchKind, string> = { deep: "🎯", sector: "🌐" };

/** Can't be closed while it runs: the results need this page. */
export function BatchRunningView({ run, onStop }: { run: BatchRun; onStop: () => void }) {
  const { t } = useTranslation();
  const { provider } = useAiConfig();
  const { totals, results, current, isStopping } = run;
  const total = totals.deep + totals.sector;
  // Failures count as progress too, as they are results like the others: 3 of 8 gives 37.5,
  // rounded to 38. Without the check for zero, 0 / 0 would give NaN as the width of the bar.
  const share = total === 0 ? 0 : Math.min(100, Math.round((results.length / total) * 100));
  const doneOf = (kind: BatchKind) => results.filter((result) => result.kind === kind).length;
  // A stop isn't immediate. This view stays with isStopping set, which disables the button and
  // changes the texts, until the run moves to another view. A kind without targets gets no line.
  return (
    <DialogFrame
      open
      title={t(`${TEXTS}.runningTitle`, { progress: results.length, total })}
      footer={
        <Button type="button" onClick={onStop} disabled={isStopping}>
          {t(`${TEXTS}.${isStopping ? "stopping" : "stopAnalysis"}`)}
        </Button>
      }
    >
      <div className="space-y-4">
        {(["deep", "sector"] as const).map(
          (kind) =>
            totals[kind] > 0 && (
              <p key={kind}>
                {EMOJI[kind]}{" "}
                {t(`${TEXTS}.running${kind === "deep" ? "Deep" : "Sector"}`, {
                  progress: doneOf(kind),
                  total: totals[kind],
                })}{" "}
                <span className="text-muted">{current[kind]}</span>
              </p>
            ),
        )}
        <div className="flex items-center gap-3">
          <span className="h-2 flex-1 overflow-hidden rounded-full bg-raised">
            <span className="block h-full bg-brand-vane" style={{ width: `${share}%` }} />
          </span>
          <span role="status" className="tabular-nums">
            {share} %
          </span>
        </div>
        {run.isQuotaSpent && (
          <Notice tone="warning" title={t(`${TEXTS}.dailyQuotaTitle`)}>
            <RichText i18nKey={`${TEXTS}.dailyQuotaBody`} />
          </Notice>
        )}
        <p className="text-sm text-muted">
          {t(`${TEXTS}.${isStopping ? "aborting" : "canInterrupt"}`)}
        </p>
        {pacingOf(provider).hasHint && (
          <p className="text-sm text-muted">
            ⏱ {t(`${TEXTS}.pacingAuto`)} — {t(`${TEXTS}.pacingHint.${provider}`)}.{" "}
            {t(`${TEXTS}.pacingExplain`)}
          </p>
        )}
        {results.length > 0 && (
          <div>
            <p className="mb-1 font-medium">{t(`${TEXTS}.recentAnalyses`)}</p>
            <ul className="space-y-1">
              {mergeBatchErrors(results)
                .slice(0, 5)
                .map((result) => (
                  <BatchResultLine key={`${result.kind} ${result.key}`} result={result} />
                ))}
            </ul>
          </div>
        )}
        <p className="text-sm text-muted">{t(`${TEXTS}.keepTabOpen`)}</p>
      </div>
    </DialogFrame>
  );
}

export function BatchDoneView({ run, onClose }: { run: BatchRun; onClose: () => void }) {
  const { t } = useTranslation();
  // Counted from the results and not from the planned totals, so targets that a stopped batch
  // never reached are neither succeeded nor failed. Of 8 results with 2 failures, 6 are shown as
  // succeeded.
  const failed = run.results.filter(({ ok }) => !ok).length;
  return (
    <DialogFrame
      open
      onClose={onClose}
      title={t(`${TEXTS}.doneTitle`)}
      description={
        <>
          {t(`${TEXTS}.doneSucceeded`, { count: run.results.length - failed })}{" "}
          {failed > 0 && t(`${TEXTS}.doneFailed`, { count: failed })}
        </>
      }
      cancelLabel={t(`${TEXTS}.closeButton`)}
    >
      <div className="space-y-4">
        {run.isQuotaSpent && (
          <Notice tone="warning" title={t(`${TEXTS}.dailyQuotaTitle`)}>
            <RichText i18nKey={`${TEXTS}.dailyQuotaBody`} />
          </Notice>
        )}
        <ul className="space-y-1">
          {run.results.map((result) => (
            <BatchResultLine key={`${result.kind} ${result.key}`} result={result} />
          ))}
        </ul>
      </div>
    </DialogFrame>
  );
}

/**
 * `others` comes with merged errors only; plain results lack it, and the default of 0 hides that
 * part. React keys join the kind and the key, since a position and a sector could share the same
 * key.
 */
function BatchResultLine({ result }: { result: BatchResult & { others?: number } }) {
  const { t } = useTranslation();
  const { kind, label, ok, error, others = 0 } = result;
  // The text is cut off when it is too long, so the title carries the whole error. Without an
  // error it is undefined and React leaves the attribute out.
  return (
    <li title={error} className="flex gap-2">
      <span className={ok ? "text-gain" : "text-loss"}>{ok ? "✓" : "✗"}</span>
      <span className="min-w-0 flex-1 truncate">
        {EMOJI[kind]} {label}
        {others > 0 && ` ${t(`${TEXTS}.moreErrors`, { count: others })}`}
        {error && <span className="text-muted"> — {error}</span>}
      </span>
    </li>
  );
}
