import { isDividend } from "../families";
import { findTakenBack } from "./counterEntries";
import type { ToldSecurity } from "./securityNames";

/**
 * A broker takes a trade or a corporate action back, perhaps in another file: it never was. Shares taken
 * out at the average cost of all would change what the others have cost. Answers with what is undone,
 * each with its cancellation. A dividend and what was given back of it are summed.
 */
export const findCancelled = (entries: readonly ToldSecurity[]) =>
  Array.from(findTakenBack(entries), ([counterEntry, row]) => [row, counterEntry] as const).filter(
    ([row]) => !isDividend(row),
  );
