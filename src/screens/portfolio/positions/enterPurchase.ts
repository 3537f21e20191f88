import { messageOf } from "../../../core/format/messageOf";
import type { Transaction } from "../../../core/journal/records";
import { transactionStore } from "../../../core/journal/transactionStore";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { Position } from "../../../core/portfolio/records";
import { i18n } from "../../../i18n/i18n";
import { buildBuyWithDeposit } from "../../../journal/form/buildManualTransaction";
import { openAlert } from "../../../shell/dialogs/requests";

export function hasEntries(journal: ReadonlyMap<string, Transaction>, accountId: string): boolean {
  return [...journal.values()].some((entry) => entry.accountId === accountId);
}

/**
 * Where the account has a journal: a purchase and the deposit that paid it, so that its
 * cash stays right. Metal in coins and bars is held outside of it.
 */
export async function enterPurchase(line: Position): Promise<void> {
  const { compteId: accountId = "", createdAt = new Date().toISOString() } = line;
  const { transactions, bulkAdd } = transactionStore.getState();
  if (line.type === "METAL" || !hasEntries(transactions, accountId)) return;
  const tell = (message: string) =>
    openAlert({ title: i18n.t("addPosition.journalSkipped"), message });
  // The quote that came with the new line brought the rates of today.
  const { fxRates } = portfolioStore.getState();
  const fxRate = line.devise === "EUR" ? 1 : Number(fxRates?.[line.devise]);
  if (!(fxRate > 0)) {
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
    await bulkAdd([deposit, buy]);
  } catch (failure) {
    await tell(messageOf(failure));
  }
}
