import { currentMonth } from "../../core/format/calendar";
import type { WealthItem } from "../../core/wealth/records";
import { wealthStore } from "../../core/wealth/wealthStore";
import { i18n } from "../../i18n/i18n";
import { round2 } from "../reconciliation/balances";
import { reconciliationStore } from "../reconciliation/reconciliationStore";

function isReconciled({ id }: WealthItem): boolean {
  return reconciliationStore.getState().months.some(({ accountId }) => accountId === id);
}

/**
 * Moves an amount from one item to another. An account that is reconciled month by month gets
 * an entry in the current month, which its value follows. Raises when that month is locked.
 */
export async function moveMoney(from: WealthItem, to: WealthItem, amount: number): Promise<void> {
  await reconciliationStore.getState().init();
  const sides: [Side, Side] = [
    { item: from, other: to, change: -amount },
    { item: to, other: from, change: amount },
  ];
  if (!sides.some(({ item }) => isReconciled(item))) {
    await wealthStore.getState().transferBetweenItems(from.id, to.id, amount);
    return;
  }
  const month = currentMonth();
  const { ensureMonth, getMonth } = reconciliationStore.getState();
  const reconciled = sides.filter(({ item }) => isReconciled(item));
  // Both sides are looked at first: money must not leave one and never reach the other.
  for (const { item } of reconciled) {
    await ensureMonth(item.id, month);
    if (getMonth(item.id, month)?.lockedAt) {
      throw new Error(`${item.label} : ${i18n.t("reconcile.lockedBanner")}`);
    }
  }
  const takeBack = await moveSide(sides[0]);
  try {
    await moveSide(sides[1]);
  } catch (error) {
    await takeBack();
    throw error;
  }
}

interface Side {
  item: WealthItem;
  other: WealthItem;
  change: number;
}

/** Answers with the way back. */
async function moveSide({ item, other, change }: Side): Promise<() => Promise<void>> {
  if (!isReconciled(item)) {
    const { getWealthItem, updateWealthItem } = wealthStore.getState();
    const value = getWealthItem(item.id)?.value ?? item.value;
    await updateWealthItem(item.id, { value: round2(value + change) });
    return () => updateWealthItem(item.id, { value });
  }
  const month = currentMonth();
  const { addManualEntry, deleteEntry, getMonth } = reconciliationStore.getState();
  const label = i18n.t("patrimoine.transfer.entryLabel", { account: other.label });
  await addManualEntry(item.id, month, { label, amount: change });
  const entry = getMonth(item.id, month)?.entries.at(-1);
  return async () => {
    if (entry) await deleteEntry(item.id, month, entry.id);
  };
}
