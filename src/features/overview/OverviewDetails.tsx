/*
 * Assembles what the overview shows below its headline figures, from open questions to upcoming
 * earnings. Positions and accounts come from the parent; the journal and the fundamentals are read
 * here once, so that the income cards work from the same answer. The two filters live as state in
 * Movements, which is why a change of filter draws the performer lists again without touching the
 * other cards.
 */
import { Suspense, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import type { Account } from "../../core/accounts/records";
import { entriesOf } from "../../core/journal/engine";
import { useFundamentals } from "../../core/market/fundamentals";
import { useJournal } from "../../core/portfolio/journal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { lazyPage } from "../../ui/lazy";
import { AccountCardsGrid } from "../accounts/AccountCardsGrid";
import { DividendsCard } from "../income/DividendsCard";
import { EarningsAlertCard, UpcomingEarningsCard } from "../income/EarningsCards";
import { OpenQuestions } from "../journal/questions/OpenQuestions";
import { NetWorthSection } from "../networth/NetWorthSection";
import { applyPortfolioFilters } from "../positions/filters";
import { PortfolioFilters } from "../positions/PortfolioFilters";
import { openPositionDetail } from "../requests/openers";
import { PerformerLists } from "./PerformerLists";

/**
 * The charts are loaded apart from this module. Their own Suspense holds a placeholder of fixed
 * height, so the rest of the page stays visible while they load.
 */
const Allocation = lazyPage(() =>
  import("./Allocation").then((module) => ({ default: module.Allocation })),
);

interface PositionsProps {
  positions: readonly ValuedPosition[];
}

interface OverviewDetailsProps extends PositionsProps {
  accounts: Account[];
  /**
   * Becomes the financial part of the net worth section. The overview passes its total assets,
   * which include cash.
   */
  totalAssetsEur: number;
}

/** What stands below the figures of the overview and explains them. */
export function OverviewDetails({ positions, accounts, totalAssetsEur }: OverviewDetailsProps) {
  const journal = useJournal();
  // The journal may tell of accounts that aren't in the list, and without the filter their entries
  // would reach the dividends card. With accounts a and b, an entry of account c is dropped. The
  // Set spares a search through the accounts for each entry.
  const entries = useMemo(() => {
    const accountIds = new Set(accounts.map(({ id }) => id));
    return entriesOf(journal).filter(({ accountId }) => accountIds.has(accountId));
  }, [journal, accounts]);
  // Memoized so that useFundamentals gets a new array only when the positions change. A share held
  // in two accounts appears twice.
  const tickers = useMemo(() => positions.map(({ ticker }) => ticker), [positions]);
  const { data: fundamentalsByTicker, failed: unread } = useFundamentals(tickers);
  const income = {
    positions,
    fundamentalsByTicker,
    unread,
    onOpenPosition: openPositionDetail,
  };
  return (
    <>
      <OpenQuestions accounts={accounts} />
      <EarningsAlertCard {...income} />
      <AccountCardsGrid positions={positions} accounts={accounts} />
      <NetWorthSection financialAssetsEur={totalAssetsEur} />
      <Movements positions={positions} />
      <Suspense fallback={<div className="h-96" />}>
        <Allocation positions={positions} />
      </Suspense>
      <DividendsCard {...income} transactions={entries} />
      <UpcomingEarningsCard {...income} />
    </>
  );
}

/** The filters restrict the two lists, nothing else on the page. */
function Movements({ positions }: PositionsProps) {
  const { t } = useTranslation();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  // Undefined means that nothing is chosen; the count next to the filters appears once either of
  // the two is set.
  const [secteur, setSecteur] = useState<string>();
  const [devise, setDevise] = useState<string>();
  // The filter comes before the ranking, so the lists show the best and worst of the chosen sector
  // and currency, not the winners of the whole portfolio thinned out.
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
