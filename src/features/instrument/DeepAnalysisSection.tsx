/*
 * Shows the latest stored AI analysis of one security and lets the user ask for a new one.
 * Everything about a run goes through the shared analysis store: the button starts it there, and
 * the progress, the error and the result come back by subscription. One key, made from the line,
 * finds both the stored analysis and the run in progress. An earlier analysis stays readable while
 * a new one runs or after it has failed.
 */
import { Sparkles } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Link } from "react-router";
import { useStore } from "zustand";
import { formatDateTime } from "../../core/format/dates";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { Badge, type BadgeVariant } from "../../ui/Badge";
import { Button } from "../../ui/Button";
import { CollapsibleSection } from "../../ui/CollapsibleSection";
import { Notice } from "../../ui/Notice";
import { AiDisclaimer } from "../ai/AiDisclaimer";
import { AiProviderSwitch } from "../ai/AiProviderSwitch";
import { analysisStore, stockAnalysisKey } from "../ai/analysis/analysisStore";
import { latestAnalysisOf } from "../ai/analysis/stored";
import { useAiConfig } from "../ai/config";
import { findProvider } from "../ai/providers";
import type { Verdict } from "../scoring/verdicts";

const TEXTS = "positionDetail";

/**
 * Typed by verdict, so a new verdict doesn't compile until it has a colour here.
 */
const VERDICT_LOOKS: Record<Verdict, BadgeVariant> = {
  renforcer: "green",
  conserver: "blue",
  alleger: "orange",
  vendre: "red",
};

/** What the AI says of the security, on which sources it rests, and the way to ask it. */
export function DeepAnalysisSection({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  // Without a key a run can't be started: a link to the settings takes the place of the button,
  // while a stored analysis is still shown.
  const { apiKey } = useAiConfig();
  // The store files its analyses under this key and not under the bare ticker, so any lookup here
  // has to use it.
  const stockKey = stockAnalysisKey(line);
  const analyses = useStore(analysisStore, (state) => state.analysesParTicker);
  // The store names the one security being analysed. Comparing it with the key keeps the button of
  // another security from showing progress.
  const isRunning = useStore(analysisStore, (state) => state.loadingTicker === stockKey);
  const error = useStore(analysisStore, (state) => state.error);
  // May be undefined, before a first analysis. The button's label, the folded summary and the body
  // all depend on that.
  const analysis = latestAnalysisOf(analyses, stockKey);
  const run = () => {
    // The analysis takes shorter names for the price and its currency, so they are renamed on the
    // way out of the line.
    const { ticker, nom, coursActuel: cours, coursActuelDevise: devise } = line;
    const { compte, type, secteur } = line;
    // Only these fields are handed over. The quantity and the cost of the holding are not among
    // them.
    const stock = { ticker, nom, cours, devise, compte, type, secteur };
    // Nothing waits for the promise, as the outcome arrives through the store. Reading the store
    // at the moment of the click avoids a subscription to the action.
    void analysisStore.getState().runAnalyseStock(stock, apiKey);
  };
  return (
    <CollapsibleSection
      emoji="🤖"
      title={t(`${TEXTS}.deepAnalysis.${line.type === "ETF" ? "titleEtf" : "titleStock"}`)}
      defaultExpanded={false}
      collapsedSummary={analysis && <VerdictBadge verdict={analysis.verdict} />}
    >
      <div className="space-y-4">
        {apiKey ? (
          <Button onClick={run} loading={isRunning}>
            {!isRunning && <Sparkles aria-hidden size={16} />}
            {t(
              `${TEXTS}.pills.${isRunning ? "analyzingLabel" : analysis ? "reanalyzeLabel" : "notYetAnalyzedLabel"}`,
            )}
          </Button>
        ) : (
          <Link
            to="/parametres?tab=api"
            className="inline-flex min-h-10 items-center font-medium text-brand hover:underline"
          >
            {t(`${TEXTS}.deepAnalysis.configureApiKey`)}
          </Link>
        )}
        {isRunning && (
          <p role="status" className="text-muted">
            {t(`${TEXTS}.deepAnalysis.analyzingHint`)}
          </p>
        )}
        {error && !isRunning && (
          <Notice tone="error">
            {error}
            <AiProviderSwitch error={error} className="mt-2" />
          </Notice>
        )}
        {analysis && (
          <>
            <p className="flex flex-wrap items-center gap-2 text-sm text-muted">
              <VerdictBadge verdict={analysis.verdict} />
              {findProvider(analysis.provider)?.label} · {formatDateTime(analysis.date)}
            </p>
            <p className="whitespace-pre-line">{analysis.synthese}</p>
            <Points title={t(`${TEXTS}.deepAnalysis.keyPoints`)} points={analysis.points_cles} />
            <Points title={t(`${TEXTS}.deepAnalysis.mainRisks`)} points={analysis.risques} />
            <ul className="space-y-1 text-sm">
              {analysis.news?.map(({ url, titre, source }) => (
                <li key={url}>
                  <a
                    href={url}
                    target="_blank"
                    rel="noopener noreferrer"
                    className="text-brand underline"
                  >
                    {titre}
                  </a>{" "}
                  <span className="text-muted">{source}</span>
                </li>
              ))}
            </ul>
            <AiDisclaimer />
          </>
        )}
      </div>
    </CollapsibleSection>
  );
}

/**
 * Shown twice, in the summary of the folded section and above the opened text, so that both agree
 * on colour and wording.
 */
function VerdictBadge({ verdict }: { verdict: Verdict }) {
  const { t } = useTranslation();
  return (
    <Badge variant={VERDICT_LOOKS[verdict]}>{t(`${TEXTS}.deepAnalysis.verdict.${verdict}`)}</Badge>
  );
}

function Points({ title, points }: { title: string; points: readonly string[] }) {
  // No points, no heading: an empty list would leave a title with nothing under it.
  if (points.length === 0) return null;
  return (
    <div>
      <h4 className="font-semibold">{title}</h4>
      <ul className="mt-1 list-inside list-disc space-y-1 text-muted">
        {points.map((point) => (
          <li key={point}>{point}</li>
        ))}
      </ul>
    </div>
  );
}
