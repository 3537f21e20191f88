import { isDeposit } from "../../journal/families";
import type { ImportedRow } from "../../journal/importing/earlierReadings";
import { isBeside } from "../../journal/reading/movedMoney";
import { isArrival } from "../../journal/reading/movedShares";
import { dayOfEntry, PART_OF_ALL } from "../../journal/reading/told";
import type { ToldEntry, Transaction } from "../../journal/records";

/*
 * Shares arrive from another broker, and perhaps money with them. Whether these are what the account has already,
 * by what the user has told himself, he alone can say. The shares keep his answer for both.
 */

/** Nothing, as long as he leaves it as it is proposed, or as he has answered before. */
type AreOnTop = boolean | undefined;

export function withAnswer<Entry extends ToldEntry>(entry: Entry, areOnTop: AreOnTop): Entry {
  if (!isArrival(entry)) return entry;
  const said = areOnTop === false ? undefined : entry.onTopOf;
  return { ...entry, onTopOf: said || (areOnTop ? dayOfEntry(entry) : PART_OF_ALL) };
}

/** He also answers for those that an earlier file has told, if this one tells them or money beside them. */
export function withArrivalsAnswered(
  journal: ReadonlyMap<string, ToldEntry>,
  rows: readonly ImportedRow[],
  accountId: string,
  areOnTop: AreOnTop,
): ReadonlyMap<string, ToldEntry> {
  const told = rows.filter((row) => isArrival(row) || isDeposit(row));
  const arrivals = Array.from(journal.values()).filter(
    (entry) =>
      isArrival(entry) && entry.accountId === accountId && told.some((row) => isBeside(entry, row)),
  );
  if (arrivals.length === 0) return journal;
  return new Map([
    ...journal,
    ...arrivals.map((one) => [one.id, withAnswer(one, areOnTop)] as const),
  ]);
}

/**
 * Money that the account has already, by his answer, stays so: what he corrects later of the time before may
 * change how much there was.
 */
export function withMoneyReceived(
  transactions: ReadonlyMap<string, ToldEntry>,
  accountId: string,
  read: () => readonly Transaction[],
): ReadonlyMap<string, ToldEntry> {
  const ofAccount = Array.from(transactions.values()).filter(
    (entry) => entry.accountId === accountId,
  );
  if (!ofAccount.some(isArrival)) return transactions;
  const counted = new Set(read().map(({ id }) => id));
  const held = ofAccount.filter((entry) => isDeposit(entry) && !counted.has(entry.id));
  if (held.length === 0) return transactions;
  const received = held.map(
    (entry) => [entry.id, { ...entry, isReceived: true } as ToldEntry] as const,
  );
  return new Map([...transactions, ...received]);
}
