import type { UnreadRow } from "../records";
import { byId, type Unsettled } from "../storedJournal";

/** What a broker's file leaves open. */
export interface UnreadOfFile {
  rows: readonly UnreadRow[];
  /** The ids that the others would have, of which somebody knows by now what they are. */
  read: ReadonlySet<string>;
}

/** A later version, or a fuller file, may read what nobody could: that is no question any more. */
export function withUnreadRows(
  { unread }: Pick<Unsettled, "unread">,
  { rows, read }: UnreadOfFile,
): Pick<Unsettled, "unread"> {
  const open = [...unread.values()].filter(({ id }) => !read.has(id));
  return { unread: byId([...open, ...rows]) };
}
