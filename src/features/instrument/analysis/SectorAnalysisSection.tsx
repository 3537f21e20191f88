/*
 * Shows what a sector-wide AI analysis says of one instrument, and lets the user run, switch or
 * delete such analyses. Analyses are stored per sector and provider, so instruments of one sector
 * share them, and each picks its own entry by ticker. A run collects the positions of the sector,
 * passes them to the store and keeps only the error; the result comes back through the
 * subscription to the store. What is rendered depends first on whether an analysis exists, then on
 * whether there is an API key.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { formatDateTime } from "../../../core/format/dates";
import { normalizeTicker } from "../../../core/format/text";
import { useDemoConfirm } from "../../../core/portfolio/demo/demoRuns";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { sectorName, UNCATEGORIZED_SECTOR_ID } from "../../../core/reference/sectors";
import { openConfirm } from "../../../core/requests/dialogs";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { usePositionsWithQuotes } from "../../../core/valuation/hooks";
import { knownFigure, type ValuedPosition } from "../../../core/valuation/valuation";
import { CollapsibleSection } from "../../../ui/CollapsibleSection";
import { bold, RichText } from "../../../ui/RichText";
import { analysisStore } from "../../ai/analysis/analysisStore";
import type { SectorAnalysis } from "../../ai/analysis/records";
import { useAiConfig } from "../../ai/config";
import { findProvider } from "../../ai/providers";
import { AnalysisActions, AnalysisFailure, MissingApiKeyHint } from "./AnalysisPills";
import { AnalysisTile } from "./AnalysisTile";
import { NewSourcesNotice } from "./NewSourcesNotice";
import { NewsList } from "./NewsList";
import { type InstrumentNews, newSourcesSince } from "./news";
import { AnalysisOrigin, ProviderChips } from "./ProviderChips";
import { useProviderChoice } from "./useProviderChoice";

const TEXTS = "positionDetail";

interface SectorAnalysisSectionProps {
  line: ValuedPosition;
  news: InstrumentNews;
}

/** What the AI says of the instrument when it looks at its whole sector. */
export function SectorAnalysisSection({ line, news }: SectorAnalysisSectionProps) {
  const { t } = useTranslation();
  const [isExpanded, setIsExpanded] = useState(false);
  // Only the outcome of the last run from this component. It stays hidden during a run and is
  // cleared once the next one is confirmed, so declining the demo's question leaves it in place.
  const [error, setError] = useState<string | null>(null);
  const { apiKey } = useAiConfig();
  const confirmDemo = useDemoConfirm();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  const positions = usePositionsWithQuotes();
  // `||` also replaces an empty sector. The filter in the run below must use the same fallback, or
  // uncategorized positions wouldn't be found as one group.
  const sectorId = line.secteur || UNCATEGORIZED_SECTOR_ID;
  const secteur = sectorName(sectorId, customSectors);
  const analyses = useStore(analysisStore, (state) => state.analysesParSecteur);
  // The store names one loading sector. Comparing it with this one keeps the section idle while
  // another sector is analysed, and shows the run on any instrument of the same sector.
  const isRunning = useStore(analysisStore, (state) => state.loadingSecteur === sectorId);
  const { byProvider, shown, choose } = useProviderChoice(analyses, sectorId);
  // The last argument asks for the strict count, which leaves out articles without a date.
  const newSources = newSourcesSince(shown, shown?.source_news, news, true);

  // Opens the section before checking the key, so that without a key or an earlier analysis the
  // click reveals the hint about the missing key. The demo's question comes before anything is
  // sent, and declining it ends the run there.
  const handleRefreshSectorAnalysis = async () => {
    setIsExpanded(true);
    if (!apiKey) return;
    const operation = t("demoGuard.op.sector", { secteur, ticker: line.ticker });
    if (!(await confirmDemo(operation))) return;
    setError(null);
    const held = positions.filter(
      (position) => (position.secteur || UNCATEGORIZED_SECTOR_ID) === sectorId,
    );
    // Tickers are normalized on both sides, so that a held instrument written differently isn't
    // added a second time.
    const isHeld = held.some(
      ({ ticker }) => normalizeTicker(ticker) === normalizeTicker(line.ticker),
    );
    // An instrument that isn't held goes in front of those that are: with GFI on show and NEM
    // held, the list is GFI, NEM. If it is held, the list is just the held positions in their own
    // order.
    const analysed = (isHeld ? held : [line, ...held]).map((position) => ({
      ticker: position.ticker,
      nom: position.nom,
      cours: knownFigure(position, "coursActuel"),
      devise: position.coursActuelDevise,
    }));
    // Only the error is taken from the outcome. The analysis itself arrives through
    // `analysesParSecteur`, which renders the section again.
    const outcome = await analysisStore.getState().runAnalyseSecteur(sectorId, analysed, apiKey);
    setError(outcome.error);
  };
  // Provider and date go into the question, so that the user sees which of several analyses is
  // about to go. Nothing is deleted unless the answer is yes.
  const handleDeleteSectorAnalysis = async (providerId: string) => {
    const provider = findProvider(providerId)?.label ?? providerId;
    const date = formatDateTime(byProvider[providerId]?.date);
    const isConfirmed = await openConfirm({
      title: t(`${TEXTS}.deleteAnalysis.sectorTitle`, { provider, date, secteur }),
      message: t(`${TEXTS}.deleteAnalysis.sectorMessage`),
      warning: t(`${TEXTS}.deleteAnalysis.irreversible`),
      tone: "danger",
      confirmLabel: t(`${TEXTS}.actions.delete`),
    });
    if (!isConfirmed) return;
    const { deleteSectorAnalysis } = analysisStore.getState();
    // The caller discards this promise with `void`, so a failed deletion has to be caught here to
    // reach the user.
    await deleteSectorAnalysis(sectorId, providerId).catch(alertSaveFailure);
  };

  // An earlier analysis stays readable while a new one runs, and a failure appears above it
  // instead of replacing it. The notice about new sources is held back during a run, which may
  // make it obsolete.
  return (
    <CollapsibleSection
      emoji="✨"
      title={t(`${TEXTS}.sectorAnalysis.title`)}
      subtitle={t(`${TEXTS}.sectorAnalysis.subtitle`, { secteur })}
      expanded={isExpanded}
      onExpandedChange={setIsExpanded}
      rightSlot={
        <AnalysisActions
          kind="sector"
          newSources={newSources}
          hasAnalysis={shown !== undefined}
          running={isRunning}
          onRun={() => void handleRefreshSectorAnalysis()}
        />
      }
    >
      <div className="space-y-4">
        {error && !isRunning && <AnalysisFailure error={error} />}
        {shown ? (
          <>
            {!isRunning && (
              <NewSourcesNotice
                kind="sector"
                count={newSources}
                shown={shown}
                byProvider={byProvider}
              />
            )}
            <ProviderChips
              kind="sector"
              byProvider={byProvider}
              shown={shown.provider}
              onSelect={choose}
              onDelete={(providerId) => void handleDeleteSectorAnalysis(providerId)}
            />
            <Analysis analysis={shown} ticker={line.ticker} />
          </>
        ) : apiKey ? (
          <p className="text-muted">
            <RichText
              i18nKey={`${TEXTS}.sectorAnalysis.cta`}
              values={{ secteur }}
              tags={{ 0: bold }}
            />
          </p>
        ) : (
          <MissingApiKeyHint />
        )}
      </div>
    </CollapsibleSection>
  );
}

