import { useMemo } from "react";
import { useStore } from "zustand";
import { positionsOfAccount } from "../../../core/accounts/rules";
import type { Transaction } from "../../../core/journal/records";
import { transactionStore } from "../../../core/journal/transactionStore";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";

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
