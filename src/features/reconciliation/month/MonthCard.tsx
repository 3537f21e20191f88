/*
 * Lays out one month of an account as a card: the opening balance if the account starts there, the
 * entries, the closing, the comparison with the bank and the lock. The figures arrive in `view`;
 * only the number and sum of the unticked entries are asked for here. The sections hold no state
 * of their own and send what the user changes to the reconciliation store. A locked month, or one
 * without a record yet, shows plain rows in place of the balance fields.
 */
import { Lock, LockOpen, Plus } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { monthLabel } from "../../../core/format/calendar";
import { mergeClassNames } from "../../../core/format/classNames";
import { getFormatLocale } from "../../../core/format/locale";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import type { WealthItem } from "../../../core/wealth/records";
import { Badge } from "../../../ui/Badge";
import { Button } from "../../../ui/Button";
import { Card } from "../../../ui/Card";
import { Notice } from "../../../ui/Notice";
import { RowList } from "../../../ui/Table";
import { unpointedCount, unpointedSum } from "../balances";
import { useCurrencyFormatter } from "../currency";
import { sortEntriesByDate } from "../entries";
import { reconciliationStore } from "../reconciliationStore";
import { BalanceField } from "./BalanceField";
import { ReconcileEntryRow } from "./ReconcileEntryRow";
import { toggleMonthLock } from "./toggleMonthLock";
import type { AccountMonth } from "./useAccountMonth";

interface MonthCardProps {
  account: WealthItem;
  /**
   * Its record can be missing. The card then still shows the closing and the balances of the view,
   * but has no entries, no lock button and nothing to fill in.
   */
  view: AccountMonth;
  /**
   * Reached only from a month that has a record and isn't locked: the button is disabled without
   * the one and absent with the other.
   */
  onAdd: () => void;
}

/** From the opening balance to the bank's, in the order in which a month is closed. */
export function MonthCard({ account, view, onAdd }: MonthCardProps) {
  const { t } = useTranslation();
  const format = useCurrencyFormatter();
  const { record, month, isLocked, closing, gap, failure } = view;
  const entries = record?.entries ?? [];
  return (
    <Card className="divide-y divide-border">
      {failure && (
        <Notice tone="error" className="m-4">
          {failure}
        </Notice>
      )}
      {view.isAtStart && <ReconcileOpeningBalance account={account} view={view} />}
      <section>
        <EntriesHeader accountId={account.id} view={view} onAdd={onAdd} />
        {entries.length > 0 ? (
          <RowList data-testid="recon-entries-list">
            {sortEntriesByDate(entries).map((entry) => (
              <ReconcileEntryRow
                key={entry.id}
                accountId={account.id}
                month={month}
                entry={entry}
                readOnly={isLocked}
              />
            ))}
          </RowList>
        ) : (
          <p className="px-4 pt-4 pb-8 text-center text-muted">{t("reconcile.entriesEmpty")}</p>
        )}
      </section>
      <section className="p-4">
        <ReconcileAmountRow label={t("reconcile.closing")} value={format(closing)} strong />
        <p className="mt-1 text-sm text-muted">{t("reconcile.closingFeedsBalance")}</p>
      </section>
      <ReconcileRealBalance accountId={account.id} view={view} />
      {record && (
        <footer className="flex flex-wrap items-center gap-3 p-4">
          {isLocked && (
            <p role="status" className="flex items-center gap-2 font-medium">
              <Lock aria-hidden size={16} />
              {t("reconcile.lockedBanner")}
            </p>
          )}
          <Button
            data-testid="recon-lock-toggle"
            className="max-sm:w-full"
            onClick={() => void toggleMonthLock(record, gap, format)}
          >
            {isLocked ? <LockOpen aria-hidden size={16} /> : <Lock aria-hidden size={16} />}
            {t(isLocked ? "reconcile.unlock" : "reconcile.lock")}
          </Button>
        </footer>
      )}
    </Card>
  );
}

interface AmountRowProps {
  label: ReactNode;
  value: ReactNode;
  muted?: boolean;
  strong?: boolean;
}

/**
 * Label and value are nodes rather than texts, so that a caller can wrap a figure in a span with
 * its own test id.
 */
function ReconcileAmountRow({ label, value, muted = false, strong = false }: AmountRowProps) {
  return (
    <p className="flex items-baseline justify-between gap-4">
      <span className={mergeClassNames(muted && "text-muted", strong && "font-semibold")}>
        {label}
      </span>
      <span
        className={mergeClassNames(
          "whitespace-nowrap tabular-nums",
          strong && "text-lg font-semibold",
        )}
      >
        {value}
      </span>
    </p>
  );
}

/** Later months open with the closing of the one before, which says it already. */
function ReconcileOpeningBalance({ account, view }: Pick<MonthCardProps, "account" | "view">) {
  const { t } = useTranslation();
  const format = useCurrencyFormatter();
  const { record, month, isLocked } = view;
  // Without a record the account's own value stands in. It is also what the ledger takes as the
  // opening of the first month it creates for an account that has none.
  const opening = record?.openingBalance ?? account.value;
  // Null is there for the type only: this field isn't optional, so BalanceField doesn't save it
  // when emptied. To open at nothing, the user types 0.
  const save = (balance: number | null) =>
    reconciliationStore.getState().setOpeningBalance(account.id, month, balance ?? 0);
  return (
    <section className="p-4">
      {!record || isLocked ? (
        <ReconcileAmountRow label={t("reconcile.opening")} value={format(opening)} muted />
      ) : (
        <BalanceField
          label={t("reconcile.startingBalance", { month: monthLabel(month, getFormatLocale()) })}
          balance={opening}
          onSave={save}
          testId="recon-opening"
          hint={
            <>
              {t("reconcile.openingEditableHint")}
              <span data-testid="recon-opening-pending-hint" className="mt-1 block">
                {t("reconcile.pendingAtOpeningHint")}
              </span>
            </>
          }
        />
      )}
    </section>
  );
}

