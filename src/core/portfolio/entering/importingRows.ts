import { positionsOfAccount, requireAccount } from "../../accounts/rules";
import { earliestDay } from "../../format/calendar";
import { lowestAccountCash } from "../../journal/engine";
import type { TypedOverlap } from "../../journal/importing/compareTyped";
import type { ImportedRow } from "../../journal/importing/earlierReadings";
import { mergeImportedTransactions } from "../../journal/importing/importMerge";
import type { TypedChoice } from "../../journal/importing/typedDecision";
import {
  findNewlyTwice,
  findTypedOverlap,
  withOverlapDecided,
} from "../../journal/importing/typedOverlap";
import { type UnreadOfFile, withUnreadRows } from "../../journal/importing/unreadRows";
import { dayOfEntry, daysTold } from "../../journal/reading/told";
import type { ToldJournal } from "../../journal/storedJournal";
import { transactionStore } from "../../journal/transactionStore";
import { type AnsweringChange, changingWithAnswer } from "../../storage/changeTogether";
import type { Typed } from "../facts";
import { linesToldByJournal, sharesBesideFiles, tradeInUnknown } from "../holdings/linesInJournal";
import { findLineRates, withLineRates } from "../lines/lineRates";
import { portfolioStore } from "../portfolioStore";
import { withAnswer, withArrivalsAnswered, withMoneyReceived } from "./answeredArrivals";
import { datedFigures, type RowsBesideFigures, rowsBesideFigures } from "./datedFigures";
import { holdingsIf } from "./factsAfter";
import { withoutTypedFigures } from "./typedCorrections";

/**
 * Of 10 shares typed on 1 June and a file that tells of them. "included": they hold all of its rows
 * up to that day. "sameDayOnTop": but for those of 1 June itself, which come on top. "fileAlone": the
 * file tells the whole story, and the 10 no longer count.
 */
export type FiguresChoice = "included" | "sameDayOnTop" | "fileAlone";

/** How the user wants a file counted beside what he had typed. */
export interface CountingChoices {
  typed: TypedChoice;
  figures: FiguresChoice;
  /** Typed entries that are what a row tells otherwise: their ids. */
  saidSame?: readonly string[];
  /** Shares that arrive, and money beside them, are others than what he has told of himself. */
  areArrivalsOnTop?: boolean | undefined;
}

/** The whole journal, with the rows in it. */
export interface ImportOutcome extends ToldJournal {
  /** How many of the rows are news. */
  addedCount: number;
  /** How many the journal has from an earlier file. */
  knownCount: number;
  /** How many the user has deleted: they stay away. */
  deletedCount: number;
  /** How many entries stay as the user made them. */
  preservedCount: number;
  /** What he had typed too, entry by entry. */
  overlap: TypedOverlap;
  /** How the news lie to the figures that he had typed. */
  besideFigures: RowsBesideFigures | undefined;
}

