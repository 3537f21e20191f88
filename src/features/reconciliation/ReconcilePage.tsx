/*
 * Shows one cash account month by month: its balance, the entries of the chosen month, recurring
 * entries and linked loans. The address gives the account's id, and nothing is drawn from it until
 * the three stores behind the page have been read. After that, one hook supplies the month's view,
 * which is shared by the navigator, the balances and the month card. The account's currency comes
 * down through a context, so amounts are formatted without passing it along.
 */
import { Ellipsis, Pencil, Trash2 } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { Navigate, useParams } from "react-router";
import { useStore } from "zustand";
import { monthLabel } from "../../core/format/calendar";
import { mergeClassNames } from "../../core/format/classNames";
import { formatDateAs } from "../../core/format/dates";
import { getFormatLocale } from "../../core/format/locale";
import { useReading } from "../../core/storage/useReading";
import { isCashCategory } from "../../core/wealth/categories";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import { reconcileAnchorMonth } from "../../core/wealth/months";
import type { WealthItem } from "../../core/wealth/records";
import { wealthStore } from "../../core/wealth/wealthStore";
import { BackLink } from "../../ui/BackLink";
import { IconButton } from "../../ui/IconButton";
import { Menu, MenuItem, MenuSeparator } from "../../ui/Menu";
import { PageHeader } from "../../ui/PageHeader";
import { UnreadNotice } from "../../ui/UnreadNotice";
import { WealthCategoryIcon } from "../../ui/WealthIcons";
import { openWealthItem } from "../requests/openers";
import { CurrencyContext, useCurrencyFormatter } from "./currency";
import { ReconcileAddEntryDialog } from "./entry/ReconcileAddEntryDialog";
import { ExportButton } from "./export/ExportYears";
import { MonthCard } from "./month/MonthCard";
import { MonthNavigator } from "./month/MonthNavigator";
import { type AccountMonth, useAccountMonth } from "./month/useAccountMonth";
import { reconciliationStore } from "./reconciliationStore";
import { ReconcileLinkedLoans } from "./recurring/ReconcileLinkedLoans";
import { ReconcileRecurringList } from "./recurring/ReconcileRecurringList";
import { removeBankAccount } from "./removals";

/** A checking or savings account, month by month. */
export function ReconcilePage() {
  const { t } = useTranslation();
  const { id } = useParams();
  const account = useStore(wealthStore, ({ items }) => items.find((item) => item.id === id));
  // The three hooks run on each render, ahead of the early returns, as React requires. The page
  // needs all of them: the account, its loans and its months are kept in separate stores.
  const readings = [
    useReading(wealthStore),
    useReading(liabilitiesStore),
    useReading(reconciliationStore),
  ];
  // Checked before "running", so one failed store shows the notice even while another is still
  // loading.
  if (readings.includes("failed")) return <UnreadNotice />;
  if (readings.includes("running")) return <p className="text-muted">{t("reconcile.loading")}</p>;
  // Has to come after the checks above: while the store is loading, an existing account would look
  // unknown and be sent away. An account deleted while its page is open ends up here too. replace
  // keeps the dead address out of the history, so going back doesn't land on it again.
  if (!account || !isCashCategory(account.category)) return <Navigate to="/synthese" replace />;
  // The key remounts BankAccount when the address moves to another account, so an open dialog
  // isn't carried over.
  return (
    <CurrencyContext value={account.devise}>
      <BankAccount key={account.id} account={account} />
    </CurrencyContext>
  );
}

/**
 * Calls useAccountMonth once and hands the same view down. If the parts called it themselves, they
 * could stand on different months.
 */
function BankAccount({ account }: { account: WealthItem }) {
  const view = useAccountMonth(account);
  const { month, record, isLocked, templates, loans } = view;
  // null means no dialog. Both other values open the same one, "recurring" with the recurring
  // choice already made. Closing unmounts it, so its own state doesn't survive to the next
  // opening.
  const [adding, setAdding] = useState<"entry" | "recurring" | null>(null);
  // For the dialog, a month without a record counts as closed just as a locked one does, hence
  // !record || isLocked.
  return (
    <div className="flex flex-col gap-6">
      <div>
        <BackLink />
        <AccountHeader account={account} loanCount={loans.length} />
      </div>
      <CurrentBalance account={account} />
      {/* The balances stay in sight: one ticks until the two are the same. */}
      <div className="contents sm:sticky sm:top-0 sm:z-10 sm:flex sm:flex-wrap sm:items-center sm:justify-between sm:rounded-xl sm:border sm:border-border sm:bg-card sm:px-2">
        <MonthNavigator {...view} />
        <Balances view={view} />
      </div>
      <div className="grid grid-cols-1 items-start gap-6 lg:grid-cols-[minmax(0,3fr)_minmax(0,2fr)]">
        <MonthCard account={account} view={view} onAdd={() => setAdding("entry")} />
        <div className="space-y-6">
          <ReconcileRecurringList
            templates={templates}
            month={month}
            onAdd={() => setAdding("recurring")}
          />
          <ReconcileLinkedLoans accountId={account.id} loans={loans} month={month} />
        </div>
      </div>
      {adding && (
        <ReconcileAddEntryDialog
          account={account}
          month={month}
          currentBalance={view.closing}
          startsRecurring={adding === "recurring"}
          isMonthClosed={!record || isLocked}
          onClose={() => setAdding(null)}
        />
      )}
    </div>
  );
}

