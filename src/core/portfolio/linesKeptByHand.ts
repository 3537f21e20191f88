/*
 * One replay of the journal serves both the lookup of its securities and the matching of stored
 * lines, so the two work from the same result.
 */
import { replayJournal } from "../journal/engine";
import { securitiesOfJournal } from "../journal/journalSecurities";
import type { Holdings } from "./facts";
import { matchStoredLines } from "./lineMatching";
import type { Position } from "./records";

/** The stored lines whose shares the journal doesn't count. */
export function linesKeptByHand(holdings: Holdings): Position[] {
  const replayed = replayJournal(holdings.journal);
  return matchStoredLines(holdings, replayed, securitiesOfJournal(replayed)).keptLines;
}
