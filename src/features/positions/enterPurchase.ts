import type { Account } from "../../core/accounts/records";
import {
  findAccount,
  isContract,
  positionAccountId,
  positionsOfAccount,
  requireAccount,
} from "../../core/accounts/rules";
import { dayKey } from "../../core/format/calendar";
import { messageOf } from "../../core/format/messageOf";
import { roundCents } from "../../core/format/numbers";
import { buildBuyWithDeposit } from "../../core/journal/manualEntries";
import type { JournalEntry } from "../../core/journal/records";
import { transactionStore } from "../../core/journal/transactionStore";
import { fetchRateOfDay } from "../../core/market/rateOfDay";
import { deriveAccountsFromJournal } from "../../core/portfolio/accounts/derivedAccounts";
import { enteringInJournal } from "../../core/portfolio/entering/enteringInJournal";
import { findSum } from "../../core/portfolio/entering/moneyMoved";
import type { Facts } from "../../core/portfolio/facts";
import { hasEntries, linesToldByJournal } from "../../core/portfolio/holdings/linesInJournal";
import { readHoldings } from "../../core/portfolio/holdings/readJournal";
import { costOfLines } from "../../core/portfolio/lines/lineCosts";
import { belongsInJournal } from "../../core/portfolio/lines/lines";
import { isOneSum } from "../../core/portfolio/lines/playSaid";
import type { PositionActions, PurchaseOfLine } from "../../core/portfolio/lines/positionActions";
import { withSaid } from "../../core/portfolio/lines/saidOfLine";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Position } from "../../core/portfolio/records";
import { exactGrams, sizeOfPiece } from "../../core/reference/metalPresets";
import { openAlert } from "../../core/requests/dialogs";
import type { DocumentChange } from "../../core/storage/changeTogether";
import { i18n } from "../../i18n/i18n";

type Told = ReadonlyMap<string, JournalEntry>;

/** Whether the journal tells how many the account holds: a line that is typed now says that these are all. */
function isCounted(line: Position): boolean {
  const { transactions } = transactionStore.getState();
  const { marketSymbols } = portfolioStore.getState();
  return linesToldByJournal([line], transactions.values(), marketSymbols).has(line);
}

/** Whether adding the line enters a purchase. Coins and bars stay beside the journal until it trades in their metal. */
export function isForJournal(line: Position): boolean {
  if (line.type === "METAL") return isCounted(line);
  const { transactions } = transactionStore.getState();
  return belongsInJournal(line) && hasEntries(transactions, positionAccountId(line));
}

/** As the journal counts them. The cost of a gram is rounded, and that of a coin was typed to the cent. */
function inExactGrams({ quantite, prixRevient, metalUnit }: Position) {
  const size = sizeOfPiece(metalUnit?.presetId);
  return {
    quantity: exactGrams(quantite, metalUnit),
    priceLocal: metalUnit ? roundCents(prixRevient * size) / size : prixRevient,
  };
}

interface Purchase {
  line: Position;
  changes: DocumentChange[];
}

/** The journal counts the shares, or the money of a fund in euros: the line brings its words, and what that has grown. */
function withoutPurchase(line: Position, entry: string): Position {
  if (!isOneSum(line)) return { ...line, quantite: 0, prixRevient: 0 };
  const { coursManuel = 0, prixRevient, asOf: date = "" } = line;
  const empty = { ...line, prixRevient: 0, coursManuel: 0 };
  const grown = roundCents(coursManuel - prixRevient);
  return grown === 0 ? empty : withSaid(empty, { date, montant: grown, isInterest: true, entry });
}

/**
 * Where the account has a journal: a purchase, and the deposit of what its cash doesn't pay, after what was
 * typed of the security.
 */
