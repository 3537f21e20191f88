import { type ConfirmFields, openConfirm } from "../../core/requests/dialogs";
import { alertSaveFailure } from "../../core/requests/saveFailure";
import type { WealthItem } from "../../core/wealth/records";
import { i18n } from "../../i18n/i18n";
import { deleteItem } from "./items";
import { withOtherSide, withoutEntry } from "./ledger";
import { deleteLoan } from "./loans";
import { changeLedger, otherSideNow, reconciliationStore } from "./reconciliationStore";
import type { ReconciliationEntry } from "./records";

const t = (key: string, values: Record<string, unknown> = {}) => i18n.t(`reconcile.${key}`, values);

async function removeOnceConfirmed(
  question: ConfirmFields,
  remove: () => Promise<void>,
): Promise<void> {
  const isConfirmed = await openConfirm({
    ...question,
    tone: "danger",
    confirmLabel: t("delete"),
  });
  if (isConfirmed) await remove().catch(alertSaveFailure);
}

/** It leaves the net worth too. */
export function removeLoan({ id, label }: { id: string; label: string }): Promise<void> {
  const message = `${t("quoted", { label })} — ${t("deleteLoanMessage")}`;
  return removeOnceConfirmed({ title: t("deleteLoanTitle"), message }, () => deleteLoan(id));
}

export function removeTemplate({ id, label }: { id: string; label: string }): Promise<void> {
  const message = `${t("quoted", { label })} — ${t("deleteRecurringMessage")}`;
  return removeOnceConfirmed({ title: t("deleteRecurringTitle"), message }, () =>
    reconciliationStore.getState().deleteTemplate(id),
  );
}

/** An entry that comes back goes with what brings it. */
export function removeEntry(
  accountId: string,
  month: string,
  entry: ReconciliationEntry,
): Promise<void> {
  const { id, label, liabilityId, templateId } = entry;
  if (liabilityId) return removeLoan({ id: liabilityId, label });
  if (templateId) return removeTemplate({ id: templateId, label });
  const other = otherSideNow(entry);
  const isOtherUnknown = entry.transferId && !other;
  let isOtherRemoved = false;
  const question = {
    title: t("deleteEntryTitle"),
    message: [t("quoted", { label }), isOtherUnknown && t("otherSideUnknown")]
      .filter(Boolean)
      .join(" — "),
    ...(other && {
      checkboxLabel: t("deleteOtherSide", { account: other.item.label }),
      onCheckbox: (isChecked: boolean) => {
        isOtherRemoved = isChecked;
      },
    }),
  };
  return removeOnceConfirmed(question, () =>
    changeLedger((ledger) => {
      const left = withoutEntry(ledger, { accountId, month, entryId: id });
      return isOtherRemoved ? withOtherSide(left, entry, undefined) : left;
    }),
  );
}

export function removeBankAccount({ id, label }: WealthItem, loanCount: number): Promise<void> {
  const title = i18n.t("patrimoine.assetDeleteConfirm", { label });
  const message = loanCount > 0 && t("deleteAccountLoanWarning", { count: loanCount });
  return removeOnceConfirmed({ title, ...(message && { message }) }, () => deleteItem(id));
}
