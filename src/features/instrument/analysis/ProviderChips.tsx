/*
 * Shows which providers analysed something, as chips to switch between their analyses or delete
 * one, and as a line that tells the origin of a single analysis. Nothing is stored here: a click
 * hands the provider's id to the caller, which changes the choice or the stored data and passes
 * new props down. The kind of analysis selects the translation keys throughout.
 */
import { X } from "lucide-react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../../core/format/classNames";
import { formatDateTime } from "../../../core/format/dates";
import { Badge } from "../../../ui/Badge";
import { RelativeTimeLabel } from "../../../ui/RelativeTimeLabel";
import { FIRST_PROVIDER, newestProviderIds } from "../../ai/analysis/stored";
import { findProvider, shortLabel } from "../../ai/providers";
import type { AnalysisKind } from "./AnalysisPills";

const TEXTS = "positionDetail.providerChips";
/**
 * Parts of translation keys, not words to show: `deep` leads to `viewStockTooltip`, `sector` to
 * `deleteSectorAria`. Changing a value here breaks the lookup of the texts.
 */
const KIND_TEXTS: Record<AnalysisKind, string> = { deep: "Stock", sector: "Sector" };

interface Dated {
  date: string;
  provider?: string;
}

/**
 * Falls back to the id, so that an analysis by a provider the list doesn't know still gets a chip
 * that can be selected and deleted.
 */
const labelOf = (providerId: string) => findProvider(providerId)?.label ?? providerId;

interface ProviderChoice {
  onSelect: (providerId: string) => void;
  onDelete: (providerId: string) => void;
}

interface ProviderChipsProps extends ProviderChoice {
  kind: AnalysisKind;
  byProvider: Readonly<Record<string, Dated>>;
  /** The provider whose analysis is on show. */
  shown: string | undefined;
}

/** The analyses that several providers made of one thing; the newest first. */
export function ProviderChips(props: ProviderChipsProps) {
  // An analysis that names no provider is taken for one of `FIRST_PROVIDER`, so that a chip can
  // still be marked as the one on show.
  const { kind, byProvider, shown = FIRST_PROVIDER, onSelect, onDelete } = props;
  const { t } = useTranslation();
  // A single analysis leaves nothing to switch between. The delete button goes with the chips, so
  // it too needs at least two analyses.
  if (Object.keys(byProvider).length < 2) return null;
  return (
    <div className="flex flex-wrap items-center gap-2 text-sm text-muted">
      {t(`${TEXTS}.available`)}
      {newestProviderIds(byProvider).map((id) => (
        <ProviderChip
          key={id}
          kind={kind}
          providerId={id}
          date={byProvider[id]?.date}
          isShown={id === shown}
          onSelect={onSelect}
          onDelete={onDelete}
        />
      ))}
    </div>
  );
}

interface ProviderChipProps extends ProviderChoice {
  kind: AnalysisKind;
  providerId: string;
  date: string | undefined;
  isShown: boolean;
}

function ProviderChip(props: ProviderChipProps) {
  const { kind, providerId, date, isShown, onSelect, onDelete } = props;
  const { t } = useTranslation();
  const kindText = KIND_TEXTS[kind];
  const provider = labelOf(providerId);
  // The two buttons are siblings in a span because a button can't contain another. It also means
  // that a click on the cross doesn't select the analysis it is about to delete.
  return (
    <span
      className={mergeClassNames(
        "inline-flex items-center rounded-full border border-border",
        isShown && "border-brand/40 bg-brand-tint text-brand",
      )}
    >
      <button
        type="button"
        aria-pressed={isShown}
        title={t(`${TEXTS}.view${kindText}Tooltip`, { provider, date: formatDateTime(date) })}
        onClick={() => onSelect(providerId)}
        className="min-h-10 pl-3 max-sm:min-h-11"
      >
        {shortLabel(provider)} · <RelativeTimeLabel date={date} />
      </button>
      <button
        type="button"
        aria-label={t(`${TEXTS}.delete${kindText}Aria`, { provider })}
        title={t(`${TEXTS}.delete${kindText}Tooltip`, { provider })}
        onClick={() => onDelete(providerId)}
        className="flex size-10 items-center justify-center hover:text-loss max-sm:size-11"
      >
        <X aria-hidden size={14} />
      </button>
    </span>
  );
}

interface AnalysisOriginProps {
  kind: AnalysisKind;
  analysis: Dated;
}

/** Who made an analysis, and when. */
export function AnalysisOrigin({ kind, analysis: { date, provider } }: AnalysisOriginProps) {
  const { t } = useTranslation();
  // Unlike the chips, this doesn't fall back to the id: without a known provider the badge is left
  // out and only the date remains.
  const known = findProvider(provider ?? "");
  // Completed with `positionDetail.` below, so a sector looks up
  // `positionDetail.sectorAnalysis.sectorAnalysisDone`.
  const doneKey =
    kind === "deep" ? "deepAnalysis.analysisDone" : "sectorAnalysis.sectorAnalysisDone";
  return (
    <p className="flex flex-wrap items-center gap-2 text-sm text-muted">
      <span title={formatDateTime(date)}>
        {t(`positionDetail.${doneKey}`)}{" "}
        <RelativeTimeLabel date={date} className="font-semibold text-text" />
      </span>
      {known && (
        <Badge
          title={t(`${TEXTS}.producedBy${kind === "deep" ? "" : "Sector"}Tooltip`, {
            provider: known.label,
            hint: t(`aiProviders.${known.id}.qualityHint`),
          })}
        >
          {kind === "deep" && known.emoji} {shortLabel(known.label)}
        </Badge>
      )}
    </p>
  );
}
