import { loadJournal } from "../accounts/accountActions";
import { dayKey } from "../format/calendar";
import { entriesOf } from "../journal/engine";
import { type EarlierReadings, mergeImportedTransactions } from "../journal/importMerge";
import { paymentOf } from "../journal/manualEntries";
import { dayOfEntry, isOpening, withRevisedOpenings } from "../journal/opening";
import type { Transaction } from "../journal/records";
import { securityKey } from "../journal/securityKey";
import { withTickerOfJournal } from "../journal/tickerOfJournal";
import { transactionStore, withEntries } from "../journal/transactionStore";
import type { TypedChoice } from "../journal/typedDecision";
import { findTypedOverlap } from "../journal/typedOverlap";
import type { DocumentChange } from "../storage/changeTogether";
import { linesAfterChange } from "../valuation/handKeptShares";
import { openingBefore } from "./accountOpening";
import { accountTickers } from "./accountTickers";
import { figuresKeptByHand } from "./keptByHand";
import { findLine } from "./lines";
import { portfolioStore } from "./portfolioStore";
import type { Position } from "./records";

type Journal = ReadonlyMap<string, Transaction>;

/**
 * The changes that bring entries into the journal, for `changeTogether`. From an account's first
 * entry on the journal alone says what it holds, so that what the user kept by hand enters
 * before, in the same write.
 */
async function changingJournal(
  added: readonly Transaction[],
  merge: (journal: Journal) => Journal,
): Promise<DocumentChange[]> {
  const journal = await loadJournal();
  const opening = await openingBefore(
    added,
    journal,
    portfolioStore.getState(),
    dayKey(new Date()),
  );
  let merged: Journal = new Map();
  return [
    transactionStore.changing((data) => {
      const entering = notYetOpened(opening.entries, journal, data.transactions);
      merged = merge(
        entering.length > 0 ? withEntries(data, entering).transactions : data.transactions,
      );
      return { transactions: merged };
    }),
    portfolioStore.changing(({ positions }) => {
      const entered = [...opening.lines].map(
        ([line, { accountId, ticker }]) =>
          [findLine(positions, line), firstDate(merged, accountId, ticker)] as const,
      );
      return withLinesBefore(positions, new Map(entered));
    }),
  ];
}

/**
 * Rates are asked for while an opening is prepared: another window, or a file that is being
 * imported, may have brought the same shares and cash into the journal meanwhile.
 */
function notYetOpened(
  opening: readonly Transaction[],
  before: readonly Transaction[],
  now: Journal,
): readonly Transaction[] {
  if (opening.length === 0) return opening;
  const known = new Set(before.map(({ id }) => id));
  const subjectOf = (entry: Transaction) =>
    securityKey(entry.accountId, ("ticker" in entry && entry.ticker) || "");
  const opened = new Set(
    [...now.values()].filter((entry) => isOpening(entry) && !known.has(entry.id)).map(subjectOf),
  );
  return opening.filter((entry) => !opened.has(subjectOf(entry)));
}

function firstDate(journal: Journal, accountId: string, ticker: string): string | undefined {
  const dates = [...journal.values()]
    .filter(
      (entry) => entry.accountId === accountId && "ticker" in entry && entry.ticker === ticker,
    )
    .map(({ date }) => date);
  return dates.sort()[0];
}

/** A line younger than what the journal says of its security would count as bought afterwards. */
function withLinesBefore(
  positions: readonly Position[],
  dates: ReadonlyMap<Position | undefined, string | undefined>,
): { positions: Position[] } | null {
  const isYounger = (line: Position) => (line.createdAt ?? "") > (dates.get(line) ?? "9");
  if (!positions.some(isYounger)) return null;
  return {
    positions: positions.map((line) => {
      const createdAt = dates.get(line);
      return createdAt && isYounger(line) ? { ...line, createdAt } : line;
    }),
  };
}

/**
 * Enters what the user typed, or new versions of entries that the journal has. An operation of
 * the time before the account's figures were typed is part of them, unless it says otherwise.
 */
