import { findAccount } from "../../core/accounts/rules";
import { formatDate } from "../../core/format/dates";
import { formatQuantity, sum } from "../../core/format/numbers";
import { isTrade } from "../../core/journal/families";
import type { TradeEntry, Transaction } from "../../core/journal/records";
import { withLessPaidIn } from "../../core/portfolio/accounts/contributions";
import { deriveAccountsFromJournal } from "../../core/portfolio/accounts/derivedAccounts";
import { leavingJournal } from "../../core/portfolio/entering/enteringInJournal";
import { factsWithout, holdingsIf } from "../../core/portfolio/entering/factsAfter";
import { type Oversell, oversellAfterDeleting } from "../../core/portfolio/entering/unheldSales";
import type { Facts, Typed } from "../../core/portfolio/facts";
import { currentEntries, currentFacts } from "../../core/portfolio/journal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { sizeOfPiece } from "../../core/reference/metalPresets";
import { openConfirm } from "../../core/requests/dialogs";
import { changeTogether, type DocumentChange } from "../../core/storage/changeTogether";
import { i18n } from "../../i18n/i18n";

type Format = (amountEur: number) => string;

/** What a later sale would be short of, in the words of all that warn of it. */
export function laterSaleText({ sale, held }: Oversell): string {
  const pieceSize = sizeOfPiece(sale.metalPreset);
  return i18n.t("txDialogs.addTransaction.oversell.laterMessage", {
    name: sale.instrumentName || sale.ticker,
    day: formatDate(sale.date.slice(0, 10)),
    sold: formatQuantity(sale.quantity / pieceSize),
    missing: formatQuantity((sale.quantity - held) / pieceSize),
  });
}

function contributionsIn(facts: Facts, accountId: string): number {
  const derived = deriveAccountsFromJournal(holdingsIf(facts, accountId));
  return findAccount(derived, accountId)?.apportsNets ?? 0;
}

interface SharesToDelete {
  name: string;
  accountId: string;
  /** The keys of their lines. */
  lines: readonly string[];
  /** Where only those go that were added on it. */
  day?: string | undefined;
  costEur: number;
  /** All that is said once they are gone. */
  after: Facts;
  oversell?: Oversell | null;
}

/**
 * Asks before shares go that the user typed. Answers with what is to be written along, or with
 * null when they stay.
 */
export async function confirmDeletingShares(
  { name, accountId, lines, day, costEur, after, oversell }: SharesToDelete,
  format: Format,
): Promise<DocumentChange[] | null> {
  const lessPaidIn = (state: Typed) => withLessPaidIn(state, accountId, costEur, lines, day);
  const isTyped = findAccount(after.accounts, accountId)?.apportsNetsAsOf !== undefined;
  const [before, kept, paidBack] = [currentFacts(), after, { ...after, ...lessPaidIn(after) }].map(
    (facts) => format(contributionsIn(facts, accountId)),
  );
  let isPaidBack = false;
  const isConfirmed = await openConfirm({
    title: i18n.t("deletePosition.confirmTitle", { name }),
    ...(oversell && { warning: laterSaleText(oversell) }),
    tone: "danger",
    confirmLabel: i18n.t("deletePosition.confirmLabel"),
    // What the user typed holds their cost. Only he knows whether they were a mistake, or were sold.
    ...(isTyped &&
      kept === before &&
      kept !== paidBack && {
        checkboxLabel: i18n.t("deletePosition.paidBack", { before: kept, after: paidBack }),
        onCheckbox: (isChecked) => {
          isPaidBack = isChecked;
        },
      }),
  });
  if (!isConfirmed) return null;
  return isPaidBack ? [portfolioStore.changing(lessPaidIn)] : [];
}

/** Those that the journal shows as an entry. Answers whether they are gone. */
export async function deleteTypedShares(figure: TradeEntry, format: Format): Promise<boolean> {
  const facts = currentFacts();
  const { lines = [], day, isAdded } = figure.opening ?? {};
  // With typed shares go those that were added to them.
  const isGone = ({ id, opening }: Transaction) =>
    id === figure.id ||
    (!isAdded && opening?.isAdded && opening.lines?.some((line) => lines.includes(line)));
  const gone = currentEntries().filter(isTrade).filter(isGone);
  const along = await confirmDeletingShares(
    {
      name: figure.instrumentName || figure.ticker,
      accountId: figure.accountId,
      lines,
      day: isAdded && day,
      costEur: -sum(gone.map(({ amountEur }) => amountEur)),
      after: factsWithout(facts, figure),
      oversell: oversellAfterDeleting(facts, figure),
    },
    format,
  );
  if (along) await changeTogether([...leavingJournal(figure.id), ...along]);
  return along !== null;
}
