/*
 * Draws the overview page in stages. It waits until portfolio and journal are read, computes the
 * figures from the scoped accounts and positions, and then shows either the welcome or the
 * figures, with the details following after a paint. Positions of archived accounts are removed
 * once, and figures, notices and details share the result. The tour stands outside both branches,
 * so it stays mounted when the first position arrives.
 */
import { type ReactNode, Suspense, startTransition, useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { transactionStore } from "../../core/journal/transactionStore";
import { excludeArchivedAccountPositions } from "../../core/portfolio/accounts/derivedAccounts";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useReading } from "../../core/storage/useReading";
import { useFiscalRates } from "../../core/tax/useFiscalRates";
import { useScopedAccounts, useScopedPositions } from "../../core/valuation/hooks";
import { afterPaint } from "../../ui/afterPaint";
import { lazy, lazyPage } from "../../ui/lazy";
import { PageHeader } from "../../ui/PageHeader";
import { UnreadNotice } from "../../ui/UnreadNotice";
import { useNoonToday } from "../../ui/useToday";
import { VersementsPendingBanners } from "../contributions/EcheancesPendingBanner";
import { TitulaireScopeBanner } from "../household/TitulaireScopeBanner";
import { useTour } from "../onboarding/useTour";
import { LinesAtCostNotice, LinesWithoutCostNotice } from "../positions/lineNotices";
import { PortfolioHeader } from "../positions/PortfolioHeader";
import { overviewFigures } from "./figures";
import { HeadlineFigures } from "./HeadlineFigures";
import { ImportButtons } from "./ImportButtons";

const Welcome = lazy(() => import("./Welcome").then((module) => ({ default: module.Welcome })));

/**
 * Drawn here only in the empty branch. With positions, OverviewDetails draws the questions itself,
 * so they appear once in either case.
 */
const OpenQuestions = lazy(() =>
  import("../journal/questions/OpenQuestions").then((module) => ({
    default: module.OpenQuestions,
  })),
);

const OverviewDetails = lazyPage(() =>
  import("./OverviewDetails").then((module) => ({ default: module.OverviewDetails })),
);

/** Everything that the active holder owns, at a glance. */
export function SynthesePage() {
  // A failure is looked for before "running", so one failed store brings the notice even while the
  // other is still being read. Until both are done Overview isn't mounted, which keeps its figures
  // and the tour from starting on empty stores.
  const readings = [useReading(portfolioStore), useReading(transactionStore)];
  // Without the journal the figures would be those of other holdings.
  if (readings.includes("failed")) return <Unreadable />;
  return readings.includes("running") ? null : <Overview />;
}

function Unreadable() {
  const { t } = useTranslation();
  return (
    <div className="space-y-6">
      <PageHeader title={t("synthese.title")} />
      <UnreadNotice />
    </div>
  );
}

function Overview() {
  const { t } = useTranslation();
  const accounts = useScopedAccounts();
  const allPositions = useScopedPositions();
  // Memoized because the array's identity matters further down: the figures here and the tickers
  // in OverviewDetails are recomputed whenever it changes.
  const positions = useMemo(
    () => excludeArchivedAccountPositions(allPositions, accounts),
    [accounts, allPositions],
  );
  const rates = useFiscalRates();
  const now = useNoonToday();
  const figures = useMemo(
    () => overviewFigures(positions, accounts, rates, now),
    [positions, accounts, rates, now],
  );
  // Two or more accounts in scope rule out the automatic opening. The hook runs before the
  // branches, as React needs; the banner shows only with positions, while Welcome has its own
  // button for startTour.
  const { tour, banner, startTour } = useTour(accounts.length);
  // Judged after the archived accounts are removed, so somebody whose positions all lie in those
  // sees the welcome too. Cash doesn't count as a position.
  const isEmpty = positions.length === 0;
  return (
    <div className="space-y-6">
      <TitulaireScopeBanner />
      <PortfolioHeader
        title={t("synthese.title")}
        subtitle={t(`synthese.${isEmpty ? "emptySubtitle" : "subtitle"}`)}
        rightSlot={!isEmpty && <ImportButtons />}
      />
      {isEmpty ? (
        <>
          <OpenQuestions accounts={accounts} />
          <Welcome accounts={accounts} financialAssetsEur={figures.cash} onTour={startTour} />
        </>
      ) : (
        <>
          <VersementsPendingBanners />
          {banner}
          <HeadlineFigures {...figures} />
          <LinesAtCostNotice positions={positions} />
          <LinesWithoutCostNotice positions={positions} />
          <AfterFigures>
            <OverviewDetails
              positions={positions}
              accounts={accounts}
              totalAssetsEur={figures.totalAssets}
            />
          </AfterFigures>
        </>
      )}
      {tour}
    </div>
  );
}

/** Drawn once the figures above are on screen: they would wait for all that stands below them. */
function AfterFigures({ children }: { children: ReactNode }) {
  const [isDue, setIsDue] = useState(false);
  // What afterPaint returns becomes the effect's cleanup, for a page that is left early.
  // startTransition marks the drawing as not urgent, so React can interrupt it for input. The
  // Suspense has no fallback: the place stays blank while the details load, and the figures above
  // remain visible.
  useEffect(() => afterPaint(() => startTransition(() => setIsDue(true))), []);
  return isDue && <Suspense>{children}</Suspense>;
}
