/*
 * Draws the portfolio's summary page from the accounts and positions in scope. SynthesePage drops
 * the lines of archived accounts, computes the headline figures from the rest, and shows either a
 * welcome or the full set of cards. The figures are drawn first; AfterFigures holds back the
 * heavier sections until a second render. The sector and currency filters live in Movements, so
 * choosing one redraws its two lists and leaves the figures and the other cards as they are.
 */
import { lazy, type ReactNode, Suspense, useDeferredValue, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { transactionStore } from "../../../core/journal/transactionStore";
import { useFundamentals } from "../../../core/market/fundamentals";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { useScopedAccounts, useScopedPositions } from "../../../core/valuation/hooks";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { VersementsPendingBanners } from "../../../journal/contributions/EcheancesPendingBanner";
import { NetWorthSection } from "../../../networth/NetWorthSection";
import { TitulaireScopeBanner } from "../../../shell/layout/TitulaireScopeBanner";
import { AccountCardsGrid } from "../accounts/AccountCardsGrid";
import { DividendsCard } from "../income/DividendsCard";
import { EarningsAlertCard, UpcomingEarningsCard } from "../income/EarningsCards";
import { openPositionDetail } from "../openers";
import { PortfolioHeader } from "../PortfolioHeader";
import { applyPortfolioFilters } from "../positions/filters";
import { PortfolioFilters } from "../positions/PortfolioFilters";
import { overviewFigures } from "./figures";
import { HeadlineFigures } from "./HeadlineFigures";
import { PerformerLists } from "./PerformerLists";
import { useTour } from "./useTour";
import { Welcome } from "./Welcome";

/**
 * React.lazy needs a module with a default export, so the named Allocation is wrapped as one. The
 * code loads when the component is first drawn, and the empty h-96 box holds its place meanwhile.
 */
const Allocation = lazy(() =>
  import("./Allocation").then((module) => ({ default: module.Allocation })),
);

/** Everything that the active holder owns, at a glance. */
export function SynthesePage() {
  const { t } = useTranslation();
  const accounts = useScopedAccounts();
  const allPositions = useScopedPositions();
  const isLoaded = useStore(portfolioStore, (state) => state.hydrated);
  // A line without compteId stays, since it can't be tied to an archived account. With account A
  // archived and B open, lines of A, of B and of no account leave the last two.
  const positions = useMemo(() => {
    const archived = new Set(accounts.filter(({ archivedAt }) => archivedAt).map(({ id }) => id));
    return allPositions.filter(({ compteId }) => !compteId || !archived.has(compteId));
  }, [accounts, allPositions]);
  // The figures get the positions without archived accounts, but the accounts in full.
  const figures = useMemo(() => overviewFigures(positions, accounts), [positions, accounts]);
  // The tour is drawn at the end of the page in both states, as the welcome can start it too; the
  // banner shows only when there are positions.
  const { tour, banner, startTour } = useTour(accounts.length);
  const isEmpty = positions.length === 0;
  const journal = useStore(transactionStore, (state) => state.transactions);
  // The store keeps transactions in a map; the array is rebuilt only when that map is replaced, so
  // DividendsCard gets the same reference between other renders.
  const entries = useMemo(() => [...journal.values()], [journal]);
  // One entry per line, not per security: a ticker held in two accounts stands here twice.
  const tickers = useMemo(() => positions.map(({ ticker }) => ticker), [positions]);
  // Props shared by the three income cards, so that they work from the same lines and the same
  // fundamentals.
  const income = {
    positions,
    fundamentalsByTicker: useFundamentals(tickers).data,
    // These cards know a ticker and not a whole line, so the detail opens from the ticker alone.
    onOpenPosition: (ticker: string) => openPositionDetail({ ticker }),
  };
  // Until the store is hydrated, an empty list would pass for an empty portfolio and show the
  // welcome. The return stands after all the hooks, because React needs them called in the same
  // order on each render.
  if (!isLoaded) return null;
  return (
    <div className="space-y-6">
      <TitulaireScopeBanner />
      <PortfolioHeader
        title={t("synthese.title")}
        subtitle={t(`synthese.${isEmpty ? "emptySubtitle" : "subtitle"}`)}
      />
      {isEmpty ? (
        <Welcome accounts={accounts} financialAssetsEur={figures.cash} onTour={startTour} />
      ) : (
        <>
          <VersementsPendingBanners />
          {banner}
          <HeadlineFigures {...figures} />
          <AfterFigures>
            <EarningsAlertCard {...income} />
            <AccountCardsGrid positions={positions} accounts={accounts} />
            <NetWorthSection financialAssetsEur={figures.totalAssets} />
            <Movements positions={positions} />
            <Suspense fallback={<div className="h-96" />}>
              <Allocation positions={positions} />
            </Suspense>
            <DividendsCard {...income} transactions={entries} />
            <UpcomingEarningsCard {...income} />
          </AfterFigures>
        </>
      )}
      {tour}
    </div>
  );
}

interface PositionsProps {
  positions: readonly ValuedPosition[];
}

/** The filters restrict the two lists, nothing else on the page. */
function Movements({ positions }: PositionsProps) {
  const { t } = useTranslation();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  // Undefined means no filter. Both choices are local state and are lost when the page is left.
  const [secteur, setSecteur] = useState<string>();
  const [devise, setDevise] = useState<string>();
  // With 12 positions of which 3 match, the status line gets count 3 and total 12. The filter
  // controls still receive the full list, so the choices don't shrink with the result.
  const listed = applyPortfolioFilters(positions, { secteur, devise });
  return (
    <section className="space-y-3">
      <div className="flex flex-wrap items-center gap-3">
        <PortfolioFilters
          positions={positions}
          customSectors={customSectors}
          filtreSecteur={secteur}
          onChangeSecteur={setSecteur}
          filtreDevise={devise}
          onChangeDevise={setDevise}
        />
        {(secteur || devise) && (
          <p role="status" className="text-sm text-muted">
            {t("synthese.filteredCount", { count: listed.length, total: positions.length })}
          </p>
        )}
      </div>
      <PerformerLists positions={listed} />
    </section>
  );
}

/** Drawn once the figures above are on screen: they would wait for all that stands below them. */
function AfterFigures({ children }: { children: ReactNode }) {
  // The first render gets false, the initial value, and React then schedules a background render
  // with true. Without the second argument the value would be true at once and nothing would be
  // held back.
  const isDue = useDeferredValue(true, false);
  // False draws nothing, so the children aren't rendered at all in the first pass.
  return isDue && children;
}
