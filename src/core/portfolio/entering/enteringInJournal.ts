/*
 * Turns entries that are added, corrected or removed into changes over the journal and the
 * portfolio together. Rates and names of securities are looked up first, because that is
 * asynchronous; the change itself then works on the state it is handed, which may be newer.
 * Entries without `opening` go to the journal, and those of money alone also move the
 * contributions and the line of their fund. Entries with `opening` are figures read out of the
 * portfolio, so they are corrected or removed there. A document that stays as it was gets null.
 */
import { i18n } from "../../../i18n/i18n";
import { requireAccount } from "../../accounts/rules";
import { isOfMoneyAlone, isSecurityEntry, wordsFor } from "../../journal/families";
import { withTypedOnce } from "../../journal/importing/typedOverlap";
import { openingPaymentId } from "../../journal/reading/openingMoney";
import type { JournalEntry } from "../../journal/records";
import type { JournalData } from "../../journal/storedJournal";
import {
  requireEntry,
  transactionStore,
  withEntries,
  withoutEntry,
} from "../../journal/transactionStore";
import { changingAll, type DocumentChange } from "../../storage/changeTogether";
import type { Typed } from "../facts";
import { readJournal } from "../holdings/readJournal";
import { findLineRates, withLineRates } from "../lines/lineRates";
import { portfolioStore } from "../portfolioStore";
import { withToldSecurity } from "../securities/isinOfCorrected";
import { findSum, withMoneyMoved, withoutMoneyOf, withRateOfFund } from "./moneyMoved";
import {
  correctedFigure,
  type Figures,
  withContributionsKept,
  withoutContributions,
  withoutFigures,
} from "./typedCorrections";

/** What foreign shares have cost in EUR is asked for before their account's journal counts them. */
async function changingRates(entries: readonly JournalEntry[]): Promise<DocumentChange[]> {
  const { positions: lines } = portfolioStore.getState();
  const rates = await findLineRates(lines, new Set(entries.map(({ accountId }) => accountId)));
  if (rates.size === 0) return [];
  return [
    portfolioStore.changing(({ positions }) => {
      // The rates were found for an earlier list of lines, so they are laid over the current one
      // here.
      const rated = withLineRates(positions, rates);
      return rated && { positions: rated };
    }),
  ];
}

/** A name that the account didn't know may make two others one security. */
function withNamedEntries(
  told: Pick<JournalData, "transactions">,
  news: readonly JournalEntry[],
  { marketSymbols }: Typed,
): Pick<JournalData, "transactions"> {
  const entered = withEntries(told, news);
  // Taken from `told`, before the news are in: afterwards each name would count as known and the
  // comparison below would never run.
  const known = new Set([...told.transactions.values()].filter(isSecurityEntry).map(wordsFor));
  if (news.filter(isSecurityEntry).every((entry) => known.has(wordsFor(entry)))) return entered;
  const before = { transactions: told.transactions, marketSymbols };
  return { transactions: withTypedOnce(before, { ...entered, marketSymbols }) };
}

/**
 * Enters what the user tells, or new versions of entries that the journal has. What he corrects of
 * his own figures changes these.
 */
export async function enteringInJournal(given: readonly JournalEntry[]): Promise<DocumentChange[]> {
  const told = transactionStore.getState();
  const { positions: lines } = portfolioStore.getState();
  const entries = await Promise.all(
    given.map(async (entry) =>
      withToldSecurity(await withRateOfFund(entry, lines), told.transactions.get(entry.id), () =>
        readJournal(told, portfolioStore.getState()),
      ),
    ),
  );
  // Kept from this first reading: an entry deleted while the lookups ran would otherwise pass for
  // a new one and come back.
  const corrected = given.filter(({ id }) => told.transactions.has(id));
  const entering = changingAll(
    [transactionStore.document, portfolioStore.document],
    (told, portfolio) => {
      // Another window may have deleted an account since, or what is corrected here.
      for (const { accountId } of entries) requireAccount(portfolio.accounts, accountId);
      for (const { id } of corrected) requireEntry(told, id);
      const news = entries.filter(({ opening }) => !opening);
      const figures = entries.filter(({ opening }) => opening);
      let typed: Figures = portfolio;
      for (const entry of news.filter(isOfMoneyAlone)) {
        const isNew = !told.transactions.has(entry.id);
        // Only a new entry needs its fund to be there; a correction still goes through when no
        // line matches it.
        if (isNew && !findSum(portfolio.positions, entry)) {
          throw new Error(i18n.t("accountErrors.positionGone"));
        }
        typed = withContributionsKept(typed, readJournal(told, portfolio), entry);
      }
      for (const figure of figures) {
        // A figure isn't among the stored transactions, so it is sought in the journal as read
        // from both documents.
        const before = requireEntry({ transactions: readJournal(told, portfolio) }, figure.id);
        const changed = correctedFigure(before, figure);
        // Correcting a figure can yield entries for the journal. They must join the news before
        // the money is moved and the journal is written.
        news.push(...changed.told);
        typed = { ...typed, ...changed.change(typed) };
      }
      const { accounts, liquidites, apportsNets } = typed;
      const positions = withMoneyMoved(typed.positions, news);
      // Unchanged parts are recognised by identity, so the helpers must hand back the very object
      // they got when nothing changes.
      return [
        news.length > 0 ? withNamedEntries(told, news, portfolio) : null,
        typed === portfolio && positions === portfolio.positions
          ? null
          : { accounts, liquidites, apportsNets, positions },
      ];
    },
  );
  return [...(await changingRates(entries)), entering];
}

/** Takes an entry out of the journal, or a figure of the user's out of the portfolio. */
export function leavingJournal(id: string): DocumentChange[] {
  return [
    changingAll([transactionStore.document, portfolioStore.document], (told, portfolio) => {
      if (told.transactions.has(id)) {
        const positions = withoutMoneyOf(portfolio.positions, id);
        // `withoutMoneyOf` returns the same list when no line carries this id, and the portfolio
        // is then left alone.
        return [withoutEntry(told, id), positions === portfolio.positions ? null : { positions }];
      }
      const figure = readJournal(told, portfolio).get(id);
      // An id that neither document knows changes nothing and raises nothing.
      if (!figure) return [null, null];
      const { accountId } = figure;
      // Where the journal has entries of money alone for the account, removing its opening payment
      // takes the contributions path instead of the general one for figures.
      const hasMovedMoney = [...told.transactions.values()].some(
        (entry) => entry.accountId === accountId && isOfMoneyAlone(entry as JournalEntry),
      );
      return [
        null,
        hasMovedMoney && id === openingPaymentId(accountId)
          ? withoutContributions(portfolio, accountId)
          : withoutFigures(portfolio, figure),
      ];
    }),
  ];
}
