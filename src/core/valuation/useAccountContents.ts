import { useMemo } from "react";
import { useStore } from "zustand";
import { positionsOfAccount } from "../accounts/rules";
import type { Transaction } from "../journal/records";
import { useJournal } from "../portfolio/journal";
import { hasShares } from "../portfolio/lines/lines";
import { portfolioStore } from "../portfolio/portfolioStore";

/** The journal entries of one account. */
export function useJournalOf(accountId: string): Transaction[] {
  const journal = useJournal();
  return useMemo(
    () => [...journal.values()].filter((entry) => entry.accountId === accountId),
    [journal, accountId],
  );
}

/** What was told: what the user typed is counted with the lines. */
export function useJournalCount(accountId: string): number {
  return useJournalOf(accountId).filter(({ opening }) => !opening).length;
}

/** The lines that the portfolio document keeps: holdings of the journal alone aren't among them. */
export function useStoredLineCount(accountId: string): number {
  return useStore(
    portfolioStore,
    ({ positions }) => positionsOfAccount(positions, accountId).filter(hasShares).length,
  );
}
