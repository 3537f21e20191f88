/*
 * Edits an entry that already exists and sends the store only the fields that changed. The form
 * starts from the entry; on saving, the draft is compared with what was shown at first, and an
 * unchanged draft writes nothing. For a transfer, the description tells whether another account
 * will follow.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { changedFields } from "../../../core/format/changedFields";
import { DialogFrame } from "../../../ui/DialogFrame";
import { round2 } from "../balances";
import { otherSideNow, reconciliationStore } from "../reconciliationStore";
import type { ReconciliationEntry } from "../records";
import { formOfEntry, type ReconcileEntryDraft } from "./entryForm";
import { ReconcileEntryForm } from "./ReconcileEntryForm";
import { useEntryForm } from "./useEntryForm";

interface ReconcileEntryEditorProps {
  accountId: string;
  month: string;
  entry: ReconciliationEntry;
  onClose: () => void;
}

/** Changes an entry of one month. */
export function ReconcileEntryEditor(props: ReconcileEntryEditorProps) {
  const { accountId, month, entry, onClose } = props;
  const { t } = useTranslation();
  // Looked up once on opening, so the hint stays the same while the dialog is up.
  const [otherItem] = useState(() => otherSideNow(entry)?.item);
  const { submit, busy, ...fields } = useEntryForm({
    start: () => formOfEntry(entry, month),
    month,
    isRecurring: false,
    save: async (draft, shown) => {
      // Both sides of the comparison are rounded alike, so a stored amount with a binary remainder
      // doesn't pass for a change.
      const fieldsOf = ({ label, amount, date }: ReconcileEntryDraft) => {
        return { label, amount: round2(amount), date };
      };
      const changes = changedFields(shown ? fieldsOf(shown) : {}, fieldsOf(draft));
      const { updateEntry } = reconciliationStore.getState();
      if (changes) await updateEntry(accountId, month, entry.id, changes);
    },
    onClose,
  });
  // Shown only for entries with a transferId.
  const transferHint = otherItem
    ? t("reconcile.otherSideFollows", { account: otherItem.label })
    : t("reconcile.otherSideUnknown");
  return (
    <DialogFrame
      open
      onClose={onClose}
      size="sm"
      title={t("reconcile.editEntryTitle")}
      description={entry.transferId && transferHint}
      onSubmit={submit}
      submitLabel={t("reconcile.save")}
      cancelLabel={t("patrimoine.cancel")}
      busy={busy}
    >
      <div className="space-y-4">
        <ReconcileEntryForm
          {...fields}
          month={month}
          isRecurring={false}
          testIdPrefix="recon-edit"
        />
      </div>
    </DialogFrame>
  );
}
