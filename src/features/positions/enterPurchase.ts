import { messageOf } from "../../core/format/messageOf";
import { buildBuyWithDeposit } from "../../core/journal/manualEntries";
import type { Transaction } from "../../core/journal/records";
import { transactionStore } from "../../core/journal/transactionStore";
import { fetchFxRates } from "../../core/market/marketData";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Position } from "../../core/portfolio/records";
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

/** What one unit of the line's currency is worth today in EUR; null when nobody knows. */
async function purchaseRate(line: Position): Promise<number | null> {
  if (line.devise === "EUR" || !belongsInJournal(line)) return 1;
  const { fxRates: lastRates } = portfolioStore.getState();
  const rates = await fetchFxRates().catch(() => lastRates);
  return eurRateOf(line.devise, rates) ?? eurRateOf(line.devise, lastRates);
}

/**
 * Where the account has a journal: a purchase and the deposit that paid it, so that its
 * cash stays right.
 */
async function enterPurchase(line: Position, fxRate: number | null): Promise<void> {
  if (!belongsInJournal(line)) return;
  const { compteId: accountId = "", createdAt = new Date().toISOString() } = line;
  const tell = (message: string) =>
    openAlert({ title: i18n.t("addPosition.journalSkipped"), message });
  if (fxRate === null) {
    await tell(i18n.t("addPosition.journalNoRate", { devise: line.devise }));
    return;
  }
  try {
    const { deposit, buy } = buildBuyWithDeposit({
      accountId,
      date: createdAt.slice(0, 10),
      ticker: line.ticker,
      isin: line.isin,
      instrumentName: line.nom,
      quantity: line.quantite,
      priceLocal: line.prixRevient,
      deviseInstrument: line.devise,
      fxRate,
    });
    await transactionStore.getState().bulkAdd([deposit, buy]);
  } catch (failure) {
    await tell(messageOf(failure));
  }
}

/** Keeps a line, and calls `onWritten` before whatever is slow. */
export type AddLine = (line: Position, onWritten: () => void) => Promise<void>;

/**
 * Keeps the line and enters its purchase. Resolves as soon as the line is there: whatever
 * follows must not make the user add it again.
 */
export async function addBoughtLine(line: Position, addLine: AddLine): Promise<void> {
  // Asked first: between the line and its journal entries nothing may wait for the network.
  const fxRate = await purchaseRate(line);
  await new Promise<void>((resolve, reject) => {
    const finish = () => {
      void enterPurchase(line, fxRate);
      resolve();
    };
    addLine(line, finish).catch(reject);
  });
}
