import { currentMonth } from "../../core/format/calendar";
import { withPatch } from "../../core/wealth/recordLists";
import type { WealthItem } from "../../core/wealth/records";
import { wealthStore } from "../../core/wealth/wealthStore";
import { i18n } from "../../i18n/i18n";
import { round2 } from "../reconciliation/balances";
import {
  findMonthSheet,
  isMonthLocked,
  type Ledger,
  nowIso,
  withManualEntry,
} from "../reconciliation/ledger";
import { changeLedger, reconciliationStore } from "../reconciliation/reconciliationStore";

const isReconciled = ({ months }: Pick<Ledger, "months">, { id }: WealthItem) =>
  months.some(({ accountId }) => accountId === id);

/**
 * Moves an amount from one item to another. An account that is reconciled month by month gets
 * an entry in the current month, which its value follows. Raises when that month is locked.
 */
export async function moveMoney(from: WealthItem, to: WealthItem, amount: number): Promise<void> {
  await reconciliationStore.getState().init();
  const reconciled = [from, to].filter((item) =>
    isReconciled(reconciliationStore.getState(), item),
  );
  if (reconciled.length === 0) {
    await wealthStore.getState().transferBetweenItems(from.id, to.id, amount);
    return;
  }
  const month = currentMonth();
  for (const { id } of reconciled) await reconciliationStore.getState().ensureMonth(id, month);
  await changeLedger((ledger) => {
    const left = withMoneyMoved(ledger, from, to, -amount);
    return withMoneyMoved(left, to, from, amount);
  });
}

function withMoneyMoved(
  ledger: Ledger,
  item: WealthItem,
  other: WealthItem,
  amount: number,
): Ledger {
  if (!isReconciled(ledger, item)) {
    const value = ledger.items.find(({ id }) => id === item.id)?.value ?? item.value;
    const changes = { value: round2(value + amount), updatedAt: nowIso() };
    return { ...ledger, items: withPatch(ledger.items, item.id, changes) };
  }
  const month = currentMonth();
  if (isMonthLocked(findMonthSheet(ledger.months, item.id, month))) {
    throw new Error(`${item.label} : ${i18n.t("reconcile.lockedBanner")}`);
  }
  const label = i18n.t("patrimoine.transfer.entryLabel", { account: other.label });
  return withManualEntry(ledger, item.id, month, { label, amount });
}