export async function enteringInJournal(typed: readonly Transaction[]): Promise<DocumentChange[]> {
  const journal = await loadJournal();
  const { marketSymbols } = portfolioStore.getState();
  const added = typed.map((entry) => withTickerOfJournal(entry, journal, marketSymbols));
  const entering = await changingJournal(added, (before) => {
    const payments = added.flatMap((entry) => changedPayment(before, entry) ?? []);
    const { transactions } = withEntries({ transactions: before }, [...added, ...payments]);
    return withRevisedOpenings(before, transactions);
  });
  return withTheirLines(entering);
}

/** What paid for a purchase goes on doing so when that is corrected: the cash stays as it was. */
function changedPayment(before: Journal, entry: Transaction): Transaction | undefined {
  const known = before.get(entry.id);
  const payment = known && paymentOf(before, known);
  if (!payment || entry.type !== "BUY") return undefined;
  const { onTopOf: _, ...deposit } = payment;
  const { accountId, amountEur, onTopOf } = entry;
  const date = entry.date.slice(0, 10) + deposit.date.slice(10);
  return { ...deposit, accountId, date, amountEur: -amountEur, ...(onTopOf && { onTopOf }) };
}

/** Takes an entry out of the journal: what had been typed since still holds what it told. */
export function leavingJournal(id: string): DocumentChange[] {
  const leaving = transactionStore.changing(({ transactions }) => {
    const entry = transactions.get(id);
    if (!entry) return null;
    const gone = [id, paymentOf(transactions, entry)?.id];
    const left = new Map([...transactions].filter(([key]) => !gone.includes(key)));
    return { transactions: withRevisedOpenings(transactions, left) };
  });
  // Shares that were typed by hand before the journal began are kept by hand again.
  return isOpening({ id }) ? [leaving] : withTheirLines([leaving]);
}

/** Changes of the journal, and what follows from them for the lines whose shares it counts. */
function withTheirLines(changes: readonly DocumentChange[]): DocumentChange[] {
  let [before, changed]: [Journal, Journal] = [new Map(), new Map()];
  return [
    transactionStore.changing(({ transactions }) => {
      before = transactions;
      return null;
    }),
    ...changes,
    transactionStore.changing(({ transactions: after }) => {
      changed = after;
      return null;
    }),
    portfolioStore.changing(({ positions: lines, accounts, marketSymbols }) => {
      const holdings = { lines, journal: entriesOf(before), accounts, marketSymbols };
      const positions = linesAfterChange(holdings, entriesOf(changed));
      return positions === lines ? null : { positions: [...positions] };
    }),
  ];
}

/**
 * What was kept by hand holds the file's rows up to the day on which it was typed; or those of
 * that very day come on top; or the file tells the whole story, and nothing else counts.
 */
export type KeptChoice = "included" | "sameDayOnTop" | "fileAlone";

interface ImportOptions {
  typed: TypedChoice;
  kept: KeptChoice;
  earlierReadings?: EarlierReadings;
}

/** Brings the rows of a broker's file into the journal, and tells how many entries it left alone. */
export async function importingIntoJournal(
  rows: readonly Transaction[],
  { typed, kept, earlierReadings }: ImportOptions,
  onPreserved: (count: number) => void = () => {},
): Promise<DocumentChange[]> {
  const journal = await loadJournal();
  const { positions: lines, accounts, marketSymbols } = portfolioStore.getState();
  const named = accountTickers(rows, { journal, lines, marketSymbols });
  const daysTyped = new Set(
    rows
      .slice(0, 1)
      .flatMap(({ accountId }) =>
        figuresKeptByHand(accountId, { journal, lines, accounts }).map(({ day }) => day),
      ),
  );
  const added = rows.map(named).map((row) => {
    const onTopOf = dayOfEntry(row);
    return kept === "sameDayOnTop" && daysTyped.has(onTopOf) ? { ...row, onTopOf } : row;
  });
  return changingJournal(added, (opened) => {
    const accountIds = new Set(added.map(({ accountId }) => accountId));
    const isLeft = (entry: Transaction) =>
      kept !== "fileAlone" || !accountIds.has(entry.accountId) || !isOpening(entry);
    const before = new Map(
      [...opened.values()].filter(isLeft).map((entry) => [entry.id, named(entry)]),
    );
    const overlap = findTypedOverlap(before, added, marketSymbols);
    const decision = { ...overlap, choice: typed };
    const { merged, preservedIds } = mergeImportedTransactions(
      before,
      added,
      decision,
      earlierReadings,
    );
    onPreserved(preservedIds.length);
    return merged;
  });
}
