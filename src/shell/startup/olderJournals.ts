import { messageOf } from "../../core/format/messageOf";
import { transactionStore } from "../../core/journal/transactionStore";
import {
  type AccountAmounts,
  NOTHING_TYPED,
  typedAmountsOf,
  withAmounts,
} from "../../core/portfolio/accounts/changedAccounts";
import { fromOlderJournal } from "../../core/portfolio/holdings/olderJournal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { changeTogether, changingAll } from "../../core/storage/changeTogether";

/**
 * Stores the journal in today's form: what was loaded, and what a backup or a window of an earlier
 * version brings later. Until that is written it is read as if it were.
 */
export function convertOlderJournals(): () => void {
  const convert = () => {
    const { hydrated, olderForm } = transactionStore.getState();
    if (hydrated && olderForm !== "none") void convertJournal();
  };
  convert();
  return transactionStore.subscribe(convert);
}

async function convertJournal(): Promise<void> {
  try {
    await changeTogether([
      changingAll(
        [portfolioStore.document, transactionStore.document],
        (state, { transactions, olderForm }) => {
          if (olderForm === "none") return [];
          const { positions, accounts, marketSymbols, fxRates } = state;
          const facts = { transactions, positions, accounts, marketSymbols, fxRates };
          const converted = fromOlderJournal(facts, olderForm);
          const { liquidites, apportsNets } = state;
          const amounts = converted.accounts.reduce<AccountAmounts>(
            (all, account) =>
              withAmounts(all, account.id, {
                ...NOTHING_TYPED,
                ...typedAmountsOf(account),
              }),
            { accounts: converted.accounts, liquidites, apportsNets },
          );
          return [
            { ...amounts, positions: converted.positions },
            { transactions: converted.transactions, olderForm: "none" as const },
          ];
        },
      ),
    ]);
  } catch (error) {
    console.error("[transactionStore.convert] saveData failed:", messageOf(error));
  }
}
