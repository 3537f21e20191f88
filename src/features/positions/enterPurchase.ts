import { messageOf } from "../../core/format/messageOf";
import { buildBuyWithDeposit } from "../../core/journal/manualEntries";
import type { Transaction } from "../../core/journal/records";
import { transactionStore } from "../../core/journal/transactionStore";
import { fetchRateOfDay } from "../../core/market/rateOfDay";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Position } from "../../core/portfolio/records";
import { takeInHandKeptShares } from "../../core/portfolio/takeInHandKeptShares";
import { eurRateOf } from "../../core/reference/currencies";
import { openAlert } from "../../core/requests/dialogs";
import { i18n } from "../../i18n/i18n";

export function hasEntries(journal: ReadonlyMap<string, Transaction>, accountId: string): boolean {
  return [...journal.values()].some((entry) => entry.accountId === accountId);
}

/** Metal in coins and bars is held outside of the account's journal. */
function belongsInJournal({ type, compteId = "" }: Position): boolean {
  return type !== "METAL" && hasEntries(transactionStore.getState().transactions, compteId);
}

/**
 * Where the account has a journal: a purchase and the deposit that paid it, so that its
 * cash stays right, after what it holds of the security by hand.
 */
async function journalEntriesOf(line: Position): Promise<Transaction[]> {
  if (!belongsInJournal(line)) return [];
  const { devise, compteId: accountId = "", createdAt = new Date().toISOString() } = line;
  const date = createdAt.slice(0, 10);
  const fxRate =
    (await fetchRateOfDay(devise, date)) ?? eurRateOf(devise, portfolioStore.getState().fxRates);
  if (fxRate === null) throw new Error(i18n.t("addPosition.journalNoRate", { devise }));
  const { deposit, buy } = buildBuyWithDeposit({
    accountId,
    date,
    ticker: line.ticker,
    isin: line.isin,
    instrumentName: line.nom,
    quantity: line.quantite,
    priceLocal: line.prixRevient,
    deviseInstrument: devise,
    fxRate,
  });
  return [...(await takeInHandKeptShares([deposit, buy])), deposit, buy];
}

/** The line is there by now: adding it again would double it. */
async function tellSkipped(failure: unknown): Promise<void> {
  await openAlert({ title: i18n.t("addPosition.journalSkipped"), message: messageOf(failure) });
}

/** Keeps a line, and calls `onWritten` before whatever is slow. */
export type AddLine = (line: Position, onWritten: () => void) => Promise<void>;

/**
 * Keeps the line and enters its purchase. Resolves as soon as the line is there: whatever
 * follows must not make the user add it again.
 */
export async function addBoughtLine(line: Position, addLine: AddLine): Promise<void> {
  // Prepared first: between the line and its journal entries nothing may wait for the network.
  const prepared = await journalEntriesOf(line).then(
    (entries) => () => transactionStore.getState().bulkAdd(entries),
    (failure: unknown) => () => tellSkipped(failure),
  );
  await new Promise<void>((resolve, reject) => {
    const finish = () => {
      prepared().catch(tellSkipped);
      resolve();
    };
    addLine(line, finish).catch(reject);
  });
}
