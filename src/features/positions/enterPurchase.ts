import { messageOf } from "../../core/format/messageOf";
import { buildBuyWithDeposit } from "../../core/journal/manualEntries";
import type { Transaction } from "../../core/journal/records";
import { transactionStore } from "../../core/journal/transactionStore";
import { fetchRateOfDay } from "../../core/market/rateOfDay";
import { enteringInJournal } from "../../core/portfolio/enteringInJournal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { PositionActions } from "../../core/portfolio/positionActions";
import type { Position } from "../../core/portfolio/records";
import { eurRateOf } from "../../core/reference/currencies";
import { openAlert } from "../../core/requests/dialogs";
import type { DocumentChange } from "../../core/storage/changeTogether";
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
async function enteringPurchase(line: Position): Promise<DocumentChange[]> {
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
  return enteringInJournal([deposit, buy]);
}

export type AddLine = PositionActions["addPosition"];

/**
 * Keeps the line and enters its purchase, both or neither. Resolves as soon as they are
 * written: whatever follows must not make the user add the line again.
 */
export async function addBoughtLine(line: Position, addLine: AddLine): Promise<void> {
  let unprepared: { failure: unknown } | undefined;
  const purchase = await enteringPurchase(line).catch((failure: unknown): DocumentChange[] => {
    unprepared = { failure };
    return [];
  });
  await new Promise<void>((resolve, reject) => {
    addLine(line, resolve, purchase).catch(reject);
  });
  if (unprepared) tellSkipped(unprepared.failure);
}

/** Without a rate, for instance, the line is all that can be kept. */
function tellSkipped(failure: unknown): void {
  void openAlert({ title: i18n.t("addPosition.journalSkipped"), message: messageOf(failure) });
}
