/*
 * Provides the controls and messages that surround an AI analysis: the button that starts it, the
 * badge counting newer articles, the failure notice and the hint about a missing key. The caller
 * owns the state and passes it in, except for the API key, which the button reads from the
 * configuration itself. The `kind` selects the texts that differ between the instrument and its
 * sector.
 */
import { Sparkles } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { Badge } from "../../../ui/Badge";
import { Button } from "../../../ui/Button";
import { Notice } from "../../../ui/Notice";
import { AiProviderSwitch } from "../../ai/AiProviderSwitch";
import { missingKeyTooltip, useAiConfig } from "../../ai/config";

const TEXTS = "positionDetail";

/** The analysis of the instrument itself, or that of its sector. */
export type AnalysisKind = "deep" | "sector";

interface AnalysisActionsProps {
  kind: AnalysisKind;
  /** Articles that appeared since the analysis. */
  newSources: number;
  hasAnalysis: boolean;
  running: boolean;
  /**
   * Called with or without a key, so the caller has to check for the key before it asks the AI.
   */
  onRun: () => void;
}

/** Beside the title of the section. */
export function AnalysisActions({ kind, newSources, ...button }: AnalysisActionsProps) {
  return (
    <>
      <NewSourcesPill count={newSources} kind={kind} />
      <AnalyseButton kind={kind} {...button} />
    </>
  );
}

/**
 * The same error text is displayed and handed to the provider switch.
 */
export function AnalysisFailure({ error }: { error: string }) {
  return (
    <Notice tone="error">
      {error}
      <AiProviderSwitch error={error} className="mt-2" />
    </Notice>
  );
}

function NewSourcesPill({ count, kind }: { count: number; kind: AnalysisKind }) {
  const { t } = useTranslation();
  // Without new articles there is no badge at all, not one that says 0.
  if (count === 0) return null;
  return (
    <Badge
      variant="orange"
      className="max-sm:hidden"
      title={t(`${TEXTS}.pills.newSourcesTooltip.${kind}`, { count })}
    >
      {t(`${TEXTS}.pills.newSourcesLabel`, { count })}
    </Badge>
  );
}

/** Without a key it still opens the section, which says what is missing. */
function AnalyseButton(props: Omit<AnalysisActionsProps, "newSources">) {
  const { kind, hasAnalysis, running, onRun } = props;
  const { t } = useTranslation();
  const { apiKey } = useAiConfig();
  // The kind matters only before the first analysis: "deep" then gives
  // `notYetAnalyzedTooltip.deep`, while a repeat shares one text.
  const titleKey = hasAnalysis ? "reanalyzeTooltip" : `notYetAnalyzedTooltip.${kind}`;
  // Running comes first, so a repeated analysis reads as analysing and not as an offer to analyse
  // again.
  const labelKey = running
    ? "analyzingLabel"
    : hasAnalysis
      ? "reanalyzeLabel"
      : "notYetAnalyzedLabel";
  // Without a key the tooltip speaks of configuring one, whatever the state of the analysis. The
  // brand colour marks an analysis that hasn't been made yet. On a narrow screen the label is
  // hidden from sight only, so screen readers still have a name for the button.
  return (
    <Button
      size="sm"
      data-testid={`section-analyse-${kind}`}
      title={t(apiKey ? `${TEXTS}.pills.${titleKey}` : `${TEXTS}.deepAnalysis.configureApiKey`)}
      className={hasAnalysis ? "" : "text-brand"}
      loading={running}
      onClick={onRun}
    >
      {!running && <Sparkles aria-hidden size={14} />}
      {/* On a phone the section's title needs the room. */}
      <span className="max-sm:sr-only">{t(`${TEXTS}.pills.${labelKey}`)}</span>
    </Button>
  );
}

export function MissingApiKeyHint() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // The action leads to the API tab of the settings page, chosen by the `tab` parameter.
  return (
    <Notice
      tone="warning"
      action={
        <Button size="sm" onClick={() => navigate("/parametres?tab=api")}>
          {t("aiProviderSwitch.configureBtn")}
        </Button>
      }
    >
      {t(`${TEXTS}.deepAnalysis.noApiKeyHint`, { tooltip: missingKeyTooltip() })}
    </Notice>
  );
}
