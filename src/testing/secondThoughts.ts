import { addDays } from "../core/format/calendar";
import { isCashMovement, isDividend, isSplit, isTrade } from "../core/journal/families";
import type { JournalEntry, Transaction } from "../core/journal/records";
import { transactionStore } from "../core/journal/transactionStore";
import { buildManualTransaction } from "../features/journal/form/buildManualTransaction";
import { editedEntry } from "../features/journal/form/editedEntry";
import { transactionToFormState } from "../features/journal/form/manualTxForm";
import { currentHoldings } from "./holdings";
import { isKnownSplit } from "./knownMarket";
import { enter, remove, typedEntry } from "./tellApplication";
import { type Operation, pick, type Random, type Split } from "./trueHistory";

/*
 * What users do to a journal that is right already: it means the same afterwards.
 */

interface Step {
  name: string;
  tell: () => Promise<void>;
}

const isRow = (entry: Transaction) =>
  entry.source === "broker_import" &&
  (isTrade(entry) || isCashMovement(entry) || isDividend(entry) || isSplit(entry));

const isSplitOf = (entry: Transaction) => (operation: Operation) =>
  operation.type === "SPLIT" && isSplit(entry) && entry.date.startsWith(operation.day);

interface TypedSplit {
  /** The day that the user gives it. */
  typedOn?: string;
  /** He takes the ratio over from the market. */
  isMarkets?: boolean;
}

/** He finds the security in the market's search: a split names neither ISIN nor currency. */
export function typedSplit(split: Split, { typedOn = split.day, isMarkets }: TypedSplit = {}) {
  const isListed = !split.security.symbol.includes(".");
  return {
    ...typedEntry({ ...split, day: typedOn }),
    ...(isListed && { isListed }),
    ...(isMarkets && { splitDay: split.day }),
  } as JournalEntry;
}

async function putNote(row: Transaction): Promise<void> {
  const stored = transactionStore.getState().getById(row.id);
  const form = { ...transactionToFormState(row), notes: "Vu" };
  if (stored) await enter(editedEntry(stored, form, row));
}

/** What the file leaves out of a split the user knows. */
export async function enterAgain(row: Transaction, history: readonly Operation[]): Promise<void> {
  await remove(row);
  const split = history.find(isSplitOf(row));
  const typed =
    split?.type === "SPLIT"
      ? typedSplit(split)
      : buildManualTransaction(transactionToFormState(row));
  await enter(typed);
}

/** What the preview asks for where shares arrive without a price. */
export async function enterCosts(history: readonly Operation[]): Promise<void> {
  for (const entry of currentHoldings().journal) {
    const arrival = history.find(
      (operation) => operation.type === "ARRIVAL" && entry.id.endsWith(`:id-${operation.id}`),
    );
    const stored = transactionStore.getState().getById(entry.id);
    if (!stored || arrival?.type !== "ARRIVAL") continue;
    const { costEur, quantity } = arrival;
    const cost = { priceLocal: String(costEur / quantity), amountEur: String(costEur) };
    await enter(editedEntry(stored, { ...transactionToFormState(entry), ...cost }, entry));
  }
}

/** After some of the steps a row gets a note, or is deleted and entered again. */
export function withSecondThoughts<One extends Step>(
  random: Random,
  steps: readonly One[],
  history: readonly Operation[],
): (One | Step)[] {
  return steps.flatMap((step) => {
    const [kind, place] = [random(4), random(1000)];
    const tell = async () => {
      const rows = currentHoldings().journal.filter(isRow);
      const row = rows[place % (rows.length || 1)];
      // Of shares that arrived without a price nobody could enter one. And what a company does to its
      // shares may be told by several rows.
      const isMadeOfOthers =
        row && transactionStore.getState().getById(row.toldBy ?? row.id)?.type !== row.type;
      const isUntypable =
        isMadeOfOthers ||
        (row && isTrade(row) && row.isCostUnknown) ||
        (row && isSplit(row) && !history.some(isSplitOf(row)));
      if (row) await (kind === 0 || isUntypable ? putNote(row) : enterAgain(row, history));
    };
    const name = `row ${place} ${kind === 0 ? "gets a note" : "is entered again"}`;
    return kind < 2 ? [step, { name, tell }] : [step];
  });
}

/** The user enters a split too, before any file or after them, and perhaps with the day beside its own. */
export function withTypedSplits<One extends Step>(
  random: Random,
  steps: readonly One[],
  splits: readonly Split[],
  /** So many steps come before. */
  first: number,
): (One | Step)[] {
  const all: (One | Step)[] = [...steps];
  for (const split of splits) {
    const typedOn = addDays(split.day, pick(random, [-1, 0, 1]));
    const isMarkets = random(2) === 0 && isKnownSplit(split);
    const typed = typedSplit(split, { typedOn, isMarkets });
    all.splice(first + random(all.length + 1 - first), 0, {
      name: `typed: the split of ${split.day} with the day ${typedOn}`,
      tell: () => enter(typed),
    });
  }
  return all;
}
