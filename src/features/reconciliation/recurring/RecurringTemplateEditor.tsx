/*
 * Edits a recurring line in a dialog, with the month on show as the first one that changes. The
 * form starts from the template, but with the amount of that month's entry. On saving, just the
 * fields that differ go to `setRecurringFrom`, which leaves earlier months alone.
 */
import { useTranslation } from "react-i18next";
import { changedFields } from "../../../core/format/changedFields";
import { DialogFrame } from "../../../ui/DialogFrame";
import { round2 } from "../balances";
import { formOfTemplate, type ReconcileEntryDraft } from "../entry/entryForm";
import { ReconcileEntryForm } from "../entry/ReconcileEntryForm";
import { useEntryForm } from "../entry/useEntryForm";
import { reconciliationStore } from "../reconciliationStore";
import type { RecurringTemplate } from "../records";

interface RecurringTemplateEditorProps {
  template: RecurringTemplate;
  /** The first one whose entry takes the new label and amount. */
  month: string;
  onClose: () => void;
}

export function RecurringTemplateEditor(props: RecurringTemplateEditorProps) {
  const { template, month, onClose } = props;
  const { t } = useTranslation();
  const { submit, busy, ...fields } = useEntryForm({
    start: () => {
      // It may have been raised since the month on show, whose amount is the one to change.
      const sheet = reconciliationStore.getState().getMonth(template.accountId, month);
      // The month may have no sheet, or the sheet no entry of this template: then the template's
      // own amount is used. An entry of 0 still counts.
      const entry = sheet?.entries.find(({ templateId }) => templateId === template.id);
      return formOfTemplate({ ...template, amount: entry?.amount ?? template.amount }, month);
    },
    month,
    isRecurring: true,
    save: async (draft, shown) => {
      const fieldsOf = ({ label, amount, schedule }: ReconcileEntryDraft) => {
        return { label, amount: round2(amount), ...schedule };
      };
      // Both sides are rounded and flattened alike, so a fraction of a cent is no change. Say the
      // template is at 60 and this month's entry at 50: if only the label differs, no amount is
      // sent and the 60 stays. Without `shown` every field counts as changed.
      const changes = changedFields(shown ? fieldsOf(shown) : {}, fieldsOf(draft));
      const { setRecurringFrom } = reconciliationStore.getState();
      if (changes) await setRecurringFrom(month, template.id, changes);
    },
    onClose,
  });
  return (
    <DialogFrame
      open
      onClose={onClose}
      title={t("reconcile.editRecurringTitle")}
      description={t("reconcile.editRecurringScope")}
      onSubmit={submit}
      submitLabel={t("reconcile.save")}
      cancelLabel={t("patrimoine.cancel")}
      busy={busy}
    >
      <div className="space-y-4">
        <ReconcileEntryForm
          {...fields}
          month={month}
          isRecurring
          testIdPrefix="recon-recurring-edit"
        />
      </div>
    </DialogFrame>
  );
}
