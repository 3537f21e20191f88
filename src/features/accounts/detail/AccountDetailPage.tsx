/*
 * Lays out the page of one account. Quoted positions come in with closed lines included, are cut
 * down to this account and then split into views: all its lines, the open ones, and the two lists
 * that the filters return. Key figures, tax and cost notices work from the unfiltered views, while
 * exports, position lists, charts and income cards follow the filters. Which add dialog is open is
 * state held here, set by the actions, by the position list or by the address.
 */
import { useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useSearchParams } from "react-router";
import { useStore } from "zustand";
import type { Account } from "../../../core/accounts/records";
import {
  accountDisplayLabel,
  openingDayOf,
  positionsOfAccount,
} from "../../../core/accounts/rules";
import { formatDateAs } from "../../../core/format/dates";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { isTaxedByAge } from "../../../core/tax/holdingPeriods";
import { useFiscalRates } from "../../../core/tax/useFiscalRates";
import { useDerivedAccounts, usePositionsWithQuotes } from "../../../core/valuation/hooks";
import { useJournalOf } from "../../../core/valuation/useAccountContents";
import { BackLink } from "../../../ui/BackLink";
import { CollapsibleSectionCard } from "../../../ui/CollapsibleSectionCard";
import { Notice } from "../../../ui/Notice";
import { bold, RichText } from "../../../ui/RichText";
import { useNoonToday } from "../../../ui/useToday";
import { ObsoleteParserBanner } from "../../import/ObsoleteParserBanner";
import { DividendsCard } from "../../income/DividendsCard";
import { EarningsAlertCard } from "../../income/EarningsCards";
import { ActivityYtdCard } from "../../journal/ActivityYtdCard";
import { OpenQuestions } from "../../journal/questions/OpenQuestions";
import { LinesAtCostNotice, LinesWithoutCostNotice } from "../../positions/lineNotices";
import { PortfolioFilters } from "../../positions/PortfolioFilters";
import { openPositionDetail } from "../../requests/openers";
import { accountKindOf, DEFAULT_ADDED_TYPES } from "../accountKinds";
import { type AccountStats, computeAccountStats } from "../accountStats";
import { AvPerCard } from "../tax/AvPerCard";
import { PeaFiscalCard } from "../tax/PeaFiscalCard";
import { AccountActions } from "./AccountActions";
import { AccountCharts } from "./AccountCharts";
import { AccountHeader } from "./AccountHeader";
import { AccountKeyFigures } from "./AccountKeyFigures";
import { AccountPositions } from "./AccountPositions";
import { type Adding, AddLineDialogs } from "./AddLineDialogs";
import { FirstDepositBanner } from "./FirstDepositBanner";
import { usePositionFilters } from "./usePositionFilters";