function Analysis({ analysis, ticker }: { analysis: SectorAnalysis; ticker: string }) {
  const { t } = useTranslation();
  const key = normalizeTicker(ticker);
  // The analysis covers the whole sector, so the entry of this instrument has to be found by
  // normalized ticker. The answer may have none, and then `NothingSaid` takes over.
  const entry = analysis.analyses.find((each) => normalizeTicker(each.ticker) === key);
  const sourceNews = analysis.source_news ?? [];
  if (!entry) return <NothingSaid analysis={analysis} ticker={ticker} />;
  const { justification, catalyseur_court_terme: catalyst, risque_principal: risk } = entry;
  // The date as key makes React mount the article anew when another analysis is chosen: the
  // fade-in plays again and an opened source list folds up. Without a fresh count 0 is passed to
  // the list, because its default would count by today's date rather than that of the analysis.
  // The grid hides itself when there is neither catalyst nor risk.
  return (
    <article key={analysis.date} className="animate-fade-in space-y-4">
      <AnalysisOrigin kind="sector" analysis={analysis} />
      <p className="whitespace-pre-line">{justification}</p>
      <div className="grid gap-3 empty:hidden sm:grid-cols-2">
        {catalyst && (
          <AnalysisTile title={t(`${TEXTS}.sectorAnalysis.catalyst`)} tone="yellow">
            {catalyst}
          </AnalysisTile>
        )}
        {risk && (
          <AnalysisTile title={t(`${TEXTS}.sectorAnalysis.risk`)} tone="orange">
            {risk}
          </AnalysisTile>
        )}
      </div>
      {sourceNews.length > 0 && (
        <NewsList
          news={sourceNews}
          label={t(`${TEXTS}.deepAnalysis.sourcesAnalyzedLabel`, { count: sourceNews.length })}
          freshCount={analysis.fresh_count ?? 0}
        />
      )}
    </article>
  );
}

/** The sector was analysed, and the answer doesn't speak of this instrument. */
function NothingSaid({ analysis, ticker }: { analysis: SectorAnalysis; ticker: string }) {
  const { t } = useTranslation();
  const texts = `${TEXTS}.sectorAnalysis.skipped`;
  const { date, fresh_count: fresh } = analysis;
  // A missing source list counts as 0 and ends the text after the advice. A fresh count of 0 is
  // still a known figure: 12 sources with 0 fresh use `sourcesWithFresh`, while 12 with undefined
  // use `sources`.
  const count = analysis.source_news?.length ?? 0;
  return (
    <p className="text-muted">
      <RichText
        i18nKey={`${texts}.lead`}
        values={{ date: formatDateTime(date), ticker }}
        tags={{ 0: bold }}
      />
      <RichText i18nKey={`${texts}.advice`} />
      {count > 0 && " "}
      {count > 0 &&
        t(`${texts}.${fresh === undefined ? "sources" : "sourcesWithFresh"}`, { count, fresh })}
    </p>
  );
}
