import { messageOf } from "../../core/format/messageOf";
import { onNewDay } from "../../core/format/newDay";
import { storage } from "../../core/storage/storage";
import { isCashCategory } from "../../core/wealth/categories";
import { reconcileAnchorMonth } from "../../core/wealth/months";
import type { WealthItem } from "../../core/wealth/records";
import { wealthStore } from "../../core/wealth/wealthStore";
import { changeLedger } from "./reconciliationStore";

/** Opens the months that have begun, with their salaries and loans, without a visit. */
async function openDueMonths(): Promise<void> {
  try {
    await storage.whenWritable();
    await changeLedger((ledger) => ledger);
  } catch (error) {
    // The next day, change or start tries again.
    console.warn("[reconciliation] months not opened:", messageOf(error));
  }
}

/** Changes with a new account or another start of its months, and not with each balance. */
function monthsStart(items: readonly WealthItem[]): string {
  const accounts = items.filter(({ category }) => isCashCategory(category));
  return accounts.map((account) => `${account.id} ${reconcileAnchorMonth(account)}`).join();
}

/** From now on each bank account is worth what its current month says, on whatever page. */
export function keepMonthsOpen(): () => void {
  const stopDays = onNewDay(() => void openDueMonths());
  const stopItems = wealthStore.subscribe(({ items }, previous) => {
    if (items === previous.items) return;
    if (monthsStart(items) !== monthsStart(previous.items)) void openDueMonths();
  });
  void openDueMonths();
  return () => {
    stopDays();
    stopItems();
  };
}
