import type { UnreadOfFile } from "../../../core/journal/importing/unreadRows";
import { isArrival } from "../../../core/journal/reading/movedShares";
import type { UnreadRow } from "../../../core/journal/records";
import type { Unsettled } from "../../../core/journal/storedJournal";
import type { ImportedTransaction, ParseResult } from "../records";
import { importTransactionId, keyOfRow } from "../toolbox/ids";

export interface QuestionsOfFile {
  unread: UnreadOfFile;
  /**
   * Shares that arrived, by their place among the transactions, and the question about them: he has said that
   * there is nothing to enter, since he holds them already.
   */
  heldAlready: ReadonlyMap<number, string>;
}

/** What an account will ask the user of a file, and what he has answered before. */
export function questionsOfFile(
  { brokerId, kind, transactions, warnings, errors }: ParseResult,
  accountId: string,
  { unread, dismissed }: Unsettled,
): QuestionsOfFile {
  const idOf = (key: string) => importTransactionId(brokerId, "unread", accountId, key);
  const rows = new Map<string, UnreadRow & { row: number }>();
  const settled = new Set<string>();
  for (const { row, reason, about, isMissed } of [...warnings, ...errors]) {
    if (!about || kind === "positions_snapshot") continue;
    const { key, ...security } = about;
    // Two equal rows are two operations, and so two questions.
    let id = idOf(key);
    for (let rank = 2; rows.has(id) && rows.get(id)?.row !== row; rank += 1) {
      id = idOf(`${key}#dup${rank}`);
    }
    rows.set(id, { type: "UNREAD", id, accountId, reason, ...security, row });
    if (!isMissed) settled.add(id);
  }
  const ranks = new Map<string, number>();
  const keyRead = (entry: ImportedTransaction) => {
    const { rowContent } = entry;
    if (rowContent === undefined) return keyOfRow(entry);
    const rank = (ranks.get(rowContent) ?? 0) + 1;
    ranks.set(rowContent, rank);
    return rank === 1 ? rowContent : `${rowContent}#dup${rank}`;
  };
  const open = [...rows.values()].filter(({ id }) => !settled.has(id));
  const idsRead = transactions.map((entry) => idOf(keyRead(entry)));
  const heldAlready = new Map(
    [...idsRead.entries()].filter(([place, id]) => {
      const entry = transactions[place];
      return entry !== undefined && isArrival(entry) && unread.has(id) && dismissed.has(id);
    }),
  );
  return {
    unread: {
      rows: open.map(({ row: _, ...one }) => one),
      read: new Set([...settled, ...idsRead.filter((_, place) => !heldAlready.has(place))]),
    },
    heldAlready,
  };
}
