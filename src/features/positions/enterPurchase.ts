import {
  findAccount,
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
import { enteringInJournal } from "../../core/portfolio/entering/enteringInJournal";
import type { Facts } from "../../core/portfolio/facts";
import { hasEntries, linesToldByJournal } from "../../core/portfolio/holdings/linesInJournal";
import { costOfLines } from "../../core/portfolio/lines/lineCosts";
import { belongsInJournal } from "../../core/portfolio/lines/lines";
import type { PositionActions, PurchaseOfLine } from "../../core/portfolio/lines/positionActions";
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

/**
 * Where the account has a journal: a purchase and the deposit that paid it, so that its
 * cash stays right, after what was typed of the security.
 */
async function enteringPurchase(line: Position): Promise<Purchase> {
  if (!isForJournal(line)) return { line, changes: [] };
  const { devise, compteId: accountId = "" } = line;
  const date = dayKey(new Date());
  const fxRate = await fetchRateOfDay(devise, date);
  if (fxRate === null) throw new Error(i18n.t("addPosition.journalNoRate", { devise }));
  const { deposit, buy } = buildBuyWithDeposit({
    accountId,
    date,
    ticker: line.ticker,
    isin: line.isin,
    instrumentName: line.nom,
    isListed: line.isListed,
    ...inExactGrams(line),
    deviseInstrument: devise,
    fxRate,
  });
  const metalPreset = line.metalUnit?.presetId;
  const added = { ...buy, isPosition: true, ...(metalPreset && { metalPreset }) };
  return {
    // The journal counts the shares: the line brings its words.
    line: { ...line, quantite: 0, prixRevient: 0 },
    changes: await enteringInJournal([deposit, added]),
  };
}

export type AddLine = PositionActions["addPosition"];
type Payment = Pick<PurchaseOfLine, "isPaidIn" | "unspentEur">;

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

/** How the form of a new line pays for it, where the user agrees to what that proposes. */
export function paymentChosen(accountId: string, isPaidIn: boolean): Payment {
  const { transactions } = transactionStore.getState();
  const typed = typedContributions(accountId, portfolioStore.getState(), transactions);
  return { isPaidIn, unspentEur: typed?.unspentEur ?? 0 };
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
  const purchase = await enteringPurchase(line).catch((failure: unknown): Purchase => {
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
