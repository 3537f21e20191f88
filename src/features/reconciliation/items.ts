import { currentMonth } from "../../core/format/calendar";
import { changeTogether } from "../../core/storage/changeTogether";
import { isCashCategory } from "../../core/wealth/categories";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import { reconcileAnchorMonth } from "../../core/wealth/months";
import { withPatch } from "../../core/wealth/recordLists";
import type { Liability, WealthItem } from "../../core/wealth/records";
import { type WealthItemPatch, wealthStore } from "../../core/wealth/wealthStore";
import { monthsOfAccount, round2 } from "./balances";
import { withLoanPayments } from "./generated";
import { itemOf, type Ledger, nowIso, rechainOpenings, withDueMonthsOpened } from "./ledger";
import { changeLedger, reconciliationStore, withoutAccount } from "./reconciliationStore";

/** What the user can tell of an item. A field set to undefined is removed. */
export async function changeItem(id: string, patch: WealthItemPatch): Promise<void> {
  await changeLedger((ledger) => {
    const items = withPatch(ledger.items, id, { ...patch, updatedAt: nowIso() });
    const changed = withDueMonthsOpened({ ...ledger, items });
    const [before, after] = [ledger, changed].map((state) => itemOf(state, id));
    if (!before || !after || !isCashCategory(after.category)) return changed;
    if (!isCashCategory(before.category)) return withValueKept(changed, after, before.value);
    return before.devise === after.devise ? changed : withPaymentsConverted(changed, id);
  });
}

/** Months that it has from an earlier time as a bank account are moved to where they end with it. */
function withValueKept(ledger: Ledger, account: WealthItem, value: number): Ledger {
  const [first] = monthsOfAccount(ledger.months, account.id, reconcileAnchorMonth(account));
  const months = ledger.months.map((record) =>
    record === first
      ? { ...record, openingBalance: round2(record.openingBalance + value - account.value) }
      : record,
  );
  return rechainOpenings({ ...ledger, months }, account.id);
}

/** Balances and entries were meant in the new currency; only payments of loans were computed. */
function withPaymentsConverted(ledger: Ledger, accountId: string): Ledger {
  return ledger.liabilities
    .filter(({ debitedFromAccountId }) => debitedFromAccountId === accountId)
    .reduce((changed, loan) => withLoanPayments(changed, loan, undefined, currentMonth()), ledger);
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
