/*
 * Shows the stored AI analysis of an instrument in a collapsible section and lets the user run,
 * choose or delete one. Analyses live in `analysisStore`, by instrument and then by provider; the
 * section picks the one to show and counts the articles that are newer. A run passes through the
 * key check and the demo confirmation before it reaches the store, whose update brings the result
 * back on screen. Only the expansion and the last failure are kept locally. Advice is filtered out
 * when an analysis is drawn, not when it is stored.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { formatDateTime } from "../../../core/format/dates";
import { useDemoConfirm } from "../../../core/portfolio/demo/demoRuns";
import { openConfirm } from "../../../core/requests/dialogs";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { knownFigure, type ValuedPosition } from "../../../core/valuation/valuation";
import { Badge, type BadgeVariant } from "../../../ui/Badge";
import { CollapsibleSection } from "../../../ui/CollapsibleSection";
import { bold, RichText } from "../../../ui/RichText";
import { AiDisclaimer } from "../../ai/AiDisclaimer";
import {
  countAdvice,
  recommendedActionItems,
  stripAdviceSentences,
  withoutAdvice,
} from "../../ai/analysis/advice";
import { analysisStore, stockAnalysisKey } from "../../ai/analysis/analysisStore";
import type { StockAnalysis } from "../../ai/analysis/records";
import { useAiConfig } from "../../ai/config";
import { findProvider } from "../../ai/providers";
import type { Verdict } from "../../scoring/verdicts";
import { AnalysisActions, AnalysisFailure, MissingApiKeyHint } from "./AnalysisPills";
import { AnalysisTile, Points } from "./AnalysisTile";
import { NewSourcesNotice } from "./NewSourcesNotice";
import { NewsList } from "./NewsList";
import { type InstrumentNews, newSourcesSince } from "./news";
import { AnalysisOrigin, ProviderChips } from "./ProviderChips";
import { analysesOf, useProviderChoice } from "./useProviderChoice";

const TEXTS = "positionDetail";

interface DeepAnalysisSectionProps {
  line: ValuedPosition;
  news: InstrumentNews;
  isFund: boolean;
}

/** What the AI says of the instrument, on which news it rests, and the way to ask it. */
export function DeepAnalysisSection({ line, news, isFund }: DeepAnalysisSectionProps) {
  const { t } = useTranslation();
  const [isExpanded, setIsExpanded] = useState(false);
  // The failure is kept with the set of analyses it belongs to, compared by identity. As soon as
  // the store holds another set for this instrument, the message no longer shows, without an
  // effect to clear it.
  const [failure, setFailure] = useState<{ error: string; analyses: unknown }>();
  const { apiKey } = useAiConfig();
  const confirmDemo = useDemoConfirm();
  const analyses = useStore(analysisStore, (state) => state.analysesParTicker);
  // The key depends on the stored analyses as well as on the line, so it is worked out again when
  // they change. Running, choosing and deleting all use this one key.
  const stockKey = stockAnalysisKey(line, analyses);
  // Selecting a boolean means that a run for another instrument doesn't redraw this section.
  const isRunning = useStore(analysisStore, (state) => state.loadingTicker === stockKey);
  const { byProvider, shown, choose } = useProviderChoice(analyses, stockKey);
  const newSources = newSourcesSince(shown, shown?.news, news);
  // Another analysis makes the last failure a thing of the past.
  const error = failure?.analyses === byProvider ? failure.error : undefined;

  // The order matters: the section opens first so that the missing key hint can be seen, and the
  // old failure is cleared only once the run is really going ahead. Declining the demo
  // confirmation leaves everything else as it was.
  const run = async () => {
    setIsExpanded(true);
    if (!apiKey) return;
    if (!(await confirmDemo(t("demoGuard.op.deep", { name: line.nom })))) return;
    setFailure(undefined);
    const { ticker, otherTickers, nom, coursActuelDevise: devise, compte, type, secteur } = line;
    // The price goes through `knownFigure` instead of being read straight from the line as the
    // other fields are.
    const stock = { ticker, nom, cours: knownFigure(line, "coursActuel"), devise, compte, type };
    // The articles are copied into a new array, so the run works on the list as it stood at the
    // start.
    const outcome = await analysisStore
      .getState()
      .runAnalyseStock({ ...stock, otherTickers, secteur }, apiKey, [...news.articles]);
    // An answer that couldn't be saved is there all the same.
    const { analysesParTicker } = analysisStore.getState();
    // The set is read from the store after the run, since `analyses` in this closure dates from
    // the click. If an answer arrived but couldn't be saved, the set has changed; a failure tied
    // to the older one would be hidden at once.
    if (outcome.error) {
      setFailure({ error: outcome.error, analyses: analysesOf(analysesParTicker, stockKey) });
    }
  };
  // Removes one provider's analysis and leaves those of the others. The confirmation names
  // provider, date and ticker, so the user can tell which one will go; a provider that isn't found
  // appears by its id.
  const handleDeleteStockAnalysis = async (providerId: string) => {
    const provider = findProvider(providerId)?.label ?? providerId;
    const date = formatDateTime(byProvider[providerId]?.date);
    const isConfirmed = await openConfirm({
      title: t(`${TEXTS}.deleteAnalysis.stockTitle`, { provider, date, ticker: line.ticker }),
      message: t(`${TEXTS}.deleteAnalysis.stockMessage`),
      warning: t(`${TEXTS}.deleteAnalysis.irreversible`),
      tone: "danger",
      confirmLabel: t(`${TEXTS}.actions.delete`),
    });
    if (!isConfirmed) return;
    const { deleteStockAnalysis } = analysisStore.getState();
    // A failed deletion is reported here, so the promise that the click handler discards doesn't
    // reject because of it.
    await deleteStockAnalysis(stockKey, providerId).catch(alertSaveFailure);
  };

  // Being a fund comes before the type, so a fund is titled as an ETF whatever its `type`; only
  // then is ACTION told apart from the rest.
  const titleKey = isFund ? "titleEtf" : line.type === "ACTION" ? "titleStock" : "titleOther";
  // During a run the previous analysis stays readable, while the notice of new sources and the
  // empty state give way to the progress text. Without a key, stored analyses are still shown
  // below the hint. The empty state needs a key, so it never appears together with that hint.
  return (
    <CollapsibleSection
      emoji="🔍"
      title={t(`${TEXTS}.deepAnalysis.${titleKey}`)}
      expanded={isExpanded}
      onExpandedChange={setIsExpanded}
      collapsedSummary={shown && <VerdictBadge verdict={shown.verdict} />}
      rightSlot={
        <AnalysisActions
          kind="deep"
          newSources={newSources}
          hasAnalysis={shown !== undefined}
          running={isRunning}
          onRun={() => void run()}
        />
      }
    >
      <div className="space-y-4">
        {!apiKey && <MissingApiKeyHint />}
        {error && <AnalysisFailure error={error} />}
        {isRunning && (
          <p role="status" className="text-muted">
            {t(`${TEXTS}.deepAnalysis.analyzingHint`)}
          </p>
        )}
        {shown && !isRunning && (
          <NewSourcesNotice kind="deep" count={newSources} shown={shown} byProvider={byProvider} />
        )}
        {!shown && apiKey && !isRunning && <NotYetAnalysed news={news} />}
        {shown && (
          <>
            <ProviderChips
              kind="deep"
              byProvider={byProvider}
              shown={shown.provider}
              onSelect={choose}
              onDelete={(providerId) => void handleDeleteStockAnalysis(providerId)}
            />
            <Analysis analysis={shown} isFund={isFund} />
          </>
        )}
      </div>
    </CollapsibleSection>
  );
}

