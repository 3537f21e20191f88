import { withAmounts } from "../../core/accounts/changedAccounts";
import type { Account } from "../../core/accounts/records";
import { findAccount, positionAccountId } from "../../core/accounts/rules";
import { dayKey } from "../../core/format/calendar";
import { messageOf } from "../../core/format/messageOf";
import { roundCents } from "../../core/format/numbers";
import { entriesOf } from "../../core/journal/engine";
import { buildBuyWithDeposit, dateOfManualEntry } from "../../core/journal/manualEntries";
import type { Transaction } from "../../core/journal/records";
import { withTickerOfJournal } from "../../core/journal/tickerOfJournal";
import { transactionStore } from "../../core/journal/transactionStore";
import { fetchRateOfDay } from "../../core/market/rateOfDay";
import { belongsInJournal } from "../../core/portfolio/accountOpening";
import { enteringInJournal } from "../../core/portfolio/enteringInJournal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { PositionActions } from "../../core/portfolio/positionActions";
import type { Position } from "../../core/portfolio/records";
import { eurRateOf } from "../../core/reference/currencies";
import { openAlert } from "../../core/requests/dialogs";
import type { DocumentChange } from "../../core/storage/changeTogether";
import { costOfLines } from "../../core/valuation/valuation";
import { i18n } from "../../i18n/i18n";

type Journal = ReadonlyMap<string, Transaction>;

export function hasEntries(journal: Journal, accountId: string): boolean {
  return [...journal.values()].some((entry) => entry.accountId === accountId);
}

function isForJournal(line: Position): boolean {
  const { transactions } = transactionStore.getState();
  return belongsInJournal(line) && hasEntries(transactions, positionAccountId(line));
}

interface Purchase {
  /** The line under the name by which the journal knows its security. */
  line: Position;
  changes: DocumentChange[];
}

/**
 * Where the account has a journal: a purchase and the deposit that paid it, so that its
 * cash stays right, after what it holds of the security by hand.
 */
async function enteringPurchase(line: Position): Promise<Purchase> {
  if (!isForJournal(line)) return { line, changes: [] };
  const { devise, compteId: accountId = "" } = line;
  const { fxRates, marketSymbols } = portfolioStore.getState();
  const date = dayKey(new Date());
  const fxRate = (await fetchRateOfDay(devise, date)) ?? eurRateOf(devise, fxRates);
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
  const journal = entriesOf(transactionStore.getState().transactions);
  const { ticker } = withTickerOfJournal(buy, journal, marketSymbols);
  return {
    line: { ...asOldAsItsPurchase(line), ticker },
    changes: await enteringInJournal([deposit, buy]),
  };
}

export type AddLine = PositionActions["addPosition"];

/**
 * What the user typed of an account's contributions, and what it becomes with this cost. Nothing
 * where he typed none, or where the journal counts them.
 */
export function contributionsWith(
  costEur: number,
  accountId: string,
  accounts: readonly Account[],
  journal: Journal,
): { before: number; after: number } | undefined {
  const account = findAccount(accounts, accountId);
  if (!account?.apportsNetsAsOf || hasEntries(journal, accountId)) return undefined;
  const { apportsNets: before } = account;
  return { before, after: roundCents(before + costEur) };
}

export function changingContributions(costEur: number, accountId: string): DocumentChange {
  return portfolioStore.changing((state) => {
    const { transactions } = transactionStore.getState();
    const paidIn = contributionsWith(costEur, accountId, state.accounts, transactions);
    return paidIn ? withAmounts(state, accountId, { apportsNets: paidIn.after }) : null;
  });
}

/**
 * Keeps the line and enters its purchase, both or neither. Resolves as soon as they are
 * written: whatever follows must not make the user add the line again.
 */
export async function addBoughtLine(
  line: Position,
  addLine: AddLine,
  { isPaidIn }: { isPaidIn: boolean },
): Promise<void> {
  let unprepared: { failure: unknown } | undefined;
  const purchase = await enteringPurchase(line).catch((failure: unknown): Purchase => {
    unprepared = { failure };
    return { line, changes: [] };
  });
  if (isPaidIn) {
    const costEur = costOfLines([line], portfolioStore.getState().fxRates);
    purchase.changes.push(changingContributions(costEur, positionAccountId(line)));
  }
  await new Promise<void>((resolve, reject) => {
    addLine(purchase.line, resolve, purchase.changes).catch(reject);
  });
  if (unprepared) tellSkipped(unprepared.failure);
}

/**
 * West of Greenwich the instant is already of the next day in the evening: the line would seem
 * to be bought after the sale that the journal has of today, and come back.
 */
function asOldAsItsPurchase(line: Position): Position {
  const boughtAt = dateOfManualEntry(dayKey(new Date()));
  return line.createdAt && line.createdAt > boughtAt ? { ...line, createdAt: boughtAt } : line;
}

/** Without a rate, for instance, the line is all that can be kept. */
function tellSkipped(failure: unknown): void {
  void openAlert({ title: i18n.t("addPosition.journalSkipped"), message: messageOf(failure) });
}
