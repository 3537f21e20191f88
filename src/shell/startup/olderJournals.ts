/*
 * Watches the transaction store and rewrites a journal in an older form, together with the
 * positions, accounts and amounts that follow from it. The watching ends when the returned
 * function is called.
 */
import type { Account } from "../../core/accounts/records";
import { messageOf } from "../../core/format/messageOf";
import { transactionStore } from "../../core/journal/transactionStore";
import { withAmounts } from "../../core/portfolio/accounts/changedAccounts";
import { fromOlderJournal } from "../../core/portfolio/olderJournal";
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
  // The subscription only tells of later changes; a journal that is already loaded needs this
  // first call.
  convert();
  return transactionStore.subscribe(convert);
}

const amountsOf = ({ liquidites, apportsNets }: Account) => ({ liquidites, apportsNets });

/**
 * A failure is logged and not thrown, as nobody awaits this call. The next change of the store
 * tries again while the older form is still there.
 */
async function convertJournal(): Promise<void> {
  try {
    await changeTogether([
      changingAll(
        [portfolioStore.document, transactionStore.document],
        (state, { transactions, olderForm }) => {
          // Several changes can each start a conversion before the first is done. The later ones
          // find "none" here and change nothing.
          if (olderForm === "none") return [];
          const { positions, accounts, marketSymbols, fxRates } = state;
          const facts = { transactions, positions, accounts, marketSymbols, fxRates };
          const converted = fromOlderJournal(facts, olderForm);
          let { liquidites, apportsNets } = state;
          // The two totals are carried from one account to the next, while accounts stays the list
          // from before the conversion.
          for (const account of converted.accounts) {
            const amounts = { accounts, liquidites, apportsNets };
            ({ liquidites, apportsNets } = withAmounts(amounts, account.id, amountsOf(account)));
          }
          return [
            {
              liquidites,
              apportsNets,
              positions: converted.positions,
              accounts: converted.accounts,
            },
            { transactions: converted.transactions, olderForm: "none" as const },
          ];
        },
      ),
    ]);
  } catch (error) {
    console.error("[transactionStore.convert] saveData failed:", messageOf(error));
  }
}
