import { useMemo } from "react";
import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import { transactionStore } from "../journal/transactionStore";
import type { Facts, Holdings, Typed } from "./facts";
import { type Journal, readEntries, readHoldings, readJournal } from "./holdings/readJournal";
import { portfolioStore } from "./portfolioStore";

export type { Journal } from "./holdings/readJournal";

export function currentFacts(): Facts {
  const { transactions, deleted } = transactionStore.getState();
  return { ...portfolioStore.getState(), transactions, deleted };
}

const typedOf = ({
  positions,
  accounts,
  liquidites,
  apportsNets,
  fxRates,
  marketSymbols,
  priceSymbols,
  marketKinds,
  tickerSectors,
}: Typed): Typed => ({
  positions,
  accounts,
  liquidites,
  apportsNets,
  fxRates,
  marketSymbols,
  priceSymbols,
  marketKinds,
  tickerSectors,
});

/** The same record until something else is typed, or the market says something else. */
export const useTyped = () => useStore(portfolioStore, useShallow(typedOf));

/** The same record until something else is said. */
export function useFacts(): Facts {
  const { transactions, deleted } = useTold();
  const typed = useTyped();
  return useMemo(() => ({ ...typed, transactions, deleted }), [typed, transactions, deleted]);
}

/** What the stores hold at this moment, as all figures take it. */
export const currentEntries = () =>
  readEntries(transactionStore.getState(), portfolioStore.getState());

const useTold = () =>
  useStore(
    transactionStore,
    useShallow(({ transactions, deleted, rulesTyped }) => ({ transactions, deleted, rulesTyped })),
  );

export const useJournal = (): Journal => readJournal(useTold(), useTyped());

/** What the screens derive their accounts and positions from. */
export const useHoldings = (): Holdings => readHoldings(useTold(), useTyped());