interface EntriesHeaderProps {
  accountId: string;
  view: AccountMonth;
  onAdd: () => void;
}

function EntriesHeader({ accountId, view, onAdd }: EntriesHeaderProps) {
  const { t } = useTranslation();
  const { record, month, isLocked } = view;
  const entries = record?.entries ?? [];
  // Decides both the button's text and what it does. With two of three entries ticked it is false,
  // and a press ticks all three; the next press unticks them all. An empty list would count as all
  // ticked, but the button isn't shown then.
  const areAllPointed = entries.every(({ pointed }) => pointed);
  // Sends the wanted state for the whole month in one call instead of toggling the entries one by
  // one, which would turn a mixed list into its opposite.
  const pointAll = () =>
    reconciliationStore
      .getState()
      .setAllPointed(accountId, month, !areAllPointed)
      .catch(alertSaveFailure);
  return (
    <header className="flex flex-wrap items-center gap-2 p-4 pb-2">
      <h2 className="mr-auto text-lg font-semibold">{t("reconcile.entriesTitle")}</h2>
      {isLocked ? (
        <Badge>
          <Lock aria-hidden size={12} />
          {t("reconcile.lockedChip")}
        </Badge>
      ) : (
        <div className="flex gap-2">
          {entries.length > 0 && (
            <Button size="sm" data-testid="recon-point-all" onClick={pointAll}>
              {t(areAllPointed ? "reconcile.unpointAll" : "reconcile.pointAll")}
            </Button>
          )}
          <Button
            size="sm"
            variant="primary"
            data-testid="recon-add-open"
            disabled={!record}
            onClick={onAdd}
          >
            <Plus aria-hidden size={16} />
            {t("reconcile.add")}
          </Button>
        </div>
      )}
    </header>
  );
}

/**
 * The field is keyed by month because it takes a new text only when its balance changes. Two
 * months in which no bank balance was entered both have null, so without the key a half-typed
 * amount would follow the user from one to the other and could be saved there.
 */
function ReconcileRealBalance({ accountId, view }: Pick<EntriesHeaderProps, "accountId" | "view">) {
  const { t } = useTranslation();
  const format = useCurrencyFormatter();
  // A gap of 0 is a result and null means there is none, hence the comparisons with null below. A
  // plain truth test would drop the line exactly when the two balances agree.
  const { record, month, isLocked, pointedBalance, gap, isReconciled } = view;
  // Null shows as a dash and 0 as an amount, so an account that is empty at the bank differs from
  // one whose balance nobody entered.
  const realBalance = record?.realBankBalance ?? null;
  // Doesn't depend on the bank's balance: the line about unticked entries shows as soon as there
  // is one, even while there is no gap to speak of.
  const pending = record ? unpointedCount(record) : 0;
  // Unlike the opening, this balance can be taken back: the field is optional, and emptying it
  // passes null on to the store.
  const save = (balance: number | null) =>
    reconciliationStore.getState().setRealBankBalance(accountId, month, balance);
  return (
    <section className="space-y-2 p-4">
      {!record || isLocked ? (
        <ReconcileAmountRow
          label={t("reconcile.realBalance")}
          value={
            <span data-testid="recon-real-balance">
              {realBalance === null ? "—" : format(realBalance)}
            </span>
          }
        />
      ) : (
        <BalanceField
          key={month}
          label={t("reconcile.realBalance")}
          placeholder={t("reconcile.realBalancePlaceholder")}
          balance={realBalance}
          onSave={save}
          isOptional
          testId="recon-real-balance"
        />
      )}
      <ReconcileAmountRow
        label={t("reconcile.pointedBalance")}
        value={<span data-testid="recon-pointed-balance">{format(pointedBalance)}</span>}
      />
      <div role="status" className="space-y-2">
        {gap !== null && <BankGap gap={gap} isReconciled={isReconciled} />}
        {record && pending > 0 && (
          <p data-testid="recon-pending" className="text-sm text-muted">
            {t("reconcile.pending", { n: pending, sum: format(unpointedSum(record)) })}
          </p>
        )}
        {gap !== null && !isReconciled && (
          <p className="text-sm text-muted">{t("reconcile.reconcileHint")}</p>
        )}
      </div>
    </section>
  );
}

/**
 * The sign is written by hand and the amount formatted without its own, so that a plus shows too:
 * a gap of 12.5 gets "+" before the formatted 12.5, and one of -12.5 gets "−" before the same
 * text.
 */
function BankGap({ gap, isReconciled }: { gap: number; isReconciled: boolean }) {
  const { t } = useTranslation();
  const format = useCurrencyFormatter();
  if (isReconciled) {
    return (
      <p data-testid="recon-reconciled" className="font-semibold text-gain">
        {t("reconcile.reconciledPointed")}
      </p>
    );
  }
  return (
    <div className="font-semibold text-orange">
      <ReconcileAmountRow
        label={t("reconcile.reconcileGap")}
        value={`${gap > 0 ? "+" : "−"}${format(Math.abs(gap))}`}
      />
    </div>
  );
}
