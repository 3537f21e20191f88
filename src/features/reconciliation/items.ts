import { changeTogether } from "../../core/storage/changeTogether";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import type { Liability } from "../../core/wealth/records";
import { wealthStore } from "../../core/wealth/wealthStore";
import { reconciliationStore, withoutAccount } from "./reconciliationStore";

/** The account with its months and recurring entries. Its loans stay, debited from nowhere. */
export async function deleteBankAccount(accountId: string): Promise<void> {
  const unlink = (loan: Liability): Liability => {
    const { debitedFromAccountId, ...unlinked } = loan;
    return debitedFromAccountId === accountId ? unlinked : loan;
  };
  await changeTogether([
    liabilitiesStore.changing(({ liabilities }) => ({ liabilities: liabilities.map(unlink) })),
    wealthStore.changing(({ items }) => ({ items: items.filter(({ id }) => id !== accountId) })),
    reconciliationStore.changing((data) => withoutAccount(data, accountId)),
  ]);
}
