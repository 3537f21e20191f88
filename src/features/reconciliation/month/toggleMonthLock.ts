/*
 * Flips the lock of one month once the user has agreed. The lock already on the record decides
 * which question is put, and both questions come down to one boolean. A refusal ends the call
 * before the store is touched, and a save that fails is handed to the shared alert instead of
 * reaching the caller.
 */
import { openConfirm } from "../../../core/requests/dialogs";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { i18n } from "../../../i18n/i18n";
import { unpointedCount } from "../balances";
import { reconciliationStore } from "../reconciliationStore";
import type { ReconciliationMonth } from "../records";

const t = (key: string, values: Record<string, unknown> = {}) => i18n.t(`reconcile.${key}`, values);

function confirmUnlock(): Promise<boolean> {
  return openConfirm({
    title: t("unlockConfirmTitle"),
    message: t("unlockConfirmMessage"),
    confirmLabel: t("unlock"),
  });
}

/** Asks only when something about the month isn't settled. */
async function confirmLock(
  record: ReconciliationMonth,
  gap: number | null,
  format: (amount: number) => string,
): Promise<boolean> {
  const pending = unpointedCount(record);
  const warnings: string[] = [];
  if (pending > 0) warnings.push(t("lockWarnUnpointed", { count: pending }));
  // Counted in whole cents: a gap of 0.004 rounds to 0 and raises no warning, while -0.01 gives -1
  // and is shown without its sign. A null gap adds none.
  if (gap !== null && Math.round(gap * 100) !== 0) {
    warnings.push(t("lockWarnGap", { amount: format(Math.abs(gap)) }));
  }
  if (warnings.length === 0) return true;
  return openConfirm({
    title: t("lockConfirmTitle"),
    message: [...warnings, "", t("lockConfirmQuestion")].join("\n"),
    confirmLabel: t("lock"),
  });
}

export async function toggleMonthLock(
  record: ReconciliationMonth,
  gap: number | null,
  format: (amount: number) => string,
): Promise<void> {
  const { accountId, month, lockedAt } = record;
  const isConfirmed = lockedAt ? await confirmUnlock() : await confirmLock(record, gap, format);
  if (!isConfirmed) return;
  const { setMonthLocked } = reconciliationStore.getState();
  await setMonthLocked(accountId, month, !lockedAt).catch(alertSaveFailure);
}
