/*
 * Builds the page of three tabs on which a user compares holdings, weighs their allocation and
 * looks for new ones. The address is read once, for the tab to open on and whether to start with
 * favorites; after that the open tab lives in local state. OpenTab holds the contents back until
 * both the portfolio and the journal are read, and TabOfPositions then narrows the positions in
 * scope to open ones of active accounts and hands them to the comparison or the allocation.
 */
import { ChartPie, Compass, Scale } from "lucide-react";
import { useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useSearchParams } from "react-router";
import { useStore } from "zustand";
import { transactionStore } from "../../core/journal/transactionStore";
import { openPositionsOfActiveAccounts } from "../../core/portfolio/accounts/derivedAccounts";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useReading } from "../../core/storage/useReading";
import { useScopedPositions } from "../../core/valuation/hooks";
import { InvestmentDisclaimer } from "../../ui/InvestmentDisclaimer";
import { PageHeader } from "../../ui/PageHeader";
import { Tabs } from "../../ui/Tabs";
import { UnreadNotice } from "../../ui/UnreadNotice";
import { analysisStore } from "../ai/analysis/analysisStore";
import { TitulaireScopeBanner } from "../household/TitulaireScopeBanner";
import { AllocationTab } from "./allocation/AllocationTab";
import { CompareTab } from "./compare/CompareTab";
import { useCompareData } from "./compare/useCompareData";
import { DiscoveryTab } from "./discovery/DiscoveryTab";
import { type DecisionsQuery, readDecisionsQuery } from "./query";

const TEXTS = "decisions";

/**
 * Each value is what the tab state holds and what TabOfPositions tests; key only finds the texts,
 * so "comparer" takes its label from tabs.analyser.
 */
const TABS = [
  { value: "comparer", key: "analyser", Icon: Scale },
  { value: "allocation", key: "allocation", Icon: ChartPie },
  { value: "decouverte", key: "decouverte", Icon: Compass },
] as const;

/** What the user does with what he holds or follows: compare, weigh, and find something new. */
export function DecisionsPage() {
  const { t } = useTranslation();
  const [query] = useSearchParams();
  // The initializer runs on the first render only, so a later change of the query doesn't move the
  // user off the tab he has chosen.
  const [opening] = useState(() => readDecisionsQuery(query));
  const [tab, setTab] = useState(opening.tab);
  // void makes the effect return undefined; React would take any other returned value for a
  // cleanup function.
  useEffect(() => void analysisStore.getState().init(), []);
  return (
    <div className="space-y-6">
      <TitulaireScopeBanner />
      <PageHeader title={t(`${TEXTS}.title`)} subtitle={t(`${TEXTS}.subtitle`)} />
      <InvestmentDisclaimer foldable />
      <Tabs
        label={t(`${TEXTS}.title`)}
        value={tab}
        onChange={setTab}
        tabs={TABS.map(({ value, key, Icon }) => ({
          value,
          label: t(`${TEXTS}.tabs.${key}`),
          hint: t(`${TEXTS}.tabs.${key}Desc`),
          icon: <Icon aria-hidden size={16} />,
        }))}
      >
        <OpenTab tab={tab} startsWithFavorites={opening.startsWithFavorites} />
      </Tabs>
    </div>
  );
}

/** Without the journal the figures would be those of other holdings. */
function OpenTab(props: DecisionsQuery) {
  // Both hooks run on each render, before any return, as React needs the same hooks in the same
  // order.
  const readings = [useReading(portfolioStore), useReading(transactionStore)];
  // Failure is tested before "running": once one reading has failed, the notice shows without
  // waiting for the other.
  if (readings.includes("failed")) return <UnreadNotice />;
  return readings.includes("running") ? null : <TabOfPositions {...props} />;
}

function TabOfPositions({ tab, startsWithFavorites }: DecisionsQuery) {
  const allPositions = useScopedPositions();
  const accounts = useStore(portfolioStore, (state) => state.accounts);
  const positions = useMemo(
    () => openPositionsOfActiveAccounts(allPositions, accounts),
    [allPositions, accounts],
  );
  // Computed whatever the tab, because a hook can't stand behind the returns below.
  const compared = useCompareData(positions);
  if (tab === "decouverte") return <DiscoveryTab />;
  if (tab === "allocation") return <AllocationTab positions={positions} />;
  return <CompareTab {...compared} startsWithFavorites={startsWithFavorites} />;
}
