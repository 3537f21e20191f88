import { findAccount } from "../core/accounts/rules";
import { transactionStore } from "../core/journal/transactionStore";
import type { CountingChoices } from "../core/portfolio/entering/importingRows";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { importForAccount } from "../features/import/dialog/accountImport";
import { type Committed, commitImport } from "../features/import/dialog/commitImport";
import { searchMarket } from "../features/import/dialog/searchMarket";
import type { ParseResult } from "../features/import/records";

interface Choices extends Partial<CountingChoices> {
  /** Which the user has agreed to, by the tickers of the file. */
  symbols?: Readonly<Record<string, string>>;
}

/** Brings what a file says into an account, in the steps of the import's dialog. */
export async function importResult(
  told: Partial<ParseResult>,
  accountId: string,
  { typed = "typed", figures = "included", symbols = {} }: Choices = {},
): Promise<Committed> {
  const result = { errors: [], warnings: [], ...told } as Partial<ParseResult> as ParseResult;
  const { found, parts } = await searchMarket([{ result }]);
  const { accounts, keepMarketSymbols } = portfolioStore.getState();
  await keepMarketSymbols({ ...found, symbols: { ...found.symbols, ...symbols } });
  const account = findAccount(accounts, accountId);
  const [part] = parts;
  if (!account || !part) throw new Error(`There is no account ${accountId}`);
  const one = importForAccount(part, account, new Map(), transactionStore.getState());
  return commitImport([one], () => ({ typed, figures }));
}
