import { dayKey } from "../../core/format/calendar";
import { isCashCategory } from "../../core/wealth/categories";
import type { WealthItem } from "../../core/wealth/records";
import { requireItem, wealthStore } from "../../core/wealth/wealthStore";
import { i18n } from "../../i18n/i18n";
import { round2 } from "../reconciliation/balances";
import {
  findMonthSheet,
  type Ledger,
  newPrefixedId,
  withManualEntry,
  withValueAdded,
} from "../reconciliation/ledger";
import { changeLedger } from "../reconciliation/reconciliationStore";

/**
 * Moves an amount from one item to another. An account that is reconciled month by month gets
 * an entry in the current month, which its value follows. Raises when that month is locked.
 */
export async function moveMoney(from: WealthItem, to: WealthItem, typed: number): Promise<void> {
  const amount = round2(typed); // once: halves of a cent round up on both sides
  if (![from, to].some(({ category }) => isCashCategory(category))) {
    await wealthStore.getState().transferBetweenItems(from.id, to.id, amount);
    return;
  }
  const transferId = newPrefixedId("transfer");
  await changeLedger((ledger) => {
    for (const { id } of [from, to]) requireItem(ledger.items, id);
    const left = withMoneyMoved(ledger, from, to, { amount: -amount, transferId });
    return withMoneyMoved(left, to, from, { amount, transferId });
  });
}

function withMoneyMoved(
  ledger: Ledger,
  item: WealthItem,
  other: WealthItem,
  { amount, transferId }: { amount: number; transferId: string },
): Ledger {
  const today = dayKey(new Date());
  const month = today.slice(0, 7);
  const hasEntries = ({ id, category }: WealthItem) =>
    isCashCategory(category) && findMonthSheet(ledger.months, id, month) !== undefined;
  if (!hasEntries(item)) return withValueAdded(ledger, item.id, amount);
  return withManualEntry(ledger, item.id, month, {
    label: i18n.t("patrimoine.transfer.entryLabel", { account: other.label }),
    amount,
    date: today,
    transferId,
    ...(!hasEntries(other) && { otherItemId: other.id }),
  });
}
