/*
 * Draws the card of the loans that an account pays, each with its payment and what remains due
 * today. It saves nothing itself: adding and editing send a request through `openLoan` to the
 * dialog that another feature draws, and removing goes to `removeLoan`, which asks first. The
 * month on show travels with these requests, as it decides from when a change counts.
 */
import { Landmark, Plus } from "lucide-react";
import { useTranslation } from "react-i18next";
import { liabilityRemainingAt } from "../../../core/wealth/loans";
import type { Liability } from "../../../core/wealth/records";
import { Button } from "../../../ui/Button";
import { Card, CardTitle } from "../../../ui/Card";
import { ListRow, RowList } from "../../../ui/Table";
import { useToday } from "../../../ui/useToday";
import { openLoan } from "../../requests/openers";
import { CurrencyContext, useCurrencyFormatter } from "../currency";
import { loanPaymentOfLine } from "../entries";
import { RowMenu } from "../RowMenu";
import { removeLoan } from "../removals";
import { SignedAmount } from "../SignedAmount";

interface ReconcileLinkedLoansProps {
  accountId: string;
  /**
   * Shown as given: nothing here checks that they belong to `accountId`, which just prefills the
   * loan dialog.
   */
  loans: readonly Liability[];
  month: string;
}

/** The loans whose payments leave this account. */
export function ReconcileLinkedLoans({ accountId, loans, month }: ReconcileLinkedLoansProps) {
  const { t } = useTranslation();
  const today = useToday();
  // Serves both buttons: called without a loan, it makes the dialog create one.
  const open = (existing?: Liability) =>
    openLoan({ existing, debitedFromAccountId: accountId, month });
  return (
    <Card>
      <header className="flex min-h-10 items-center gap-2 px-4 pt-3">
        <Landmark aria-hidden size={18} className="text-muted" />
        <CardTitle>{t("reconcile.linkedLoansTitle")}</CardTitle>
      </header>
      <RowList>
        {loans.map((loan) => (
          // A loan may be in another currency than the account that pays it.
          <CurrencyContext key={loan.id} value={loan.devise}>
            <LoanRow
              loan={loan}
              today={today}
              onEdit={() => open(loan)}
              onRemove={() => void removeLoan(loan, month)}
            />
          </CurrencyContext>
        ))}
      </RowList>
      <div className="space-y-3 p-4 pt-2">
        <p className="text-sm text-muted">
          {t(`reconcile.linkedLoans${loans.length > 0 ? "Hint" : "Empty"}`)}
        </p>
        <Button className="w-full border-dashed" onClick={() => open()}>
          <Plus aria-hidden size={16} />
          {t("reconcile.declareLoan")}
        </Button>
      </div>
    </Card>
  );
}

interface LoanRowProps {
  loan: Liability;
  today: string;
  onEdit: () => void;
  onRemove: () => void;
}

/**
 * A component of its own because a hook reads the context from above the component that calls it:
 * the formatter has to run below the `CurrencyContext` of this loan to use its currency. The
 * payment is negated since it leaves the account, so 850 is shown as -850.
 */
function LoanRow({ loan, today, onEdit, onRemove }: LoanRowProps) {
  const { t } = useTranslation();
  const format = useCurrencyFormatter();
  return (
    <ListRow
      title={loan.label}
      value={<SignedAmount amount={-loanPaymentOfLine(loan)} />}
      detail={`${t("reconcile.remainingDue")} · ${format(liabilityRemainingAt(loan, today))}`}
      valueDetail={`/${t("reconcile.perMonth")}`}
      action={
        <RowMenu
          of={loan.label}
          edit={{ label: t("reconcile.editLoan"), run: onEdit }}
          remove={{
            label: t("reconcile.deleteLoan"),
            run: onRemove,
            "data-testid": "recon-loan-delete",
          }}
        />
      }
    />
  );
}
