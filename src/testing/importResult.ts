/*
 * Takes what a file's parser gave through the import without a screen: market search, symbols
 * kept, preview, commit. The journal and the overlap are read before the commit, and afterwards
 * the store is compared with them, so each import made through here also checks that nothing
 * vanished unannounced. The caller gets the outcome of the commit. The account must already be in
 * the portfolio store, or the import raises.
 */
import { expect } from "vitest";
import { findAccount } from "../core/accounts/rules";
import type { TypedOverlap } from "../core/journal/importing/compareTyped";
import type { ToldEntry } from "../core/journal/records";
import { transactionStore } from "../core/journal/transactionStore";
import { type CountingChoices, withImportedRows } from "../core/portfolio/entering/importingRows";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { importForAccount } from "../features/import/dialog/accountImport";
import { type Committed, commitImport } from "../features/import/dialog/commitImport";
import { searchMarket } from "../features/import/dialog/searchMarket";
import type { ParseResult } from "../features/import/records";

interface Choices extends Partial<CountingChoices> {
  /** Which the user has agreed to, by the tickers of the file. */
  symbols?: Readonly<Record<string, string>>;
}

/**
 * An import takes away nothing but what its preview names. Rows of brokers may become others, when a file tells
 * them better: there are never fewer.
 */
function expectNothingGone(
  before: ReadonlyMap<string, ToldEntry>,
  { twice, deposits }: TypedOverlap,
): void {
  const { transactions } = transactionStore.getState();
  // Broker rows are compared by number alone: three that become three others pass, three that
  // become two fail.
  const isImported = ({ source }: ToldEntry) => source === "broker_import";
  const countOf = (journal: typeof before) => [...journal.values()].filter(isImported).length;
  expect(countOf(transactions)).toBeGreaterThanOrEqual(countOf(before));
  // Entries that the preview announced as going: the typed half of each pair told twice, and the
  // deposits. Any other entry that isn't a broker's must still be there under its own id.
  const named = new Set([...twice.map(({ typed }) => typed), ...deposits].map(({ id }) => id));
  const gone = [...before.values()].filter(
    (entry) => !isImported(entry) && !transactions.has(entry.id) && !named.has(entry.id),
  );
  expect(gone).toEqual([]);
}

/** Brings what a file says into an account, in the steps of the import's dialog. */
export async function importResult(
  told: Partial<ParseResult>,
  accountId: string,
  { typed = "typed", figures = "included", symbols = {}, areArrivalsOnTop }: Choices = {},
): Promise<Committed> {
  const result = { errors: [], warnings: [], ...told } as Partial<ParseResult> as ParseResult;
  const { found, parts } = await searchMarket([{ result }]);
  const { accounts, keepMarketSymbols } = portfolioStore.getState();
  // Spread last, the symbols the user agreed to win over those the search found for the same
  // ticker.
  await keepMarketSymbols({ ...found, symbols: { ...found.symbols, ...symbols } });
  const account = findAccount(accounts, accountId);
  const [part] = parts;
  if (!account || !part) throw new Error(`There is no account ${accountId}`);
  const one = importForAccount(part, account, new Map(), transactionStore.getState());
  const choices = { typed, figures, areArrivalsOnTop };
  const journal = transactionStore.getState();
  const facts = portfolioStore.getState();
  // Worked out before the commit, with the same choices, since it stands for what the user was
  // shown.
  const { overlap } = withImportedRows(one.entries, accountId, choices, journal, facts);
  const committed = await commitImport([one], () => choices);
  expectNothingGone(journal.transactions, overlap);
  return committed;
}
