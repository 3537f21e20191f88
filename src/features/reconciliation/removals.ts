import { openConfirm } from "../../core/requests/dialogs";
import { alertSaveFailure } from "../../core/requests/saveFailure";
import type { WealthItem } from "../../core/wealth/records";
import { i18n } from "../../i18n/i18n";
import { deleteItem } from "./items";
import { deleteLoan } from "./loans";
import { reconciliationStore } from "./reconciliationStore";
import type { ReconciliationEntry } from "./records";

const t = (key: string, values: Record<string, unknown> = {}) => i18n.t(`reconcile.${key}`, values);

interface Question {
  title: string;
  message?: string;
}

async function removeOnceConfirmed(question: Question, remove: () => Promise<void>): Promise<void> {
  const isConfirmed = await openConfirm({
    ...question,
    tone: "danger",
    confirmLabel: t("delete"),
  });
  if (isConfirmed) await remove().catch(alertSaveFailure);
}

/** It leaves the net worth too. */
export function removeLoan({ id, label }: { id: string; label: string }): Promise<void> {
  const message = `« ${label} » — ${t("deleteLoanMessage")}`;
  return removeOnceConfirmed({ title: t("deleteLoanTitle"), message }, () => deleteLoan(id));
}

export function removeTemplate({ id, label }: { id: string; label: string }): Promise<void> {
  const message = `« ${label} » — ${t("deleteRecurringMessage")}`;
  return removeOnceConfirmed({ title: t("deleteRecurringTitle"), message }, () =>
    reconciliationStore.getState().deleteTemplate(id),
  );
}

/** An entry that comes back goes with what brings it. */
export function removeEntry(
  accountId: string,
  month: string,
  { id, label, liabilityId, templateId }: ReconciliationEntry,
): Promise<void> {
  if (liabilityId) return removeLoan({ id: liabilityId, label });
  if (templateId) return removeTemplate({ id: templateId, label });
  return removeOnceConfirmed({ title: t("deleteEntryTitle"), message: `« ${label} »` }, () =>
    reconciliationStore.getState().deleteEntry(accountId, month, id),
  );
}

export function removeBankAccount({ id, label }: WealthItem, loanCount: number): Promise<void> {
  const title = i18n.t("patrimoine.assetDeleteConfirm", { label });
  const message = loanCount > 0 && t("deleteAccountLoanWarning", { count: loanCount });
  return removeOnceConfirmed({ title, ...(message && { message }) }, () => deleteItem(id));
}
