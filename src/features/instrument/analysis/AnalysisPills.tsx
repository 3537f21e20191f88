import { Sparkles } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { Badge } from "../../../ui/Badge";
import { Button } from "../../../ui/Button";
import { Notice } from "../../../ui/Notice";
import { missingKeyTooltip } from "../../ai/config";

const TEXTS = "positionDetail";

/** The analysis of the instrument itself, or that of its sector. */
export type AnalysisKind = "deep" | "sector";

/** How many articles appeared since the analysis. */
export function NewSourcesPill({ count, kind }: { count: number; kind: AnalysisKind }) {
  const { t } = useTranslation();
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

interface AnalyseButtonProps {
  kind: AnalysisKind;
  hasAnalysis: boolean;
  running: boolean;
  hasApiKey: boolean;
  onClick: () => void;
}

/** Without a key it still opens the section, which says what is missing. */
export function AnalyseButton(props: AnalyseButtonProps) {
  const { kind, hasAnalysis, running, hasApiKey, onClick } = props;
  const { t } = useTranslation();
  const titleKey = hasAnalysis ? "reanalyzeTooltip" : `notYetAnalyzedTooltip.${kind}`;
  const labelKey = running
    ? "analyzingLabel"
    : hasAnalysis
      ? "reanalyzeLabel"
      : "notYetAnalyzedLabel";
  return (
    <Button
      size="sm"
      data-testid={`section-analyse-${kind}`}
      title={t(hasApiKey ? `${TEXTS}.pills.${titleKey}` : `${TEXTS}.deepAnalysis.configureApiKey`)}
      className={hasAnalysis ? "" : "text-brand"}
      loading={running}
      onClick={onClick}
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