/** What the journal becomes with the rows of a broker's file for one account. */
export function withImportedRows(
  rows: readonly ImportedRow[],
  accountId: string,
  choices: CountingChoices,
  journal: ToldJournal,
  portfolio: Typed,
): ImportOutcome {
  const { deleted } = journal;
  const { areArrivalsOnTop } = choices;
  const transactions = withArrivalsAnswered(
    journal.transactions,
    rows,
    accountId,
    areArrivalsOnTop,
  );
  const { marketSymbols, positions } = portfolio;
  const figures = datedFigures(accountId, portfolio);
  const typedOn = new Set(figures.map(({ day }) => day));
  const told = rows.map((row) => {
    const onTopOf = dayOfEntry(row);
    const isOnTop = choices.figures === "sameDayOnTop" && typedOn.has(onTopOf);
    return isOnTop ? { ...row, onTopOf } : withAnswer(row, areArrivalsOnTop);
  });
  const overlap = findTypedOverlap(transactions, told, marketSymbols, deleted, choices.saidSame);
  const decision = { ...overlap, choice: choices.typed };
  const { merged, formerRows, preservedIds, news, ...counts } = mergeImportedTransactions(
    transactions,
    told,
    { marketSymbols, decision, deleted },
  );
  const before = { transactions: new Map([...transactions, ...formerRows]), marketSymbols };
  const newlyTwice = findNewlyTwice(before, { transactions: merged, marketSymbols });
  // A row that the user has deleted tells of its shares all the same.
  const toldWithDeleted = [...merged.values(), ...told];
  // A file that begins later needn't tell of all shares.
  const mayLack =
    news.some((row) => figures.some(({ day }) => dayOfEntry(row) <= day)) ||
    tradeInUnknown(news, accountId, positions, transactions.values(), marketSymbols);
  const besideFiles =
    figures.length > 0 && mayLack
      ? sharesBesideFiles(accountId, positions, toldWithDeleted, marketSymbols)
      : [];
  const twice = [...overlap.twice, ...newlyTwice.twice];
  const isTwice = choices.typed === "both" && twice.length > 0;
  return {
    ...counts,
    deleted,
    transactions: withOverlapDecided(merged, newlyTwice, choices.typed),
    preservedCount: preservedIds.length,
    overlap: { ...overlap, twice, deposits: [...overlap.deposits, ...newlyTwice.deposits] },
    besideFigures: rowsBesideFigures(
      news,
      figures,
      {
        besideFiles,
        isCountedOnce: besideFiles.length + overlap.alike.length === 0 && !isTwice,
      },
      daysTold([...merged.values()].filter((entry) => entry.accountId === accountId)),
    ),
  };
}

/** What the user had typed, once a file has come: of securities that it never names it stays. */
function typedBesideFile<State extends Typed>(
  rows: readonly ImportedRow[],
  accountId: string,
  choices: CountingChoices,
  portfolio: State,
): State {
  if (choices.figures !== "fileAlone") return portfolio;
  const lines = positionsOfAccount(portfolio.positions, accountId);
  const told = linesToldByJournal(lines, rows, portfolio.marketSymbols);
  return { ...portfolio, ...withoutTypedFigures(portfolio, accountId, told) };
}

/** The least that the account would hold in cash on any day that the file tells. */
export function lowestCashAfterImport(
  rows: readonly ImportedRow[],
  { transactions, deleted }: ImportOutcome,
  accountId: string,
  choices: CountingChoices,
  portfolio: Typed,
): number {
  const typed = typedBesideFile(rows, accountId, choices, portfolio);
  const { journal } = holdingsIf({ ...typed, transactions, deleted }, accountId);
  const from = earliestDay(rows.map(({ date }) => date.slice(0, 10))) ?? "";
  return lowestAccountCash(journal, accountId, from);
}

const ALL_READ: UnreadOfFile = { rows: [], read: new Set() };

/** Brings the rows of a broker's file into the journal of an account, and raises when that is gone. */
export async function importingIntoJournal(
  rows: readonly ImportedRow[],
  accountId: string,
  choices: CountingChoices,
  unread: UnreadOfFile = ALL_READ,
): Promise<AnsweringChange<ImportOutcome>> {
  const rates = await findLineRates(portfolioStore.getState().positions, new Set([accountId]));
  return changingWithAnswer(
    [transactionStore.document, portfolioStore.document],
    (journal, portfolio) => {
      requireAccount(portfolio.accounts, accountId);
      const positions = withLineRates(portfolio.positions, rates);
      const rated = positions ? { ...portfolio, positions } : portfolio;
      const outcome = withImportedRows(rows, accountId, choices, journal, rated);
      const typed = typedBesideFile(rows, accountId, choices, rated);
      const { transactions, deleted } = outcome;
      const read = () => holdingsIf({ ...typed, transactions, deleted }, accountId).journal;
      const { accounts, liquidites, apportsNets } = typed;
      const figures = { positions: typed.positions, accounts, liquidites, apportsNets };
      return {
        answer: outcome,
        changes: [
          {
            transactions: withMoneyReceived(transactions, accountId, read),
            ...withUnreadRows(journal, unread),
          },
          typed === portfolio ? null : figures,
        ],
      };
    },
  );
}
