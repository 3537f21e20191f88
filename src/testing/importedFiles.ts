/*
 * Sets up stores with a single account, brings a broker's file into it and boils the result down
 * to plain figures that a test can compare. The account has to be set up first, because
 * importResult raises when it can't find it. The figures are derived from the journal as it
 * stands, so they can be asked for after each of several files.
 */
import { roundCents } from "../core/format/numbers";
import { computeAccountCash, derivePositionsFromJournal } from "../core/journal/engine";
import { transactionStore } from "../core/journal/transactionStore";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { withRatesOfDay } from "../features/import/dialog/ratesOfDay";
import { readImportFile } from "../features/import/files/readImportFile";
import type { ParseResult } from "../features/import/records";
import { runImport } from "../features/import/registry";
import { taxBoxes, taxSummary } from "../features/taxSummary/taxSummary";
import { account } from "./accounts";
import { installLocalStorage } from "./browserStorage";
import { currentHoldings } from "./holdings";
import { importResult } from "./importResult";

/** Nothing else is stored. */
export async function startWithAccount(accountId: string): Promise<void> {
  installLocalStorage();
  await transactionStore.getState().clearAll();
  portfolioStore.setState({ hydrated: true, positions: [], accounts: [account(accountId)] });
}

/** Reads a broker's file and brings it into the account, as the dialog does it. */
export async function importWholeFile(file: File, accountId: string): Promise<ParseResult> {
  // The parser's result is what callers get back, with its warnings and errors, and not the
  // outcome of the commit.
  const result = await withRatesOfDay(runImport(await readImportFile(file), accountId));
  await importResult(result, accountId);
  return result;
}

/**
 * The text goes in under a .csv name; a file whose name or bytes matter needs importWholeFile.
 */
export const importFileText = (text: string, accountId: string): Promise<ParseResult> =>
  importWholeFile(new File([text], "export.csv"), accountId);

/** What the screens and the tax return then say of the account. */
export function figuresOf(accountId: string, year: number) {
  const { journal, accounts, positions } = currentHoldings();
  const summary = taxSummary(journal, accounts, { year, accountId, securities: positions });
  // Taken over the whole journal, as the doubts below are, while cash and tax boxes are those of
  // the one account.
  const shares = derivePositionsFromJournal(journal).map((position) => {
    const { ticker, quantity, prixRevientEur = 0, isCostUnknown } = position;
    // Rounded only after multiplying: 3 shares at 33.333 € cost 99.999, shown as 100. An unknown
    // cost stays a word, so that it can't pass for a cost of 0.
    const cost = isCostUnknown ? "unknown" : roundCents(quantity * prixRevientEur);
    return [ticker, [roundCents(quantity), cost]] as const;
  });
  // Boxes at zero are left out, so an expected result names just those that are filled.
  const boxes = taxBoxes(summary).filter(({ amountEur }) => amountEur);
  return {
    shares: Object.fromEntries(shares),
    cashEur: roundCents(computeAccountCash(journal, accountId)),
    boxes: Object.fromEntries(boxes.map(({ code, amountEur }) => [code, amountEur])),
    doubts: journal.flatMap((entry) => ("doubt" in entry && entry.doubt ? [entry.doubt] : [])),
  };
}
