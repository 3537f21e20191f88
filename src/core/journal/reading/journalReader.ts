import { groupBy } from "../../format/groupBy";
import { isSameList } from "../../format/sameList";
import type { MarketSymbols } from "../../reference/securities";
import { isSecurityEntry } from "../families";
import type { JournalEntry, ToldEntry, Transaction } from "../records";
import { securityKey } from "../securityKey";
import type { ToldJournal } from "../storedJournal";
import { readCancelledUntold } from "./cancelledUntold";
import { readDividendTaxes } from "./dividendTaxes";
import { readEnteredAgain } from "./enteredAgain";
import { readExchangedSides } from "./exchangedSides";
import { readWithExchanges } from "./exchangesInTurn";
import { withMoneyOnce } from "./movedMoney";
import { readMovesBetween } from "./movesBetween";
import { openings } from "./openingMoney";
import { type ReadSecurity, readSecurities } from "./readSecurities";
import { asBefore, type RowMeanings, withMeanings } from "./rowMeanings";
import { type Security, sameSecurities, securitiesOf, type ToldSecurity } from "./securityNames";
import { daysTold } from "./told";
import { readTouchedRows } from "./touchedRows";
import type { TypedAccount } from "./typedAccount";

/*
 * The one way from what was said to what it means. Who said it first doesn't matter, nor in which
 * pieces: the same facts give the same journal.
 */

/** What one file couldn't know of its rows, and the whole journal does. */
function decidedRows(securities: readonly Security[], ...ofUser: RowMeanings[]): RowMeanings {
  const ofFiles = [readExchangedSides, readDividendTaxes, readCancelledUntold].map((read) =>
    read(securities),
  );
  // What the user has made of a row comes last: it holds.
  const all = [...ofFiles, ...ofUser].flatMap((meanings) => [...meanings]);
  return new Map(all.map(([row, meaning]) => [row, asBefore(row, meaning)]));
}

interface ReadAccount {
  told: readonly ToldEntry[];
  deleted: readonly ToldEntry[];
  typed: TypedAccount;
  marketSymbols: MarketSymbols;
  securities: readonly ReadSecurity[];
  /** What the figures typed of it mean, and then what was told. */
  read: readonly Transaction[];
  securityOfLine: readonly (readonly [line: string, security: string])[];
}

/** Rows that the user has deleted join no names together: each is asked for by those that are told. */
const deletedRowsOf =
  (deleted: readonly ToldEntry[], marketSymbols: MarketSymbols) =>
  ({ told }: Security): ToldSecurity[] => {
    const rows = deleted.filter((row): row is ToldSecurity => isSecurityEntry(row));
    if (rows.length === 0) return [];
    const isSame = sameSecurities([...told, ...rows], marketSymbols);
    return rows.filter((row) => told.some((entry) => isSame(entry, row)));
  };

function readAccount(
  accountId: string,
  { told, deleted }: Pick<ReadAccount, "told" | "deleted">,
  typed: TypedAccount,
  marketSymbols: MarketSymbols,
  last: ReadAccount | undefined,
): ReadAccount {
  const isSame = last?.typed === typed && last.marketSymbols === marketSymbols;
  if (isSame && isSameList(last.told, told) && isSameList(last.deleted, deleted)) return last;
  const days = daysTold(told);
  const entries = told.filter((entry): entry is ToldSecurity => isSecurityEntry(entry));
  const named = securitiesOf(entries, typed, marketSymbols);
  const decided = decidedRows(
    named,
    readEnteredAgain(told, deleted),
    readTouchedRows(named, deletedRowsOf(deleted, marketSymbols)),
  );
  const found = named.map((security) => withMeanings(security, decided));
  const { securities, exchanged } = readWithExchanges(found, last?.securities, (changed, known) =>
    readSecurities(accountId, changed, days, known),
  );
  const meanings = new Map(securities.flatMap((security) => [...security.meanings]));
  const meant = told
    .flatMap((entry) => decided.get(entry as ToldSecurity) ?? entry)
    .flatMap((entry) => exchanged.get(entry as ToldSecurity) ?? entry)
    .flatMap((entry) =>
      meanings.has(entry) ? (meanings.get(entry) ?? []) : (entry as JournalEntry),
    );
  const shares = securities.flatMap(({ opening }) => opening);
  const apart = securities.flatMap(({ security, isCounted }) => (isCounted ? [] : security.typed));
  const read = withMoneyOnce({ told: [...told, ...deleted], meant }, (entries) => [
    ...openings({ accountId, told: entries, deleted, days, shares, apart, typed }),
    ...entries,
  ]);
  const securityOfLine = found.flatMap(({ ticker, typed, emptyLines }) =>
    [...typed, ...emptyLines].map(({ line }) => [line, securityKey(accountId, ticker)] as const),
  );
  return {
    told,
    deleted,
    typed,
    marketSymbols,
    securities,
    read,
    securityOfLine,
  };
}

/** What all that was said means. */
export interface Reading {
  /** The journal, as figures take it. */
  entries: readonly Transaction[];
  /**
   * Which security a line of the portfolio is: from its `positionKey` to the `securityKey` under
   * which the journal shows it. Nothing for a line of which it knows nothing.
   */
  securityOfLine: ReadonlyMap<string, string>;
}

/**
 * Reads the journal of all accounts. It remembers the last answer, so that one more entry costs
 * what it concerns and not all that was ever told.
 */
export function createJournalReader() {
  let accounts = new Map<string, ReadAccount>();
  let withMoves: ReadonlyMap<string, ReadAccount> = new Map();
  return (
    { transactions, deleted }: ToldJournal,
    typedOf: (accountId: string) => TypedAccount,
    marketSymbols: MarketSymbols,
  ): Reading => {
    const toldBy = groupBy(transactions.values(), ({ accountId }) => accountId);
    const deletedBy = groupBy(deleted.values(), ({ accountId }) => accountId);
    accounts = new Map(
      Array.from(toldBy, ([id, told]) => [
        id,
        readAccount(
          id,
          { told, deleted: deletedBy.get(id) ?? [] },
          typedOf(id),
          marketSymbols,
          accounts.get(id),
        ),
      ]),
    );
    withMoves = readMovesBetween(accounts, (id, read, arrivals) => {
      const told = read.told.map((entry) => arrivals.get(entry) ?? entry);
      return readAccount(id, { ...read, told }, read.typed, marketSymbols, withMoves.get(id));
    });
    const read = [...withMoves.values()];
    return {
      entries: read.flatMap((account) => account.read),
      securityOfLine: new Map(read.flatMap((account) => account.securityOfLine)),
    };
  };
}
