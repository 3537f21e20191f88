import { changeTogether } from "../../core/storage/changeTogether";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import type { Liability } from "../../core/wealth/records";
import { type WealthItemPatch, wealthStore } from "../../core/wealth/wealthStore";
import { withItemChanged } from "./ledger";
import { changeLedger, reconciliationStore, withoutAccount } from "./reconciliationStore";

/** A field set to undefined is removed. */
export async function changeItem(id: string, patch: WealthItemPatch): Promise<void> {
  await changeLedger((ledger) => withItemChanged(ledger, id, patch));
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
