/*
 * Sorts the rows that a file's messages are about into questions still open and ids already dealt
 * with. Both sides derive their ids from a row's content in the same way, so that a row read now
 * can be matched with an earlier question.
 */
import type { UnreadOfFile } from "../../../core/journal/importing/unreadRows";
import type { UnreadRow } from "../../../core/journal/records";
import type { ImportedTransaction, ParseResult } from "../records";
import { importTransactionId, keyOfRow } from "../toolbox/ids";

/** The rows of which an account will ask the user what they were. */
export function unreadOfFile(
  { brokerId, kind, transactions, warnings, errors }: ParseResult,
  accountId: string,
): UnreadOfFile {
  const idOf = (key: string) => importTransactionId(brokerId, "unread", accountId, key);
  const rows = new Map<string, UnreadRow & { row: number }>();
  const settled = new Set<string>();
  for (const { row, reason, about, isMissed } of [...warnings, ...errors]) {
    if (!about || kind === "positions_snapshot") continue;
    const { key, ...security } = about;
    // Two equal rows are two operations, and so two questions.
    let id = idOf(key);
    // Several messages about one row share its id, the last giving the reason; only another row
    // with equal content moves on, to #dup2, then #dup3.
    for (let rank = 2; rows.has(id) && rows.get(id)?.row !== row; rank += 1) {
      id = idOf(`${key}#dup${rank}`);
    }
    rows.set(id, { type: "UNREAD", id, accountId, reason, ...security, row });
    // One message that is not missed settles the row, whatever the others say.
    if (!isMissed) settled.add(id);
  }
  const ranks = new Map<string, number>();
  const keyRead = (entry: ImportedTransaction) => {
    const { rowContent } = entry;
    if (rowContent === undefined) return keyOfRow(entry);
    const rank = (ranks.get(rowContent) ?? 0) + 1;
    // Counting follows the order of the transactions.
    ranks.set(rowContent, rank);
    return rank === 1 ? rowContent : `${rowContent}#dup${rank}`;
  };
  const open = [...rows.values()].filter(({ id }) => !settled.has(id));
  return {
    rows: open.map(({ row: _, ...unread }) => unread),
    read: new Set([...settled, ...transactions.map((entry) => idOf(keyRead(entry)))]),
  };
}