/** Everything about one account. */
export function AccountDetailPage({ account }: { account: Account }) {
  const { t } = useTranslation();
  const isPea = accountKindOf(account.type) === "pea";
  // Closed lines are needed by the filters, the header's tickers and the notice on lines without
  // cost. With 8 lines of which 3 are closed, lines holds 8 while openLines, and so heldCount, has
  // 5.
  const allLines = usePositionsWithQuotes({ includeClosed: true });
  // The memo keeps the same array between renders, and the memos below build on that: a fresh
  // array each time would recompute the stats on each render.
  const lines = useMemo(() => positionsOfAccount(allLines, account.id), [allLines, account.id]);
  const openLines = useMemo(() => lines.filter((line) => !line.isClosed), [lines]);
  const rates = useFiscalRates();
  const now = useNoonToday();
  // Computed from the open lines before any filter, so narrowing the lists changes neither the key
  // figures nor the value handed to the tax section.
  const stats = useMemo(
    () => computeAccountStats(openLines, account, rates, now),
    [openLines, account, rates, now],
  );
  const { listedLines, linesByState, fundamentalsByTicker, unread, controls } =
    usePositionFilters(lines);
  const [adding, setAdding] = useAdding(account);

  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  const journal = useJournalOf(account.id);
  // Shared by the earnings alert and the dividends card, so both read the same fundamentals and
  // open a position in the same way.
  const incomeProps = {
    fundamentalsByTicker,
    unread,
    onOpenPosition: openPositionDetail,
  };

  return (
    <div className="space-y-6">
      <div>
        <BackLink fallback="/comptes" />
        <AccountHeader
          account={account}
          tickers={lines.map((line) => line.ticker)}
          actions={
            <AccountActions
              account={account}
              heldCount={openLines.length}
              listedLines={listedLines}
              onAdd={() => setAdding(DEFAULT_ADDED_TYPES[accountKindOf(account.type)])}
              onAddManual={() => setAdding("manual")}
            />
          }
        />
      </div>
      {account.archivedAt && <ArchivedNotice archivedAt={account.archivedAt} />}
      <FirstDepositBanner account={account} />
      <ObsoleteParserBanner account={account} />
      <AccountKeyFigures account={account} openLines={openLines} stats={stats} />
      <LinesAtCostNotice positions={openLines} />
      <LinesWithoutCostNotice positions={lines} />
      <OpenQuestions accounts={[account]} />
      <TaxSection account={account} stats={stats} />
      <ActivityYtdCard accountId={account.id} />
      <PortfolioFilters
        {...controls}
        customSectors={customSectors}
        reach={t(`accountDetail.filterReach.${isPea ? "all" : "lists"}`)}
      />
      <EarningsAlertCard positions={linesByState} {...incomeProps} />
      <AccountPositions account={account} listedLines={listedLines} onAdd={setAdding} />
      <AccountCharts account={account} listedLines={listedLines} linesByState={linesByState} />
      <DividendsCard
        positions={isPea ? listedLines : linesByState}
        {...incomeProps}
        transactions={journal}
        scope={{ label: accountDisplayLabel(account) }}
      />
      <AddLineDialogs account={account} adding={adding} onClose={() => setAdding(null)} />
    </div>
  );
}

/** The address may ask to add a first line: a new account opens like this. */
function useAdding(account: Account) {
  const [query, setQuery] = useSearchParams();
  const [adding, setAdding] = useState<Adding>(null);
  // Presence is enough: "?add" counts as well as "?add=1".
  const isAsked = query.has("add");
  // The request is used up once: the dialog type goes into state, then the parameter leaves the
  // address. That makes isAsked false, the effect runs again and returns at once, and the dialog
  // stays open because the state holds it, not the address.
  useEffect(() => {
    if (!isAsked) return;
    setAdding(DEFAULT_ADDED_TYPES[accountKindOf(account.type)]);
    setQuery(
      (current) => {
        // Other parameters survive: "?add=1&x=2" becomes "?x=2". Replacing the history entry means
        // that Back does not return to an address that would open the dialog again.
        current.delete("add");
        return current;
      },
      { replace: true },
    );
  }, [isAsked, account.type, setQuery]);
  return [adding, setAdding] as const;
}

function ArchivedNotice({ archivedAt }: { archivedAt: string }) {
  return (
    <Notice tone="warning">
      <RichText
        i18nKey="accountDetail.archivedBanner"
        values={{ date: formatDateAs(archivedAt, { dateStyle: "short" }) }}
        tags={{ label: bold }}
      />
    </Notice>
  );
}

/**
 * The section starts expanded only for an account taxed by age whose opening day is unknown. That
 * test is read once, at mount, so entering the day later does not fold the section while it is in
 * use. The insurance card takes its value from stats, hence from all open lines whatever the
 * filters show.
 */
function TaxSection({ account, stats }: { account: Account; stats: AccountStats }) {
  const { t } = useTranslation();
  const allAccounts = useDerivedAccounts();
  // What it asks is seen at once.
  const [isCollapsed, setIsCollapsed] = useState(
    () => !isTaxedByAge(account.type) || openingDayOf(account) !== undefined,
  );
  const kind = accountKindOf(account.type);
  // Placed after the hooks, which must run in the same order on each render. Other kinds of
  // account get no tax section.
  if (kind !== "pea" && kind !== "insurance") return null;
  return (
    <CollapsibleSectionCard
      title={t("accountDetail.fiscalSection")}
      collapsed={isCollapsed}
      onToggle={() => setIsCollapsed(!isCollapsed)}
      testId="account-fiscal-toggle"
    >
      {kind === "pea" ? (
        <PeaFiscalCard account={account} allAccounts={allAccounts} />
      ) : (
        <AvPerCard account={account} valeurEUR={stats.valeurTotale} />
      )}
    </CollapsibleSectionCard>
  );
}
