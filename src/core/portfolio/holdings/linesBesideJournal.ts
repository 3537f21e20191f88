/*
 * Finds the stored lines to count on top of the journal: one replay feeds both the matching and
 * the securities, so both judge the same holdings.
 */
import { replayJournal } from "../../journal/engine";
import { securitiesOfJournal } from "../../journal/journalSecurities";
import type { Holdings } from "../facts";
import type { Position } from "../records";
import { matchStoredLines } from "./lineMatching";

/** The stored lines whose shares the journal doesn't count. */
export function linesBesideJournal(holdings: Holdings): Position[] {
  const replayed = replayJournal(holdings.journal);
  return matchStoredLines(holdings, replayed, securitiesOfJournal(replayed)).linesBeside;
}
