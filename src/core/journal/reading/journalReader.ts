import { latestDay } from "../../format/calendar";
import { groupBy } from "../../format/groupBy";
import { isSameList } from "../../format/sameList";
import type { MarketSymbols } from "../../reference/securities";
import { isIsin } from "../../reference/tickerKinds";
import { changesShares, isSecurityEntry, type SecurityEntry } from "../families";
import type { JournalEntry, ToldEntry, Transaction } from "../records";
import { securityKey } from "../securityKey";
import type { ToldJournal } from "../storedJournal";
import { asKnown, readMoves } from "./movedShares";
import { openingMoney } from "./openingMoney";
import { openingShares } from "./openingShares";
import { readRepeatedActions } from "./repeatedActions";
import { withoutRepeats } from "./repeats";
import { type Security, securitiesOf, type ToldSecurity } from "./securityNames";
import { type DaysTold, daysTold, isToldByBroker, reaches } from "./told";
import { sharesWithoutTold, type TypedAccount } from "./typedAccount";

/*
 * The one way from what was said to what it means. Who said it first doesn't matter, nor in which
 * pieces: the same facts give the same journal.
 */

const renamed = new WeakMap<SecurityEntry, SecurityEntry>();

/** The very entry where it is called so already, and the same answer for the same question. */
function underTicker(entry: SecurityEntry, ticker: string): SecurityEntry {
  if (entry.ticker === ticker) return entry;
  const known = renamed.get(entry);
  if (known?.ticker === ticker) return known;
  const isin = entry.isin ?? (isIsin(entry.ticker) ? entry.ticker : undefined);
  const read = { ...entry, ticker, toldAs: entry.ticker, ...(isin && { isin }) };
  renamed.set(entry, read);
  return read;
}

/** By what was told: what it means, or nothing for what another entry tells too. */
type Meanings = ReadonlyMap<ToldEntry, Transaction | undefined>;

interface ReadSecurity {
  security: Security;
  isReached: boolean;
  opening: readonly Transaction[];
  /** Of the entries that don't stay as they are. */
  meanings: Meanings;
  /** Whether the journal says how many are held. */
  isCounted: boolean;
}

function readSecurity(security: Security, accountId: string, isReached: boolean): ReadSecurity {
  const { ticker, told, typed } = security;
  const counted = withoutRepeats(told);
  const actions = readRepeatedActions(counted);
  const read = new Map<ToldEntry, SecurityEntry>();
  for (const entry of counted) {
    const meant = actions.has(entry) ? actions.get(entry) : entry;
    if (meant) read.set(entry, underTicker(meant, ticker));
  }
  const entries = [...read.values()];
  const isCounted = entries.some(changesShares) || typed.some(({ isApart }) => !isApart);
  const place = { accountId, ticker, isReached };
  const opening = isCounted ? openingShares(typed, entries.map(asKnown), place) : [];
  const moves = readMoves([...opening, ...entries]);
  const meanings = new Map<ToldEntry, Transaction | undefined>();
  for (const entry of told) {
    const meant = read.get(entry);
    const meaning = meant && moves.has(meant) ? moves.get(meant) : meant;
    if (meaning !== entry) meanings.set(entry, meaning);
  }
  return { security, isReached, opening, meanings, isCounted };
}

interface ReadAccount {
  told: readonly ToldEntry[];
  deleted: readonly ToldEntry[];
  typed: TypedAccount;
  marketSymbols: MarketSymbols;
  securities: ReadonlyMap<string, ReadSecurity>;
  /** What the figures typed of it mean, and then what was told. */
  read: readonly Transaction[];
  securityOfLine: readonly (readonly [line: string, security: string])[];
}

/** What neither a new entry nor a new figure concerns has the same outcome as the last time. */
function readSecurities(
  accountId: string,
  securities: readonly Security[],
  days: DaysTold,
  last: ReadAccount | undefined,
): ReadSecurity[] {
  return securities.map((found) => {
    const isOfBroker = found.told.some(isToldByBroker);
    const typed = found.typed.map((line) => (isOfBroker ? sharesWithoutTold(line, days) : line));
    const security = { ...found, typed };
    const day = latestDay(security.typed.map((line) => line.day));
    const isReached = day !== undefined && reaches(days, day);
    const known = last?.securities.get(security.ticker);
    const isKnown =
      known?.isReached === isReached &&
      isSameList(known.security.typed, security.typed) &&
      isSameList(known.security.told, security.told);
    return isKnown ? known : readSecurity(security, accountId, isReached);
  });
}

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
  const found = securitiesOf(entries, typed, marketSymbols);
  const securities = readSecurities(accountId, found, days, last);
  const meanings = new Map(securities.flatMap((security) => [...security.meanings]));
  const meant = told.flatMap((entry) =>
    meanings.has(entry) ? (meanings.get(entry) ?? []) : (entry as JournalEntry),
  );
  const shares = securities.flatMap(({ opening }) => opening);
  const apart = securities.flatMap(({ security, isCounted }) => (isCounted ? [] : security.typed));
  const money = openingMoney({
    accountId,
    told: meant,
    deleted,
    days,
    shares,
    apart,
    typed,
  });
  const byTicker = new Map(securities.map((one) => [one.security.ticker, one]));
  const read = [...money, ...shares, ...meant];
  const securityOfLine = found.flatMap(({ ticker, typed, emptyLines }) =>
    [...typed, ...emptyLines].map(({ line }) => [line, securityKey(accountId, ticker)] as const),
  );
  return { told, deleted, typed, marketSymbols, securities: byTicker, read, securityOfLine };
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
    const read = [...accounts.values()];
    return {
      entries: read.flatMap((account) => account.read),
      securityOfLine: new Map(read.flatMap((account) => account.securityOfLine)),
    };
  };
}
