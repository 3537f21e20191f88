import type { Account } from "../../core/accounts/records";
import { messageOf } from "../../core/format/messageOf";
import { transactionStore } from "../../core/journal/transactionStore";
import { withAmounts } from "../../core/portfolio/accounts/changedAccounts";
import { fromOlderJournal, type OlderFacts } from "../../core/portfolio/olderJournal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { changeTogether } from "../../core/storage/changeTogether";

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

const amountsOf = ({ liquidites, apportsNets }: Account) => ({ liquidites, apportsNets });

async function convertJournal(): Promise<void> {
  let converted: OlderFacts | undefined;
  try {
    await changeTogether([
      portfolioStore.changingDated((state) => {
        const { transactions, olderForm } = transactionStore.getState();
        const { positions, accounts, marketSymbols } = state;
        const facts = { transactions, positions, accounts, marketSymbols };
        converted = olderForm === "none" ? undefined : fromOlderJournal(facts, olderForm);
        if (!converted) return null;
        let { liquidites, apportsNets } = state;
        for (const account of converted.accounts) {
          const amounts = { accounts, liquidites, apportsNets };
          ({ liquidites, apportsNets } = withAmounts(amounts, account.id, amountsOf(account)));
        }
        return {
          liquidites,
          apportsNets,
          positions: converted.positions,
          accounts: converted.accounts,
        };
      }),
      transactionStore.changing(() => {
        if (!converted) return null;
        return { transactions: converted.transactions, olderForm: "none" };
      }),
    ]);
  } catch (error) {
    console.error("[transactionStore.convert] saveData failed:", messageOf(error));
  }
}
