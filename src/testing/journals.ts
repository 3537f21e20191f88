/*
 * Reads entries straight from a list, without the stores, and gives the transactions they amount
 * to.
 */
import { createJournalReader } from "../core/journal/reading/journalReader";
import type { TypedAccount } from "../core/journal/reading/typedAccount";
import type { ToldEntry, Transaction } from "../core/journal/records";
import { byId } from "../core/journal/storedJournal";
import type { MarketSymbols } from "../core/reference/securities";

/** What entries mean where nothing was typed beside them, or this. */
export function readTold(
  told: Iterable<ToldEntry>,
  typed: TypedAccount = { shares: [] },
  marketSymbols: MarketSymbols = {},
): Transaction[] {
  // Keyed by id as the stored journal is, with nothing marked as deleted.
  const journal = { transactions: byId(told), deleted: new Map() };
  // A new reader for each call, so that no reading leans on an earlier one.
  return [...createJournalReader()(journal, () => typed, marketSymbols).entries];
}
