import { createJournalReader, type Reading } from "../journal/reading/journalReader";
import type { JournalEntry, ToldEntry, Transaction } from "../journal/records";
import { byId } from "../journal/storedJournal";
import { correctedFigure, withoutFigures } from "./entering/typedCorrections";
import { typedFigures } from "./holdings/typedFigures";
import type { PortfolioState } from "./state";

/** What the user typed of his accounts, and what the market says of it. */
export type Typed = Pick<
  PortfolioState,
  | "positions"
  | "accounts"
  | "liquidites"
  | "apportsNets"
  | "fxRates"
  | "marketSymbols"
  | "marketKinds"
  | "tickerSectors"
>;

/** All that was said: what was told, and what the user typed. */
export interface Facts extends Typed {
  transactions: ReadonlyMap<string, ToldEntry>;
}

/** What the accounts hold: the journal as it is read, and beside it what was typed. */
export interface Holdings extends Typed {
  journal: readonly Transaction[];
  securityOfLine: Reading["securityOfLine"];
}

/** With an entry put in, or in the place of the one that was shown until now. */
export function factsWith(facts: Facts, entry: JournalEntry, before?: Transaction): Facts {
  const figure = before?.opening && correctedFigure(before, entry);
  const told = figure ? figure.told : [entry];
  return {
    ...facts,
    ...figure?.change(facts),
    transactions: byId([...facts.transactions.values(), ...told]),
  };
}

export function factsWithout(facts: Facts, entry: Transaction): Facts {
  if (entry.opening) return { ...facts, ...withoutFigures(facts, entry) };
  const transactions = new Map(facts.transactions);
  transactions.delete(entry.id);
  return { ...facts, transactions };
}

/** What isn't stored yet must not push the real journal out of the reader's memory. */
const readIf = createJournalReader();

/** What an account would hold, were this all that was said. */
export function holdingsIf(facts: Facts, accountId: string): Holdings {
  const { transactions, positions, accounts, fxRates, marketSymbols } = facts;
  const told = [...transactions.values()].filter((entry) => entry.accountId === accountId);
  const typedOf = typedFigures(positions, accounts, fxRates);
  const { entries: journal, securityOfLine } = readIf(told, typedOf, marketSymbols);
  return { ...facts, journal, securityOfLine };
}
