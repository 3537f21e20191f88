/*
 * Warns that articles have appeared which the analysis on show doesn't know. The caller counts
 * them, and a count of zero renders nothing. Otherwise the stored analyses are searched for a more
 * recent one by another provider, and the result decides how the notice ends: it either points to
 * that analysis, with its provider and age, or says that the analysis can be run again.
 */
import { useTranslation } from "react-i18next";
import { formatDateTime } from "../../../core/format/dates";
import { Notice } from "../../../ui/Notice";
import { RelativeTimeLabel } from "../../../ui/RelativeTimeLabel";
import { bold, RichText } from "../../../ui/RichText";
import { findProvider, shortLabel } from "../../ai/providers";
import type { AnalysisKind } from "./AnalysisPills";

interface Dated {
  date: string;
  provider?: string;
}

/** Another provider may have read them already. */
function newerAnalysisOf<Analysis extends Dated>(
  byProvider: Readonly<Record<string, Analysis>>,
  shown: Dated,
): [providerId: string, analysis: Analysis] | undefined {
  // Dates that can't be parsed become NaN, which is never greater, so such records drop out. The
  // strict comparison also drops a record as old as the one shown, even when `shown` names no
  // provider. With nothing left, `[0]` gives undefined.
  return Object.entries(byProvider)
    .filter(([id, { date }]) => id !== shown.provider && Date.parse(date) > Date.parse(shown.date))
    .sort(([, a], [, b]) => Date.parse(b.date) - Date.parse(a.date))[0];
}

interface NewSourcesNoticeProps {
  kind: AnalysisKind;
  count: number;
  shown: Dated;
  byProvider: Readonly<Record<string, Dated>>;
}

/** Articles that the analysis on show doesn't know, and what can be done about it. */
export function NewSourcesNotice({ kind, count, shown, byProvider }: NewSourcesNoticeProps) {
  const { t } = useTranslation();
  if (count === 0) return null;
  const texts = `positionDetail.${kind}Analysis`;
  const newer = newerAnalysisOf(byProvider, shown);
  return (
    <Notice tone="warning" className="text-sm">
      <strong className="font-semibold">{t(`${texts}.newSourcesCount`, { count })}</strong>{" "}
      {t(`${texts}.sinceAnalysis`, { date: formatDateTime(shown.date) })}
      {newer ? (
        <RichText
          i18nKey={`${texts}.newerFromOtherProvider`}
          values={{ provider: shortLabel(findProvider(newer[0])?.label ?? newer[0]) }}
          tags={{ 2: bold, 5: () => <RelativeTimeLabel date={newer[1].date} /> }}
        />
      ) : (
        <RichText i18nKey={`${texts}.canReanalyze`} tags={{ 2: bold }} />
      )}
    </Notice>
  );
}