/**
 * loanCount goes to removeBankAccount with the account, so the user can be told how many loans
 * lose their link. The line with the dates appears only if the account has an opening date; it
 * gives that date and the month tracking starts from, which can differ.
 */
function AccountHeader({ account, loanCount }: { account: WealthItem; loanCount: number }) {
  const { t } = useTranslation();
  const { label, category, openingDate } = account;
  return (
    <PageHeader
      title={
        <span className="inline-flex items-center gap-2">
          <WealthCategoryIcon category={category} size={20} />
          {label}
        </span>
      }
      subtitle={
        <>
          {t(`patrimoine.category.${category}`)}
          {openingDate && (
            <span data-testid="recon-account-dates" className="block text-sm">
              {t("reconcile.accountOpenedTracked", {
                opened: formatDateAs(openingDate, {}),
                since: monthLabel(reconcileAnchorMonth(account), getFormatLocale()),
              })}
            </span>
          )}
        </>
      }
      actions={
        <>
          <ExportButton account={account} />
          <Menu
            trigger={
              <IconButton label={t("accountDetail.manage.menuTooltip")}>
                <Ellipsis aria-hidden size={18} />
              </IconButton>
            }
          >
            <MenuItem
              icon={<Pencil aria-hidden size={16} />}
              onSelect={() => openWealthItem(account)}
            >
              {t("reconcile.editAccount")}
            </MenuItem>
            <MenuSeparator />
            <MenuItem
              tone="danger"
              icon={<Trash2 aria-hidden size={16} />}
              onSelect={() => void removeBankAccount(account, loanCount)}
            >
              {t("reconcile.delete")}
            </MenuItem>
          </Menu>
        </>
      }
    />
  );
}

/**
 * Takes the balance from the account, not from the month's view, so it stays the same while the
 * user browses other months. Zero is coloured as a gain.
 */
function CurrentBalance({ account }: { account: WealthItem }) {
  const { t } = useTranslation();
  // Formats in the currency of the surrounding CurrencyContext, so this has to be rendered inside
  // it.
  const format = useCurrencyFormatter();
  return (
    <div>
      <p className="text-sm text-muted">{t("reconcile.currentBalance")}</p>
      <p
        className={mergeClassNames(
          "text-2xl font-semibold tabular-nums",
          account.value >= 0 ? "text-gain" : "text-loss",
        )}
      >
        {format(account.value)}
      </p>
      <p className="text-sm text-muted">{t("reconcile.currentBalanceHint")}</p>
    </div>
  );
}

/**
 * On small screens the wrapper around it is display: contents and has no box, so this list sticks
 * to the top by itself. From the sm breakpoint up the wrapper sticks instead, with the month
 * navigator beside the balances.
 */
function Balances({ view }: { view: AccountMonth }) {
  const { t } = useTranslation();
  const format = useCurrencyFormatter();
  const { record, pointedBalance, isReconciled } = view;
  // A month without a record and one without a bank balance both give null and show a dash. A
  // balance of 0 is a real one and is formatted, which is why the test is against null.
  const realBalance = record?.realBankBalance ?? null;
  return (
    <dl className="grid grid-cols-2 gap-4 px-4 py-2 max-sm:sticky max-sm:top-0 max-sm:z-10 max-sm:rounded-xl max-sm:border max-sm:border-border max-sm:bg-card sm:gap-8 sm:text-right">
      <div>
        <dt className="text-sm text-muted">{t("reconcile.realBalance")}</dt>
        <dd
          data-testid="header-real-balance"
          className="text-lg font-semibold whitespace-nowrap tabular-nums"
        >
          {realBalance === null ? "—" : format(realBalance)}
        </dd>
      </div>
      <div className="text-right">
        <dt className="text-sm text-muted">{t("reconcile.pointedBalance")}</dt>
        <dd
          data-testid="header-pointed-balance"
          className={mergeClassNames(
            "text-lg font-semibold whitespace-nowrap tabular-nums",
            isReconciled && "text-gain",
          )}
        >
          {isReconciled && "✓ "}
          {format(pointedBalance)}
        </dd>
      </div>
    </dl>
  );
}
