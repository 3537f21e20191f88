/*
 * Collects one new entry and saves it either into the shown month or as a template that comes
 * back. The isRecurring state decides between the two: it shapes the form and picks the store call
 * on saving. A scanned receipt can fill the form, and the typed amount is checked against the
 * closing to warn about overdrawn savings.
 */
import { Repeat } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { monthLabel } from "../../../core/format/calendar";
import { getFormatLocale } from "../../../core/format/locale";
import { capitalized } from "../../../core/format/text";
import type { WealthItem } from "../../../core/wealth/records";
import { Checkbox } from "../../../ui/Checkbox";
import { DialogFrame } from "../../../ui/DialogFrame";
import { Notice } from "../../../ui/Notice";
import { defaultEntrySign, savingsWouldGoNegative } from "../entries";
import { ReceiptScan } from "../receipt/ReceiptScan";
import type { ReceiptPrefill } from "../receipt/receiptText";
import { reconciliationStore } from "../reconciliationStore";
import { formatAmountComma, newEntryForm, signedAmount } from "./entryForm";
import { ReconcileEntryForm } from "./ReconcileEntryForm";
import { useEntryForm } from "./useEntryForm";

interface ReconcileAddEntryDialogProps {
  account: WealthItem;
  month: string;
  /** The month's closing. */
  currentBalance: number;
  /**
   * Only the first state of the checkbox; the user can change it while the month is open.
   */
  startsRecurring: boolean;
  /** The month takes no entry of its own: it is locked, or was never opened. */
  isMonthClosed: boolean;
  onClose: () => void;
}

/** Adds an entry to the month, or one that comes back. */
export function ReconcileAddEntryDialog(props: ReconcileAddEntryDialogProps) {
  const { account, month, currentBalance, startsRecurring, isMonthClosed, onClose } = props;
  const { id: accountId, category } = account;
  const { t } = useTranslation();
  // A closed month leaves only the recurring kind, which is why the checkbox and the scan are
  // hidden then.
  const [isRecurring, setIsRecurring] = useState(startsRecurring || isMonthClosed);
  const { submit, busy, ...fields } = useEntryForm({
    // Savings at 0 start as a credit; a checking account, or any balance other than 0, starts as a
    // debit.
    start: () => newEntryForm(month, defaultEntrySign(currentBalance, category)),
    month,
    isRecurring,
    save: ({ label, amount, date, schedule }) => {
      const { addTemplate, addManualEntry } = reconciliationStore.getState();
      // A template takes the schedule instead of a date, and the shown month beside it.
      return isRecurring
        ? addTemplate({ accountId, label, amount, ...schedule }, month)
        : addManualEntry(accountId, month, { label, amount, date });
    },
    onClose,
  });
  const { form, change } = fields;

  // A receipt is a single expense, so it turns recurrence off. Fields it didn't yield keep what
  // was typed, and a date outside the month is dropped: 2025-04-02 isn't taken over in 2025-03.
  const prefill = ({ label, amountEur, date }: ReceiptPrefill) => {
    setIsRecurring(false);
    change({
      direction: "debit",
      ...(label && { label }),
      ...(amountEur && { amount: formatAmountComma(amountEur) }),
      ...(date?.startsWith(`${month}-`) && { date }),
    });
  };
  const amount = signedAmount(form);
  // Null means that the form has no usable amount yet. Savings of 100 with a debit of 120 come to
  // −20 and show the warning, which doesn't block saving.
  const isOverdrawn = amount !== null && savingsWouldGoNegative(category, currentBalance, amount);

  return (
    <DialogFrame
      open
      onClose={onClose}
      title={t("reconcile.addEntryTitle")}
      description={capitalized(monthLabel(month, getFormatLocale()))}
      onSubmit={submit}
      submitLabel={t("reconcile.add")}
      cancelLabel={t("patrimoine.cancel")}
      busy={busy}
    >
      <div className="space-y-4">
        {!isMonthClosed && <ReceiptScan onRead={prefill} />}
        <ReconcileEntryForm
          {...fields}
          month={month}
          isRecurring={isRecurring}
          testIdPrefix="recon-entry"
        />
        {!isMonthClosed && (
          <Checkbox
            data-testid="recon-recurring-toggle"
            label={
              <span className="inline-flex items-center gap-2">
                <Repeat aria-hidden size={16} />
                {t("reconcile.recurringToggle")}
              </span>
            }
            hint={t("reconcile.recurringToggleHint")}
            checked={isRecurring}
            onChange={setIsRecurring}
          />
        )}
        {isOverdrawn && <Notice tone="warning">{t("reconcile.negativeSavingsWarning")}</Notice>}
      </div>
    </DialogFrame>
  );
}