/**
 * The list of available articles appears only when there is at least one, and the button to
 * refresh them comes with it.
 */
function NotYetAnalysed({ news }: { news: InstrumentNews }) {
  const { t } = useTranslation();
  const { articles, loading, fetchedAt, refresh } = news;
  return (
    <>
      <p className="text-muted">
        <RichText i18nKey={`${TEXTS}.deepAnalysis.emptyState`} tags={{ 0: bold }} />
      </p>
      {articles.length > 0 && (
        <NewsList
          news={articles}
          label={t(`${TEXTS}.deepAnalysis.availableNewsLabel`)}
          refresh={{ run: refresh, isRunning: loading, lastAt: fetchedAt }}
        />
      )}
    </>
  );
}

/**
 * Sets the order of the tiles. Each name is both a field of `axes` and the end of a translation
 * key, so it has to exist in both.
 */
const AXES = ["cost", "exposure", "ai_etf"] as const;

/** The application gives no advice: what the AI says beyond information is left out. */
function Analysis({ analysis, isFund }: { analysis: StockAnalysis; isFund: boolean }) {
  const { t } = useTranslation();
  const text = (key: string) => t(`${TEXTS}.deepAnalysis.${key}`);
  // An analysis stored without news counts as having none, so no source list is drawn for it.
  const { axes, news = [], catalyseur_court_terme: soon, catalyseur_long_terme: later } = analysis;
  const keyPoints = withoutAdvice(analysis.points_cles);
  const risks = withoutAdvice(analysis.risques);
  // Counted on the analysis as it came, not on the filtered texts, so that the reader can be told
  // how much was left out.
  const adviceCount = countAdvice(analysis);
  // The key changes with provider and date, so choosing another analysis mounts a new article and
  // plays the fade-in again.
  return (
    <article key={`${analysis.provider} ${analysis.date}`} className="animate-fade-in space-y-4">
      <div className="flex flex-wrap items-center gap-2">
        <VerdictBadge verdict={analysis.verdict} />
        <AnalysisOrigin kind="deep" analysis={analysis} />
      </div>
      <p className="whitespace-pre-line">{stripAdviceSentences(analysis.synthese)}</p>
      {isFund && axes && (
        <div className="grid gap-3 sm:grid-cols-3">
          {AXES.map((axis) => {
            // An axis that the AI said nothing about gives no tile, and the others move up.
            const said = axes[axis];
            return (
              said && (
                <AnalysisTile
                  key={axis}
                  title={t(`verdictAggregation.criterion.${axis}`)}
                  tooltip={said.rationale}
                >
                  {said.tagline}
                </AnalysisTile>
              )
            );
          })}
        </div>
      )}
      {keyPoints.length > 0 && (
        <section>
          <h4 className="mb-1 font-semibold">{text("keyPoints")}</h4>
          <Points points={keyPoints} />
        </section>
      )}
      <div className="grid gap-3 empty:hidden sm:grid-cols-2">
        {soon && (
          <AnalysisTile title={text("catalystShort")} tone="yellow">
            {soon}
          </AnalysisTile>
        )}
        {later && (
          <AnalysisTile title={text("catalystLong")} tone="blue">
            {later}
          </AnalysisTile>
        )}
        {risks.length > 0 && (
          <AnalysisTile title={text("mainRisks")} tone="orange" className="sm:col-span-2">
            <Points points={risks} />
          </AnalysisTile>
        )}
      </div>
      <RecommendedActionList text={analysis.recommandation_action} />
      {adviceCount > 0 && (
        <p className="text-sm text-muted">
          {t(`${TEXTS}.deepAnalysis.adviceLeftOut`, { count: adviceCount })}
        </p>
      )}
      <AiDisclaimer />
      {news.length > 0 && (
        <NewsList
          news={news}
          label={t(`${TEXTS}.deepAnalysis.sourcesAnalyzedLabel`, { count: news.length })}
        />
      )}
    </article>
  );
}

/**
 * Draws nothing when no item comes out of the text, so the heading never stands alone.
 */
function RecommendedActionList({ text }: { text: string | undefined }) {
  const { t } = useTranslation();
  const items = recommendedActionItems(text);
  if (items.length === 0) return null;
  return (
    <section>
      <h4 className="mb-1 font-semibold">{t(`${TEXTS}.deepAnalysis.recommendedAction`)}</h4>
      <Points points={items} />
    </section>
  );
}

/**
 * Typed as a full record: a verdict added to `Verdict` won't compile until it has a colour here.
 */
const VERDICT_LOOKS: Record<Verdict, BadgeVariant> = {
  renforcer: "green",
  conserver: "blue",
  alleger: "orange",
  vendre: "red",
};

function VerdictBadge({ verdict }: { verdict: Verdict }) {
  const { t } = useTranslation();
  return (
    <Badge variant={VERDICT_LOOKS[verdict]}>{t(`${TEXTS}.deepAnalysis.verdict.${verdict}`)}</Badge>
  );
}
