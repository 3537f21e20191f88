import { changeTogether } from "../../core/storage/changeTogether";
import { isCashCategory } from "../../core/wealth/categories";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import { withPatch } from "../../core/wealth/recordLists";
import type { Liability } from "../../core/wealth/records";
import { type WealthItemPatch, wealthStore } from "../../core/wealth/wealthStore";
import { withPaymentsConverted } from "./generated";
import { itemOf, nowIso, withDueMonthsOpened, withValueAdded } from "./ledger";
import { changeLedger, reconciliationStore, withoutAccount } from "./reconciliationStore";

/** What the user can tell of an item. A field set to undefined is removed. */
export async function changeItem(id: string, patch: WealthItemPatch): Promise<void> {
  await changeLedger((ledger) => {
    const items = withPatch(ledger.items, id, { ...patch, updatedAt: nowIso() });
    const changed = withDueMonthsOpened({ ...ledger, items });
    const [before, after] = [ledger, changed].map((state) => itemOf(state, id));
    if (!before || !after || !isCashCategory(after.category)) return changed;
    if (!isCashCategory(before.category)) {
      // Months that it has from an earlier time as a bank account are moved to where they end with it.
      return withValueAdded(changed, id, before.value - after.value);
    }
    return before.devise === after.devise ? changed : withPaymentsConverted(changed, id);
  });
}

/**
 * With the months and recurring entries that it has, or had when it was a bank account. Its
 * loans stay, debited from nowhere.
 */
export async function deleteItem(itemId: string): Promise<void> {
  const unlink = (loan: Liability): Liability => {
    const { debitedFromAccountId, ...unlinked } = loan;
    return debitedFromAccountId === itemId ? unlinked : loan;
  };
  await changeTogether([
    liabilitiesStore.changing(({ liabilities }) => ({ liabilities: liabilities.map(unlink) })),
    wealthStore.changing(({ items }) => ({ items: items.filter(({ id }) => id !== itemId) })),
    reconciliationStore.changing((data) => withoutAccount(data, itemId)),
  ]);
}
