import type { Account } from "../accounts/records";
import { replayJournal } from "../journal/engine";
import { securitiesOfJournal } from "../journal/journalSecurities";
import type { Transaction } from "../journal/records";
import { type MarketSymbols, matchStoredLines } from "./lineMatching";
import type { Position } from "./records";

export interface Holdings {
  lines: readonly Position[];
  journal: readonly Transaction[];
  accounts: readonly Account[];
  marketSymbols?: MarketSymbols;
}

/** The stored lines whose shares the journal doesn't count. */
export function linesKeptByHand({ lines, journal, accounts, marketSymbols }: Holdings): Position[] {
  const replayed = replayJournal(journal);
  const securities = securitiesOfJournal(replayed);
  return matchStoredLines(lines, replayed, securities, accounts, marketSymbols).keptLines;
}
