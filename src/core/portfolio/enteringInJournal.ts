import { paymentOf } from "../journal/manualEntries";
import type { JournalEntry, ToldEntry } from "../journal/records";
import { transactionStore, withEntries, withoutEntries } from "../journal/transactionStore";
import type { DocumentChange } from "../storage/changeTogether";
import { currentJournal } from "./journal";
import { findLineRates, withLineRates } from "./lineRates";
import { portfolioStore } from "./portfolioStore";
import { correctedFigure, withoutFigures } from "./typedCorrections";

/** What foreign shares have cost in EUR is asked for before their account's journal counts them. */
export async function changingRates(entries: readonly JournalEntry[]): Promise<DocumentChange[]> {
  const { positions: lines } = portfolioStore.getState();
  const rates = await findLineRates(lines, new Set(entries.map(({ accountId }) => accountId)));
  if (rates.size === 0) return [];
  return [
    portfolioStore.changingDated(({ positions }) => {
      const rated = withLineRates(positions, rates);
      return rated && { positions: rated };
    }),
  ];
}

/**
 * Enters what the user tells, or new versions of entries that the journal has. What he corrects of
 * his own figures changes these.
 */
export async function enteringInJournal(
  entries: readonly JournalEntry[],
): Promise<DocumentChange[]> {
  const journal = currentJournal();
  const figures = entries.flatMap((entry) => {
    const before = entry.opening && journal.get(entry.id);
    return before ? [correctedFigure(before, entry)] : [];
  });
  const told = [
    ...entries.filter(({ opening }) => !opening),
    ...figures.flatMap((one) => one.told),
  ];
  return [
    ...(await changingRates(entries)),
    ...(told.length > 0
      ? [
          transactionStore.changing((data) => {
            const payments = told.flatMap(
              (entry) => changedPayment(data.transactions, entry) ?? [],
            );
            return withEntries(data, [...told, ...payments]);
          }),
        ]
      : []),
    ...figures.map(({ change }) => portfolioStore.changingDated(change)),
  ];
}

/** What paid for a purchase goes on doing so when that is corrected: the cash stays as it was. */
function changedPayment(
  before: ReadonlyMap<string, ToldEntry>,
  entry: JournalEntry,
): ToldEntry | undefined {
  const known = before.get(entry.id);
  const payment = known && paymentOf(before, known);
  if (!payment || entry.type !== "BUY") return undefined;
  const { onTopOf: _, ...deposit } = payment;
  const { accountId, amountEur, onTopOf } = entry;
  const date = entry.date.slice(0, 10) + deposit.date.slice(10);
  return { ...deposit, accountId, date, amountEur: -amountEur, ...(onTopOf && { onTopOf }) };
}

/** Takes an entry out of the journal, or a figure of the user's out of the portfolio. */
export function leavingJournal(id: string): DocumentChange[] {
  const figure = currentJournal().get(id);
  if (figure?.opening) {
    return [portfolioStore.changingDated((state) => withoutFigures(state, figure))];
  }
  return [
    transactionStore.changing((data) => {
      const entry = data.transactions.get(id);
      return entry ? withoutEntries(data, [id, paymentOf(data.transactions, entry)?.id]) : null;
    }),
  ];
}
