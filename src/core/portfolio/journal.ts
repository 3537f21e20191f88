import { useMemo } from "react";
import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import { entriesOf } from "../journal/engine";
import { transactionStore } from "../journal/transactionStore";
import type { Facts } from "./facts";
import { portfolioStore } from "./portfolioStore";
import { type Journal, readJournal } from "./readJournal";

export type { Journal } from "./readJournal";

/** What the stores hold at this moment, as all figures take it. */
export function currentJournal(): Journal {
  return readJournal(transactionStore.getState(), portfolioStore.getState());
}

export function currentFacts(): Facts {
  return { ...portfolioStore.getState(), transactions: transactionStore.getState().transactions };
}

/** The same record until something else is said. */
export function useFacts(): Facts {
  const transactions = useStore(transactionStore, (state) => state.transactions);
  const typed = useStore(
    portfolioStore,
    useShallow(({ positions, accounts, liquidites, apportsNets, fxRates, marketSymbols }) => {
      return { positions, accounts, liquidites, apportsNets, fxRates, marketSymbols };
    }),
  );
  return useMemo(() => ({ ...typed, transactions }), [typed, transactions]);
}

export const currentEntries = () => entriesOf(currentJournal());

export function useJournal(): Journal {
  const transactions = useStore(transactionStore, (state) => state.transactions);
  const olderForm = useStore(transactionStore, (state) => state.olderForm);
  const positions = useStore(portfolioStore, (state) => state.positions);
  const accounts = useStore(portfolioStore, (state) => state.accounts);
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  const marketSymbols = useStore(portfolioStore, (state) => state.marketSymbols);
  const typed = { positions, accounts, fxRates, marketSymbols };
  return readJournal({ transactions, olderForm }, typed);
}
