import { createJournalReader } from "../../journal/reading/journalReader";
import type { JournalEntry, Transaction } from "../../journal/records";
import { byId } from "../../journal/storedJournal";
import { withoutEntry } from "../../journal/transactionStore";
import type { Facts, Holdings } from "../facts";
import { typedFigures } from "../holdings/typedFigures";
import { correctedFigure, withoutFigures } from "./typedCorrections";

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
  return { ...facts, ...withoutEntry(facts, entry.id) };
}

/** What isn't stored yet must not push the real journal out of the reader's memory. */
const readIf = createJournalReader();

/**
 * What an account would hold, were this all that was said. The others tell what shares had cost that come from
 * there.
 */
export function holdingsIf(facts: Facts, accountId: string): Holdings {
  const { positions, accounts, fxRates, marketSymbols } = facts;
  const typedOf = typedFigures(positions, accounts, fxRates);
  const { entries, securityOfLine } = readIf(facts, typedOf, marketSymbols);
  const journal = entries.filter((entry) => entry.accountId === accountId);
  return { ...facts, journal, securityOfLine };
}
