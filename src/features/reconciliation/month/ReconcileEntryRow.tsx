/*
 * Shows one entry of a month as a row that ticks it when pressed, with a menu to edit or delete
 * it. What the menu edits depends on where the entry comes from: the loan behind it, the recurring
 * template behind it, or else the entry alone. Loan and template are looked up in their stores by
 * the ids that the entry carries. A read-only row has neither the press nor the menu.
 */
import { Check } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { mergeClassNames } from "../../../core/format/classNames";
import { formatDateAs } from "../../../core/format/dates";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { liabilitiesStore } from "../../../core/wealth/liabilitiesStore";
import { ListRow } from "../../../ui/Table";
import { openLoan } from "../../requests/openers";
import { ReconcileEntryEditor } from "../entry/ReconcileEntryEditor";
import { RowMenu } from "../RowMenu";
import { reconciliationStore } from "../reconciliationStore";
import type { ReconciliationEntry } from "../records";
import { RecurringTemplateEditor } from "../recurring/RecurringTemplateEditor";
import { removeEntry } from "../removals";
import { SignedAmount } from "../SignedAmount";

/**
 * Translation keys of the origin shown under the label. Null stands for an entry made by hand,
 * which gets no such text.
 */
const SOURCES = { manual: null, template: "sourceRecurring", loan: "sourceLoan" } as const;

interface ReconcileEntryRowProps {
  accountId: string;
  month: string;
  entry: ReconciliationEntry;
  readOnly: boolean;
}

/** The row as a whole ticks the entry: that is what one comes here for. */
export function ReconcileEntryRow(props: ReconcileEntryRowProps) {
  const { accountId, month, entry, readOnly } = props;
  const { t } = useTranslation();
  const { id, label, amount, date, pointed, source } = entry;
  const sourceKey = SOURCES[source];
  // Missing parts are dropped before they are joined, so no separator is left over: a manual entry
  // with a date shows the date alone, and one without shows nothing.
  const details = [
    date && formatDateAs(date, { day: "2-digit", month: "2-digit" }),
    sourceKey && t(`reconcile.${sourceKey}`),
  ].filter(Boolean);
  const toggle = () =>
    void reconciliationStore.getState().togglePointed(accountId, month, id).catch(alertSaveFailure);
  return (
    <ListRow
      icon={
        <span
          title={t("reconcile.pointed")}
          className={mergeClassNames(
            "flex size-6 shrink-0 items-center justify-center rounded-full border",
            pointed ? "border-success bg-success text-fill-text" : "border-field",
          )}
        >
          {pointed && <Check aria-label="✓" size={16} strokeWidth={3} />}
        </span>
      }
      title={<span className="line-clamp-2 whitespace-normal wrap-anywhere">{label}</span>}
      value={<SignedAmount amount={amount} />}
      detail={details.join(" · ")}
      pressed={pointed}
      onOpen={readOnly ? undefined : toggle}
      action={!readOnly && <EntryMenu accountId={accountId} month={month} entry={entry} />}
    />
  );
}

type EntryMenuProps = Omit<ReconcileEntryRowProps, "readOnly">;

/**
 * Both lookups come before the early return, as React needs the same hooks in the same order on
 * each render.
 */
function EntryMenu({ accountId, month, entry }: EntryMenuProps) {
  const { t } = useTranslation();
  const [isEditing, setIsEditing] = useState(false);
  const close = () => setIsEditing(false);
  const { liabilityId, templateId } = entry;
  // Undefined when the entry names no loan, and also when its loan is no longer in the store. The
  // entry can then still be edited by itself.
  const loan = useStore(liabilitiesStore, ({ liabilities }) =>
    liabilities.find(({ id }) => id === liabilityId),
  );
  // An entry whose template is gone falls back to the entry editor in the same way.
  const template = useStore(reconciliationStore, ({ templates }) =>
    templates.find(({ id }) => id === templateId),
  );
  // Shared by both menus. Under a loan it is labelled as deleting the loan, so the whole entry is
  // passed, with the ids of its origin.
  const remove = () => void removeEntry(accountId, month, entry);
  if (loan) {
    return (
      <RowMenu
        of={entry.label}
        edit={{
          label: t("reconcile.editLoan"),
          // Takes the account and month of this row along, so the loan is opened from where the
          // user stands.
          run: () => openLoan({ existing: loan, debitedFromAccountId: accountId, month }),
          "data-testid": "recon-edit-loan",
        }}
        remove={{
          label: t("reconcile.deleteLoan"),
          run: remove,
          "data-testid": "recon-delete-loan",
        }}
      />
    );
  }
  return (
    <>
      <RowMenu
        of={entry.label}
        edit={{
          label: t("reconcile.edit"),
          // The editor is mounted only while this is set, so each opening starts afresh from the
          // stored values.
          run: () => setIsEditing(true),
          "data-testid": "recon-edit-open",
        }}
        remove={{ label: t("reconcile.delete"), run: remove, "data-testid": "recon-delete" }}
      />
      {isEditing &&
        (template ? (
          <RecurringTemplateEditor template={template} month={month} onClose={close} />
        ) : (
          <ReconcileEntryEditor accountId={accountId} month={month} entry={entry} onClose={close} />
        ))}
    </>
  );
}
