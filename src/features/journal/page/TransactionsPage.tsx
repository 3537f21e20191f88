/*
 * Shows the journal with its filters, totals, table and entry dialog. Entries come newest first
 * from the journal, are narrowed by the filters, and only then sorted for the table; the summary
 * tiles take the narrowed list before sorting. The chosen account is read from the address on each
 * render, while the other filters are component state, and both are changed through one function.
 * The account also decides the title, the way back, the questions shown, what is purged, and which
 * account an import or a new entry starts with.
 */
import { ArrowLeft, FileDown, Plus, Trash2 } from "lucide-react";
import { useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { Link, useSearchParams } from "react-router";
import { useStore } from "zustand";
import { findAccount, hasKnownContributions } from "../../../core/accounts/rules";
import { MISSING } from "../../../core/format/locale";
import { questionsOf } from "../../../core/journal/questions";
import type { Transaction } from "../../../core/journal/records";
import { compareNewestFirst, transactionStore } from "../../../core/journal/transactionStore";
import { useJournal } from "../../../core/portfolio/journal";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { quotedSymbols } from "../../../core/portfolio/securities/marketSymbols";
import { useReading } from "../../../core/storage/useReading";
import { useDerivedAccounts, useDisplayCurrency } from "../../../core/valuation/hooks";
import { FitTogether } from "../../../ui/AutoFitText";
import { Button } from "../../../ui/Button";
import { Card, CardHeader, CardTitle } from "../../../ui/Card";
import { KpiCard } from "../../../ui/KpiCard";
import { PageHeader } from "../../../ui/PageHeader";
import { openBrokerImport } from "../../requests/openers";
import { AddTransactionDialog } from "../dialog/AddTransactionDialog";
import { QuestionsNotice } from "../questions/QuestionsNotice";
import { useAsked } from "../questions/useAsked";
import { type JournalSort, sortEntries } from "../sortEntries";
import {
  ALL_ACCOUNTS,
  filterEntries,
  isFiltering,
  type JournalFilters,
  NO_FILTERS,
  summarize,
} from "./journalRows";
import { purgeOneAccount, purgeWholeJournal } from "./purge";
import { TransactionFilters } from "./TransactionFilters";
import { TransactionsEmptyState } from "./TransactionsEmptyState";
import { TransactionTable } from "./TransactionTable";

/** The whole journal of the household, whoever is being looked at. */
export function TransactionsPage() {
  const { t } = useTranslation();
  const journal = useJournal();
  const accounts = useStore(portfolioStore, (state) => state.accounts);
  const [sort, setSort] = useState<JournalSort>({ key: "date", dir: "desc" });
  // Three states in one: null keeps the dialog closed, "new" opens it empty, and a transaction
  // opens it for editing that entry.
  const [opened, setOpened] = useState<Transaction | "new" | null>(null);

  // The values are copied into an array first, as sort works in place and a map's iterator has no
  // sort.
  const entries = useMemo(() => [...journal.values()].sort(compareNewestFirst), [journal]);
  // An id counts as known when an account bears it or when at least one entry still refers to it,
  // so entries whose account is gone can still be looked at.
  const [filters, setFilters] = useJournalFilters(
    (id) =>
      id === ALL_ACCOUNTS ||
      accounts.some((account) => account.id === id) ||
      entries.some(({ accountId }) => accountId === id),
  );
  const symbols = useStore(portfolioStore, (state) =>
    quotedSymbols(state.marketSymbols, state.priceSymbols),
  );
  const shown = useMemo(
    () => filterEntries(entries, filters, symbols),
    [entries, filters, symbols],
  );
  // Sorting comes after filtering, so a click on a column header reorders the rows without
  // filtering again.
  const sorted = useMemo(() => sortEntries(shown, sort, accounts), [shown, sort, accounts]);

  const asked = useAsked();
  // Built from the whole journal, not from the filtered rows: a search or a date range never hides
  // an open question. Only the account narrows them, where the notice is rendered.
  const questions = useMemo(() => questionsOf(entries, asked), [entries, asked]);
  const isScoped = filters.accountId !== ALL_ACCOUNTS;
  const scopeId = isScoped ? filters.accountId : undefined;
  const scopedAccount = accounts.find((account) => account.id === scopeId);
  // The question mark stands in when the address names an id that has entries but no account. The
  // title and the subtitle then fall back to their global wording, since they depend on
  // scopedAccount.
  const label = scopedAccount?.label ?? "?";
  const addEntry = () => setOpened("new");
  // Without a chosen account the id is undefined, and the import opens with no account proposed.
  const importFile = () => openBrokerImport({ accountId: scopeId });

  return (
    <div className="space-y-6">
      <PageHeader
        back={
          scopedAccount && (
            <Link
              to={`/comptes/${scopedAccount.id}`}
              className="mb-1 inline-flex min-h-10 items-center gap-2 text-muted hover:text-text"
            >
              <ArrowLeft aria-hidden size={16} />
              {t("transactions.backTo", { label })}
            </Link>
          )
        }
        title={
          scopedAccount ? t("transactions.titleScoped", { label }) : t("transactions.titleGlobal")
        }
        subtitle={
          scopedAccount
            ? t("transactions.subtitleScoped", {
                label,
                filtered: shown.length,
                total: entries.length,
              })
            : t("transactions.subtitleGlobal", { count: entries.length })
        }
        actions={
          <>
            {entries.length > 0 && (
              <Button
                variant="ghost"
                className="max-sm:px-3"
                title={
                  scopeId
                    ? t("transactions.purgeBtnTitleScoped", { label })
                    : t("transactions.purgeBtnTitleAll")
                }
                onClick={() => (scopeId ? purgeOneAccount(scopeId) : purgeWholeJournal())}
              >
                <Trash2 aria-hidden size={16} />
                <span className="max-sm:sr-only">
                  {t(scopeId ? "transactions.purgeBtnScoped" : "transactions.purgeBtnAll")}
                </span>
              </Button>
            )}
            <Button onClick={importFile}>
              <FileDown aria-hidden size={16} />
              {t("transactions.importBtn")}
            </Button>
            <Button variant="primary" title={t("transactions.addBtnTitle")} onClick={addEntry}>
              <Plus aria-hidden size={16} />
              {t("transactions.addBtn")}
            </Button>
          </>
        }
      />
      <QuestionsNotice
        questions={questions.filter(({ accountId }) => !scopeId || accountId === scopeId)}
      />
      {entries.length === 0 ? (
        <TransactionsEmptyState onImport={importFile} onAdd={addEntry} />
      ) : (
        <>
          <TransactionFilters
            filters={filters}
            accounts={accounts}
            shown={shown.length}
            total={entries.length}
            onChange={setFilters}
          />
          <SummaryTiles entries={shown} filters={filters} />
          <Card className="@container">
            <CardHeader className="py-3">
              <CardTitle>{t("transactions.tableTitle")}</CardTitle>
            </CardHeader>
            {sorted.length === 0 ? (
              <p className="p-8 text-center text-muted">{t("transactions.noMatch")}</p>
            ) : (
              <TransactionTable
                entries={sorted}
                accounts={accounts}
                sort={sort}
                onSort={setSort}
                onOpen={setOpened}
              />
            )}
          </Card>
        </>
      )}
      <AddTransactionDialog
        open={opened !== null}
        onClose={() => setOpened(null)}
        editingTransaction={opened === "new" || opened === null ? undefined : opened}
        proposed={{ accountId: scopeId ?? "" }}
      />
    </div>
  );
}

/** The account stands in the address alone, which an import changes too; a ticker from a link becomes the search text. */
function useJournalFilters(
  isKnownAccount: (id: string) => boolean,
): [JournalFilters, (filters: JournalFilters) => void] {
  const [query, setQuery] = useSearchParams();
  // The initializer runs on the first render only, so the ticker is taken over before the effect
  // below removes it from the address.
  const [others, setOthers] = useState<Omit<JournalFilters, "accountId">>(() => ({
    ...NO_FILTERS,
    search: query.get("ticker") ?? "",
  }));
  const accountId = query.get("accountId") ?? ALL_ACCOUNTS;
  // The account is spread last on purpose. At run time `others` also carries the accountId of the
  // latest change, and it must not win: after choosing "first" and following a link to "second",
  // the address says "second" and so do the filters.
  const filters = useMemo(() => ({ ...others, accountId }), [others, accountId]);
  // Left in the address, it would come back over another search at the next reload.
  const hasTicker = query.has("ticker");
  // Once the ticker is gone, hasTicker turns false and the effect returns at once, so rewriting
  // the address doesn't loop. Replacing the history entry keeps the back button from returning to
  // the address with the ticker.
  useEffect(() => {
    if (!hasTicker) return;
    setQuery(
      (current) => {
        current.delete("ticker");
        return current;
      },
      { replace: true },
    );
  }, [hasTicker, setQuery]);
  // Takes the complete filters, not a partial change: the address is rewritten from next.accountId
  // each time, even when only the search text differs.
  const change = (next: JournalFilters) => {
    setOthers(next);
    const isScoped = next.accountId !== ALL_ACCOUNTS;
    // The new query replaces the old one entirely, so any other parameter is dropped. "All
    // accounts" is written as no parameter at all, which reads back as ALL_ACCOUNTS. Replacing the
    // history entry avoids one step back per typed letter.
    setQuery(isScoped ? { accountId: next.accountId } : {}, { replace: true });
  };
  // Both stores must have been read before an account can be called unknown, as accounts and
  // entries each can vouch for an id. Judged earlier, a valid link would lose its account while
  // the data is still loading.
  const readings = [useReading(portfolioStore), useReading(transactionStore)];
  const isRead = readings.every((reading) => reading === "read");
  // The way back may lead to an account that was deleted since. One that goes later stays in sight.
  // biome-ignore lint/correctness/useExhaustiveDependencies: judged once
  useEffect(() => {
    if (isRead && !isKnownAccount(filters.accountId)) {
      change({ ...filters, accountId: ALL_ACCOUNTS });
    }
  }, [isRead]);
  return [filters, change];
}

/** The contributions as every page gives them; null for an account of which nobody has told them. */
function useNetContributions(filters: JournalFilters): number | null | undefined {
  const accounts = useDerivedAccounts();
  const { accountId } = filters;
  // The account is neutralised before asking, because contributions can be given per account but
  // not per type, date or search. undefined means "not applicable" and makes the tile fall back to
  // the sum of the shown entries; null means "unknown".
  if (isFiltering({ ...filters, accountId: ALL_ACCOUNTS })) return undefined;
  const account = findAccount(accounts, accountId);
  if (account && !hasKnownContributions(account)) return null;
  // Over all accounts the archived ones are left out, but an archived account chosen by itself
  // still gives its own figure. Without a matching account the sum is 0.
  return accounts
    .filter(({ id, archivedAt }) => (accountId === ALL_ACCOUNTS ? !archivedAt : id === accountId))
    .reduce((sum, { apportsNets }) => sum + apportsNets, 0);
}

interface SummaryTilesProps {
  entries: Transaction[];
  filters: JournalFilters;
}

function SummaryTiles({ entries, filters }: SummaryTilesProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // These totals cover the filtered entries, so they move with each filter.
  const { count, boughtEur, soldEur, netDepositsEur } = useMemo(
    () => summarize(entries),
    [entries],
  );
  const ofAccounts = useNetContributions(filters);
  // Compared with undefined rather than using ??, which would also replace null: an unknown
  // contribution has to reach the tile as MISSING and not as a sum of deposits.
  const netContributions = ofAccounts === undefined ? netDepositsEur : ofAccounts;
  return (
    <div className="grid grid-cols-2 gap-3 lg:grid-cols-4">
      <FitTogether>
        <KpiCard label={t("transactions.statCount")} value={String(count)} />
        <KpiCard label={t("transactions.statBought")} value={format(boughtEur)} />
        <KpiCard label={t("transactions.statSold")} value={format(soldEur)} />
        <KpiCard
          label={t("transactions.statNetDeposits")}
          value={netContributions === null ? MISSING : format(netContributions)}
        />
      </FitTogether>
    </div>
  );
}
