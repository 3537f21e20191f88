import { currentMonth } from "../core/wealth/months";
import type { WealthItem } from "../core/wealth/records";
import { wealthStore } from "../core/wealth/wealthStore";
import { i18n } from "../i18n/i18n";
import { reconciliationStore } from "./reconciliation/reconciliationStore";

function isReconciled({ id }: WealthItem): boolean {
  return reconciliationStore.getState().months.some(({ accountId }) => accountId === id);
}

/**
 * Moves an amount from one item to another. An account that is reconciled month by month gets
 * an entry in the current month, which its value follows. Raises when that month is locked.
 */
export async function moveMoney(from: WealthItem, to: WealthItem, amount: number): Promise<void> {
  await reconciliationStore.getState().init();
  const sides = [
    { item: from, other: to, change: -amount },
    { item: to, other: from, change: amount },
  ];
  if (!sides.some(({ item }) => isReconciled(item))) {
    await wealthStore.getState().transferBetweenItems(from.id, to.id, amount);
    return;
  }
  const month = currentMonth();
  const { ensureMonth, getMonth, addManualEntry } = reconciliationStore.getState();
  const reconciled = sides.filter(({ item }) => isReconciled(item));
  // Both sides are looked at first: money must not leave one and never reach the other.
  for (const { item } of reconciled) {
    await ensureMonth(item.id, month);
    if (getMonth(item.id, month)?.lockedAt) {
      throw new Error(`${item.label} : ${i18n.t("reconcile.lockedBanner")}`);
    }
  }
  for (const { item, other, change } of sides) {
    if (isReconciled(item)) {
      const label = i18n.t("patrimoine.transfer.entryLabel", { account: other.label });
      await addManualEntry(item.id, month, { label, amount: change });
    } else {
      await wealthStore.getState().updateWealthItem(item.id, { value: item.value + change });
    }
  }
}