async function enteringPurchase(line: Position, { cashEur }: Payment): Promise<Purchase> {
  const { devise, compteId: accountId = "", asOf: date = dayKey(new Date()) } = line;
  // Where the contract has such a fund, the journal would take its purchase for one of that.
  const isNew = !findSum(portfolioStore.getState().positions, { ...line, accountId });
  const isChosen = cashEur !== undefined && line.prixRevient > 0 && isNew;
  if (!isChosen && !isForJournal(line)) return { line, changes: [] };
  const fxRate = await fetchRateOfDay(devise, date);
  if (fxRate === null) throw new Error(i18n.t("addPosition.journalNoRate", { devise }));
  const { quantity, priceLocal } = inExactGrams(line);
  const isSum = isOneSum(line);
  const { deposit, buy } = buildBuyWithDeposit({
    accountId,
    date,
    ticker: line.ticker,
    isin: line.isin,
    instrumentName: line.nom,
    isListed: line.isListed,
    quantity: isSum ? 0 : quantity,
    priceLocal: isSum ? 0 : priceLocal,
    deviseInstrument: devise,
    fxRate,
    paidEur: quantity * priceLocal * fxRate,
  });
  const metalPreset = line.metalUnit?.presetId;
  const added = {
    ...buy,
    // What another fund has paid for goes with the journal, in which that fund was sold.
    ...(!cashEur && { isPosition: true as const }),
    ...(metalPreset && { metalPreset }),
  };
  const newEur = roundCents(deposit.amountEur - (cashEur ?? 0));
  const paidIn = cashEur ? { ...deposit, amountEur: newEur } : deposit;
  // Cash that was typed since the day of the fund's value lacks the purchase.
  const today = dayKey(new Date());
  const bought = cashEur && date < today ? { ...added, onTopOf: today } : added;
  const changes = await enteringInJournal([...(newEur > 0 ? [paidIn] : []), bought]);
  return { line: withoutPurchase(line, buy.id), changes };
}

export type AddLine = PositionActions["addPosition"];

interface Payment extends Pick<PurchaseOfLine, "isPaidIn" | "unspentEur"> {
  /**
   * Where money waits in a contract, how much of it may pay: none if all was paid in. A purchase is entered then,
   * also of a line that else counts beside the journal.
   */
  cashEur?: number;
}

/**
 * What the user typed of an account's contributions, and how much of it has bought nothing yet: that
 * pays for what he adds next. Nothing where he typed none, or where the journal counts them.
 */
export function typedContributions(
  accountId: string,
  { accounts, positions, fxRates }: Pick<Facts, "accounts" | "positions" | "fxRates">,
  journal: Told,
): { eur: number; unspentEur: number } | undefined {
  const account = findAccount(accounts, accountId);
  if (!account?.apportsNetsAsOf || hasEntries(journal, accountId)) return undefined;
  const { apportsNets: eur, liquidites } = account;
  const spentEur = costOfLines(positionsOfAccount(positions, accountId), fxRates);
  return { eur, unspentEur: Math.max(0, roundCents(eur - spentEur - liquidites)) };
}

/** Money that has come out of a fund of a contract, as its journal tells, and that no other has got yet. */
export function waitingMoney(account: Account | undefined, journal: Told): number {
  const isWaiting = account && isContract(account) && hasEntries(journal, account.id);
  return isWaiting ? Math.max(0, account.liquidites) : 0;
}

/**
 * How the form of a new line pays for it, where the user agrees to what that proposes: money that waits pays,
 * unless he says that it was paid in.
 */
export function paymentChosen(accountId: string, isPaidIn: boolean | undefined): Payment {
  const told = transactionStore.getState();
  const portfolio = portfolioStore.getState();
  const accounts = deriveAccountsFromJournal(readHoldings(told, portfolio));
  const waitingEur = waitingMoney(findAccount(accounts, accountId), told.transactions as Told);
  if (waitingEur > 0) return { cashEur: isPaidIn ? 0 : waitingEur };
  const typed = typedContributions(accountId, portfolio, told.transactions);
  return { isPaidIn: isPaidIn ?? true, unspentEur: typed?.unspentEur ?? 0 };
}

/**
 * Keeps the line and enters its purchase, both or neither. Resolves as soon as they are
 * written: whatever follows must not make the user add the line again.
 */
export async function addBoughtLine(
  line: Position,
  addLine: AddLine,
  payment: Payment,
): Promise<void> {
  let unprepared: { failure: unknown } | undefined;
  const purchase = await enteringPurchase(line, payment).catch((failure: unknown): Purchase => {
    if (isCounted(line)) throw failure;
    unprepared = { failure };
    return { line, changes: [] };
  });
  await new Promise<void>((resolve, reject) => {
    const along = [keepingAccount(line), ...purchase.changes];
    addLine(purchase.line, { ...payment, along, onWritten: resolve }).catch(reject);
  });
  if (unprepared) tellSkipped(unprepared.failure);
}

/** Another window may have deleted it: there the line would count nowhere. */
const keepingAccount = (line: Position) =>
  portfolioStore.changing(({ accounts }) => {
    requireAccount(accounts, positionAccountId(line));
    return null;
  });

/** Without a rate, for instance, the line is all that can be kept. */
function tellSkipped(failure: unknown): void {
  void openAlert({ title: i18n.t("addPosition.journalSkipped"), message: messageOf(failure) });
}
