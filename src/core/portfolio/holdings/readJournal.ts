import { keepLatest } from "../../format/latest";
import { entriesOf } from "../../journal/engine";
import { createJournalReader, type Reading } from "../../journal/reading/journalReader";
import type { ToldEntry, Transaction } from "../../journal/records";
import type { JournalData } from "../../journal/storedJournal";
import type { Holdings, Typed } from "../facts";
import { withoutRuledFigures } from "./ruledByJournal";
import { typedFigures } from "./typedFigures";

/** The journal as all figures take it, by the ids of its entries. */
export type Journal = ReadonlyMap<string, Transaction>;

interface PortfolioReading extends Pick<Reading, "securityOfLine"> {
  journal: Journal;
}

export type Told = Pick<JournalData, "transactions" | "deleted" | "rulesTyped">;

const read = createJournalReader();
/** A new entry leaves them as they are, and with them the accounts that it doesn't concern. */
const typedLatest = keepLatest(typedFigures);
const readLatest = keepLatest(
  (
    transactions: ReadonlyMap<string, ToldEntry>,
    deleted: ReadonlyMap<string, ToldEntry>,
    rulesTyped: boolean,
    positions: Typed["positions"],
    accounts: Typed["accounts"],
    fxRates: Typed["fxRates"],
    marketSymbols: Typed["marketSymbols"],
  ): PortfolioReading => {
    const facts = { transactions, positions, accounts, marketSymbols, fxRates };
    const typed = rulesTyped ? withoutRuledFigures(facts) : facts;
    const typedOf = typedLatest(typed.positions, typed.accounts, fxRates);
    const { entries, securityOfLine } = read({ transactions, deleted }, typedOf, marketSymbols);
    const journal = new Map<string, Transaction>();
    for (const entry of entries) journal.set(entry.id, entry);
    return { journal, securityOfLine };
  },
);

/** What was told and typed, read together. All who ask about the same get the same answer. */
function readTogether({ transactions, deleted, rulesTyped }: Told, typed: Typed): PortfolioReading {
  const { positions, accounts, fxRates, marketSymbols } = typed;
  return readLatest(transactions, deleted, rulesTyped, positions, accounts, fxRates, marketSymbols);
}

export const readJournal = (told: Told, typed: Typed) => readTogether(told, typed).journal;

export const readEntries = (told: Told, typed: Typed) => entriesOf(readJournal(told, typed));

export function readHoldings(told: Told, typed: Typed): Holdings {
  const { journal, securityOfLine } = readTogether(told, typed);
  return { ...typed, journal: entriesOf(journal), securityOfLine };
}
