import { useMemo } from "react";
import { useStore } from "zustand";
import { positionsOfAccount } from "../accounts/rules";
import type { Transaction } from "../journal/records";
import { transactionStore } from "../journal/transactionStore";
import { portfolioStore } from "../portfolio/portfolioStore";

/** The journal entries of one account. */
export function useJournalOf(accountId: string): Transaction[] {
  const journal = useStore(transactionStore, (state) => state.transactions);
  return useMemo(
    () => [...journal.values()].filter((entry) => entry.accountId === accountId),
    [journal, accountId],
  );
}

export function useJournalCount(accountId: string): number {
  return useJournalOf(accountId).length;
}

/** The lines that the portfolio document keeps: holdings of the journal alone aren't among them. */
export function useStoredLineCount(accountId: string): number {
  return useStore(portfolioStore, (state) => positionsOfAccount(state.positions, accountId).length);
}
