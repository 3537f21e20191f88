/*
 * Once the journal is hydrated and its rulesTyped flag is set, rewrites the portfolio and the
 * journal in one joint change: positions and accounts go through withoutRuledFigures, and the flag
 * is cleared. The check runs at once and again after each change of the journal store, so a flag
 * that is set later starts another pass.
 */
import { messageOf } from "../../core/format/messageOf";
import { transactionStore } from "../../core/journal/transactionStore";
import {
  type AccountAmounts,
  NOTHING_TYPED,
  typedAmountsOf,
  withAmounts,
} from "../../core/portfolio/accounts/changedAccounts";
import { withoutRuledFigures } from "../../core/portfolio/holdings/ruledByJournal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { changeTogether, changingAll } from "../../core/storage/changeTogether";

/**
 * Stores documents whose figures had no day as they are read: those that were loaded, and those that a
 * backup brings later.
 */
export function storeWithoutRuledFigures(): () => void {
  const convert = () => {
    const { hydrated, rulesTyped } = transactionStore.getState();
    if (hydrated && rulesTyped) void storeAsRead();
  };
  convert();
  return transactionStore.subscribe(convert);
}

async function storeAsRead(): Promise<void> {
  try {
    await changeTogether([
      changingAll(
        [portfolioStore.document, transactionStore.document],
        (state, { transactions, rulesTyped }) => {
          // Looked at again because convert doesn't wait for storeAsRead: several changes of the
          // store can start several passes, and one that finds the flag cleared has nothing to
          // return.
          if (!rulesTyped) return [];
          const { positions, accounts } = withoutRuledFigures({ ...state, transactions });
          const { liquidites, apportsNets } = state;
          const amounts = accounts.reduce<AccountAmounts>(
            (all, account) =>
              withAmounts(all, account.id, { ...NOTHING_TYPED, ...typedAmountsOf(account) }),
            { accounts, liquidites, apportsNets },
          );
          return [{ ...amounts, positions }, { rulesTyped: false }];
        },
      ),
    ]);
  } catch (error) {
    console.error("[transactionStore.convert] saveData failed:", messageOf(error));
  }
}
